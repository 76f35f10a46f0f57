/* In a browser a picked file has an address of the page's own ("blob:" or "data:"). */
import type { FilePart } from '@/client/platform/file-parts'

export type { FilePart }

export async function sendablePart({ uri, name, type }: FilePart): Promise<Blob> {
  const file = await fetch(uri)
    .then((answer) => answer.blob())
    .catch((cause) => {
      throw new Error(`"${name}" can't be read any more. Take it out, and add it again.`, { cause })
    })
  return new File([file], name, { type })
}
