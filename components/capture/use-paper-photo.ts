import { useEffect, useState } from 'react'
import { entriesApi } from '@/client/entries-api'
import { keptNameOf } from '@/client/kept'
import { type PhotoFile, takePhoto } from '@/client/photos'
import { errorMessage } from '@/client/requests/api-error'
import { newSaveId, stepOf } from '@/client/requests/save-id'
import { useIsShown } from '@/components/ui/use-is-shown'
import { type CaptureEntryKind, type EntryState, entryFromRead } from '@/domain/documents/entry-state'

/**
 * What goes on with the photo of a paper:
 *
 *   idle     there is none, or it was filed and nothing more is to be done   then filing
 *   filing   it is uploaded to the job                                       then reading, unfiled
 *   unfiled  it didn't upload                                                then filing
 *   reading  what stands on it is read                                       then idle, unread
 *   unread   it couldn't be read                                             then reading
 */
export type PhotoStage = 'idle' | 'filing' | 'unfiled' | 'reading' | 'unread'

/** One that was taken here goes out before it has been copied, which would give it a name that outlasts the page. */
interface PaperPhoto extends PhotoFile {
  uploadId?: string
}

/** The answer to an upload may be lost: the next try, also after going back or a restart, files no second copy. */
const uploadIds = new WeakMap<PhotoFile, string>()

function uploadIdOf(photo: PaperPhoto, projectId: string): string | undefined {
  const id = photo.uploadId ?? uploadIds.get(photo) ?? keptNameOf(photo.uri) ?? newSaveId()
  uploadIds.set(photo, id)
  return stepOf(id, projectId)
}

interface Paper {
  kind: CaptureEntryKind
  projectId: string
  /** The photo that was taken before, if any, and the document that it became. */
  firstPhoto: PhotoFile | null
  firstDocumentId: string | null
  /** It was typed in before the app was closed, which a read would replace: the photo is left as it is. */
  isTyped: boolean
  onFiled: (photo: PhotoFile, documentId: string) => void
  onRead: (entry: EntryState) => void
}

/** Files the photo of a paper on the job, and reads it. */
export function usePaperPhoto({ kind, projectId, firstPhoto, firstDocumentId, isTyped, onFiled, onRead }: Paper) {
  const isShown = useIsShown()
  const [photo, setPhoto] = useState(firstPhoto)
  const [documentId, setDocumentId] = useState(firstDocumentId)
  const [stage, setStage] = useState<PhotoStage>(() => {
    if (!photo) return 'idle'
    if (documentId) return isTyped ? 'idle' : 'reading'
    return isTyped ? 'unfiled' : 'filing'
  })
  const [notice, setNotice] = useState<string | null>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: the photo that was handed over is filed once
  useEffect(() => {
    if (photo && !isTyped) fileAndRead(photo, documentId)
    else if (photo && documentId) entriesApi.setKind(documentId, kind)
  }, [])

  /** Ends early when nobody waits for it any more. */
  async function fileAndRead(paper: PhotoFile, filedAs: string | null): Promise<void> {
    setNotice(null)
    const id = filedAs ?? (await file(paper))
    if (id === null) return
    // Now, so that nothing is typed that the read would replace.
    setStage('reading')
    // It may have been filed as another kind before.
    if (filedAs) await entriesApi.setKind(id, kind)
    if (isShown()) await read(id)
  }

  async function file(paper: PhotoFile): Promise<string | null> {
    setStage('filing')
    try {
      const { id } = await entriesApi.file(kind, projectId, paper, { saveId: uploadIdOf(paper, projectId) })
      if (!isShown()) return null
      setDocumentId(id)
      onFiled(paper, id)
      return id
    } catch (failure) {
      setStage('unfiled')
      setNotice(
        `The photo didn't upload: ${errorMessage(failure)} You can type it in, and try the photo again when you have signal.`,
      )
      return null
    }
  }

  async function read(id: string): Promise<void> {
    try {
      onRead(entryFromRead(kind, await entriesApi.read(id, kind)))
      setStage('idle')
    } catch (failure) {
      setStage('unread')
      setNotice(`Tarnel couldn't read it: ${errorMessage(failure)} You can still type it in.`)
    }
  }

  async function add(): Promise<void> {
    try {
      const [first] = await takePhoto()
      if (!first || !isShown()) return
      const taken: PaperPhoto = { ...first, uploadId: newSaveId() }
      setPhoto(taken)
      setDocumentId(null)
      await fileAndRead(taken, null)
    } catch (failure) {
      setNotice(errorMessage(failure))
    }
  }

  return {
    photo,
    documentId,
    stage,
    /** Why the photo wasn't taken, filed or read. */
    notice,
    add,
    tryAgain: () => {
      if (photo) fileAndRead(photo, documentId)
    },
  }
}
