import type { FramedLayout, PergolaLayoutInput } from '@/domain/outdoor/pergolas/pergola-record'

/** Lays out a roof that stands on a frame all round: hipped, dutch gable or of louvre blades. */
export function layoutFramed(input: PergolaLayoutInput): FramedLayout {
  throw new Error(`There is no layout for a ${input.form} roof yet.`)
}
