/** What a file shows itself to be, whatever its name and type say: one of the pictures that phones take and send. */
export async function pictureKind(file: Blob): Promise<'jpeg' | 'png' | 'gif' | 'webp' | 'heic' | null> {
  const start = Buffer.from(await file.slice(0, 12).arrayBuffer()).toString('latin1')
  const has = (sign: string, at = 0) => start.startsWith(sign, at)
  if (has('\xff\xd8\xff')) return 'jpeg'
  if (has('\x89PNG\r\n\x1a\n')) return 'png'
  if (has('GIF8')) return 'gif'
  if (has('RIFF') && has('WEBP', 8)) return 'webp'
  // An iPhone writes "heic", others the name of the family.
  return has('ftyphe', 4) || has('ftypmif1', 4) || has('ftypmsf1', 4) ? 'heic' : null
}
