import type { ChatAttachment } from '@/client/chat-api'
import { camera, type PhotoSource } from '@/client/platform/camera'
import { choose, showAlert } from '@/client/platform/dialogs'
import { pickFiles } from '@/client/platform/file-picker'
import { readBase64 } from '@/client/platform/files'
import { type LiveState, liveState } from '@/components/assistant/live-state'

/** Photos and files that go out with the next message. Consent is asked then, not when they are picked. */

const REFUSED: Record<PhotoSource, string> = {
  camera: 'Allow camera access to take a photo for Tarnel.',
  library: 'Allow photo access to attach an image.',
}

const FILE_TYPES = [
  'application/pdf',
  'image/*',
  'text/plain',
  'text/csv',
  'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
]

async function pickImage(source: PhotoSource): Promise<ChatAttachment | null> {
  if (!(await camera.askPermission(source))) {
    showAlert('Permission needed', REFUSED[source])
    return null
  }
  const [image] = await camera.pick(source, { quality: 0.7, base64: true })
  if (!image?.base64) return null
  const mimeType = image.type || 'image/jpeg'
  return { filename: image.name || `photo.${mimeType.split('/')[1]}`, mimeType, data: image.base64 }
}

async function pickFile(): Promise<ChatAttachment | null> {
  const [file] = await pickFiles({ types: FILE_TYPES })
  return file ? { filename: file.name, mimeType: file.type, data: await readBase64(file.uri) } : null
}

const WAYS = [
  { label: 'Take photo', pick: () => pickImage('camera') },
  { label: 'Photo library', pick: () => pickImage('library') },
  { label: 'File', pick: pickFile },
]

export interface Attachments extends LiveState<{ files: readonly ChatAttachment[] }> {
  /** Asks for one more. */
  attach: () => Promise<void>
  remove: (file: ChatAttachment) => void
  /** Gives them out, and keeps none. */
  take: () => readonly ChatAttachment[]
}

export function attachments(): Attachments {
  const state = liveState<{ files: readonly ChatAttachment[] }>({ files: [] })
  const { now, change } = state
  return {
    ...state,
    attach: async () => {
      const way = await choose({ title: 'Attach', choices: WAYS })
      // What can't be read is not attached.
      const file = way === null ? null : await WAYS[way]?.pick().catch(() => null)
      if (file) change({ files: [...now().files, file] })
    },
    remove: (file) => change({ files: now().files.filter((other) => other !== file) }),
    take: () => {
      const { files } = now()
      change({ files: [] })
      return files
    },
  }
}
