import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'

/** These need 32 MiB and a little more, which is just above what Node allows unasked. */
const SCRYPT_OPTIONS = { N: 32_768, r: 8, p: 1, maxmem: 64 * 2 ** 20 }
const SALT_BYTES = 16
const HASH_BYTES = 32
/** Hashes share Node's four pool threads with file reads. With all four taken, the page's own files would wait. */
const MAX_HASHES_AT_ONCE = 2

/** Each lane is the promise of the last hash queued in it. */
const lanes: Promise<unknown>[] = Array.from({ length: MAX_HASHES_AT_ONCE }, () => Promise.resolve())
let nextLane = 0

/** Returns "scrypt.<salt>.<hash>". */
export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(SALT_BYTES).toString('base64url')
  return `scrypt.${salt}.${(await derive(password, salt)).toString('base64url')}`
}

/** Takes as long without a stored hash as with one, so that the time tells nothing about the account. */
export async function isPasswordOf(password: string, storedHash: string | null | undefined): Promise<boolean> {
  const [, salt = '', hash] = storedHash?.split('.') ?? []
  const derived = await derive(password, salt)
  return hash !== undefined && timingSafeEqual(derived, Buffer.from(hash, 'base64url'))
}

function derive(password: string, salt: string): Promise<Buffer> {
  const run = () =>
    new Promise<Buffer>((resolve, reject) => {
      scrypt(password, salt, HASH_BYTES, SCRYPT_OPTIONS, (error, hash) => (error ? reject(error) : resolve(hash)))
    })
  nextLane = (nextLane + 1) % lanes.length
  const derived = lanes[nextLane]!.then(run, run)
  lanes[nextLane] = derived
  return derived
}
