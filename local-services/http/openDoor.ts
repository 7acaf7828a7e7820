import type { IncomingMessage, ServerResponse } from 'node:http'
import type { HttpBindings } from '@hono/node-server'
import type { Context, MiddlewareHandler } from 'hono'
import { delay } from '#packages/core/lifetime/abort.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { callerOf, nameParty } from './callerOf.ts'
import { Room } from './Room.ts'
import { Turns } from './turns.ts'

const READING_METHODS: ReadonlySet<string> = new Set(['GET', 'HEAD'])

/** Requests of an account at work. A browser sends six at a time. */
const MAX_AT_WORK = 32
/** The same for each party that stands for everybody without an account. */
const MAX_AT_WORK_OF = {
  visitors: 64,
  /** Of the data service. */
  marketVisitors: 64,
  /** The page's own files. Whoever has signed in needs them too, for each screen that is shown first. */
  pages: 64,
  /** An attempt only waits for its hash, for which the accounts take turns. */
  signingIn: 1000,
  /** Whoever renews a token waits for nobody's attempts to sign in, and so stays signed in. */
  renewing: 64,
  /** Those with an outdated token, who soon learn to renew it. */
  outdated: 64,
}
/** Beyond that, a party's requests are refused. */
const MAX_WAITING = 1000
/** A page that lacks one of its files doesn't open, and its requests are small. */
const MAX_WAITING_FOR_PAGES = 20_000
export const RETRY_AFTER_MS = 1000
const MAX_REFUSAL_DELAY_MS = 3000

/** A browser on this machine has read a reply by then. Later, somebody who waits for a place gets that of the reply. */
const MAX_UNHURRIED_MS = 1000

/** For all bodies of a party, from their first byte until they are answered. */
const MAX_BODY_BYTES = 64 * 2 ** 20
const UNREAD_BYTES_OF_PLACE = 2 * 2 ** 20
/** Shorter bodies are not counted, so that nobody who signs in waits for somebody else's large one. */
const SHORT_BODY_BYTES = 2 ** 14

export type SharedParty = keyof typeof MAX_AT_WORK_OF

interface Door {
  /** Names the account of a request, or a `SharedParty`. */
  findParty: (context: Context) => string | Promise<string>
  /** In which line of its party a request waits. The lines take turns. A long body isn't looked at, and counts as none. */
  findLine?: (context: Context, party: string, body: Buffer | undefined) => string
  /** Answers 429, with `RETRY_AFTER_MS`. */
  refuse: (context: Context) => Response
}

/**
 * Every request passes this door before any route, so that no party can hold up another: an account, the visitors, or
 * those who sign in. Addresses tell nothing, since every client is on this machine.
 *
 * A request takes one of its party's places once its body has arrived, and begins its work with a turn. It gives the
 * place back when the reply has been worked out, so an open stream holds none.
 */
export function openDoor({ findParty, findLine, refuse }: Door): MiddlewareHandler {
  const parties = new Map<string, Party>()
  return async (context, next) => {
    const name = await findParty(context)
    nameParty(context, name)
    const party = parties.get(name) ?? new Party(name)
    parties.set(name, party)

    const { incoming, outgoing } = context.env as HttpBindings
    const isReading = READING_METHODS.has(context.req.method)
    const caller = callerOf(context)
    // A page that is being closed sends its last changes and is gone. They are stored all the same.
    const hangUp = isReading ? caller.hangUp : undefined
    const bodyBytes = isReading ? 0 : bodyBytesOf(context)
    const forgetBody = bodyBytes > SHORT_BODY_BYTES ? await party.bodies.take(bodyBytes, caller) : () => {}
    let leave: Release | undefined
    try {
      const body = forgetBody && bodyBytes > 0 && bodyBytes <= MAX_BODY_BYTES ? await receiveBody(incoming) : undefined
      const line = findLine?.(context, name, bodyBytes <= SHORT_BODY_BYTES ? body : undefined)
      leave = forgetBody && (await party.enter({ hangUp, line }))
      if (leave) {
        await new Turns(name, hangUp).next()
        await next()
      }
    } finally {
      leave?.()
      forgetBody?.()
    }
    if (leave) return party.watchReply(outgoing)
    // Refused at once, a program would send thousands again at once, and leave no time for anybody else's. They are
    // spread, because those that have come together would come together again.
    await delay(RETRY_AFTER_MS + Math.random() * MAX_REFUSAL_DELAY_MS)
    return refuse(context)
  }
}

class Party {
  private readonly places: Room
  readonly bodies = new Room(MAX_BODY_BYTES, MAX_WAITING)
  /** With the places that they take, the oldest first. */
  private readonly unread = new Map<ServerResponse, number>()

  constructor(name: string) {
    const maxWaiting = name === ('pages' satisfies SharedParty) ? MAX_WAITING_FOR_PAGES : MAX_WAITING
    this.places = new Room(MAX_AT_WORK_OF[name as SharedParty] ?? MAX_AT_WORK, maxWaiting)
  }

  /** Returns what gives the place back. */
  enter(asking: { hangUp: AbortSignal | undefined; line: string | undefined }): Promise<Release | undefined> {
    const place = this.places.take(1, asking)
    this.cutOffUnread()
    return place
  }

  /** What the client has not read when the reply is complete takes places until it has, or until it is cut off. */
  watchReply(reply: ServerResponse): void {
    reply.once('prefinish', () => {
      const places = Math.ceil(reply.writableLength / UNREAD_BYTES_OF_PLACE)
      if (places === 0) return
      const free = this.places.occupy(places)
      const unhurried = setTimeout(() => {
        this.unread.set(reply, places)
        this.cutOffUnread()
      }, MAX_UNHURRIED_MS)
      reply.once('close', () => {
        clearTimeout(unhurried)
        this.unread.delete(reply)
        free()
      })
    })
  }

  /** While others wait for a place, the oldest replies that nobody reads give theirs up. */
  private cutOffUnread(): void {
    let missing = this.places.missing
    for (const [reply, places] of this.unread) {
      if (missing <= 0) return
      this.unread.delete(reply)
      reply.destroy()
      missing -= places
    }
  }
}

/** A body that doesn't tell its length counts as the longest. */
function bodyBytesOf({ req }: Context): number {
  return req.header('Transfer-Encoding') ? MAX_BODY_BYTES : Number(req.header('Content-Length') ?? 0)
}

/** A route refuses a body that is too long for it, by its length. One that has no end is cut off here. */
async function receiveBody(incoming: IncomingMessage): Promise<Buffer> {
  const chunks: Buffer[] = []
  let bytes = 0
  for await (const chunk of incoming as AsyncIterable<Buffer>) {
    chunks.push(chunk)
    bytes += chunk.length
    // Leaving the loop closes the connection.
    if (bytes > MAX_BODY_BYTES) break
  }
  // Hono's server takes the body from here.
  const rawBody = Buffer.concat(chunks)
  Object.assign(incoming, { rawBody })
  return rawBody
}
