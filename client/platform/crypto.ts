/**
 * Phones have no `crypto`. This puts in place what the app uses of it: random values for ids, tokens and the sign-in
 * challenge, and the challenge's hash. Import it for its effect, before anything that needs it.
 */
import { type CryptoDigestAlgorithm, digest, getRandomValues, randomUUID } from 'expo-crypto'

if (!globalThis.crypto?.subtle) {
  const subtle = {
    digest: (algorithm: string | { name: string }, data: BufferSource) =>
      digest((typeof algorithm === 'string' ? algorithm : algorithm.name) as CryptoDigestAlgorithm, data),
  }
  Object.defineProperty(globalThis, 'crypto', { configurable: true, value: { getRandomValues, randomUUID, subtle } })
}
