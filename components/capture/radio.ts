import { Platform } from 'react-native'

/** One choice of several. Phones call the chosen one "selected", browsers "checked". */
export const radio = (selected: boolean) =>
  ({
    role: 'radio',
    ...(Platform.OS === 'web' ? { 'aria-checked': selected } : { 'aria-selected': selected }),
  }) as const
