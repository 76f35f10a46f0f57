import { isWonProjectStatus } from '@/domain/projects/won-statuses'

/** The statuses of a job, in order, with their words and the tones of their badges. */
export const PROJECT_STATUSES = [
  'quoting',
  'pre-construction',
  'awarded',
  'in_progress',
  'completed',
  'on_hold',
  'archived',
] as const
export type ProjectStatus = (typeof PROJECT_STATUSES)[number]

// Looked up with whatever a row holds: an unknown status shows as it stands, in a neutral tone.
type Words<Word extends string> = Readonly<Record<ProjectStatus, Word> & Partial<Record<string, Word>>>

export const PROJECT_STATUS_LABEL: Words<string> = {
  quoting: 'Quoting',
  'pre-construction': 'Pre-construction',
  awarded: 'Awarded',
  in_progress: 'In progress',
  completed: 'Completed',
  on_hold: 'On hold',
  archived: 'Archived',
}

export const PROJECT_STATUS_TONE: Words<'blue' | 'green' | 'amber' | 'success' | 'neutral'> = {
  quoting: 'blue',
  'pre-construction': 'green',
  awarded: 'green',
  in_progress: 'amber',
  completed: 'success',
  on_hold: 'neutral',
  archived: 'neutral',
}

export const isWon = (status?: string | null): boolean => isWonProjectStatus(status)
