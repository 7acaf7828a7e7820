// Both services share one thread. Long work therefore runs in short turns, between which the event loop serves
// sockets and timers. Only one turn runs in each round of the loop, however many pieces of work are waiting, and the
// parties for which they run take turns too.
import type { Server } from 'node:net'
import { setImmediate } from 'node:timers'
import type { Context } from 'hono'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { callerOf, partyOf } from './callerOf.ts'
import { FairQueue } from './FairQueue.ts'

const log = createLogger('Services')

const TURN_MS = 5
/** The next turn waits no longer than this for new connections. */
const MAX_ACCEPTING_MS = 20

/** The party of the services' own work. */
export const SERVICES = 'services'

/** A stream's tick is urgent. The two kinds alternate, so that neither can starve the other. */
type Urgency = 'urgent' | 'ordinary'

const waiting: Record<Urgency, FairQueue<() => void>> = { urgent: new FairQueue(), ordinary: new FairQueue() }
let lastServed: Urgency = 'ordinary'

let hasNewConnection = false
let acceptingSinceMs: number | undefined

/** The turns of one piece of work. Its loop says `if (turns.isOver) await turns.next()` between any two steps. */
export class Turns {
  private endMs = performance.now() + TURN_MS

  /** The party is the account that has asked for the work. */
  constructor(
    readonly party = SERVICES,
    private readonly hangUp?: AbortSignal,
  ) {}

  static of(context: Context): Turns {
    return new Turns(partyOf(context), callerOf(context).hangUp)
  }

  get isOver(): boolean {
    return performance.now() >= this.endMs
  }

  /** Throws when the client has left meanwhile, which ends the work. */
  async next(urgency: Urgency = 'ordinary'): Promise<void> {
    if (!isAnybodyWaiting()) setImmediate(serveOne)
    await new Promise<void>((resolve) => waiting[urgency].push(this.party, resolve))
    this.hangUp?.throwIfAborted()
    this.endMs = performance.now() + TURN_MS
  }

  /** Runs work that pauses by itself, and returns its result. */
  async run<Result>(steps: Generator<undefined, Result>): Promise<Result> {
    for (let step = steps.next(); ; step = steps.next()) {
      if (step.done) return step.value
      if (this.isOver) await this.next()
    }
  }

  async map<Item, Result>(items: Iterable<Item>, step: (item: Item) => Result): Promise<Result[]> {
    const results: Result[] = []
    for (const item of items) {
      results.push(step(item))
      if (this.isOver) await this.next()
    }
    return results
  }
}

/** A run that fails, as on a full disk, is reported, and the next one comes in its time. Uncaught, it would end the process. */
export function every(intervalMs: number, run: () => void): Release {
  const timer = setInterval(() => {
    try {
      run()
    } catch (error) {
      log.error('A repeated step failed', error)
    }
  }, intervalMs)
  return () => clearInterval(timer)
}

/**
 * Node accepts one connection in each round of the event loop. With a turn in every round, a client would wait for
 * seconds behind another's thousand connections, so the next turn waits until all have been accepted, if that is soon.
 */
export function acceptBetweenTurns(server: Server): void {
  server.on('connection', () => (hasNewConnection = true))
}

function isAnybodyWaiting(): boolean {
  return !waiting.urgent.isEmpty || !waiting.ordinary.isEmpty
}

function serveOne(): void {
  if (hasNewConnection) {
    hasNewConnection = false
    acceptingSinceMs ??= performance.now()
    if (performance.now() < acceptingSinceMs + MAX_ACCEPTING_MS) return void setImmediate(serveOne)
  }
  acceptingSinceMs = undefined
  const other = lastServed === 'urgent' ? 'ordinary' : 'urgent'
  if (!waiting[other].isEmpty) lastServed = other
  waiting[lastServed].shift()!()
  if (isAnybodyWaiting()) setImmediate(serveOne)
}
