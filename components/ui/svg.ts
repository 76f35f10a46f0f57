/** The drawing elements that the app uses. A browser has them itself (svg.web.ts). */
export { Defs, Path, RadialGradient, Rect, Stop, Svg } from 'react-native-svg'
