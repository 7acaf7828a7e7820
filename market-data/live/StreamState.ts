/*
 * Turns what the market connection reports into state that the page can read at any time or follow
 * through listeners. Status, freshness and readiness are compared with the old value first, so
 * listeners hear of changes and not of repeats. An answer to a subscribe request takes two paths:
 * some reasons for refusal put instruments on polling, and any refused instrument or channel is
 * also kept and announced as a denial. `reset` takes all of it back to the start.
 */
import { Listeners } from '#packages/core/lifetime/Listeners.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isPollingFallbackReason, parseSubscribedAck } from '#packages/core/stream/market/marketRecords.ts'
import type { StreamStatus } from '#packages/core/stream/streamClient.ts'
import type { MarketStreamFreshnessStatus, SubscribedAck } from '#packages/core/wire/stream.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import type { DataKind } from './events/EventRouter.ts'
import type { SubscriptionDenial } from './liveEvents.ts'
import { getPollingFallbackSet, haveSameItems, NO_POLLING_FALLBACK, publishPollingFallback } from './liveStatus.ts'
import type { Subscriptions } from './Subscriptions.ts'

const log = createLogger('RealtimeDataManager')

export type ConnectionState = 'disconnected' | 'connecting' | 'connected' | 'reconnecting'

/** What the market stream has said about itself: whether it is connected and fresh, what it refused, what it brings. */
export class StreamState {
  readonly listeners = {
    state: new Listeners<[ConnectionState]>('state', log),
    dataState: new Listeners<[ConnectionState]>('dataState', log),
    freshness: new Listeners<[MarketStreamFreshnessStatus | null]>('freshness', log),
    channelReadiness: new Listeners<[ReadonlySet<DataKind>]>('channelReadiness', log),
    subscriptionDenied: new Listeners<[SubscriptionDenial]>('subscriptionDenied', log),
  }
  status: StreamStatus = 'disconnected'
  freshness: MarketStreamFreshnessStatus | null = null
  lastSubscriptionDenied: SubscriptionDenial | null = null
  private channelReadiness: ReadonlySet<DataKind> = new Set()

  constructor(private readonly subscriptions: Subscriptions) {}

  get state(): ConnectionState {
    // Listeners cannot tell a failed client from a disconnected one. Code that must know the
    // difference has to read `status`.
    return this.status === 'failed' ? 'disconnected' : this.status
  }

  /** A page that runs the stream itself has one connection, so its state and its data state are always equal. */
  setStatus(status: StreamStatus): void {
    // Taken before `status` changes, because the getter derives from it. A step from
    // `disconnected` to `failed` therefore stores the new status but emits nothing.
    const before = this.state
    this.status = status
    if (this.state === before) return
    this.listeners.state.emit(this.state)
    this.listeners.dataState.emit(this.state)
  }

  setFreshness(freshness: MarketStreamFreshnessStatus | null): void {
    if (freshness === this.freshness) return
    this.freshness = freshness
    this.listeners.freshness.emit(freshness)
  }

  recordData(kind: DataKind): void {
    if (this.channelReadiness.has(kind)) return
    const isFirst = this.channelReadiness.size === 0
    // A new set instead of an addition to the old one, so a set that a listener has kept does not
    // change under it.
    this.channelReadiness = new Set([...this.channelReadiness, kind])
    this.listeners.channelReadiness.emit(this.channelReadiness)
    // Only the first kind of data since the start or the last `reset` is announced on the bus. If
    // quotes come first and bars second, the bars reach the listeners alone.
    if (!isFirst) return
    eventBus.emit('market:data-visible', { source: kind, transport: 'stream', itemCount: 1, receivedAt: Date.now() })
  }

  handleSubscribed(answer: unknown): void {
    const ack = parseSubscribedAck(answer)
    const { deniedInstrumentIds, deniedReasons, deniedChannels, instrumentIds, channels } = ack
    this.applyPollingFallback(ack)
    // Cleared before the early return, so an answer that refuses nothing also ends an earlier
    // denial.
    this.lastSubscriptionDenied = null
    if (deniedInstrumentIds.length + deniedChannels.length === 0) return

    const refused = { deniedInstrumentIds, deniedChannels }
    const denial = { ...refused, ...(deniedReasons && { deniedReasons }), instrumentIds, channels, at: Date.now() }
    this.lastSubscriptionDenied = denial
    log.warn('WS subscription denied by edge', {
      ...refused,
      allowedInstrumentIds: instrumentIds,
      allowedChannels: channels,
    })
    this.listeners.subscriptionDenied.emit(denial)
    eventBus.emit('market:v2-subscription-denied', denial)
  }

  /**
   * Goes through the setters so that listeners hear of the change. A second call in a row emits
   * nothing to them.
   */
  reset(): void {
    this.setStatus('disconnected')
    this.setFreshness(null)
    this.lastSubscriptionDenied = null
    publishPollingFallback(NO_POLLING_FALLBACK)
    if (this.channelReadiness.size === 0) return
    this.channelReadiness = new Set()
    this.listeners.channelReadiness.emit(this.channelReadiness)
  }

  /**
   * An answer without reasons gives empty sets, which ends the polling fallback.
   */
  private applyPollingFallback({ deniedReasons = {} }: SubscribedAck): void {
    const refused = Object.keys(deniedReasons).filter((id) => isPollingFallbackReason(deniedReasons[id]))
    const ids = new Set(refused.map((id) => id.toLowerCase()))
    // One identifier may belong to several records and so give several keys. An identifier that
    // nobody has subscribed gives none, but stays in `ids`.
    const keys = new Set([...ids].flatMap((id) => this.subscriptions.withId(id).map(({ key }) => key)))
    if (!haveSameItems(ids, getPollingFallbackSet().ids)) {
      if (ids.size > 0) log.info('realtime capacity denied, falling back to minute polling', [...ids])
      else log.info('realtime capacity restored, leaving minute polling')
    }
    // Published even when `ids` is the same as before, because the records behind those
    // identifiers, and with them `keys`, may have changed.
    publishPollingFallback({ ids, keys })
  }
}
