/*
 * Follows the operations event log over a server-sent event stream and hands its events to the
 * owner's callbacks. `start` opens a stream through `runStream`, which asks for what follows
 * `since`; frames pass through `handleFrame` and move the cursor, which is stored at each move. An
 * end or failure leads to `handleStreamEnd`, which sets the next attempt, or to `halt`, which ends
 * the run. `teardown` comes before a new stream or wait, so that at most one stream or one pending
 * reconnect is active. Callbacks go through `report`, which falls silent after `destroy`.
 */
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { fieldsOf, listOf, numericReading, scalarText, type Fields } from '#packages/core/records/readFields.ts'
import { SseStream, type StreamResponse } from '#packages/core/stream/SseStream.ts'
import {
  callOwner,
  connectionLimitOf,
  isConnectionLimit,
  jitter,
  statusOf,
  type ConnectionLimitInfo,
  type KeyValueStore,
  type StreamStatus,
} from '#packages/core/stream/streamClient.ts'
import type { SseFrame } from '#packages/core/wire/consumeSseBlocks.ts'
import { isWhole } from '#packages/core/wire/contract.ts'
import { MAX_EVENTS_PER_FRAME, type OperationsEvent, type OperationsEventsQuery } from '#packages/core/wire/events.ts'
import { loadCursor, storeCursor } from './storedCursor.ts'
import { WantedTopics } from './WantedTopics.ts'

const TOPICS_RESTART_MS = 1000
const RECONNECT_BASE_MS = 1000
const RECONNECT_MAX_MS = 60_000
/**
 * After this many waits in a row without a stream opening, the client rests for `DORMANT_MS` and
 * starts the count again.
 */
const RECONNECT_MAX_ATTEMPTS = 15
const DORMANT_MS = 60_000
/**
 * These error frames halt the client until `start`; other codes are logged and leave the stream
 * open.
 */
const AUTH_ERROR_CODES = ['auth_expired', 'entitlement_changed', 'unauthenticated']

const log = createLogger('OperationsEventsSSE')

export interface OperationsEventsOptions {
  /** Must reject, with the HTTP `status` where there is one, unless the service answers with a stream. */
  openStream: (query: OperationsEventsQuery, signal: AbortSignal) => Promise<StreamResponse>
  onMessage: (event: OperationsEvent) => void
  /** The scope of the stored cursor: the account's key. */
  namespace?: string | undefined
  /** These topics are always requested. */
  topics?: string[]
  store?: KeyValueStore | undefined
  /** The seeds replace the stored cursor. */
  seedSince?: number
  /**
   * Leaving this out keeps the stored epoch, while null discards it.
   */
  seedEpoch?: string | null
  onStatus?: (status: StreamStatus) => void
  onAuthFailure?: (reason: string) => void
  onConnectionLimit?: (info: ConnectionLimitInfo) => void
  onResyncRequired?: (reason: string) => void
  onForceLogout?: (payload: unknown) => void
  onCursorAdvanced?: (since: number, epoch: string | null) => void
}

export interface OperationsEventsDiagnostics {
  since: number
  nextDelayMs: number
  consecutiveRateLimited: number
  /**
   * The waits begun since a stream last opened, or since `start` or the end of a rest; a normal
   * end of a stream counts too.
   */
  consecutiveErrors: number
  /** The streams opened so far. */
  requestCount: number
  topics: string[]
  dormant: boolean
}

/**
 * The client of the operations service's business events. It keeps one stream open, and a cursor from which the next
 * stream continues. It reconnects for ever, with two exceptions: after an authentication failure it waits for
 * `start`, and after the connection limit it never starts again.
 */
export class OperationsEventsSSE {
  private readonly topics: WantedTopics
  private readonly reconnectTimer = new Timer()
  private readonly topicsRestart = new Timer()
  private stream: SseStream | undefined
  private requestedTopics = ''
  private since: number
  private epoch: string | null
  private status: StreamStatus = 'disconnected'
  private running = false
  private destroyed = false
  private connectionLimited = false
  /** Cleared when a stream opens. An owner answers the report with a new token and `start`, which must not loop. */
  private authFailureNotified = false
  private reconnectAttempt = 0
  private requestCount = 0

  constructor(private readonly options: OperationsEventsOptions) {
    const stored = loadCursor(options.store, options.namespace)
    this.since = isWhole(options.seedSince) ? options.seedSince : stored.since
    this.epoch = options.seedEpoch === undefined ? stored.epoch : options.seedEpoch
    this.topics = new WantedTopics(options.topics)
  }

  /**
   * Stays true while the client waits or rests between two streams.
   */
  get isPolling(): boolean {
    return this.running
  }

  start(): void {
    if (this.destroyed || this.connectionLimited || this.running) return
    this.running = true
    this.reconnectAttempt = 0
    this.runStream()
    // Comes after `runStream`, so that a status listener that calls `stop` finds the stream and
    // closes it.
    this.setStatus('connecting')
  }

  stop(): void {
    this.halt('stopped', 'disconnected')
  }

  destroy(): void {
    // Set before `halt`, so that the teardown reports nothing to the owner.
    this.destroyed = true
    this.halt('destroyed', this.status)
  }

  setTopics(topics: readonly string[]): void {
    this.changeTopics(() => this.topics.declare(topics))
  }

  subscribeTopics(topics: readonly string[]): void {
    this.changeTopics(() => this.topics.add(topics))
  }

  unsubscribeTopics(topics: readonly string[]): void {
    this.changeTopics(() => this.topics.remove(topics))
  }

  getTopics(): string[] {
    // The set is needed again after the renaming: `history` and `market:history` together give one
    // `history`. Sorting again keeps the joined text the same for the same topics.
    return [...new Set(this.topics.all.map((topic) => (topic === 'market:history' ? 'history' : topic)))].sort()
  }

  /** Only moves the cursor forward, so that a page whose stored cursor lags cannot pull the stream into a replay. */
  seedCursor(since: number, epoch: string | null): void {
    // Fills in an epoch only where none is known; a change of epoch is left to the frames.
    this.epoch ||= epoch || null
    if (!isWhole(since) || since <= this.since) return
    this.since = since
    this.storeCursor()
  }

  getDiagnostics(): OperationsEventsDiagnostics {
    return {
      since: this.since,
      nextDelayMs: 0,
      consecutiveRateLimited: 0,
      consecutiveErrors: this.reconnectAttempt,
      requestCount: this.requestCount,
      topics: this.getTopics(),
      dormant: this.reconnectTimer.isPending && this.reconnectAttempt >= RECONNECT_MAX_ATTEMPTS,
    }
  }

  /** Several changes in a row cause one restart, and none when they cancel out. */
  private changeTopics(change: () => void): void {
    const before = this.getTopics().join()
    change()
    // While stopped, the new topics are kept for the query that `start` builds.
    if (!this.running || this.getTopics().join() === before) return
    this.topicsRestart.start(TOPICS_RESTART_MS, () => {
      // Compared once more at the end of the second, because the change may have been undone, or a
      // reconnect may have asked for the new topics already.
      if (this.getTopics().join() === this.requestedTopics) return
      // Also clears a pending reconnect, which would otherwise open a second stream beside this
      // one.
      this.teardown('topics_changed')
      this.runStream()
    })
  }

  /**
   * The query is fixed here, so a cursor that moves later counts for the next stream. The caller
   * must have closed the previous one, because the field is overwritten.
   */
  private runStream(): void {
    const topics = (this.requestedTopics = this.getTopics().join())
    const query = { after: this.since, limit: MAX_EVENTS_PER_FRAME, ...(topics && { topics }) }
    this.stream = new SseStream('events sse', {
      open: (signal) => this.options.openStream(query, signal),
      onOpen: () => {
        this.reconnectAttempt = 0
        this.requestCount++
        this.authFailureNotified = false
        this.setStatus('connected')
      },
      onFrame: (frame) => this.handleFrame(frame),
      onEnd: (reason) => {
        if (reason === 'heartbeat_timeout') log.warn('events sse heartbeat timeout')
        this.handleStreamEnd(reason)
      },
      onFailure: (failure) => this.handleStreamFailure(failure),
    })
    this.stream.start()
  }

  private handleFrame({ event, data: text }: SseFrame): void {
    const data = fieldsOf(parseJson(text))
    if (event === 'hello') this.adoptEpoch(data['epoch'])
    else if (event === 'events') this.applyBatch(data)
    else if (event === 'error') {
      const code = scalarText(data['code']) ?? 'unknown'
      if (AUTH_ERROR_CODES.includes(code)) this.handleAuthFailure(code)
      else log.warn('events sse error frame', { code, message: data['message'] })
    }
  }

  private adoptEpoch(epoch: unknown): void {
    if (typeof epoch !== 'string' || !epoch || epoch === this.epoch) return
    const hasChanged = Boolean(this.epoch)
    this.epoch = epoch
    if (!hasChanged) return this.storeCursor()
    this.report('onResyncRequired', this.options.onResyncRequired, 'epoch_changed')
    // Goes back past the forward-only check, since numbers of the new epoch may be below the old
    // ones: from 900 a batch ending at 3 would be ignored.
    this.moveCursor(0)
  }

  /** The events are handed over before the cursor moves, so that an interruption repeats them and loses none. */
  private applyBatch(batch: Fields): void {
    const { onMessage, onForceLogout, onResyncRequired } = this.options
    this.adoptEpoch(batch['epoch'])
    for (const { type, payload } of listOf(batch['events']).map(fieldsOf)) {
      if (typeof type !== 'string') continue
      this.report('onMessage', onMessage, { type, payload })
      if (type === 'force_logout') this.report('onForceLogout', onForceLogout, payload)
    }
    const nextSince = numericReading(batch['nextSince'])
    // A listener may have destroyed the client during the loop, and then the store must stay as it
    // is. Text such as '7' is read as a number.
    if (!this.destroyed && isWhole(nextSince) && nextSince > this.since) this.moveCursor(nextSince)
    if (batch['resyncRequired']) this.report('onResyncRequired', onResyncRequired, 'resync_required')
  }

  private moveCursor(since: number): void {
    this.since = since
    this.storeCursor()
    this.report('onCursorAdvanced', () => this.options.onCursorAdvanced?.(since, this.epoch), undefined)
  }

  private storeCursor(): void {
    storeCursor(this.options.store, this.options.namespace, { since: this.since, epoch: this.epoch })
  }

  private handleStreamFailure(failure: unknown): void {
    if (statusOf(failure) === 401) return this.handleAuthFailure('unauthorized')
    if (isConnectionLimit(failure)) return this.handleConnectionLimit(connectionLimitOf(failure))
    log.warn('events sse stream error', { error: messageOf(failure) })
    this.handleStreamEnd('stream_error')
  }

  private handleAuthFailure(reason: string): void {
    // Halting first lets the owner call `start` from within the report; while `running` is true
    // that call does nothing.
    this.halt(reason, 'disconnected')
    if (this.authFailureNotified) return
    this.authFailureNotified = true
    this.report('onAuthFailure', this.options.onAuthFailure, reason)
  }

  private handleConnectionLimit(info: ConnectionLimitInfo): void {
    // Set before `halt`, whose status report could otherwise lead a listener to start again.
    this.connectionLimited = true
    this.halt('connection_limit', 'failed')
    const { retryAfterMs, detail } = info
    log.warn('events sse connection limit reached; realtime halted', { retryAfterMs, detail })
    this.report('onConnectionLimit', this.options.onConnectionLimit, info)
  }

  private handleStreamEnd(reason: string): void {
    this.teardown(reason)
    if (this.reconnectAttempt >= RECONNECT_MAX_ATTEMPTS) {
      this.reconnectTimer.start(DORMANT_MS, () => {
        this.reconnectAttempt = 0
        this.runStream()
      })
      // Reads as failed, although the client is still running and tries again after the rest.
      return this.setStatus('failed')
    }
    // The old count is the exponent: 0 gives 1000 ms, 5 gives 32 000 ms, and 6 would give 64 000
    // ms and is cut to 60 000, all before `jitter`.
    const delayMs = jitter(Math.min(RECONNECT_BASE_MS * 2 ** this.reconnectAttempt++, RECONNECT_MAX_MS))
    this.reconnectTimer.start(delayMs, () => this.runStream())
    this.setStatus('connecting')
  }

  private halt(reason: string, status: StreamStatus): void {
    this.running = false
    this.topicsRestart.clear()
    this.teardown(reason)
    // Last, because a listener may call `start` here, and a teardown after that would close the
    // new stream.
    this.setStatus(status)
  }

  private teardown(reason: string): void {
    this.reconnectTimer.clear()
    this.stream?.close(reason)
    this.stream = undefined
  }

  private setStatus(status: StreamStatus): void {
    if (status === this.status) return
    this.status = status
    this.report('onStatus', this.options.onStatus, status)
  }

  private report<Value>(name: string, callback: ((value: Value) => void) | undefined, value: Value): void {
    if (!this.destroyed) callOwner(log, name, callback, value)
  }
}
