import type { Release } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { asStringList, fieldsOf } from '#packages/core/records/readFields.ts'
import { isConnectionLimit, retryAfterMsOf, statusOf } from '#packages/core/stream/streamClient.ts'
import { SCOPED_CHANNEL_KEYS, type MarketSubscribeRequest, type StreamChannel } from '#packages/core/wire/stream.ts'
import { isPollingFallbackReason } from './marketRecords.ts'
import { emptyResume, type MarketResume } from './MarketResume.ts'
import { isClosedConnectionSubscribeError, isRetryableSubscribeError, nextSubscribeRetryDelay } from './retries.ts'

/** The service allows one request a second. The rest is a margin for the network. */
export const SUBSCRIBE_MIN_INTERVAL_MS = 1050
const RESUBSCRIBE_BACKOFF_RESET_MS = 300_000
const DENIED_RETRY_MS = 300_000
const MARKET_SSE_FEATURES = ['orderflow-delta']

const log = createLogger('MarketDataSSE')

/** All that the owner wants of the stream. */
export interface MarketStreamSubscription {
  instrumentIds?: string[]
  channels?: string[]
  channelInstrumentIds?: Partial<Record<StreamChannel, string[]>>
  intervals?: string[]
  symbols?: string[]
  topics?: string[]
  /** The exact bar series, for a service that offers them. */
  instrumentIntervals?: Record<string, string[]>
}

export interface MarketStreamCapabilities {
  exactBarSeries: boolean
}

export interface PageVisibility {
  isPageHidden(): boolean
  onChange(listener: () => void): Release
}

/** Why a request failed, when trying it again on this connection would not help. */
export type SubscribeRefusal = 'unauthenticated' | 'connectionGone' | 'connectionLimit' | 'rejected'

interface SubscribeContext {
  connectionId: string
  capabilities: MarketStreamCapabilities
  resume: MarketResume
  visibility: PageVisibility | undefined
  currentSubscription(): MarketStreamSubscription
  post(body: MarketSubscribeRequest): Promise<unknown>
  onAnswer(answer: unknown): void
  onRefusal(refusal: SubscribeRefusal, failure: unknown): void
}

/**
 * The subscribe requests of one connection. Every request carries the whole subscription as it is at that moment, so
 * a burst of changes costs one request. At most one is in flight. A new connection gets a new instance, which is why
 * no back-off and no late answer carries over to it.
 */
export class SubscribeRequests {
  private readonly timer = new Timer()
  private readonly deniedRetry = new Timer()
  private stopWaitingForPage: Release | undefined
  private isDisposed = false
  private subscribing = false
  private subscribeQueued = false
  private lastSubscribeAt = -Infinity
  private subscribeFailureAttempt = 0
  private resubscribeAttempt = 0
  private lastResubscribeFrameAt = -Infinity
  private omitResumeOnNextSubscribe = false

  constructor(private readonly context: SubscribeContext) {}

  /** Replaces a pending request, so a new subscription cuts a retry delay short. */
  scheduleSubscribe(extraDelayMs = 0): void {
    if (this.isDisposed) return
    // The upper bound guards against a clock that was set back since the last request.
    const spacingMs = Math.min(this.lastSubscribeAt + SUBSCRIBE_MIN_INTERVAL_MS - Date.now(), SUBSCRIBE_MIN_INTERVAL_MS)
    this.timer.start(Math.max(spacingMs, extraDelayMs, 0), () => void this.sendSubscribe())
  }

  /**
   * The service has released feeds and asks for the subscription again. It cannot replay them, so resume positions
   * would only make it demand a reload of every chart. Several such frames in a row cost one step of the back-off.
   */
  requestResubscribe(): void {
    this.omitResumeOnNextSubscribe = true
    if (this.timer.isPending) return
    if (Date.now() - this.lastResubscribeFrameAt > RESUBSCRIBE_BACKOFF_RESET_MS) this.resubscribeAttempt = 0
    this.lastResubscribeFrameAt = Date.now()
    const delay = nextSubscribeRetryDelay(this.resubscribeAttempt++)
    log.info('sse resubscribe requested by server', { attempt: this.resubscribeAttempt, delay })
    this.scheduleSubscribe(delay)
  }

  dispose(): void {
    this.isDisposed = true
    this.timer.clear()
    this.clearDeniedRetry()
  }

  private async sendSubscribe(): Promise<void> {
    this.subscribeQueued = this.subscribing
    if (this.subscribing) return
    const omitsResume = this.omitResumeOnNextSubscribe
    this.omitResumeOnNextSubscribe = false
    this.subscribing = true
    this.lastSubscribeAt = Date.now()
    try {
      const answer = await this.context.post(this.buildRequest(omitsResume))
      if (!this.isDisposed) this.handleAnswer(answer)
    } catch (failure) {
      if (!this.isDisposed) this.handleFailure(failure, omitsResume)
    }
    this.subscribing = false
    if (this.subscribeQueued && !this.timer.isPending) this.scheduleSubscribe()
  }

  private buildRequest(omitsResume: boolean): MarketSubscribeRequest {
    const { connectionId, capabilities, resume } = this.context
    const subscription = this.context.currentSubscription()
    const { instrumentIds = [], channelInstrumentIds = {}, instrumentIntervals = {} } = subscription
    const pruned = resume.pruneTo([...instrumentIds, ...Object.values(channelInstrumentIds).flat()])
    const { sequences, cursors, revisions } = omitsResume ? emptyResume() : pruned
    // The service refuses a request that narrows quotes or bars to some instruments.
    const scoped = SCOPED_CHANNEL_KEYS.flatMap((key) =>
      channelInstrumentIds[key]?.length ? [[key, channelInstrumentIds[key]] as const] : [],
    )
    return {
      connectionId,
      instrumentIds,
      channels: [...new Set(subscription.channels)].sort(),
      ...(scoped.length > 0 && { channelInstrumentIds: Object.fromEntries(scoped) }),
      intervals: subscription.intervals ?? [],
      symbols: subscription.symbols ?? [],
      topics: desiredTopicsOf(subscription),
      batch: false,
      features: MARKET_SSE_FEATURES,
      lastSequences: sequences,
      lastCursors: cursors,
      lastRevisions: revisions,
      ...(capabilities.exactBarSeries && Object.keys(instrumentIntervals).length > 0 && { instrumentIntervals }),
    }
  }

  private handleAnswer(answer: unknown): void {
    this.subscribeFailureAttempt = 0
    this.armDeniedRetry(answer)
    this.context.onAnswer(answer)
  }

  private handleFailure(failure: unknown, omittedResume: boolean): void {
    const refusal = refusalOf(failure)
    if (refusal) return this.context.onRefusal(refusal, failure)
    this.omitResumeOnNextSubscribe ||= omittedResume
    const delay = Math.max(nextSubscribeRetryDelay(this.subscribeFailureAttempt++), retryAfterMsOf(failure))
    log.warn('sse subscribe failed', { error: messageOf(failure), attempt: this.subscribeFailureAttempt, delay })
    this.scheduleSubscribe(delay)
  }

  /** Every answer replaces the whole picture, so one without such a refusal leaves no retry pending. */
  private armDeniedRetry(answer: unknown): void {
    this.clearDeniedRetry()
    const reasons = Object.values(fieldsOf(fieldsOf(answer)['deniedReasons']))
    if (reasons.some(isPollingFallbackReason)) this.deniedRetry.start(DENIED_RETRY_MS, () => this.runDeniedRetry())
  }

  private runDeniedRetry(): void {
    const { visibility } = this.context
    if (visibility?.isPageHidden()) {
      this.stopWaitingForPage ??= visibility.onChange(() => this.runDeniedRetry())
      return
    }
    this.clearDeniedRetry()
    log.info('sse resubscribing to retry capacity-denied instruments')
    this.omitResumeOnNextSubscribe = true
    this.scheduleSubscribe()
  }

  private clearDeniedRetry(): void {
    this.deniedRetry.clear()
    this.stopWaitingForPage?.()
    this.stopWaitingForPage = undefined
  }
}

export function desiredTopicsOf(subscription: MarketStreamSubscription | null | undefined): string[] {
  return [...new Set(asStringList(subscription?.topics))].sort()
}

function refusalOf(failure: unknown): SubscribeRefusal | undefined {
  if (statusOf(failure) === 401 || fieldsOf(failure)['code'] === 'AUTH_REQUIRED') return 'unauthenticated'
  if (isClosedConnectionSubscribeError(failure)) return 'connectionGone'
  if (isConnectionLimit(failure)) return 'connectionLimit'
  return isRetryableSubscribeError(failure) ? undefined : 'rejected'
}
