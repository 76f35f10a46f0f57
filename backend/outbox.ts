/** Mail, texts and alerts. None leaves this machine: they are printed where the server runs. */
export function printOut(...lines: string[]): void {
  // A line break in a message or an address must not look like a line of the log.
  const shown = lines.map((line) => `  ${line.replace(/\p{Cc}/gu, ' ')}`)
  console.info(['', ...shown, ''].join('\n'))
}
