import { ensureSnapshot } from '@/backend/snapshot'

/** Runs once before the database tests, so that their workers find the snapshot ready. */
export default async function setup(): Promise<void> {
  if (!process.env.DATABASE_URL) await ensureSnapshot()
}
