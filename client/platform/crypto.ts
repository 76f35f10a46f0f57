/*
 * Phones have no `crypto`. This puts in place what the app uses of it: random values for ids, tokens and the sign-in
 * challenge, and the challenge's hash. Import it for its effect, before anything that needs it.
 */
import { digest, getRandomValues } from 'expo-crypto'

Object.defineProperty(globalThis, 'crypto', { configurable: true, value: { getRandomValues, subtle: { digest } } })
