import { createHmac, createSecretKey, randomBytes, timingSafeEqual, type KeyObject } from 'node:crypto'
import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs'

const KEY_BYTES = 32

/** Each use of the key has its own name, so that a signature made for one is worthless for another. */
type Purpose =
  | 'accessToken'
  | 'sessionSecret'
  | 'refreshToken'
  | 'secret'
  | 'imageAddress'
  | 'drillQuestion'
  | 'knownBrowser'

/** The installation's own key, made at the first start. It signs tokens and addresses, and hashes stored secrets. */
export class SigningKey {
  private readonly key: KeyObject
  private readonly accessTokenKey: Buffer

  constructor(file: string) {
    this.key = readKeyFile(file, 'everybody then signs in again')
    this.accessTokenKey = createHmac('sha256', this.key).update('accessToken').digest()
  }

  /** The signature holds only letters, digits, "-" and "_". */
  sign(purpose: Purpose, text: string): string {
    // The standard of access tokens leaves no room for the purpose in the text, so their key is one of their own.
    if (purpose === 'accessToken') return createHmac('sha256', this.accessTokenKey).update(text).digest('base64url')
    return createHmac('sha256', this.key).update(`${purpose}\n${text}`).digest('base64url')
  }

  verify(purpose: Purpose, text: string, signature: string): boolean {
    const [expected, given] = [Buffer.from(this.sign(purpose, text)), Buffer.from(signature)]
    return expected.length === given.length && timingSafeEqual(expected, given)
  }
}

export function randomToken(): string {
  return randomBytes(KEY_BYTES).toString('base64url')
}

/** Makes the file when there is none. `afterDeleting` tells the reader of the error what a new key costs. */
export function readKeyFile(file: string, afterDeleting: string): KeyObject {
  if (!existsSync(file)) {
    // Written under another name first, so that a crash cannot leave half a key behind.
    writeFileSync(`${file}.new`, randomBytes(KEY_BYTES), { mode: 0o600, flush: true })
    renameSync(`${file}.new`, file)
  }
  const bytes = readFileSync(file)
  if (bytes.length !== KEY_BYTES) throw new Error(`${file} is damaged. Delete it; ${afterDeleting}.`)
  return createSecretKey(bytes)
}
