import type { Context, MiddlewareHandler } from 'hono'
import { callerOf, nameParty, VISITORS } from './callerOf.ts'
import { Room } from './Room.ts'
import { Turns } from './turns.ts'

/** Whoever signs in or renews a token waits neither for visitors nor for any account. */
export const SIGNING_IN = 'signing in'

/** Requests at work. A browser sends six at a time. */
const MAX_AT_WORK = 32
/** Many people may stand behind these. An attempt to sign in only waits for its hash, for which the accounts take turns. */
const MAX_AT_WORK_OF = new Map([
  [VISITORS, 64],
  [SIGNING_IN, 1000],
])
/** Beyond that, a party's requests are refused. */
const MAX_WAITING = 1000
export const RETRY_AFTER_MS = 1000

interface Door {
  /** Names the account of a request, or one of the parties that stand for all without an account. */
  findParty: (context: Context) => string | Promise<string>
  /** Answers 429, with `RETRY_AFTER_MS`. */
  refuse: (context: Context) => Response
}

/**
 * Every request passes this door before any route, so that no party can hold up another: an account, the visitors, or
 * those who sign in. Addresses tell nothing, since every client is on this machine. Each party has places of its own, and
 * each request begins with a turn. A place is held while the reply is worked out, so an open stream takes none.
 */
export function openDoor({ findParty, refuse }: Door): MiddlewareHandler {
  const places = new Map<string, Room>()
  const placesOf = (party: string) => {
    const known = places.get(party) ?? new Room(MAX_AT_WORK_OF.get(party) ?? MAX_AT_WORK, MAX_WAITING)
    places.set(party, known)
    return known
  }
  return async (context, next) => {
    const party = await findParty(context)
    nameParty(context, party)
    const leave = await placesOf(party).take(1, callerOf(context).hangUp)
    if (!leave) return refuse(context)
    try {
      await Turns.of(context).next()
      await next()
    } finally {
      leave()
    }
  }
}
