import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import { listen } from '#packages/core/lifetime/listen.ts'

/** These need 32 MiB and a little more, which is just above what Node allows unasked. */
const SCRYPT_OPTIONS = { N: 32_768, r: 8, p: 1, maxmem: 64 * 2 ** 20 }
const SALT_BYTES = 16
const HASH_BYTES = 32

const runScrypt = promisify<string, string, number, object, Buffer>(scrypt)

/** Who waits for a hash. */
export interface Asker {
  /**
   * The account as the request names it. Hashes for one name run one after the other, also when there is no such
   * account, so that the time tells nothing about it.
   */
  name: string
  /** Whoever hangs up while waiting leaves the queue. */
  hangUp?: AbortSignal
}

interface Attempt {
  name: string
  hash: () => Promise<unknown>
}

interface Lane {
  choose: (attempts: Attempt[]) => Attempt | undefined
  nameAtWork?: string
}

/** In the order of arrival. */
const waiting = new Set<Attempt>()

/**
 * Hashes share Node's four pool threads with file reads. With all four taken, the page's own files would wait, so only
 * two hashes run at once. A program that tries hundreds of names looks like hundreds of people. So one lane serves
 * whoever came last, which lets a person in at once, and the other whoever came first, so that nobody waits for ever.
 */
const lanes: Lane[] = [{ choose: (attempts) => attempts.at(-1) }, { choose: (attempts) => attempts[0] }]

/** Returns "scrypt.<salt>.<hash>". */
export async function hashPassword(password: string, asker: Asker): Promise<string> {
  const salt = randomBytes(SALT_BYTES).toString('base64url')
  return `scrypt.${salt}.${(await derive(password, salt, asker)).toString('base64url')}`
}

/** Takes as long without a stored hash as with one, so that the time tells nothing about the account. */
export async function isPasswordOf(
  password: string,
  storedHash: string | null | undefined,
  asker: Asker,
): Promise<boolean> {
  const [, salt = '', hash] = storedHash?.split('.') ?? []
  const derived = await derive(password, salt, asker)
  return hash !== undefined && timingSafeEqual(derived, Buffer.from(hash, 'base64url'))
}

function derive(password: string, salt: string, { name, hangUp }: Asker): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    hangUp?.throwIfAborted()
    const leave = () => {
      waiting.delete(attempt)
      reject(hangUp!.reason as Error)
    }
    const stopListening = hangUp && listen(hangUp, 'abort', leave)
    const attempt: Attempt = {
      name,
      hash() {
        stopListening?.()
        return runScrypt(password, salt, HASH_BYTES, SCRYPT_OPTIONS).then(resolve, reject)
      },
    }
    waiting.add(attempt)
    for (const lane of lanes) if (lane.nameAtWork === undefined) void work(lane)
  })
}

async function work(lane: Lane): Promise<void> {
  for (let attempt = nextOf(lane); attempt; attempt = nextOf(lane)) {
    waiting.delete(attempt)
    lane.nameAtWork = attempt.name
    await attempt.hash()
    lane.nameAtWork = undefined
  }
}

function nextOf({ choose }: Lane): Attempt | undefined {
  return choose([...waiting].filter(({ name }) => lanes.every(({ nameAtWork }) => nameAtWork !== name)))
}
