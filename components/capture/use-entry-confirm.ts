import { useEffect, useState } from 'react'
import { errorMessage } from '@/client/api-error'
import { type EntryChoices, entriesApi, type SavedEntry } from '@/client/entries-api'
import { keptNameOf } from '@/client/kept'
import { type PhotoFile, takePhoto } from '@/client/photos'
import { haptics } from '@/client/platform/haptics'
import { newSaveId, stepOf } from '@/client/save-id'
import { useForm } from '@/components/projects/use-kept'
import { useIsShown } from '@/components/ui/use-is-shown'
import type { EntryValue } from '@/domain/documents/entry-form'
import { ENTRY_KINDS } from '@/domain/documents/entry-kinds'
import {
  blankEntry,
  type CaptureEntryKind,
  type EntryState,
  editEntry,
  entryFromRead,
  entryProblems,
  entrySaveBody,
  fieldsToShow,
  missingRequired,
  PICKER_TYPES,
  refusalProblems,
} from '@/domain/documents/entry-state'

export interface EntryConfirmProps {
  kind: CaptureEntryKind
  projectId: string
  projectName: string
  photo: PhotoFile | null
  /** Whether this person may file a photo on the job. */
  canFile: boolean
  /** The document that this photo became before. */
  filedId: string | null
  onFiled: (photo: PhotoFile, documentId: string) => void
  onRecorded?: () => void
  onBack: () => void
  onAnother: () => void
}

/** What was typed or corrected, for the photo that it belongs to. Some phones call every photo "image.jpg". */
const UNTOUCHED = {
  photo: null as PhotoFile | null,
  documentId: null as string | null,
  entry: null as EntryState | null,
}

/** The answer to an upload may be lost: the next try, also after going back or a restart, files no second copy. */
const uploadIds = new WeakMap<PhotoFile, string>()

function uploadIdOf(photo: PhotoFile, projectId: string): string | undefined {
  const id = uploadIds.get(photo) ?? keptNameOf(photo.uri) ?? newSaveId()
  uploadIds.set(photo, id)
  return stepOf(id, projectId)
}

/** The photo is filed on the job, then read; what was read is checked by the person and saved. */
export function useEntryConfirm({ kind, projectId, canFile, onFiled, onRecorded, ...given }: EntryConfirmProps) {
  const form = ENTRY_KINDS[kind]
  const isShown = useIsShown()
  const [photo, setPhoto] = useState(canFile ? given.photo : null)
  const typed = useForm(`entry ${kind} ${projectId}`, UNTOUCHED)
  // A read would replace what was typed before the app was closed.
  const [before] = useState(() => (typed.values.photo?.uri === photo?.uri ? typed.values.entry : null))
  const [documentId, setDocumentId] = useState((before && typed.values.documentId) ?? given.filedId)
  const [filing, setFiling] = useState<'idle' | 'filing' | 'failed'>(() => {
    if (!photo || documentId) return 'idle'
    return before ? 'failed' : 'filing'
  })
  const [reading, setReading] = useState<'idle' | 'reading' | 'read' | 'failed'>(
    photo && documentId && !before ? 'reading' : 'idle',
  )
  const [notice, setNotice] = useState<string | null>(null)
  const [entry, setEntry] = useState(() => before ?? blankEntry(kind))
  // Fields keep their place while a person edits: only a read moves them.
  const [layout, setLayout] = useState(() => fieldsToShow(form, entry))
  const [choices, setChoices] = useState<EntryChoices>({})
  const [choicesFailed, setChoicesFailed] = useState(false)
  const [tried, setTried] = useState(false)
  const [saving, setSaving] = useState(false)
  const [problems, setProblems] = useState<string[]>([])
  const [error, setError] = useState<string | null>(null)
  const [result, setResult] = useState<SavedEntry | null>(null)

  const busy = filing === 'filing' || reading === 'reading' || saving

  /** The document's id, or null when the photo didn't upload or nobody waits for it any more. */
  const file = async (paper: PhotoFile): Promise<string | null> => {
    setFiling('filing')
    try {
      const { id } = await entriesApi.file(kind, projectId, paper, { saveId: uploadIdOf(paper, projectId) })
      if (!isShown()) return null
      setDocumentId(id)
      onFiled(paper, id)
      setFiling('idle')
      return id
    } catch (failure) {
      setFiling('failed')
      setNotice(
        `The photo didn't upload: ${errorMessage(failure)} You can type it in, and try the photo again when you have signal.`,
      )
      return null
    }
  }

  const read = async (id: string) => {
    try {
      const next = entryFromRead(kind, await entriesApi.read(id, kind))
      setEntry(next)
      setLayout(fieldsToShow(form, next))
      typed.change(UNTOUCHED)
      setReading('read')
    } catch (failure) {
      setReading('failed')
      setNotice(`Tarnel couldn't read it: ${errorMessage(failure)} You can still type it in.`)
    }
  }

  const fileAndRead = async (paper: PhotoFile, filedAs: string | null) => {
    setNotice(null)
    const id = filedAs ?? (await file(paper))
    if (id === null) return
    // From here on, so that nothing is typed that the read would replace.
    setReading('reading')
    // It may have been filed as another kind before.
    if (filedAs) await entriesApi.setKind(id, kind)
    if (isShown()) await read(id)
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: the photo that was handed over is filed once
  useEffect(() => {
    if (photo && !before) fileAndRead(photo, documentId)
    else if (photo && documentId) entriesApi.setKind(documentId, kind)
  }, [])

  useEffect(() => {
    if (!ENTRY_KINDS[kind].fields.some((field) => PICKER_TYPES.has(field.type))) return
    let isLatest = true
    entriesApi.options(kind, projectId).then(
      (options) => isLatest && setChoices(options),
      () => isLatest && setChoicesFailed(true),
    )
    return () => {
      isLatest = false
    }
  }, [kind, projectId])

  const addPhoto = async () => {
    try {
      const [first] = await takePhoto()
      if (!first || !isShown()) return
      setPhoto(first)
      setDocumentId(null)
      await fileAndRead(first, null)
    } catch (failure) {
      setNotice(errorMessage(failure))
    }
  }

  const save = async () => {
    if (busy) return
    setTried(true)
    setError(null)
    const found = entryProblems(kind, entry.values)
    setProblems(found)
    if (found.length > 0) return
    setSaving(true)
    try {
      const body = entrySaveBody({ kind, projectId, documentId, state: entry })
      const saved = await typed.send((saveId) => entriesApi.save(body, { saveId }))
      // Also when its screen was left meanwhile: the photo would wait there to be recorded again.
      onRecorded?.()
      if (isShown()) haptics.success()
      setResult(saved)
    } catch (failure) {
      const sentence = errorMessage(failure)
      const refused = refusalProblems(sentence)
      setProblems(refused)
      setError(refused.length > 0 ? null : sentence)
    }
    setSaving(false)
  }

  return {
    form,
    photo,
    filing,
    reading,
    notice,
    entry,
    layout,
    choices,
    choicesFailed,
    saving,
    problems,
    error,
    result,
    busy,
    tried,
    missing: tried ? missingRequired(form, entry.values) : [],
    /** The photo is not on the job. */
    isUnfiled: !!photo && !documentId && filing !== 'filing',
    edit: (key: string, value: EntryValue) => {
      const next = editEntry(entry, key, value)
      setEntry(next)
      typed.change({ photo, documentId, entry: next })
    },
    addPhoto,
    tryPhotoAgain: () => {
      if (photo && !busy) fileAndRead(photo, documentId)
    },
    save,
  }
}

export type EntryConfirming = ReturnType<typeof useEntryConfirm>
