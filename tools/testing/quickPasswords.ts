import crypto from 'node:crypto'
import { syncBuiltinESMExports } from 'node:module'
import { onTestFinished } from 'vitest'

interface Hashing {
  /** That of Node. */
  scrypt: typeof crypto.scrypt
  isQuick: boolean
}

/** A test may load the modules anew, and this one must not take its own replacement for the original then. */
const hashing = ((globalThis as { testHashing?: Hashing }).testHashing ??= { scrypt: crypto.scrypt, isQuick: true })

/**
 * Hashing a password keeps a core busy for a tenth of a second, as it should, and hundreds of tests register an account of
 * their own. One round of another hash tells right passwords from wrong ones as well.
 */
crypto.scrypt = ((password, salt, length, options, done) => {
  if (hashing.isQuick) crypto.pbkdf2(password, salt, 1, length, 'sha256', done)
  else hashing.scrypt(password, salt, length, options, done)
}) as typeof crypto.scrypt
syncBuiltinESMExports()

/** For a test with passwords that the product itself has stored. */
export function hashAsProduct(): void {
  hashing.isQuick = false
  onTestFinished(() => void (hashing.isQuick = true))
}
