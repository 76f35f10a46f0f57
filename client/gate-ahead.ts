import type { SigninGate } from '@/client/requests/signin-gate'

/** A phone has the whole app at hand, and asks when it starts. */
export const gateAskedAhead = (_token: string | undefined): Promise<SigninGate> | null => null
