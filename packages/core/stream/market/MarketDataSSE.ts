/*
 * Turns one server-sent-event stream into parsed events and status reports for an owner.
 * `updateSubscription` opens the stream. The "connected" frame then creates the
 * `SubscribeRequests` that posts the subscription, so nothing is subscribed before that frame.
 * Event frames pass through `parseEnvelope` and `MarketResume.accept` before they reach `onEvent`,
 * and the positions recorded there go out with later subscribe requests. Lost streams end in
 * `handleStreamEnd`, which schedules a reconnect, while deliberate halts go through `stop`, which
 * prevents one. Owner callbacks may call back into the client, so fields are set before most
 * reports.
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
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import type {
  MarketResyncRequest,
  MarketStreamFreshnessStatus,
  MarketSubscribeRequest,
  ReceivedEnvelope,
} from '#packages/core/wire/stream.ts'
import { parseEnvelope, parseMarketStreamFreshnessStatus, parseResyncRequest } from './marketRecords.ts'
import { MarketResume } from './MarketResume.ts'
import { nextReconnectDelay, RECONNECT_BASE_MS, RECONNECT_MAX_MS } from './retries.ts'
import {
  desiredTopicsOf,
  SUBSCRIBE_MIN_INTERVAL_MS,
  SubscribeRequests,
  type MarketStreamCapabilities,
  type MarketStreamSubscription,
  type PageVisibility,
  type SubscribeRefusal,
} from './SubscribeRequests.ts'

const CONNECTED_TIMEOUT_MS = 10_000
const RECONNECT_MAX_ATTEMPTS = 15
const AUTH_ERROR_CODES = ['auth_expired', 'entitlement_changed']

const log = createLogger('MarketDataSSE')

export type MarketStreamStatus = StreamStatus

/** Both operations honour the signal, and fail with an `HttpError`. */
export interface MarketStreamTransport {
  openStream(path: string, signal: AbortSignal): Promise<StreamResponse>
  subscribe(path: string, body: MarketSubscribeRequest, signal: AbortSignal): Promise<unknown>
}

interface Reports {
  onEvent: ReceivedEnvelope
  onStatus: MarketStreamStatus
  onFreshnessStatus: MarketStreamFreshnessStatus
  /** "auth_expired", "entitlement_changed", "data_ticket_expired", or "unauthorized" for a refused stream. */
  onAuthFailure: string
  onResyncRequired: MarketResyncRequest
  /** The answer as it came. `parseSubscribedAck` reads it. */
  onSubscribed: unknown
  onConnectionLimit: ConnectionLimitInfo
  onCapabilities: MarketStreamCapabilities
  onTopicsChanged: string[]
}

type Callbacks = { [Name in keyof Reports]?: (value: Reports[Name]) => void }

/**
 * `onEvent` is declared again to make it required. The other callbacks stay optional.
 */
export interface MarketDataSSEOptions extends Callbacks {
  transport: MarketStreamTransport
  onEvent: (envelope: ReceivedEnvelope) => void
  store?: KeyValueStore | undefined
  resumeStorageKey?: string
  visibility?: PageVisibility | undefined
}

/**
 * The client of the data service's market stream. It holds one connection, keeps the service's subscription equal to
 * the owner's, hands over every event once, and reconnects with a back-off from where it stopped.
 *
 * It stops by itself in four ways. After 15 failed attempts it waits for `reconnect` or a subscription. After an
 * authentication error frame it waits for a subscription. After a rejected subscription it waits for a different
 * one. After the connection limit it never starts again. No operation throws.
 */
export class MarketDataSSE {
  private readonly resume: MarketResume
  private readonly reconnectTimer = new Timer()
  private readonly connectedTimeout = new Timer()
  private subscription: MarketStreamSubscription = {}
  /**
   * The sorted topics last reported, joined. It starts empty, so a first subscription without
   * topics reports nothing.
   */
  private reportedTopicKey = ''
  private terminalSubscribeFailureKey: string | undefined
  private stream: SseStream | undefined
  /** Exists from a stream's "connected" frame until its end. */
  private requests: SubscribeRequests | undefined
  private status: MarketStreamStatus = 'disconnected'
  /**
   * Stays true after the attempts run out, which is what lets `reconnect` revive the client. Only
   * `stop` clears it.
   */
  private running = false
  private destroyed = false
  private connectionLimited = false
  private reconnectAttempt = 0
  /**
   * Set by a "retry" frame and kept for later streams. A new connection resets the attempt count
   * but not this.
   */
  private reconnectBaseMs = RECONNECT_BASE_MS

  constructor(private readonly options: MarketDataSSEOptions) {
    this.resume = new MarketResume(options.store, options.resumeStorageKey)
  }

  /** Replaces the whole subscription. None, or a record without fields, releases the stream. */
  updateSubscription(subscription: MarketStreamSubscription | null | undefined): void {
    this.subscription = subscription ?? {}
    if (this.destroyed || this.connectionLimited) return
    // Offering the rejected subscription again changes nothing. Withdrawing it in between clears
    // the key, since "{}" differs, and the same subscription may then be tried again.
    if (this.terminalSubscribeFailureKey === subscriptionKey(this.subscription)) return
    this.terminalSubscribeFailureKey = undefined

    // Counts fields, not their contents: `{ topics: [] }` has one field and keeps the stream open.
    if (Object.keys(this.subscription).length === 0) {
      if (this.running) this.stop('unsubscribed', 'disconnected')
    } else {
      this.running = true
      // Does nothing while a stream exists or a back-off runs. Before the "connected" frame there
      // is no `requests` either, and `handleConnected` later sends whatever subscription is
      // current by then.
      this.ensureStream()
      this.requests?.scheduleSubscribe()
    }
    this.reportTopics()
  }

  /** Drops every resume position and subscribes again. */
  forceResync(reason: string): void {
    if (this.destroyed) return
    log.info('sse force resync', { reason })
    this.resume.forgetAll()
    // The stream stays open. The applied sequences are forgotten too, so events that the service
    // sends again are accepted instead of being dropped as repeats.
    this.requests?.scheduleSubscribe()
  }

  /** Replaces a stream that brings no data, or revives a client that gave up. A running back-off is left alone. */
  reconnect(reason: string): void {
    if (!this.running || this.reconnectTimer.isPending) return
    log.info('sse reconnect requested', { reason })
    // With the count still at 15, `handleStreamEnd` would report "failed" again instead of
    // scheduling a stream.
    this.reconnectAttempt = 0
    this.handleStreamEnd(reason)
  }

  destroy(): void {
    // Set first, because `report` is silent from then on. The owner hears nothing of its own
    // `destroy`.
    this.destroyed = true
    this.stop('destroyed', this.status)
  }

  private ensureStream(): void {
    if (this.stream || this.reconnectTimer.isPending) return
    const stream: SseStream = new SseStream('sse', {
      open: (signal) => this.options.transport.openStream(DATA_ROUTES.stream, signal),
      onOpen: () => this.armConnectedTimeout(),
      onFrame: (frame) => this.handleFrame(frame, stream),
      onEnd: (reason) => {
        if (reason === 'heartbeat_timeout') log.warn('sse heartbeat timeout')
        this.handleStreamEnd(reason)
      },
      onFailure: (failure) => this.handleStreamFailure(failure),
    })
    this.stream = stream
    stream.start()
    this.setStatus('connecting')
  }

  private armConnectedTimeout(): void {
    // Runs from the opened response to a usable "connected" frame. Without a connection id no
    // subscribe request can be built, so such a stream would stay open without a subscription.
    this.connectedTimeout.start(CONNECTED_TIMEOUT_MS, () => {
      log.warn('sse connected frame timeout')
      this.handleStreamEnd('connected_timeout')
    })
  }

  private handleFrame({ event, data: text }: SseFrame, stream: SseStream): void {
    const data = parseJson(text)
    switch (event) {
      case 'data':
        return this.acceptEnvelope(data)
      case 'batch':
        // The owner may end or replace the stream while handling one event of the batch. The rest
        // is then skipped without being recorded, so the resume positions do not run ahead of what
        // was handed over.
        for (const item of listOf(fieldsOf(data)['events'])) if (this.stream === stream) this.acceptEnvelope(item)
        return
      case 'connected':
        return this.handleConnected(fieldsOf(data), stream)
      case 'status': {
        const status = parseMarketStreamFreshnessStatus(data)
        return status && this.report('onFreshnessStatus', status)
      }
      case 'resync_required':
        return this.handleResyncRequired(parseResyncRequest(data))
      case 'error':
        return this.handleErrorFrame(fieldsOf(data))
      case 'retry':
        // Applies from the next scheduled reconnect. A back-off already running keeps its delay.
        if (isWhole(data, 1)) this.reconnectBaseMs = Math.min(data, RECONNECT_MAX_MS)
        return
      default:
    }
  }

  private acceptEnvelope(value: unknown): void {
    const envelope = parseEnvelope(value)
    // The position is recorded before the owner is called. If 41 was the last sequence of a shard
    // in this stream, another 41 is refused and 45 is accepted, after which a late 43 is refused.
    if (envelope && this.resume.accept(envelope)) callOwner(log, 'onEvent', this.options.onEvent, envelope)
  }

  private handleConnected({ connectionId, capabilities: offered }: Fields, stream: SseStream): void {
    // The timeout is left running here, so a frame without an id does not save the stream from
    // being replaced.
    if (typeof connectionId !== 'string' || !connectionId) return
    const capabilities = { exactBarSeries: fieldsOf(offered)['exactBarSeries'] === true }
    this.connectedTimeout.clear()
    // Reset here and not when the response opens, so that streams which open but never connect
    // still climb the back-off and reach the limit.
    this.reconnectAttempt = 0
    // A stream may send "connected" more than once. The earlier instance must not send or report
    // anything further.
    this.requests?.dispose()
    this.requests = new SubscribeRequests({
      connectionId,
      capabilities,
      resume: this.resume,
      visibility: this.options.visibility,
      currentSubscription: () => this.subscription,
      post: (body) => this.options.transport.subscribe(DATA_ROUTES.subscribe, body, stream.signal),
      onAnswer: (answer) => this.report('onSubscribed', answer),
      onRefusal: (refusal, failure) => this.handleSubscribeRefusal(refusal, failure),
    })
    this.requests.scheduleSubscribe()
    this.report('onCapabilities', capabilities)
    // The owner may have withdrawn the subscription during `onCapabilities`. Without the check,
    // "connected" would overwrite the "disconnected" just reported.
    if (this.stream === stream) this.setStatus('connected')
  }

  private handleResyncRequired(request: MarketResyncRequest): void {
    const mustRestart = request.action === 'restart_without_resume'
    // An empty or absent shard list counts as all shards. With shards `[3]` and another action,
    // only the positions of shard 3 go and the revisions stay.
    if (request.shards?.length && !mustRestart) this.resume.forgetShards(request.shards)
    else this.resume.forgetAll()
    this.report('onResyncRequired', request)
    if (mustRestart) this.handleStreamEnd('resync_restart_without_resume')
  }

  private handleErrorFrame(frame: Fields): void {
    const code = scalarText(frame['code']) ?? 'unknown'
    if (AUTH_ERROR_CODES.includes(code)) {
      // The client stops first, so that an owner may answer the report with a new subscription.
      this.stop(code, 'disconnected')
      return this.report('onAuthFailure', code)
    }
    log.warn('sse error frame', { code, message: frame['message'] })
    if (code === 'subscribe_rate_limited') {
      // A missing or zero reading falls back to 1050 ms. `scheduleSubscribe` takes the longer
      // wait: with 3000 asked and the last request 200 ms ago, the spacing is 850 and the request
      // waits 3000.
      this.requests?.scheduleSubscribe(numericReading(frame['retryAfterMs']) || SUBSCRIBE_MIN_INTERVAL_MS)
    } else if (frame['action'] === 'resubscribe') this.requests?.requestResubscribe()
  }

  private handleSubscribeRefusal(refusal: SubscribeRefusal, failure: unknown): void {
    switch (refusal) {
      case 'unauthenticated':
        // The stream stays open and this refusal schedules no retry. A later `updateSubscription`
        // or `forceResync` sends the request again.
        return this.report('onAuthFailure', 'data_ticket_expired')
      case 'connectionGone':
        return this.handleStreamEnd('unknown_connection')
      case 'connectionLimit':
        return this.handleConnectionLimit(connectionLimitOf(failure))
      case 'rejected': {
        const { status, code } = fieldsOf(failure)
        log.warn('sse subscribe rejected; realtime halted', { status, code, error: messageOf(failure) })
        this.terminalSubscribeFailureKey = subscriptionKey(this.subscription)
        return this.stop('subscribe_rejected', 'failed')
      }
    }
  }

  private handleStreamFailure(failure: unknown): void {
    if (isConnectionLimit(failure)) return this.handleConnectionLimit(connectionLimitOf(failure))
    log.warn('sse stream error', { error: messageOf(failure) })
    // The back-off is set up before the report, so an owner that withdraws the subscription in
    // `onAuthFailure` also cancels the reconnect.
    this.handleStreamEnd('stream_error')
    // Only the owner knows whether a token can be had. If none can, it withdraws the subscription.
    if (statusOf(failure) === 401) this.report('onAuthFailure', 'unauthorized')
  }

  private handleStreamEnd(reason: string): void {
    // An end that arrives after `stop` must not bring the stream back.
    if (!this.running) return
    this.teardownStream(reason)
    // Counts 0 to 14 each schedule a reconnect; an end that finds 15 reports "failed" and leaves
    // no timer pending.
    if (this.reconnectAttempt >= RECONNECT_MAX_ATTEMPTS) return this.setStatus('failed')
    const delay = jitter(nextReconnectDelay(this.reconnectAttempt++, this.reconnectBaseMs))
    log.info('sse reconnect scheduled', { reason, attempt: this.reconnectAttempt, delay })
    // Started before the status report, so that an owner which updates its subscription in
    // `onStatus` finds the back-off pending and does not open a stream early.
    this.reconnectTimer.start(delay, () => this.ensureStream())
    this.setStatus('connecting')
  }

  private handleConnectionLimit(info: ConnectionLimitInfo): void {
    // Set before `stop` reports "failed", so that a subscription given in answer to that status is
    // only stored.
    this.connectionLimited = true
    this.stop('connection_limit', 'failed')
    log.warn('sse connection limit reached; realtime halted', { retryAfterMs: info.retryAfterMs, detail: info.detail })
    this.report('onConnectionLimit', info)
  }

  private stop(reason: string, status: MarketStreamStatus): void {
    this.running = false
    this.reconnectTimer.clear()
    this.teardownStream(reason)
    // Comes last, when timer and stream are gone, so an owner may start anew from within the
    // callback.
    this.setStatus(status)
  }

  private teardownStream(reason: string): void {
    this.connectedTimeout.clear()
    // Disposed before the stream closes, so that a request failing because of the close is neither
    // retried nor reported as a refusal.
    this.requests?.dispose()
    this.stream?.close(reason)
    this.requests = this.stream = undefined
  }

  private reportTopics(): void {
    const topics = desiredTopicsOf(this.subscription)
    // Topics arrive sorted and without duplicates: `['b', 'a', 'b']` and `['a', 'b']` both give
    // "a,b" and cause one report.
    if (topics.join() === this.reportedTopicKey) return
    this.reportedTopicKey = topics.join()
    this.report('onTopicsChanged', topics)
  }

  private setStatus(status: MarketStreamStatus): void {
    if (status === this.status) return
    this.status = status
    this.report('onStatus', status)
  }

  private report<Name extends keyof Reports>(name: Name, value: Reports[Name]): void {
    const callbacks: Callbacks = this.options
    if (!this.destroyed) callOwner(log, name, callbacks[name], value)
  }
}

/** Two subscriptions are the same when their owner built them alike, the order of the fields included. */
export function subscriptionKey(subscription: MarketStreamSubscription | null | undefined): string {
  // The order inside lists counts as well, so `['a', 'b']` and `['b', 'a']` differ here although
  // `reportTopics` treats them as equal.
  return subscription ? JSON.stringify(subscription) : ''
}
