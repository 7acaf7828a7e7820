/*
 * Starts, stops and replaces the market data client and the business events client as one unit. A
 * caller configures first and then starts; a start without a pair logs a warning and changes
 * nothing. The events client has its own start and stop, while the market client is switched by
 * handing it the remembered subscription or null. Topics that the market client reports pass
 * through `configure`'s callback to the events client, and then to the caller's own callback.
 */
import { deviceStore } from '#app/platform/browserStores.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { OperationsEventsOptions } from '#packages/core/stream/events/OperationsEventsSSE.ts'
import { MarketDataSSE, type MarketDataSSEOptions } from '#packages/core/stream/market/MarketDataSSE.ts'
import type { MarketStreamSubscription } from '#packages/core/stream/market/SubscribeRequests.ts'
import { openOperationsEventsStreamWeb, pageMarketTransport } from './openStreams.ts'
import { OperationsEventsSharedClient } from './OperationsEventsSharedClient.ts'
import { onNetworkBack, pageVisibility } from './pageSignals.ts'

const log = createLogger('RealtimePollingHost')

export interface RealtimePollingHostOptions {
  /**
   * The caller can't choose `transport` here or `openStream` below, because `configure` supplies
   * both.
   */
  market: Omit<MarketDataSSEOptions, 'transport'>
  events: Omit<OperationsEventsOptions, 'openStream'>
}

/** What the page's live data needs of whoever holds the two streams: the page itself, or the desktop host. */
export interface PollingHost {
  readonly isRunning: boolean
  readonly isConfigured: boolean
  configure(options: RealtimePollingHostOptions): void
  start(): void
  updateSubscription(subscription: MarketStreamSubscription | null): void
  subscribeTopics(topics: readonly string[]): void
  unsubscribeTopics(topics: readonly string[]): void
  forceResync(reason: string): void
  reconnect(reason: string): void
  /** The host can be configured again afterwards. */
  destroy(): void
}

/**
 * A factory left out falls back to the real client in `configure`. A given one receives the
 * completed options, with store, transport and callbacks filled in.
 */
interface ClientFactories {
  createMarketClient?: (options: MarketDataSSEOptions) => MarketDataSSE
  createEventsClient?: (options: OperationsEventsOptions) => OperationsEventsSharedClient
}

/**
 * Owns the page's two stream clients. `configure` makes a new pair, after destroying the old one, so the page never
 * holds two streams of a kind. The subscription outlives the pair, and both resume when the network returns.
 */
export class RealtimePollingHost implements PollingHost {
  marketPolling: MarketDataSSE | undefined
  eventsPolling: OperationsEventsSharedClient | undefined
  private subscription: MarketStreamSubscription | null = null
  private running = false
  private unbindOnline: Release | undefined

  constructor(private readonly factories: ClientFactories = {}) {}

  get isRunning(): boolean {
    return this.running
  }

  get isConfigured(): boolean {
    // Testing one client is enough, since `configure` sets both and `teardown` clears both.
    return this.marketPolling !== undefined
  }

  configure({ market, events }: RealtimePollingHostOptions): void {
    const {
      createMarketClient = (options) => new MarketDataSSE(options),
      createEventsClient = (options) => new OperationsEventsSharedClient(options),
    } = this.factories
    // This must be read before `teardown`, which sets `running` to false. Otherwise a running host
    // would stay stopped after a new configuration.
    const wasRunning = this.running
    this.teardown()
    // The events client is made first, so it is already there when the market client reports
    // topics. The order inside the object matters too: `events` may replace the store named before
    // it, but not the `openStream` that follows it.
    this.eventsPolling = createEventsClient({
      store: deviceStore,
      ...events,
      openStream: openOperationsEventsStreamWeb,
    })
    this.marketPolling = createMarketClient({
      store: deviceStore,
      visibility: pageVisibility,
      ...market,
      transport: pageMarketTransport,
      // Standing after `...market`, this replaces the caller's callback, so it has to call that
      // one itself. It looks up `eventsPolling` on each call.
      onTopicsChanged: (topics) => {
        this.eventsPolling?.setTopics(topics)
        market.onTopicsChanged?.(topics)
      },
    })
    // `??=` keeps a single listener however often the host is configured. The listener reads the
    // current fields when it fires, so it also serves a later pair.
    this.unbindOnline ??= onNetworkBack(() => {
      if (!this.running) return
      log.info('network back online, resuming realtime polling')
      this.start()
    })
    if (wasRunning) this.start()
  }

  /**
   * Calling it while running is allowed, and the network listener relies on that: both clients get
   * their call again, and only the log line is skipped.
   */
  start(): void {
    if (!this.marketPolling || !this.eventsPolling) return log.warn('realtime polling host started before configure')
    if (!this.running) log.info('realtime polling host started')
    this.running = true
    this.eventsPolling.start()
    if (this.subscription) this.marketPolling.updateSubscription(this.subscription)
  }

  stop(): void {
    if (!this.running) return
    this.running = false
    log.info('realtime polling host stopped')
    this.eventsPolling?.stop()
    // Only the client loses the subscription. The field keeps it, so the next `start` can hand it
    // over again.
    this.marketPolling?.updateSubscription(null)
  }

  updateSubscription(subscription: MarketStreamSubscription | null): void {
    // It is stored even while stopped or not yet configured, and `start` passes it on later.
    this.subscription = subscription
    if (this.running) this.marketPolling?.updateSubscription(subscription)
  }

  subscribeTopics(topics: readonly string[]): void {
    this.eventsPolling?.subscribeTopics(topics)
  }

  unsubscribeTopics(topics: readonly string[]): void {
    this.eventsPolling?.unsubscribeTopics(topics)
  }

  forceResync(reason: string): void {
    this.marketPolling?.forceResync(reason)
  }

  reconnect(reason: string): void {
    // Unlike `forceResync`, this does nothing on a stopped host.
    if (this.running) this.marketPolling?.reconnect(reason)
  }

  getDiagnostics(): { configured: boolean; running: boolean; topics: string[]; hasSubscription: boolean } {
    return {
      configured: this.isConfigured,
      running: this.running,
      topics: this.eventsPolling?.getTopics() ?? [],
      hasSubscription: this.subscription !== null,
    }
  }

  destroy(): void {
    this.unbindOnline?.()
    this.unbindOnline = undefined
    this.teardown()
    this.subscription = null
  }

  /**
   * It leaves the subscription and the network listener alone, because `configure` needs both to
   * outlast the pair. Only `destroy` drops them.
   */
  private teardown(): void {
    this.running = false
    this.marketPolling?.destroy()
    this.eventsPolling?.destroy()
    this.marketPolling = this.eventsPolling = undefined
  }
}
