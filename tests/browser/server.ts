/// <reference types="node" />
import { spawn } from 'node:child_process'
import { createWriteStream } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { TestProject } from 'vitest/node'

declare module 'vitest' {
  export interface ProvidedContext {
    /** The server of the journeys: its address, its data folder, and the file that it writes what it says to. */
    server: { address: string; data: string; log: string }
  }
}

const freePort = () =>
  new Promise<number>((resolve) => {
    const probe = createServer().listen(0, '127.0.0.1', () => {
      const address = probe.address()
      probe.close(() => resolve(typeof address === 'object' && address ? address.port : 0))
    })
  })

/**
 * Starts the app for all journeys, as `npm start` does, with a new demo firm. It builds the web app first when that is
 * due, so nobody waits for it here: the other tests run meanwhile, and a journey waits in `openApp`.
 */
export default async function setup(project: TestProject): Promise<() => Promise<void>> {
  const data = await mkdtemp(join(tmpdir(), 'journeys-'))
  const log = join(data, 'log')
  const port = await freePort()
  // It is in this process's own group: Ctrl-C ends it too.
  const server = spawn('node', ['--import', 'tsx', 'backend/start.ts', '--port', String(port), '--data', data], {
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  const told = createWriteStream(log)
  server.stdout.pipe(told, { end: false })
  server.stderr.pipe(told, { end: false })
  const ended = new Promise<void>((resolve) => {
    server.once('close', (code) => told.end(`\nThe server ended with code ${code}.\n`, resolve))
  })
  project.provide('server', { address: `http://localhost:${port}`, data, log })
  return async () => {
    server.kill()
    await ended
    await rm(data, { recursive: true, force: true })
  }
}
