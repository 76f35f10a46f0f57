import type { FilePart } from '@/client/platform/file-parts'

/** What a person asks the assistant: half-typed, or on its way to a service that doesn't have it yet. */
export interface Question {
  text: string
  files: readonly FilePart[]
}

export const NO_QUESTION: Question = { text: '', files: [] }

/** Makes one question of two, the first of which is the older one. */
export const joined = (one: Question, other: Question): Question => ({
  text: [one.text, other.text].filter(Boolean).join('\n\n'),
  files: [...one.files, ...other.files],
})
