import { IPC_CHANNELS, type IpcChannel } from '#packages/core/desktop/channels.ts'
import { RELAY_MESSAGES, type RealtimeCustomMessage } from '#packages/core/desktop/realtime.ts'
import type { WindowIpcRole } from '#packages/core/desktop/windowArgs.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { asStringList, fieldsOf, scalarText } from '#packages/core/records/readFields.ts'
import { OperationsEventsSSE, type OperationsEventsOptions } from '#packages/core/stream/events/OperationsEventsSSE.ts'
import { parseSubscribedAck } from '#packages/core/stream/market/marketRecords.ts'
import {
  MarketDataSSE,
  type MarketDataSSEOptions,
  type MarketStreamTransport,
} from '#packages/core/stream/market/MarketDataSSE.ts'
import type { MarketStreamSubscription } from '#packages/core/stream/market/SubscribeRequests.ts'
import type { ConnectionLimitInfo, StreamStatus } from '#packages/core/stream/streamClient.ts'
import { wantsEventType, type OperationsEvent } from '#packages/core/wire/events.ts'
import type { MarketResyncRequest, MarketStreamFreshnessStatus, ReceivedEnvelope } from '#packages/core/wire/stream.ts'
import { createMainLogger } from '#src/main/logger.ts'
import type { ShellWindow } from '#src/main/shell/Shell.ts'
import { HIGH_COST_CHANNELS, sanitizeSubscription, seriesKeyOf, type WindowDemand } from './realtimeDemand.ts'

const MAX_REPLAY_EVENTS = 20_000
/** A main window that could not renew the token at once is asked again. */
const TOKEN_REQUEST_INTERVAL_MS = 60_000
/** Containers within containers. No event of the service comes near it. */
const MAX_CREDENTIAL_SEARCH_DEPTH = 6
const CREDENTIAL_KEYS = ['authorization', 'accesstoken', 'refreshtoken', 'password', 'cookie', 'wsticket', 'dataticket']

const log = createMainLogger('MarketPollingCoordinator')

interface MarketPollingCoordinatorOptions {
  getWindows: () => readonly ShellWindow[]
  marketSseTransport: MarketStreamTransport
  eventsSseOpener: OperationsEventsOptions['openStream']
  /** A service has refused the token. `resumeWithFreshToken` must follow when there is another. */
  onTokenRefused: (reason: string) => void
  createMarketClient?: (options: MarketDataSSEOptions) => MarketDataSSE
  createEventsClient?: (options: OperationsEventsOptions) => OperationsEventsSSE
}

/** A window's demand, with what every event looks up in it. */
interface Subscriber {
  demand: WindowDemand
  quotes: ReadonlySet<unknown>
  /** Instrument and interval. The stream's bars are the same for every adjustment. */
  bars: ReadonlySet<string>
  channels: Record<string, ReadonlySet<unknown>>
}

/**
 * One market stream and one stream of business events for all windows of the program, however many there are.
 *
 * Each window names what it wants. The streams ask for all of it together, and every event goes to the windows that want
 * it. The latest event of each instrument and bar is kept, so that a window that asks for one later need not wait for the
 * next. The main window decides whose data flows: a chart window of another account is refused, and one that is there
 * before the main window waits for it.
 */
export class MarketPollingCoordinator {
  /** By the ids of the windows' pages. */
  private readonly subscriptions = new Map<number, Subscriber>()
  private readonly pendingChartSubscriptions = new Map<number, WindowDemand>()
  /** The least recently updated first. */
  private readonly replay = new Map<string, ReceivedEnvelope>()
  private accountKey: string | undefined
  private aggregateSignature = ''
  private market: MarketDataSSE | undefined
  private events: OperationsEventsSSE | undefined
  /**
   * Where the events client keeps its place in the account's log, which a new client takes over. It outlives the streams:
   * a window that asks for everything anew leaves for a moment, and would otherwise miss what happened meanwhile.
   */
  private place: { accountKey: string; entries: Map<string, string> } | undefined
  /** How the streams stand. A window that comes later hears it at once. */
  private readonly states = new Map<string, unknown>()
  private areEventsRefused = false
  private readonly tokenRequest = new Timer()

  constructor(private readonly options: MarketPollingCoordinatorOptions) {}

  /** Throws an error for the window when its demand is not valid, or names another account than the main window's. */
  updateWindow(pageId: number, role: WindowIpcRole, value: unknown): void {
    const demand = sanitizeSubscription(value, role)
    let previous = this.subscriptions.get(pageId)
    if (demand.accountKey !== this.accountKey) {
      if (role === 'chart' && this.accountKey === undefined) {
        this.pendingChartSubscriptions.set(pageId, demand)
        return
      }
      if (role === 'chart') throw new Error('chart window account does not match main window')
      const waiting = [...this.pendingChartSubscriptions]
      if (this.accountKey !== undefined) this.reset()
      for (const [id, pending] of waiting) this.pendingChartSubscriptions.set(id, pending)
      previous = undefined
      this.startAccount(demand.accountKey)
    }
    const subscriber = toSubscriber(demand)
    this.subscriptions.set(pageId, subscriber)
    const adopted = role === 'main' ? this.adoptPending() : []
    this.applyAggregate()
    this.replayToWindow(pageId, subscriber, previous)
    for (const [id, chart] of adopted) this.replayToWindow(id, chart)
  }

  removeWindow(pageId: number): void {
    this.pendingChartSubscriptions.delete(pageId)
    if (!this.subscriptions.delete(pageId)) return
    if (this.subscriptions.size === 0) this.endStreams()
    else this.applyAggregate()
  }

  /** The user has signed out. No window is told: each names its demand again when its user changes. */
  reset(): void {
    this.endStreams()
    this.place = undefined
  }

  private endStreams(): void {
    this.market?.destroy()
    this.events?.destroy()
    this.market = this.events = this.accountKey = undefined
    this.aggregateSignature = ''
    this.areEventsRefused = false
    this.tokenRequest.clear()
    for (const state of [this.subscriptions, this.pendingChartSubscriptions, this.replay, this.states]) state.clear()
  }

  /** Streams that were refused for their token go on where they stopped. */
  resumeWithFreshToken(): void {
    this.tokenRequest.clear()
    if (this.accountKey === undefined) return
    if (this.areEventsRefused) this.startEvents()
    // A refused market stream waits for a subscription, and one that runs hears of no change.
    this.market?.updateSubscription(this.marketSubscription())
  }

  getDiagnostics() {
    return {
      accountKey: this.accountKey,
      windowCount: this.subscriptions.size,
      replaySize: this.replay.size,
      aggregate: this.subscriptions.size > 0 ? this.aggregate() : undefined,
    }
  }

  private adoptPending(): [number, Subscriber][] {
    const adopted = [...this.pendingChartSubscriptions]
      .filter(([, { accountKey }]) => accountKey === this.accountKey)
      .map(([id, demand]): [number, Subscriber] => [id, toSubscriber(demand)])
    this.pendingChartSubscriptions.clear()
    for (const [id, subscriber] of adopted) this.subscriptions.set(id, subscriber)
    return adopted
  }

  private startAccount(accountKey: string): void {
    this.accountKey = accountKey
    if (this.place?.accountKey !== accountKey) this.place = { accountKey, entries: new Map() }
    this.startEvents()
    const { createMarketClient = (options) => new MarketDataSSE(options), marketSseTransport } = this.options
    this.market = createMarketClient({
      transport: marketSseTransport,
      onEvent: (envelope) => this.handleMarketEvent(envelope),
      onStatus: (status) => this.broadcastMarketStatus(status),
      onFreshnessStatus: (status) => this.broadcastState(RELAY_MESSAGES.freshness, status),
      onAuthFailure: (reason) => this.requestToken(reason),
      onResyncRequired: (request) => this.broadcastResync(request),
      onSubscribed: (answer) => this.broadcastSubscribed(answer),
      onConnectionLimit: (info) => this.broadcastConnectionLimit(info),
    })
  }

  /** A client reports only its first refusal, so a new one takes the place of one that was refused. */
  private startEvents(): void {
    const { createEventsClient = (options) => new OperationsEventsSSE(options), eventsSseOpener } = this.options
    const { entries } = this.place!
    this.events?.destroy()
    this.areEventsRefused = false
    this.events = createEventsClient({
      namespace: this.accountKey,
      openStream: eventsSseOpener,
      store: {
        get: (key) => entries.get(key) ?? null,
        set: (key, value) => entries.set(key, value),
        remove: (key) => entries.delete(key),
      },
      onMessage: (event) => this.broadcastBusiness(event),
      onForceLogout: (payload) => this.broadcastForceLogout(payload),
      onStatus: (status) => this.broadcastState(RELAY_MESSAGES.eventsStatus, status),
      onAuthFailure: (reason) => {
        this.areEventsRefused = true
        this.requestToken(reason)
      },
      onConnectionLimit: (info) => this.broadcastConnectionLimit(info),
      onResyncRequired: (reason) =>
        this.broadcast({ type: RELAY_MESSAGES.resyncRequired, payload: { reason, channel: 'events' } }),
    })
    this.events.setTopics(this.aggregateTopics())
    this.events.start()
  }

  private requestToken(reason: string): void {
    this.options.onTokenRefused(reason)
    this.tokenRequest.start(TOKEN_REQUEST_INTERVAL_MS, () => this.requestToken(reason))
  }

  private applyAggregate(): void {
    const aggregate = this.aggregate()
    const signature = JSON.stringify(aggregate)
    if (signature === this.aggregateSignature) return
    this.aggregateSignature = signature
    this.events?.setTopics(aggregate.topics)
    this.market?.updateSubscription(this.marketSubscription(aggregate))
  }

  private marketSubscription(aggregate = this.aggregate()): MarketStreamSubscription | null {
    return aggregate.channels.length > 0 ? aggregate : null
  }

  private aggregate() {
    const demands = [...this.subscriptions.values()].map(({ demand }) => demand)
    const quoteIds = unionOf(demands.map(({ quoteInstrumentIds }) => quoteInstrumentIds))
    const series = new Map(demands.flatMap(({ barSeries }) => barSeries.map((one) => [seriesKeyOf(one), one])))
    const instrumentIntervals: Record<string, string[]> = {}
    for (const { instrumentId, interval } of [...series].sort(([a], [b]) => a.localeCompare(b)).map(([, one]) => one)) {
      const intervals = (instrumentIntervals[instrumentId] ??= [])
      if (!intervals.includes(interval)) intervals.push(interval)
    }
    const scoped = HIGH_COST_CHANNELS.map(
      (channel) => [channel, unionOf(demands.map((demand) => demand.channelInstrumentIds[channel] ?? []))] as const,
    ).filter(([, ids]) => ids.length > 0)
    const barIds = Object.keys(instrumentIntervals)
    return {
      instrumentIds: unionOf([quoteIds, barIds, ...scoped.map(([, ids]) => ids)]),
      channels: [
        ...(quoteIds.length > 0 ? ['quote'] : []),
        ...(barIds.length > 0 ? ['bar'] : []),
        ...scoped.map(([channel]) => channel),
      ],
      channelInstrumentIds: Object.fromEntries(scoped),
      intervals: unionOf(Object.values(instrumentIntervals)),
      instrumentIntervals,
      topics: this.aggregateTopics(),
    }
  }

  /** The service sends some events, such as news, only to those who name them. A window without topics takes none away. */
  private aggregateTopics(): string[] {
    return unionOf([...this.subscriptions.values()].map(({ demand }) => demand.topics))
  }

  private handleMarketEvent(envelope: ReceivedEnvelope): void {
    const key = replayKey(envelope)
    if (key) {
      this.replay.delete(key)
      this.replay.set(key, envelope)
      if (this.replay.size > MAX_REPLAY_EVENTS) this.replay.delete(this.replay.keys().next().value!)
    }
    // Every window gets the same record, which the shell then writes once for all of them.
    const message = { type: envelope.type, payload: envelope }
    for (const [id, subscriber] of this.subscriptions) {
      if (isInterested(subscriber, envelope)) this.sendToWindow(id, IPC_CHANNELS.REALTIME_CUSTOM_MSG, message)
    }
  }

  /** Sends what the window newly asks for, the oldest event first. */
  private replayToWindow(pageId: number, subscriber: Subscriber, previous?: Subscriber): void {
    const send = (type: string, payload: unknown) =>
      this.sendToWindow(pageId, IPC_CHANNELS.REALTIME_CUSTOM_MSG, { type, payload })
    if (!previous) for (const [type, payload] of this.states) send(type, payload)
    for (const envelope of this.replay.values()) {
      const isNew = isInterested(subscriber, envelope) && !(previous && isInterested(previous, envelope))
      if (isNew) send(envelope.type, envelope)
    }
  }

  private broadcastBusiness(event: OperationsEvent): void {
    if (hasCredentialKey(event)) {
      return log.warn('dropped realtime business event containing a credential-shaped key')
    }
    const { type, payload } = event
    // The events client reports a forced sign-out a second time, by itself.
    if (type === 'force_logout') return
    for (const [id, { demand }] of this.subscriptions) {
      if (type === 'notification') this.sendToWindow(id, IPC_CHANNELS.REALTIME_NOTIFICATION, payload)
      else if (wantsEventType(demand.topics, type)) this.sendToWindow(id, IPC_CHANNELS.REALTIME_CUSTOM_MSG, event)
    }
  }

  private broadcastForceLogout(payload: unknown): void {
    if (hasCredentialKey(payload)) {
      return log.warn('dropped force-logout event containing a credential-shaped key')
    }
    for (const id of this.subscriptions.keys()) this.sendToWindow(id, IPC_CHANNELS.REALTIME_FORCE_LOGOUT, payload)
  }

  private broadcastMarketStatus(status: StreamStatus): void {
    for (const id of this.subscriptions.keys()) this.sendToWindow(id, IPC_CHANNELS.REALTIME_STATUS, status)
    this.broadcastState(RELAY_MESSAGES.marketStatus, status)
  }

  private broadcastState(type: string, payload: StreamStatus | MarketStreamFreshnessStatus): void {
    this.states.set(type, payload)
    this.broadcast({ type, payload })
  }

  private broadcastResync(request: MarketResyncRequest): void {
    const { instrumentId } = request
    for (const [id, { demand }] of this.subscriptions) {
      if (instrumentId && !instrumentIdsOf(demand).has(instrumentId)) continue
      this.sendToWindow(id, IPC_CHANNELS.REALTIME_CUSTOM_MSG, { type: RELAY_MESSAGES.resyncRequired, payload: request })
    }
  }

  private broadcastSubscribed(answer: unknown): void {
    const ack = { ...fieldsOf(answer), ...parseSubscribedAck(answer) }
    for (const [id, { demand }] of this.subscriptions) {
      const own = instrumentIdsOf(demand)
      const payload = {
        ...ack,
        instrumentIds: asStringList(ack.instrumentIds).filter((one) => own.has(one)),
        deniedInstrumentIds: asStringList(ack.deniedInstrumentIds).filter((one) => own.has(one)),
        topics: demand.topics,
      }
      this.sendToWindow(id, IPC_CHANNELS.REALTIME_CUSTOM_MSG, { type: RELAY_MESSAGES.subscribed, payload })
    }
  }

  private broadcastConnectionLimit(info: ConnectionLimitInfo): void {
    this.broadcast({ type: RELAY_MESSAGES.connectionLimit, payload: info })
  }

  private broadcast(message: RealtimeCustomMessage): void {
    for (const id of this.subscriptions.keys()) this.sendToWindow(id, IPC_CHANNELS.REALTIME_CUSTOM_MSG, message)
  }

  private sendToWindow(pageId: number, channel: IpcChannel, payload: unknown): void {
    const window = this.options.getWindows().find((one) => one.pageId === pageId && !one.isDestroyed)
    try {
      window?.send(channel, payload)
    } catch (error) {
      log.warn('failed to deliver realtime polling event', pageId, messageOf(error) || 'unknown')
    }
  }
}

function toSubscriber(demand: WindowDemand): Subscriber {
  const { quoteInstrumentIds, barSeries, channelInstrumentIds } = demand
  return {
    demand,
    quotes: new Set(quoteInstrumentIds),
    bars: new Set(barSeries.map(({ instrumentId, interval }) => `${instrumentId}\0${interval}`)),
    channels: Object.fromEntries(
      HIGH_COST_CHANNELS.map((channel) => [channel, new Set(channelInstrumentIds[channel] ?? [])]),
    ),
  }
}

function isInterested({ quotes, bars, channels }: Subscriber, { type, data }: ReceivedEnvelope): boolean {
  const { instrumentId, interval } = fieldsOf(data)
  if (typeof instrumentId !== 'string' || !instrumentId) return false
  switch (type) {
    case 'quote.upsert':
      return quotes.has(instrumentId)
    case 'bar.upsert':
    case 'bar.invalidate':
      return bars.has(`${instrumentId}\0${scalarText(interval)}`)
    case 'trade.append':
      return channels['trade']!.has(instrumentId)
    case 'depth.replace':
      return channels['depth']!.has(instrumentId)
    default:
      return channels['orderflow']!.has(instrumentId)
  }
}

/** An event with a key replaces the earlier one of the same key. The others are worth something only as they happen. */
function replayKey({ type, data }: ReceivedEnvelope): string | undefined {
  const { instrumentId, interval, start } = fieldsOf(data)
  if (typeof instrumentId !== 'string' || !instrumentId) return undefined
  switch (type) {
    case 'quote.upsert':
      return `quote:${instrumentId}`
    case 'bar.upsert':
      return `bar:${instrumentId}:${typeof interval === 'string' ? interval : ''}:${scalarText(start) ?? ''}`
    case 'depth.replace':
      return `depth:${instrumentId}`
    case 'orderflow.upsert':
      return `orderflow:${instrumentId}`
    default:
      return undefined
  }
}

function instrumentIdsOf({ quoteInstrumentIds, barSeries, channelInstrumentIds }: WindowDemand): Set<string> {
  const ofBars = barSeries.map(({ instrumentId }) => instrumentId)
  return new Set([...quoteInstrumentIds, ...ofBars, ...Object.values(channelInstrumentIds).flat()])
}

/** A window must never get a credential, whatever the service sends. What lies too deep to look at counts as one. */
export function hasCredentialKey(value: unknown, depth = 0, seen = new Set<unknown>()): boolean {
  if (depth > MAX_CREDENTIAL_SEARCH_DEPTH) return true
  if (!isRecord(value) || seen.has(value)) return false
  seen.add(value)
  return Object.entries(value).some(
    ([key, item]) =>
      (!Array.isArray(value) && CREDENTIAL_KEYS.includes(key.toLowerCase())) || hasCredentialKey(item, depth + 1, seen),
  )
}

function unionOf(lists: readonly (readonly string[])[]): string[] {
  return [...new Set(lists.flat())].sort()
}
