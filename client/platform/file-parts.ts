/** A file on the device as a part of a form: only its address, so its bytes never pass through the app's memory. */

export interface FilePart {
  /** Where the file is on the device. */
  uri: string
  name: string
  /** The media type, such as "image/jpeg". */
  type: string
}

/** Only for a form that goes out through `sendForm`. */
export const sendablePart = async ({ uri, name, type }: FilePart): Promise<Blob> =>
  ({ uri, name, type }) as unknown as Blob
