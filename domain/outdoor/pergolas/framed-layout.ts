import { layoutHip } from '@/domain/outdoor/pergolas/hip-layout'
import { layoutLouvre } from '@/domain/outdoor/pergolas/louvre-layout'
import type { FramedLayout, PergolaLayoutInput } from '@/domain/outdoor/pergolas/pergola-record'

/** Lays out a roof that stands on a frame all round: hipped, dutch gable or of louvre blades. */
export const layoutFramed = (input: PergolaLayoutInput): FramedLayout =>
  input.form === 'louvre' ? layoutLouvre(input) : layoutHip(input)
