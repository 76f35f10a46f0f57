// What Metro lets us import besides code: pictures, fonts and styles, and the build's EXPO_PUBLIC_ settings.
/// <reference types="expo/types" />
