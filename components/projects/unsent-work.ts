import type { DiaryItem } from '@/client/diary-api'
import type { PhotoFile } from '@/client/photos'
import { type DefectForm, EMPTY_DEFECT, type Phase } from './defects-model'
import { type DiaryForm, EMPTY_FORM } from './diary-model'
import { keep, useKept } from './use-kept'

/**
 * What a job's diary and its defects keep on the phone until it has got through: words that were typed, and photos that
 * are nowhere else. What fails after the capture screen was left is put there too.
 */

const isWritten = (form: object): boolean => Object.values(form).some(Boolean)

interface DiaryDraft {
  /** Whose form is open. */
  kind: DiaryItem['kind'] | null
  form: DiaryForm
}

const DIARY_DRAFT: DiaryDraft = { kind: null, form: EMPTY_FORM }
const NO_PHOTOS: readonly PhotoFile[] = []

export function useDiaryDraft(projectId: string, isSending: boolean) {
  const [draft, setDraft] = useKept(`diary ${projectId} draft`, DIARY_DRAFT, ({ form }) => isSending || isWritten(form))
  return { draft, setDraft, clearDraft: () => setDraft(DIARY_DRAFT) }
}

export const useUnsentDiaryPhotos = (projectId: string) => useKept(`diary ${projectId} unsent`, NO_PHOTOS)

export function leaveWithDiary(projectId: string, photos: readonly PhotoFile[], note: string): void {
  keep(`diary ${projectId} unsent`, NO_PHOTOS, (unsent) => [...unsent, ...photos])
  if (!note) return
  keep<DiaryDraft>(`diary ${projectId} draft`, DIARY_DRAFT, ({ form }) => ({
    kind: 'note',
    form: { ...form, text: [form.text, note].filter(Boolean).join('\n') },
  }))
}

export interface DefectDraft {
  isOpen: boolean
  form: DefectForm
  photos: readonly PhotoFile[]
}

/** Photos of a defect whose upload failed. */
export interface UnsentPhotos {
  defectId: string
  phase: Phase
  photos: readonly PhotoFile[]
}

const DEFECT_DRAFT: DefectDraft = { isOpen: false, form: EMPTY_DEFECT, photos: [] }
const NONE: readonly UnsentPhotos[] = []

export function useDefectDraft(projectId: string, isSending: boolean) {
  const [draft, setDraft] = useKept(
    `defects ${projectId} draft`,
    DEFECT_DRAFT,
    ({ form, photos }) => isSending || isWritten(form) || photos.length > 0,
  )
  return { draft, setDraft, clearDraft: () => setDraft(DEFECT_DRAFT) }
}

/** A defect that could not be logged. */
export const leaveWithDefects = (projectId: string, defect: Pick<DefectDraft, 'form' | 'photos'>): void =>
  keep(`defects ${projectId} draft`, DEFECT_DRAFT, ({ form, photos }) => ({
    isOpen: true,
    // What already stands there is no less worth.
    form: { ...defect.form, description: [form.description, defect.form.description].filter(Boolean).join('\n') },
    photos: [...photos, ...defect.photos],
  }))

export const keepDefectPhotos = (projectId: string, photos: UnsentPhotos): void =>
  keep(`defects ${projectId} unsent`, NONE, (unsent) => (unsent.includes(photos) ? unsent : [...unsent, photos]))

export const forgetDefectPhotos = (projectId: string, photos: UnsentPhotos): void =>
  keep(`defects ${projectId} unsent`, NONE, (unsent) => unsent.filter((other) => other !== photos))

export const useUnsentDefectPhotos = (projectId: string) => useKept(`defects ${projectId} unsent`, NONE)
