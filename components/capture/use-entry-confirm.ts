import { useEffect, useState } from 'react'
import { type EntryChoices, entriesApi, type SavedEntry } from '@/client/entries-api'
import { useFirmTimeZone } from '@/client/firm-time-zone'
import type { PhotoFile } from '@/client/photos'
import { haptics } from '@/client/platform/haptics'
import { errorMessage } from '@/client/requests/api-error'
import { type CheckedPaper, useCheckedPaper } from '@/components/capture/checked-paper'
import { dayRefusal, typedEntry } from '@/components/capture/typed-entry'
import { usePaperPhoto } from '@/components/capture/use-paper-photo'
import { useForm } from '@/components/forms/use-form'
import { useSaveFault } from '@/components/forms/use-save-fault'
import { useIsShown } from '@/components/ui/use-is-shown'
import type { EntryField, EntryValue } from '@/domain/documents/entry-form'
import { ENTRY_KINDS } from '@/domain/documents/entry-kinds'
import {
  blankEntry,
  CAPTURE_ENTRY_TILE,
  type CaptureEntryKind,
  type EntryState,
  editEntry,
  entryProblems,
  entrySaveBody,
  fieldProblem,
  fieldsToShow,
  missingRequired,
  PICKER_TYPES,
  refusalProblems,
} from '@/domain/documents/entry-state'
import { addDays, firmDay, localDay } from '@/domain/shared/days'

export interface EntryConfirmProps {
  kind: CaptureEntryKind
  projectId: string
  projectName: string
  photo: PhotoFile | null
  /** It comes back as it was before the page was loaded anew. */
  leftOpen?: CheckedPaper
  /** Whether this person may file a photo on the job. */
  canFile: boolean
  /** The document that this photo became before. */
  filedId: string | null
  onFiled: (photo: PhotoFile, documentId: string) => void
  onRecorded?: () => void
  onBack: () => void
  onAnother: () => void
}

/**
 * East of the firm the phone's day begins first, and a paper from there has that day, as "today" by its field does. West of
 * it the firm may be a day ahead, and counts as such until its clock is known.
 */
const latestToday = (timeZone: string | null): string => {
  const here = localDay()
  return timeZone === null || firmDay({ timeZone }) > here ? addDays(here, 1) : here
}

/** What was typed or corrected, for the photo that it belongs to. Some phones call every photo "image.jpg". */
const UNTOUCHED = {
  photo: null as PhotoFile | null,
  documentId: null as string | null,
  entry: null as EntryState | null,
}

/** What the photo says is checked by the person and saved. */
export function useEntryConfirm(props: EntryConfirmProps) {
  const { kind, projectId, canFile, leftOpen, onFiled, onRecorded, ...given } = props
  const form = ENTRY_KINDS[kind]
  const isShown = useIsShown()
  const firstPhoto = leftOpen ? leftOpen.photo : canFile ? given.photo : null
  const typed = useForm(`entry ${kind} ${projectId}`, UNTOUCHED)
  const [read, setRead] = useState(leftOpen?.read ?? null)
  const [before] = useState(() => (typed.values.photo?.uri === firstPhoto?.uri && typed.values.entry) || read)
  const [entry, setEntry] = useState(() => before ?? blankEntry(kind))
  // Fields keep their place while a person edits: only a read moves them.
  const [layout, setLayout] = useState(() => fieldsToShow(form, entry))

  const paper = usePaperPhoto({
    kind,
    projectId,
    firstPhoto,
    firstDocumentId: leftOpen?.documentId ?? (before && typed.values.documentId) ?? given.filedId,
    isTyped: before !== null,
    onFiled,
    onRead: (next) => {
      setRead(next)
      setEntry(next)
      setLayout(fieldsToShow(form, next))
      typed.change(UNTOUCHED)
    },
  })
  const { photo, documentId, stage } = paper
  const choices = useChoices(kind, projectId)

  const [hasTried, setTried] = useState(false)
  const [isSaving, setSaving] = useState(false)
  /** What is wrong with the entry, or why it wasn't saved. */
  const [problems, setProblems] = useState<readonly string[]>([])
  const [result, setResult] = useState<SavedEntry | null>(null)
  useCheckedPaper({ kind, projectId, photo, documentId, read }, result !== null)
  const tellFault = useSaveFault((sentence) => {
    const refused = refusalProblems(sentence)
    setProblems(refused.length > 0 ? refused : [sentence])
  })
  const isBusy = stage === 'filing' || stage === 'reading' || isSaving
  const today = latestToday(useFirmTimeZone())
  const { values, refused } = typedEntry(form, entry, today)

  const edit = (key: string, value: EntryValue) => {
    const next = editEntry(entry, key, value)
    setEntry(next)
    typed.change({ photo, documentId, entry: next })
  }

  const save = async () => {
    if (isBusy || refused.size > 0) return
    setTried(true)
    const found = entryProblems(kind, values)
    setProblems(found)
    if (found.length > 0) return
    setSaving(true)
    // Also what was only read: loaded anew before the answer has come, the page sends it again under the same id.
    typed.change({ photo, documentId, entry })
    try {
      const body = entrySaveBody({ kind, projectId, documentId, state: { ...entry, values } })
      const saved = await typed.send((saveId) => entriesApi.save(body, { saveId }))
      // Also when its screen was left meanwhile: the photo would wait there to be recorded again.
      onRecorded?.()
      if (isShown() && !saved.held) haptics.success()
      setResult(saved)
    } catch (failure) {
      tellFault(`Couldn't record the ${CAPTURE_ENTRY_TILE[kind].noun}`, errorMessage(failure))
    }
    setSaving(false)
  }

  return {
    form,
    entry,
    layout,
    edit,
    paper,
    /** The photo is not on the job. */
    isUnfiled: photo !== null && !documentId && stage !== 'filing',
    choices,
    /** The keys of the fields that keep it from being saved as it stands. */
    refused,
    /** What stands under a field. A figure that is none says so itself. */
    problemOf: (field: EntryField): string | null =>
      dayRefusal(form, field, values[field.key], today) ??
      (hasTried && !refused.has(field.key) ? fieldProblem(field, values[field.key]) : null),
    missing: hasTried ? missingRequired(form, entry.values) : [],
    problems,
    isBusy,
    isSaving,
    save,
    result,
  }
}

export type EntryConfirming = ReturnType<typeof useEntryConfirm>

/** What can be picked in the fields of that kind. Null when it couldn't be loaded. */
function useChoices(kind: CaptureEntryKind, projectId: string): EntryChoices | null {
  const [choices, setChoices] = useState<EntryChoices | null>({})
  useEffect(() => {
    if (!ENTRY_KINDS[kind].fields.some((field) => PICKER_TYPES.has(field.type))) return
    let isLatest = true
    entriesApi.options(kind, projectId).then(
      (options) => isLatest && setChoices(options),
      () => isLatest && setChoices(null),
    )
    return () => {
      isLatest = false
    }
  }, [kind, projectId])
  return choices
}
