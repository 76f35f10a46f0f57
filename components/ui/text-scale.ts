import { useWindowDimensions } from 'react-native'

/** The size of all text on this phone: 2 when the person has made it twice as large as usual. */
export const useTextScale = (): number => useWindowDimensions().fontScale || 1
