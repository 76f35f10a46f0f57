import type { TextInputProps } from 'react-native'
import { fonts } from '@/components/ui/theme'
import type { EntryFieldType } from '@/domain/documents/entry-form'

/** How a value of each type is typed: its keyboard, and figures that line up. */

const FIGURES: readonly EntryFieldType[] = ['money', 'number', 'date']

export const isFigure = (type: EntryFieldType): boolean => FIGURES.includes(type)

export const figureStyle = { fontFamily: fonts.mono, fontVariant: ['tabular-nums' as const] }

export const keyboardFor = (type: EntryFieldType): TextInputProps['keyboardType'] =>
  type === 'money' || type === 'number' ? 'decimal-pad' : type === 'date' ? 'numbers-and-punctuation' : 'default'

export const capitalsFor = (type: EntryFieldType): TextInputProps['autoCapitalize'] =>
  isFigure(type) ? 'none' : type === 'company' ? 'words' : 'sentences'
