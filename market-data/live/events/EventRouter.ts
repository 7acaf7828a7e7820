import {
  dispatchWindowEvent,
  REALTIME_BAR_EVENT,
  REALTIME_BAR_INVALIDATED_EVENT,
  type RealtimeBarDetail,
  type RealtimeBarInvalidation,
} from '#market-data/live/liveEvents.ts'
import type { Subscriptions } from '#market-data/live/Subscriptions.ts'
import { Listeners } from '#packages/core/lifetime/Listeners.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { Quote } from '#packages/core/quotes/Quote.ts'
import { fieldsOf, isJsonObject, isOneOf } from '#packages/core/records/readFields.ts'
import { isWhole } from '#packages/core/wire/contract.ts'
import type { OperationsEvent } from '#packages/core/wire/events.ts'
import { toPushedNotification } from '#packages/core/wire/notifications.ts'
import type { QuoteV3 } from '#packages/core/wire/quotes.ts'
import { WS_PROTOCOL_VERSION, type MarketResyncRequest, type ReceivedEnvelope } from '#packages/core/wire/stream.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { tellNotificationReceiver } from './notifications.ts'
import {
  Orderflow,
  toCvdSeries,
  toDerivedMetrics,
  type CvdSeriesUpdate,
  type OrderflowDerivedMetrics,
  type OrderflowSnapshot,
} from './Orderflow.ts'
import { StaleQuotes } from './StaleQuotes.ts'
import {
  changeBasesOf,
  toQuoteSnapshot,
  toRealtimeDepthBook,
  toRealtimeTick,
  toStreamBar,
  toStreamQuote,
  toStreamTrade,
  type RealtimeDepthBook,
  type RealtimeTick,
  type StreamBar,
} from './streamRecords.ts'

/** The close of a bar that ended longer ago is history, not the current price. */
const BAR_QUOTE_MAX_AGE_MS = 5000
const ALERT_EVENTS = ['alert_triggered', 'alert_delivery_stopped']
/** A chart window never listens to alerts, and would keep all of them. */
const MAX_WAITING_ALERTS = 100
/** The business events of these families become window events. */
const FAMILY_EVENTS = Object.entries({
  'sim:': 'ws:sim-message',
  'news:': 'ws:news-message',
  'history:': 'ws:history-message',
  'app:': 'ws:app-message',
})

const log = createLogger('RealtimeDataManager')

export type DataKind = 'quote' | 'kline' | 'trade' | 'depth' | 'orderflow'

/** Turns the events of both streams into quotes, bars, ticks and notices, and hands those to the page. */
export class EventRouter {
  readonly listeners = {
    quote: new Listeners<[Quote]>('quote', log),
    bar: new Listeners<[bar: StreamBar, serverTime: number, symbol: string]>('bar', log),
    tick: new Listeners<[RealtimeTick]>('tick', log),
    depth: new Listeners<[RealtimeDepthBook]>('depth', log),
    orderFlow: new Listeners<[OrderflowSnapshot]>('orderFlow', log),
    derived: new Listeners<[OrderflowDerivedMetrics]>('derived', log),
    cvdSeries: new Listeners<[CvdSeriesUpdate]>('cvdSeries', log),
    tradeEvent: new Listeners<[payload: unknown]>('tradeEvent', log),
  }
  private readonly orderflow = new Orderflow((id) => this.subscriptions.wantsChannel(id, 'orderflow'))
  private readonly staleQuotes = new StaleQuotes()
  /** The last quote item of each instrument, for the previous close of the quotes derived from its bars. */
  private readonly quotePreCloseByInstrument = new Map<string, QuoteV3>()
  /** Those that came before the code which tells of them had loaded. The stream sends an alert only once. */
  private waitingAlerts: unknown[] = []

  constructor(
    private readonly subscriptions: Subscriptions,
    private readonly onData: (kind: DataKind) => void,
  ) {}

  handleEvent(envelope: ReceivedEnvelope): void {
    const { data } = envelope
    switch (envelope.type) {
      case 'quote.upsert':
        return this.emitQuote(envelope)
      case 'bar.upsert':
        return this.emitBar(envelope)
      case 'bar.invalidate':
        return this.emitBarInvalidation(envelope)
      case 'trade.append':
        return this.emitTrade(data)
      case 'depth.replace':
        return this.emitDepth(data)
      case 'orderflow.upsert':
        return this.emitOrderFlow(this.orderflow.applySnapshot(data))
      case 'orderflow.delta':
        return this.emitOrderFlow(this.orderflow.applyOrderflowDelta(data))
      default:
    }
  }

  handleBusinessMessage(event: OperationsEvent): void {
    const { type, payload } = event
    if (type === 'notification' && isJsonObject(payload)) {
      tellNotificationReceiver((receiver) => receiver.handleNewNotification(toPushedNotification(payload)))
      if (isOneOf(payload['event'], ALERT_EVENTS)) this.emitAlert(payload)
    } else if (type === 'quote_stale' || type === 'quote.stale') this.staleQuotes.emitQuoteStaleFromBusiness(payload)
    else if (type === 'trade' && payload) this.listeners.tradeEvent.emit(payload)
    else for (const [family, name] of FAMILY_EVENTS) if (type.startsWith(family)) dispatchWindowEvent(name, event)
  }

  addTradeEventListener(listener: (payload: unknown) => void): Release {
    const release = this.listeners.tradeEvent.add(listener)
    const waiting = this.waitingAlerts
    this.waitingAlerts = []
    for (const payload of waiting) this.listeners.tradeEvent.emit(payload)
    return release
  }

  handleResync(request: MarketResyncRequest): void {
    const { instrumentId, action, channel } = request
    if (action ? action === 'reload_kline' : !channel || channel.includes('bar')) {
      const records = instrumentId ? this.subscriptions.withId(instrumentId) : this.subscriptions.all
      // The list is made first, because a chart that reloads may subscribe again while it is being walked.
      const series = records.flatMap(({ displayCode: symbol, timeframes }) =>
        [...timeframes.keys()].map((timeframe) => ({ symbol, timeframe })),
      )
      for (const reload of series) eventBus.emit('data:retry-load', reload)
    }
    eventBus.emit('market:v2-resync-required', request)
  }

  forgetInstrument(instrumentId: string): void {
    this.orderflow.release(instrumentId)
    this.quotePreCloseByInstrument.delete(instrumentId)
  }

  forgetAll(): void {
    this.orderflow.clear()
    this.staleQuotes.clear()
    this.quotePreCloseByInstrument.clear()
    this.waitingAlerts = []
  }

  private emitAlert(payload: unknown): void {
    if (this.listeners.tradeEvent.isEmpty) {
      this.waitingAlerts = [...this.waitingAlerts, payload].slice(-MAX_WAITING_ALERTS)
    } else this.listeners.tradeEvent.emit(payload)
  }

  private emitQuote({ data, serverTime }: ReceivedEnvelope): void {
    const item = toQuoteSnapshot(data)
    if (!item) return
    const symbol = this.subscriptions.displayCodeOf(item.instrumentId)
    this.quotePreCloseByInstrument.set(item.instrumentId, item)
    this.staleQuotes.maybeEmitQuoteStaleFromQuality(symbol, item, serverTime)
    const quote = toStreamQuote(item, symbol)
    if (!quote) return
    this.listeners.quote.emit(quote)
    this.onData('quote')
  }

  private emitBar(envelope: ReceivedEnvelope): void {
    const { data, streamId, sequence, serverTime } = envelope
    const bar = toStreamBar(data)
    if (!bar) {
      const { instrumentId } = fieldsOf(data)
      return log.warn('忽略无法归一的 bar.upsert 帧', { streamId, sequence, instrumentId })
    }
    const symbol = this.subscriptions.displayCodeOf(bar.instrumentId)
    this.listeners.bar.emit(bar, serverTime, symbol)
    dispatchWindowEvent(REALTIME_BAR_EVENT, toBarDetail(envelope, bar, symbol))
    this.emitBarDerivedQuote(bar, serverTime, symbol)
    this.onData('kline')
  }

  /**
   * Lets the price move with the live bar between two quotes. Backward-adjusted charts scale every quote by its
   * previous close, so none is derived before the instrument's first full quote has brought that.
   */
  private emitBarDerivedQuote({ instrumentId, end, close }: StreamBar, serverTime: number, symbol: string): void {
    const lastItem = this.quotePreCloseByInstrument.get(instrumentId)
    if (!lastItem || serverTime <= 0 || end < serverTime - BAR_QUOTE_MAX_AGE_MS || close <= 0) return
    this.listeners.quote.emit({
      priceOnly: true,
      instrumentId,
      symbol,
      state: 'ready',
      reason: '',
      retryAfterMs: 0,
      price: close,
      open: null,
      high: null,
      low: null,
      ...changeBasesOf(lastItem),
      change: null,
      changePercent: null,
      volume: null,
      turnover: null,
      bid: null,
      ask: null,
      timestamp: serverTime,
      receivedAt: Date.now(),
      transport: 'stream',
      source: 'ws',
    })
  }

  private emitBarInvalidation({ data, serverTime }: ReceivedEnvelope): void {
    const { instrumentId, interval, start } = fieldsOf(data)
    if (typeof instrumentId !== 'string' || typeof interval !== 'string') return
    dispatchWindowEvent<RealtimeBarInvalidation>(REALTIME_BAR_INVALIDATED_EVENT, {
      instrumentId,
      symbol: this.subscriptions.displayCodeOf(instrumentId),
      timeframe: interval,
      start: isWhole(start, 1) ? start : undefined,
      serverTime,
    })
  }

  private emitTrade(payload: unknown): void {
    const trade = toStreamTrade(payload)
    if (!trade) return
    this.listeners.tick.emit(toRealtimeTick(trade, this.subscriptions.displayCodeOf(trade.instrumentId)))
    this.onData('trade')
  }

  private emitDepth(payload: unknown): void {
    const book = toRealtimeDepthBook(payload, (id) => this.subscriptions.displayCodeOf(id))
    if (!book) return
    this.listeners.depth.emit(book)
    this.onData('depth')
  }

  private emitOrderFlow(snapshot: OrderflowSnapshot | undefined): void {
    if (!snapshot) return
    const symbol = this.subscriptions.displayCodeOf(snapshot.instrumentId)
    this.listeners.orderFlow.emit(snapshot)
    this.onData('orderflow')
    this.listeners.derived.emit(toDerivedMetrics(snapshot, symbol))
    // The whole day's series, several times a second.
    if (!this.listeners.cvdSeries.isEmpty) this.listeners.cvdSeries.emit(toCvdSeries(snapshot, symbol))
  }
}

function toBarDetail(envelope: ReceivedEnvelope, bar: StreamBar, symbol: string): RealtimeBarDetail {
  const { instrumentId, interval, start, end, ...fact } = bar
  const { state, revision, origin, quality, openInterest, settle } = fact
  return {
    protocolVersion: WS_PROTOCOL_VERSION,
    instrumentId,
    streamId: envelope.streamId,
    sequence: envelope.sequence,
    revision,
    symbol,
    timeframe: interval,
    state: state === 'forming' ? 'forming' : 'closed',
    factState: state,
    origin: 'provider',
    factOrigin: origin,
    correction: state === 'corrected',
    quality,
    bar: {
      ...fact,
      time: start,
      startTime: start,
      endTime: end,
      timeLabel: 'open',
      openInterest,
      oi: openInterest,
      settle,
      quality,
    },
    serverTime: envelope.serverTime,
  }
}
