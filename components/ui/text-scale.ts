import { useWindowDimensions } from 'react-native'

/** How much larger than usual the person has made all text: 2 for twice as large. */
export const useTextScale = (): number => useWindowDimensions().fontScale || 1
