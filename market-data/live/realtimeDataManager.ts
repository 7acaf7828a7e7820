import { resolveInstrumentId, type InstrumentResolver } from '#market-data/instruments/resolveInstrument.ts'
import { isSuspendedAt } from '#market-data/quotes/isSuspendedAt.ts'
import { ingestQuote, selectQuote } from '#market-data/quotes/quotesStore.ts'
import { isSameInstrument } from '#packages/core/instruments/isSameInstrument.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { Listeners } from '#packages/core/lifetime/Listeners.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { getMarketSessionStatus } from '#packages/core/markets/sessions/getMarketSessionStatus.ts'
import type { Quote } from '#packages/core/quotes/Quote.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import type { ConnectionLimitInfo } from '#packages/core/stream/streamClient.ts'
import { forceLogoutNoticeText } from '#services/auth/authEvents.ts'
import { isSignedIn } from '#services/auth/credentials.ts'
import { isDesktopHost } from '#services/config/shell.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { HostRelay } from '#services/live/HostRelay.ts'
import { onNetworkBack, pageVisibility } from '#services/live/pageSignals.ts'
import {
  RealtimePollingHost,
  type PollingHost,
  type RealtimePollingHostOptions,
} from '#services/live/RealtimePollingHost.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isExternalFeedSymbol } from '#state/workspace/externalFeeds.ts'
import { EventRouter } from './events/EventRouter.ts'
import { haltRealtimeForConnectionLimit, onRealtimeTransportChange } from './liveStatus.ts'
import { LiveTransport } from './LiveTransport.ts'
import { StreamHealthWatch } from './StreamHealthWatch.ts'
import { StreamState, type ConnectionState } from './StreamState.ts'
import { Subscriptions, type ScopedChannel } from './Subscriptions.ts'

/** A chart that changes its instrument has no demand for a moment. The stream outlasts that. */
export const IDLE_DISCONNECT_MS = 5000

const log = createLogger('RealtimeDataManager')

interface RealtimeCallbacks {
  onQuote?: (quote: Quote) => void
  onStateChange?: (state: ConnectionState) => void
  onDataStateChange?: (state: ConnectionState) => void
  /** An instrument's identifier could not be resolved. */
  onError?: (error: Error) => void
}

type ListenerSets = EventRouter['listeners'] & StreamState['listeners']
type ListenerOf<Name extends keyof ListenerSets> = Parameters<ListenerSets[Name]['add']>[0]

/**
 * The one place where screens ask for live data. They subscribe instruments and topics, with counted references, and
 * add listeners; every `add…Listener` returns its release, and a listener that throws is logged and harms nobody.
 *
 * Nothing is opened before the first use. From then on subscriptions outlive lost connections, expired tokens and
 * changes of account, so a screen subscribes once and need not watch any of these. Only the account's connection
 * limit ends live data, until the page is loaded again.
 */
export class RealtimeDataManager {
  private readonly subscriptions: Subscriptions
  private readonly router: EventRouter
  private readonly stream: StreamState
  private readonly transport: LiveTransport
  private readonly health: StreamHealthWatch
  private readonly errorListeners = new Listeners<[Error]>('error', log)
  private readonly disconnectTimer = new Timer()
  private releaseCallbacks: Release | undefined
  /** Present from the first use until `destroy`. */
  private unbindPage: Release | undefined
  private isSyncQueued = false

  constructor(
    private readonly host: PollingHost = isDesktopHost() ? new HostRelay() : new RealtimePollingHost(),
    resolver: InstrumentResolver = resolveInstrumentId,
  ) {
    this.subscriptions = new Subscriptions({
      resolveInstrumentId: resolver,
      onChange: () => this.queueSync(),
      onRelease: (instrumentId) => this.router.forgetInstrument(instrumentId),
      onError: (error) => this.errorListeners.emit(error),
    })
    this.stream = new StreamState(this.subscriptions)
    this.router = new EventRouter(this.subscriptions, (kind) => this.stream.recordData(kind))
    this.transport = new LiveTransport(host, this.buildPollingHostOptions())
    this.health = new StreamHealthWatch({
      hasOpenSubscribedMarket: (nowMs) => this.transport.isStreamingMarket && this.hasOpenSubscribedMarket(nowMs),
      isConnected: () => this.stream.status === 'connected',
      hasGivenUp: () => this.stream.status === 'failed',
      forceResync: (reason) => host.forceResync(reason),
      reconnect: (reason) => host.reconnect(reason),
    })
  }

  get state(): ConnectionState {
    return this.stream.state
  }

  /** Starts the business events, and replaces the callbacks of an earlier call. These hear the current state at once. */
  connect({ onQuote, onStateChange, onDataStateChange, onError }: RealtimeCallbacks = {}): void {
    this.releaseCallbacks?.()
    const releases = [
      onQuote && this.addQuoteListener(onQuote),
      onStateChange && this.addStateListener(onStateChange),
      onDataStateChange && this.addDataStateListener(onDataStateChange),
      onError && this.errorListeners.add(onError),
    ]
    this.releaseCallbacks = releaseAll(...releases.filter((release) => release !== undefined))
    onStateChange?.(this.state)
    onDataStateChange?.(this.state)
    this.ensureReady()
  }

  /** Brings quotes, and with a timeframe also bars. An instrument that a drill feeds is left alone. */
  subscribe(stock: StockInfo, timeframe?: string): void {
    if (isExternalFeedSymbol(stock)) return
    this.subscriptions.add(stock, timeframe)
    this.ensureReady()
  }

  /** Takes back one `subscribe` with the same arguments. Without a stock it takes back everybody's. */
  unsubscribe(stock?: StockInfo, timeframe?: string): void {
    if (stock) return this.subscriptions.remove(stock, timeframe)
    this.subscriptions.clear()
    this.queueSync()
  }

  /** The instrument must be subscribed. The reference ends with its last subscription at the latest. */
  subscribeChannel(stock: StockInfo, channel: ScopedChannel): void {
    this.subscriptions.countChannel(stock, channel, 1)
  }

  unsubscribeChannel(stock: StockInfo, channel: ScopedChannel): void {
    this.subscriptions.countChannel(stock, channel, -1)
  }

  /** Lets the service tell the present state of everything that is subscribed again. */
  forceResync(reason: string): void {
    this.host.forceResync(reason)
  }

  subscribeTopics(topics: readonly string[]): void {
    this.transport.subscribeTopics(topics)
    this.ensureReady()
  }

  unsubscribeTopics(topics: readonly string[]): void {
    this.transport.unsubscribeTopics([...topics])
  }

  /** Also gets the quotes derived from live bars, which are marked `priceOnly`. Prices are unadjusted. */
  addQuoteListener(listener: ListenerOf<'quote'>): Release {
    return this.router.listeners.quote.add(listener)
  }

  addBarListener(listener: ListenerOf<'bar'>): Release {
    return this.router.listeners.bar.add(listener)
  }

  addTickListener(listener: ListenerOf<'tick'>): Release {
    return this.router.listeners.tick.add(listener)
  }

  addDepthListener(listener: ListenerOf<'depth'>): Release {
    return this.router.listeners.depth.add(listener)
  }

  addOrderFlowListener(listener: ListenerOf<'orderFlow'>): Release {
    return this.router.listeners.orderFlow.add(listener)
  }

  addDerivedListener(listener: ListenerOf<'derived'>): Release {
    return this.router.listeners.derived.add(listener)
  }

  addCvdSeriesListener(listener: ListenerOf<'cvdSeries'>): Release {
    return this.router.listeners.cvdSeries.add(listener)
  }

  /** Gets the payloads of alert notices and of "trade" business events, beginning with the alerts that nobody has heard yet. */
  addTradeEventListener(listener: ListenerOf<'tradeEvent'>): Release {
    return this.router.addTradeEventListener(listener)
  }

  addStateListener(listener: ListenerOf<'state'>): Release {
    return this.stream.listeners.state.add(listener)
  }

  addDataStateListener(listener: ListenerOf<'dataState'>): Release {
    return this.stream.listeners.dataState.add(listener)
  }

  addFreshnessListener(listener: ListenerOf<'freshness'>): Release {
    return this.stream.listeners.freshness.add(listener)
  }

  addChannelReadinessListener(listener: ListenerOf<'channelReadiness'>): Release {
    return this.stream.listeners.channelReadiness.add(listener)
  }

  addSubscriptionDeniedListener(listener: ListenerOf<'subscriptionDenied'>): Release {
    return this.stream.listeners.subscriptionDenied.add(listener)
  }

  /** Drops everybody's subscriptions and topics. The business events go on. */
  disconnect(): void {
    this.subscriptions.clear()
    this.transport.unsubscribeTopics()
    this.withdrawDemand()
  }

  /** Closes both streams and forgets what they said. Subscriptions and topics stay for the next session. */
  stopRealtimePolling(): void {
    this.transport.dropClients({ untilSignIn: !isSignedIn() })
    this.health.stop()
    this.stream.reset()
    this.router.forgetAll()
  }

  /** Returns the manager to the state in which it was made. */
  destroy(): void {
    const listenerSets = { ...this.router.listeners, ...this.stream.listeners, error: this.errorListeners }
    for (const listeners of Object.values(listenerSets)) listeners.clear()
    this.unbindPage?.()
    this.unbindPage = undefined
    this.disconnect()
    this.transport.dropClients()
    this.router.forgetAll()
  }

  private ensureReady(): void {
    this.unbindPage ??= releaseAll(
      onRealtimeTransportChange(() => this.restartTransport()),
      onNetworkBack(() => this.subscriptions.retryUnresolved()),
      pageVisibility.onChange(() => pageVisibility.isPageHidden() || eventBus.emit('app:ws-visibility-resume')),
    )
    this.transport.ensureReady()
  }

  /** The service checks a token only when a stream opens or subscribes, so the page closes the old account's streams. */
  private restartTransport(): void {
    this.stopRealtimePolling()
    this.transport.ensureReady()
    this.subscriptions.retryUnresolved()
    this.queueSync()
  }

  /** A list subscribes hundreds of rows in one go, and the demand is built once for all of them. */
  private queueSync(): void {
    if (this.isSyncQueued) return
    this.isSyncQueued = true
    queueMicrotask(() => {
      this.isSyncQueued = false
      if (this.unbindPage) this.syncTransport()
    })
  }

  private syncTransport(): void {
    const demand = this.subscriptions.buildSubscription()
    if (demand) {
      this.disconnectTimer.clear()
      this.transport.setDemand(demand)
      if (this.transport.isStreamingMarket) this.health.ensureRunning()
    } else if (!this.disconnectTimer.isPending) {
      this.disconnectTimer.start(IDLE_DISCONNECT_MS, () => this.withdrawDemand())
    }
  }

  private withdrawDemand(): void {
    this.disconnectTimer.clear()
    this.transport.setDemand(null)
    this.health.stop()
    this.stream.reset()
  }

  private buildPollingHostOptions(): RealtimePollingHostOptions {
    return {
      market: {
        onEvent: (envelope) => {
          this.health.recordStreamData(envelope.serverTime)
          this.router.handleEvent(envelope)
        },
        onStatus: (status) => this.stream.setStatus(status),
        onFreshnessStatus: (status) => this.stream.setFreshness(status),
        onResyncRequired: (request) => this.router.handleResync(request),
        onSubscribed: (answer) => this.stream.handleSubscribed(answer),
        onConnectionLimit: announceConnectionLimit,
      },
      events: {
        onMessage: (event) => this.router.handleBusinessMessage(event),
        onResyncRequired: (reason) => this.router.handleResync({ reason, channel: 'events' }),
        onConnectionLimit: announceConnectionLimit,
        onForceLogout: announceForceLogout,
      },
    }
  }

  private hasOpenSubscribedMarket(nowMs: number): boolean {
    const denied = new Set(this.stream.lastSubscriptionDenied?.deniedInstrumentIds)
    return this.subscriptions.all.some(({ instrumentId, stock }) => {
      if (!instrumentId || denied.has(instrumentId) || isSuspended(stock)) return false
      return getMarketSessionStatus({ ...stock, symbol: stock.displaySymbol || stock.code }, nowMs).reason === 'open'
    })
  }
}

export const realtimeDataManager = new RealtimeDataManager()

realtimeDataManager.addQuoteListener(ingestQuote)

onStartFresh(() => {
  realtimeDataManager.destroy()
  realtimeDataManager.addQuoteListener(ingestQuote)
})

/** The stream has nothing to say about a suspended instrument, which is no stall. Its quote or a chart's bars tell of that. */
function isSuspended(stock: StockInfo): boolean {
  const quote = selectQuote(stock)
  if (quote && isSuspendedAt(stock, quote, Date.now())) return true
  const sessions = Object.values(useAppStore.getState().chartSessions)
  return sessions.some(({ symbol, marketState }) => marketState === 'suspended' && isSameInstrument(symbol, stock))
}

function announceConnectionLimit(info: ConnectionLimitInfo): void {
  haltRealtimeForConnectionLimit()
  eventBus.emit('market:connection-limit', info)
}

function announceForceLogout(payload: unknown): void {
  const reason = trimmedText(fieldsOf(payload)['reason']) || 'unknown'
  eventBus.emit('auth:force-logout', { reason, ...forceLogoutNoticeText(reason) })
}
