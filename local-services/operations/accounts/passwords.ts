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
  /**
   * The request has a token or a code, or gives an account's user name, which anybody can look up. An address or a number
   * is never known: whoever hashes for it sooner tells that it has an account.
   */
  isKnown: boolean
  /** Whoever hangs up while waiting leaves the queue. */
  hangUp?: AbortSignal
  /** Runs when the turn has come. It refuses the attempt by throwing. */
  admit?: () => void
}

interface Attempt extends Asker {
  hash: () => Promise<unknown>
}

interface Lane {
  isForKnown: boolean
  nameAtWork?: string
}

/** In the order of arrival. */
const waiting = new Set<Attempt>()

/**
 * Hashes share Node's four pool threads with file reads. With all four taken, the page's own files would wait, so only
 * two hashes run at once. A program that tries hundreds of invented names gets one of the lanes at most.
 */
const lanes: Lane[] = [{ isForKnown: true }, { isForKnown: false }]
let isNewestNext = true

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

function derive(password: string, salt: string, asker: Asker): Promise<Buffer> {
  const { hangUp, admit } = asker
  return new Promise((resolve, reject) => {
    hangUp?.throwIfAborted()
    const leave = () => {
      waiting.delete(attempt)
      reject(hangUp!.reason as Error)
    }
    const stopListening = hangUp && listen(hangUp, 'abort', leave)
    const attempt: Attempt = {
      ...asker,
      async hash() {
        stopListening?.()
        try {
          admit?.()
          resolve(await runScrypt(password, salt, HASH_BYTES, SCRYPT_OPTIONS))
        } catch (error) {
          reject(error as Error)
        }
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

/**
 * The newest name that may be invented takes turns with the oldest. So a person gets in soon after a program has tried
 * hundreds, and nobody waits for ever while it goes on.
 */
function nextOf({ isForKnown }: Lane): Attempt | undefined {
  const free = [...waiting].filter(({ name }) => lanes.every(({ nameAtWork }) => nameAtWork !== name))
  const known = free.find(({ isKnown }) => isKnown)
  if (known || isForKnown) return known
  const isNewest = isNewestNext
  isNewestNext = !isNewest
  return free.at(isNewest ? -1 : 0)
}
