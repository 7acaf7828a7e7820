import { Timer } from '#packages/core/lifetime/Timer.ts'
import { WantedTopics } from '#packages/core/stream/events/WantedTopics.ts'
import { subscriptionKey } from '#packages/core/stream/market/MarketDataSSE.ts'
import type { MarketStreamSubscription } from '#packages/core/stream/market/SubscribeRequests.ts'
import type { StreamStatus } from '#packages/core/stream/streamClient.ts'
import { currentUserId, isSignedIn } from '#services/auth/credentials.ts'
import { forceFreshAccessToken } from '#services/auth/refreshAuthToken.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import type { PollingHost, RealtimePollingHostOptions } from '#services/live/RealtimePollingHost.ts'
import { isRealtimeHalted } from './liveStatus.ts'

const TOKEN_RENEWAL_INTERVAL_MS = 60_000

type StreamName = keyof RealtimePollingHostOptions

/**
 * Keeps the page's stream clients in step with the session. It holds the demand and the topics, hands them to every
 * new pair of clients, and answers an authentication failure: with a fresh token when somebody is signed in, and by
 * withdrawing the demand until the next sign-in when nobody is.
 */
export class LiveTransport {
  private readonly topics = new WantedTopics()
  private readonly renewal = new Timer()
  /** The streams that wait for a fresh token. */
  private failedStreams = new Set<StreamName>()
  private haveEventsConnected = false
  private demand: MarketStreamSubscription | null = null
  private lastRenewalAt = -Infinity
  private isAwaitingSignIn = false

  constructor(
    private readonly host: PollingHost,
    private readonly callbacks: RealtimePollingHostOptions,
  ) {}

  get isStreamingMarket(): boolean {
    return this.host.isRunning && this.demand !== null
  }

  /** Makes the clients, unless they exist or must not. The business events flow from then on, even without demand. */
  ensureReady(): void {
    if (this.host.isConfigured || isRealtimeHalted() || (this.isAwaitingSignIn && !isSignedIn())) return
    const { market, events } = this.callbacks
    this.host.configure({
      market: {
        ...market,
        onAuthFailure: () => this.handleAuthFailure('market'),
        onSubscribed: (answer) => {
          this.failedStreams.delete('market')
          market.onSubscribed?.(answer)
        },
      },
      events: {
        ...events,
        namespace: currentUserId() ?? undefined,
        onAuthFailure: () => this.handleAuthFailure('events'),
        onStatus: (status) => this.noteEventsStatus(status),
      },
    })
    this.host.subscribeTopics(this.topics.references)
    this.host.updateSubscription(this.demand)
    this.host.start()
  }

  /** An unchanged demand causes no request. */
  setDemand(demand: MarketStreamSubscription | null): void {
    if (subscriptionKey(demand) === subscriptionKey(this.demand)) return
    this.demand = demand
    if (this.host.isConfigured) this.host.updateSubscription(demand)
  }

  subscribeTopics(topics: readonly string[]): void {
    this.topics.add(topics)
    this.host.subscribeTopics(topics)
  }

  unsubscribeTopics(topics = this.topics.references): void {
    this.topics.remove(topics)
    this.host.unsubscribeTopics(topics)
  }

  /** Demand and topics stay, for the next `ensureReady`. */
  dropClients({ untilSignIn = false } = {}): void {
    this.isAwaitingSignIn = untilSignIn
    this.host.destroy()
    this.renewal.clear()
    this.failedStreams = new Set()
    this.lastRenewalAt = -Infinity
    this.callbacks.market.onStatus?.('disconnected')
  }

  private handleAuthFailure(stream: StreamName): void {
    if (!isSignedIn()) return this.dropClients({ untilSignIn: true })
    this.failedStreams.add(stream)
    if (!this.renewal.isPending) this.scheduleRenewal()
  }

  private scheduleRenewal(): void {
    const waitMs = Math.min(this.lastRenewalAt + TOKEN_RENEWAL_INTERVAL_MS - Date.now(), TOKEN_RENEWAL_INTERVAL_MS)
    this.renewal.start(Math.max(0, waitMs), () => void this.renewToken())
  }

  private noteEventsStatus(status: StreamStatus): void {
    if (status !== 'connected') return
    this.failedStreams.delete('events')
    eventBus.emit('operations:connected', { isFirst: !this.haveEventsConnected })
    this.haveEventsConnected = true
  }

  /** The events client hears of the new token by the bus and starts by itself. */
  private async renewToken(): Promise<void> {
    const { failedStreams } = this
    if (failedStreams.size === 0) return
    this.lastRenewalAt = Date.now()
    const token = await forceFreshAccessToken()
    // The clients may have been dropped during the refresh, for instance because it ended the session.
    if (failedStreams !== this.failedStreams) return
    if (token && failedStreams.delete('market')) this.host.updateSubscription(this.demand)
    // Nothing else would wake a stream after a refresh that got no answer. The events client does not report a second
    // refusal either, so it counts as failed until it has connected.
    if (failedStreams.size > 0) this.scheduleRenewal()
  }
}
