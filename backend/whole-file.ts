/// <reference types="node" />
import { linkSync, rmSync, writeFileSync } from 'node:fs'

/**
 * Makes a small file that others rely on, whole or not at all: also when the disk is full or the process is killed. False
 * when there is such a file already; it stays as it is.
 */
export function makeWholeFile(file: string, text: string): boolean {
  const draft = `${file}.${process.pid}`
  try {
    writeFileSync(draft, text, { mode: 0o600 })
    linkSync(draft, file)
    return true
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
    return false
  } finally {
    rmSync(draft, { force: true })
  }
}
