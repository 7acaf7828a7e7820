import type { IncomingMessage, ServerResponse } from 'node:http'
import type { HttpBindings } from '@hono/node-server'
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

/** For a party's bodies, from their first byte until they are answered, and again for the replies that nobody has read. */
export const MAX_HELD_BYTES = 64 * 2 ** 20
/** Shorter bodies are not counted, so that nobody who signs in waits for somebody else's large one. */
const SHORT_BODY_BYTES = 2 ** 14

interface Door {
  /** Names the account of a request, or one of the parties that stand for all without an account. */
  findParty: (context: Context) => string | Promise<string>
  /** Answers 429, with `RETRY_AFTER_MS`. */
  refuse: (context: Context) => Response
}

/**
 * Every request passes this door before any route, so that no party can hold up another: an account, the visitors, or
 * those who sign in. Addresses tell nothing, since every client is on this machine.
 *
 * A request takes one of its party's places once its body has arrived, and gives it back when its reply has been worked
 * out. So neither slow clients nor open streams hold any. Its work begins with a turn.
 */
export function openDoor({ findParty, refuse }: Door): MiddlewareHandler {
  const parties = new Map<string, Party>()
  return async (context, next) => {
    const name = await findParty(context)
    nameParty(context, name)
    const party = parties.get(name) ?? new Party(name)
    parties.set(name, party)

    const { hangUp } = callerOf(context)
    const { incoming, outgoing } = context.env as HttpBindings
    const bodyBytes = bodyBytesOf(context)
    const forgetBody = bodyBytes > SHORT_BODY_BYTES ? await party.bodies.take(bodyBytes, hangUp) : () => {}
    if (!forgetBody) return refuse(context)
    try {
      if (bodyBytes > 0 && bodyBytes <= MAX_HELD_BYTES) await receiveBody(incoming)
      const leave = await party.places.take(1, hangUp)
      if (!leave) return refuse(context)
      try {
        await Turns.of(context).next()
        await next()
      } finally {
        leave()
      }
    } finally {
      forgetBody()
    }
    party.watchReply(outgoing)
  }
}

class Party {
  readonly places: Room
  readonly bodies = new Room(MAX_HELD_BYTES, MAX_WAITING)
  /** Those that their clients have not read yet, with their bytes. The oldest comes first. */
  private readonly unread = new Map<ServerResponse, number>()
  private unreadBytes = 0

  constructor(name: string) {
    this.places = new Room(MAX_AT_WORK_OF.get(name) ?? MAX_AT_WORK, MAX_WAITING)
  }

  /** Cuts off the oldest when there are too many: whoever reads at all is done with a reply long before. */
  watchReply(reply: ServerResponse): void {
    reply.once('prefinish', () => {
      const bytes = reply.writableLength
      if (bytes === 0) return
      this.unread.set(reply, bytes)
      this.unreadBytes += bytes
      reply.once('close', () => this.forget(reply))
      for (const oldest of this.unread.keys()) {
        if (this.unreadBytes <= MAX_HELD_BYTES) return
        this.forget(oldest)
        oldest.destroy()
      }
    })
  }

  private forget(reply: ServerResponse): void {
    this.unreadBytes -= this.unread.get(reply) ?? 0
    this.unread.delete(reply)
  }
}

/** A body that doesn't tell its length counts as the longest. */
function bodyBytesOf({ req }: Context): number {
  if (req.method === 'GET' || req.method === 'HEAD') return 0
  return req.header('Transfer-Encoding') ? MAX_HELD_BYTES : Number(req.header('Content-Length') ?? 0)
}

/** A route refuses a body that is too long for it, by its length. One that has no end is cut off here. */
async function receiveBody(incoming: IncomingMessage): Promise<void> {
  const chunks: Buffer[] = []
  let bytes = 0
  for await (const chunk of incoming as AsyncIterable<Buffer>) {
    chunks.push(chunk)
    bytes += chunk.length
    // Leaving the loop closes the connection.
    if (bytes > MAX_HELD_BYTES) break
  }
  // Hono's server takes the body from here.
  Object.assign(incoming, { rawBody: Buffer.concat(chunks) })
}
