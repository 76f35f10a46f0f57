/* What is drawn in a view, as a PNG image in a temporary file. Gives the file's address. */
import type { View } from 'react-native'
import { captureRef } from 'react-native-view-shot'

export async function captureView(view: View): Promise<string> {
  const address = await captureRef(view, { format: 'png', quality: 1, result: 'tmpfile' })
  return address.startsWith('/') ? `file://${address}` : address
}
