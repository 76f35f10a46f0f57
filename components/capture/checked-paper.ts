import { useEffect, useState } from 'react'
import { keptIsRead, keptValue } from '@/client/kept'
import type { PhotoFile } from '@/client/photos'
import type { CaptureEntryKind, EntryState } from '@/domain/documents/entry-state'

/**
 * A browser may load a page anew at any moment, on a phone even while the camera is open. The paper that was being
 * checked then comes back as it was.
 */
export interface CheckedPaper {
  kind: CaptureEntryKind
  projectId: string
  photo: PhotoFile | null
  /** The document that the photo became. */
  documentId: string | null
  /** What was read off it. What the person has changed since is kept by itself. */
  read: EntryState | null
}

const checkedPaper = () => keptValue<CheckedPaper | null>('paper that is being checked', null)

/** Keeps the paper until it is recorded or left. A page that is loaded anew does neither. */
export function useCheckedPaper(paper: CheckedPaper, isRecorded: boolean): void {
  const { kind, projectId, photo, documentId, read } = paper
  const [kept] = useState(checkedPaper)
  useEffect(() => {
    kept.set(isRecorded ? null : { kind, projectId, photo, documentId, read }, !isRecorded)
  }, [kept, kind, projectId, photo, documentId, read, isRecorded])
  useEffect(() => () => kept.set(null, false), [kept])
}

/**
 * Hands over the paper that was left open, or null, once: as soon as all is known that was known then. Tells whether that
 * is still to come.
 */
export function usePaperLeftOpen(wasOpen: boolean, isKnown: boolean, goOn: (paper: CheckedPaper | null) => void) {
  const [isComing, setComing] = useState(wasOpen)
  const [isKeptRead, setKeptRead] = useState(false)
  useEffect(() => {
    if (isComing) keptIsRead().then(() => setKeptRead(true))
  }, [isComing])
  // biome-ignore lint/correctness/useExhaustiveDependencies: it goes on once, by what is known at that moment
  useEffect(() => {
    if (!isComing || !isKnown || !isKeptRead) return
    goOn(checkedPaper().read())
    setComing(false)
  }, [isComing, isKnown, isKeptRead])
  return isComing
}
