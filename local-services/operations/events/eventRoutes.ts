import { clearImmediate, setImmediate } from 'node:timers'
import { callerOf, type Caller } from '#local-services/http/callerOf.ts'
import type { Query } from '#local-services/http/readRequest.ts'
import { SseOutlet } from '#local-services/http/SseOutlet.ts'
import { every } from '#local-services/http/turns.ts'
import type { Session } from '#local-services/operations/accounts/Sessions.ts'
import type { Api } from '#local-services/operations/api/Api.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import type { SessionEndCode } from '#packages/core/accounts/errorCodes.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import {
  MAX_EVENTS_PER_FRAME,
  wantsEventType,
  type OperationsEvent,
  type OperationsEventsFrames,
} from '#packages/core/wire/events.ts'
import { NEWS_EVENT_TYPE, type NewsItem } from '#packages/core/wire/news.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'

export const HEARTBEAT_MS = 15_000
/** The windows of a browser share one. */
const MAX_STREAMS_OF_ACCOUNT = 32
const RETRY_AFTER_MS = 30_000
const MAX_UNREAD_BYTES = 2 ** 20
/** Characters. A frame stays far below the unread limit, so that even a reader who is cut off has moved on. */
const FULL_FRAME_LENGTH = 2 ** 16

const log = createLogger('Events')

export function addEventRoutes(api: Api, operations: Operations): void {
  const streams = new Set<EventStream>()
  operations.own(() => streams.forEach((stream) => stream.dispose()))
  api.signedIn('GET', OPERATIONS_ROUTES.events, ({ session, query, context }) => {
    // HEAD comes here too, and its stream would never be read.
    if (context.req.method !== 'GET') throw new Failure('NOT_FOUND')
    const held = [...streams].filter(({ account }) => account === session.userId).length
    if (held >= MAX_STREAMS_OF_ACCOUNT) {
      throw new Failure('TOO_MANY_STREAMS', {
        details: { limit: MAX_STREAMS_OF_ACCOUNT },
        retryAfterMs: RETRY_AFTER_MS,
      })
    }
    const stream = new EventStream(operations, session, query, callerOf(context))
    streams.add(stream)
    stream.own(() => streams.delete(stream))
    return stream.toResponse()
  })
}

/**
 * One client's stream. It reads stored and live events alike from the log, one frame for each turn of the event loop.
 * News comes straight from the markets.
 */
class EventStream extends SseOutlet<OperationsEventsFrames> {
  private readonly limit: number
  private readonly topics: string[]
  /** Every event of the account up to this number has been sent or left out. */
  private cursor: number
  private nextFrame: NodeJS.Immediate | undefined

  constructor(
    private readonly operations: Operations,
    private readonly session: Session,
    query: Query,
    caller: Caller,
  ) {
    super(caller, MAX_UNREAD_BYTES)
    const { events, sessions } = operations
    const after = wholeNumberOf(query['after']) ?? 0
    this.cursor = after > 0 ? Math.min(after, events.newest) : events.newest
    this.limit = clamp(wholeNumberOf(query['limit']) ?? MAX_EVENTS_PER_FRAME, 1, MAX_EVENTS_PER_FRAME)
    this.topics = (query['topics'] ?? '').split(',').flatMap((topic) => topic.trim() || [])

    this.own(() => clearImmediate(this.nextFrame))
    this.own(events.onPublished((account) => account === session.userId && this.scheduleFrame()))
    this.own(sessions.onEnded((id, cause) => id === session.id && this.send(() => this.signOut(cause))))
    if (this.topics.length > 0 && wantsEventType(this.topics, NEWS_EVENT_TYPE)) {
      this.own(operations.news.onItem((item) => this.send(() => this.putNews(item))))
    }
    this.own(every(HEARTBEAT_MS, () => this.send(() => this.beat())))
    this.send(() => {
      this.put('hello', { epoch: events.epoch })
      this.putFrame()
    })
  }

  get account(): string {
    return this.session.userId
  }

  private scheduleFrame(): void {
    if (this.isDisposed) return
    this.nextFrame ??= setImmediate(() => {
      this.nextFrame = undefined
      this.send(() => this.putFrame())
    })
  }

  private putFrame(): void {
    const eventLog = this.operations.events
    const resyncRequired = eventLog.hasDeletedAfter(this.cursor) || undefined
    const stored = eventLog.readAfter(this.session.userId, this.cursor, this.limit)
    const events: OperationsEvent[] = []
    let length = 0
    for (const { seq, type, payload } of stored) {
      if (length >= FULL_FRAME_LENGTH) break
      length += payload.length
      this.cursor = seq
      if (wantsEventType(this.topics, type)) events.push({ type, payload: JSON.parse(payload) })
    }
    if (stored.length === this.limit || length >= FULL_FRAME_LENGTH) this.scheduleFrame()
    else this.cursor = eventLog.newest
    this.put('events', { epoch: eventLog.epoch, events, nextSince: this.cursor, resyncRequired })
  }

  /** News is not in the log, so it leaves the cursor where it is. */
  private putNews(item: NewsItem): void {
    const events = [{ type: NEWS_EVENT_TYPE, payload: item }]
    this.put('events', { epoch: this.operations.events.epoch, events, nextSince: this.cursor })
  }

  /** Nobody announces that a session has expired, so each heartbeat looks. */
  private beat(): void {
    const cause = this.operations.sessions.endCauseOf(this.session.id)
    if (cause) this.signOut(cause)
    else this.putHeartbeat()
  }

  private signOut(reason: SessionEndCode): void {
    const events = [{ type: 'force_logout', payload: { reason } }]
    this.put('events', { epoch: this.operations.events.epoch, events, nextSince: this.cursor })
    this.put('error', { code: 'auth_expired', message: 'The session has ended.' })
    this.flush()
    this.dispose()
  }

  /** A stream that fails is ended. Its client then comes back with its cursor, and misses nothing. */
  private send(write: () => void): void {
    try {
      write()
      this.flush()
    } catch (error) {
      log.error('A stream failed', error)
      this.dispose()
    }
  }
}

function wholeNumberOf(text: string | undefined): number | undefined {
  return text && /^\d+$/.test(text) ? Number(text) : undefined
}
