/** A file on the device as a part of a form. The form's sender reads its bytes when the request goes out. */
import { File } from 'expo-file-system'

export interface FilePart {
  /** Where the file is on the device. */
  uri: string
  name: string
  /** The media type, such as "image/jpeg". */
  type: string
}

export const sendablePart = async ({ uri, name, type }: FilePart): Promise<Blob> =>
  ({ name, type, bytes: () => new File(uri).bytes() }) as unknown as Blob
