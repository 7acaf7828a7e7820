import { getDesktopBridge } from '#app/platform/bridge/desktopBridge.ts'
import { isIpcErrorReply } from '#packages/core/desktop/HostBridge.ts'
import { MAX_QUOTES_PER_WINDOW, RELAY_MESSAGES, type RealtimeCustomMessage } from '#packages/core/desktop/realtime.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { WantedTopics } from '#packages/core/stream/events/WantedTopics.ts'
import { parseResyncRequest, parseMarketStreamFreshnessStatus } from '#packages/core/stream/market/marketRecords.ts'
import type { MarketStreamSubscription } from '#packages/core/stream/market/SubscribeRequests.ts'
import type { ConnectionLimitInfo, StreamStatus } from '#packages/core/stream/streamClient.ts'
import type { ReceivedEnvelope } from '#packages/core/wire/stream.ts'
import { currentUserId } from '#services/auth/credentials.ts'
import type { PollingHost, RealtimePollingHostOptions } from './RealtimePollingHost.ts'

/** A chart window may be faster than the main window after a change of account, and is refused until that has come. */
const REFUSED_RETRY_MS = 2000
/** The service sends these to every page of an account, but the host sends a window with topics nothing else. */
const ACCOUNT_TOPIC = 'app:*'
const MARKET_EVENT = /^(?:quote|bar|trade|depth|orderflow)\.(?:upsert|invalidate|append|replace|delta)$/

const log = createLogger('HostRelay')

/**
 * The page's way to live data on the desktop. The desktop host keeps one pair of streams for all windows, and each
 * window tells it what it wants. Tokens are the host's business, so no authentication failure arrives here.
 */
export class HostRelay implements PollingHost {
  private options: RealtimePollingHostOptions | undefined
  private topics = new WantedTopics()
  private subscription: MarketStreamSubscription | null = null
  private running = false
  private stopListening: Release | undefined
  private isSendQueued = false
  private readonly retry = new Timer()

  get isRunning(): boolean {
    return this.running
  }

  get isConfigured(): boolean {
    return this.options !== undefined
  }

  configure(options: RealtimePollingHostOptions): void {
    this.options = options
    this.topics = new WantedTopics()
    this.stopListening ??= this.listen()
  }

  start(): void {
    this.running = true
    this.queueSend()
  }

  updateSubscription(subscription: MarketStreamSubscription | null): void {
    this.subscription = subscription
    this.queueSend()
  }

  subscribeTopics(topics: readonly string[]): void {
    this.topics.add(topics)
    this.queueSend()
  }

  unsubscribeTopics(topics: readonly string[]): void {
    this.topics.remove(topics)
    this.queueSend()
  }

  /** The host sends a window that comes anew the latest of everything that it wants. */
  forceResync(reason: string): void {
    log.info('live data requested anew', { reason })
    void getDesktopBridge().realtimeDisconnect?.()
    this.queueSend()
  }

  reconnect(reason: string): void {
    this.forceResync(reason)
  }

  destroy(): void {
    const { realtimeDisconnect, realtimeReset } = getDesktopBridge()
    this.retry.clear()
    this.stopListening?.()
    this.stopListening = this.options = undefined
    this.subscription = null
    if (!this.running) return
    this.running = false
    void realtimeDisconnect?.()
    // Only the main window has it. The streams of the account that has left end for every window.
    void realtimeReset?.()
  }

  /** Subscription and topics often change together, and the host wants the whole demand each time. */
  private queueSend(): void {
    if (this.isSendQueued) return
    this.isSendQueued = true
    queueMicrotask(() => {
      this.isSendQueued = false
      if (this.running) void this.send()
    })
  }

  private async send(): Promise<void> {
    const accountKey = currentUserId()
    this.retry.clear()
    if (!accountKey) return void getDesktopBridge().realtimeDisconnect?.()
    const topics = new Set(this.topics.references)
    if (topics.size > 0) topics.add(ACCOUNT_TOPIC)
    const { instrumentIds = [], channelInstrumentIds = {}, instrumentIntervals = {} } = this.subscription ?? {}
    // Charts are what wants bars, trades and the like.
    const inCharts = [...Object.keys(instrumentIntervals), ...Object.values(channelInstrumentIds).flat()]
    const quotesFirstForCharts = [...new Set([...inCharts, ...instrumentIds])]
    const reply = await getDesktopBridge().realtimePollingUpdate?.({
      accountKey,
      quoteInstrumentIds: quotesFirstForCharts.slice(0, MAX_QUOTES_PER_WINDOW),
      barSeries: Object.entries(instrumentIntervals).flatMap(([instrumentId, intervals]) =>
        intervals.map((interval) => ({ instrumentId, interval, adjustment: 'raw' as const })),
      ),
      channelInstrumentIds,
      topics: [...topics],
    })
    if (this.running && isIpcErrorReply(reply)) this.retry.start(REFUSED_RETRY_MS, () => this.queueSend())
  }

  private listen(): Release {
    const bridge = getDesktopBridge()
    const stops = [
      bridge.onRealtimeCustomMsg?.((message) => this.hear(message)),
      bridge.onRealtimeNotification?.((payload) => this.options?.events.onMessage({ type: 'notification', payload })),
      bridge.onRealtimeForceLogout?.((payload) => this.options?.events.onForceLogout?.(payload)),
    ]
    return releaseAll(...stops.filter((stop) => stop !== undefined))
  }

  /** The host has checked the service's records, and passes them on as they came. */
  private hear({ type, payload }: RealtimeCustomMessage): void {
    if (!this.options) return
    const { market, events } = this.options
    if (MARKET_EVENT.test(type)) return market.onEvent(payload as ReceivedEnvelope)
    switch (type) {
      case RELAY_MESSAGES.marketStatus:
        return market.onStatus?.(payload as StreamStatus)
      case RELAY_MESSAGES.eventsStatus:
        return events.onStatus?.(payload as StreamStatus)
      case RELAY_MESSAGES.subscribed:
        return market.onSubscribed?.(payload)
      case RELAY_MESSAGES.freshness: {
        const status = parseMarketStreamFreshnessStatus(payload)
        return status && market.onFreshnessStatus?.(status)
      }
      case RELAY_MESSAGES.connectionLimit:
        return market.onConnectionLimit?.(payload as ConnectionLimitInfo)
      case RELAY_MESSAGES.resyncRequired: {
        const request = parseResyncRequest(payload)
        if (fieldsOf(payload)['channel'] === 'events') return events.onResyncRequired?.(request.reason)
        return market.onResyncRequired?.(request)
      }
      default:
        return events.onMessage({ type, payload })
    }
  }
}
