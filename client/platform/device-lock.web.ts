import type { LockAnswer, LockQuestion } from './device-lock'

/** No page can ask for the lock of its device. */
export const askForLock = async (_: LockQuestion): Promise<LockAnswer> => 'none'
