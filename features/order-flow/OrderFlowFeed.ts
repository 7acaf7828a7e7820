import type { OrderflowDerivedMetrics, OrderflowSnapshot } from '#market-data/live/events/Orderflow.ts'
import type { RealtimeDepthBook, RealtimeTick } from '#market-data/live/events/streamRecords.ts'
import type { RealtimeDataManager } from '#market-data/live/realtimeDataManager.ts'
import type { ScopedChannel } from '#market-data/live/Subscriptions.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { Owner, type Release } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { resolveSessionDate } from '#packages/core/markets/sessions/resolveSessionDate.ts'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'
import type { Quote } from '#packages/core/quotes/Quote.ts'
import type { CvdPoint, FlowTotals } from '#packages/core/wire/stream.ts'
import {
  compareTrades,
  copyFlowTotals,
  currentSessionDate,
  filterCvdToSession,
  isPlausibleTradePrice,
  largeOrderCountOf,
  MAX_LISTED_TRADES,
  orderFlowSessionMarket,
  parseTradeTimeMs,
  payloadMatchesStock,
  toFiniteNumber,
  toOrderFlowTrade,
  tradesFromOrderflow,
  type BookLevel,
  type OrderFlowTrade,
} from './orderFlowRecords.ts'

const CHANNELS: readonly ScopedChannel[] = ['trade', 'depth', 'orderflow']
/** In an open market, data that stays away for longer is missed. */
const TIMEOUT_MS = 10 * SECOND_MS
/** How often a new trading day, or the end of a break, is looked for while nothing arrives. */
const SESSION_CHECK_MS = 10 * SECOND_MS
const MAX_KNOWN_TRADES = 10 * MAX_LISTED_TRADES
/** Multiples of the session's average trade. */
const TIERS = { large: 5, xlarge: 15 }
/** The first trades of a session say little about its average. */
const FEWEST_FOR_AVERAGE = 10

const LIST_OF_SIDE = { buy: 'buys', sell: 'sells', neutral: 'neutral' } as const

/** The order flow of one instrument and session. Lists of trades are newest first, and replaced, never changed. */
export interface OrderFlowViewState {
  buys: readonly OrderFlowTrade[]
  sells: readonly OrderFlowTrade[]
  neutral: readonly OrderFlowTrade[]
  largeOrders: readonly OrderFlowTrade[]
  largeOrderCount: number | null
  bids: readonly BookLevel[]
  asks: readonly BookLevel[]
  cvd: readonly CvdPoint[]
  buyVolume: number
  sellVolume: number
  buyTurnover: number
  sellTurnover: number
  netBuyVolume: number
  /** How far the last price stands above the average price of the session, in percent. */
  vwapDeviation: number | null
  windowMinute: FlowTotals | null
  windowHour: FlowTotals | null
  lastPrice: number | null
  /** The start of what the totals cover, where that isn't the whole session. */
  statisticsFrom: number | null
  /** When the last session ended. Null while one is under way. */
  restingSince: number | null
  hasDepthData: boolean
  hasTradeData: boolean
  depthTimedOut: boolean
  tradesTimedOut: boolean
}

const NOTHING: OrderFlowViewState = {
  buys: [],
  sells: [],
  neutral: [],
  largeOrders: [],
  largeOrderCount: null,
  bids: [],
  asks: [],
  cvd: [],
  buyVolume: 0,
  sellVolume: 0,
  buyTurnover: 0,
  sellTurnover: 0,
  netBuyVolume: 0,
  vwapDeviation: null,
  windowMinute: null,
  windowHour: null,
  lastPrice: null,
  statisticsFrom: null,
  restingSince: null,
  hasDepthData: false,
  hasTradeData: false,
  depthTimedOut: false,
  tradesTimedOut: false,
}

/**
 * Follows the book, the trades and the order flow of an instrument, as long as somebody subscribes. All that arrives in
 * one go is told once. The first record of a new trading day begins that day with nothing of the one before.
 */
export class OrderFlowFeed {
  private view = NOTHING
  private following: Owner | undefined
  private readonly watch = new Timer()
  private readonly listeners = new Set<() => void>()
  private readonly market: string
  private readonly symbol: string
  private sessionDate = ''
  /** The session of the book that is shown. A market at rest tells its last one, also on the days after. */
  private bookDate = ''
  private isTelling = false
  private knownTrades = new Set<string>()
  private volumes = { sum: 0, count: 0 }
  /** The time of the last trade that a snapshot has told. */
  private toldUntilMs = Infinity

  constructor(
    private readonly stock: StockInfo,
    private readonly live: RealtimeDataManager,
  ) {
    this.market = orderFlowSessionMarket(stock)
    this.symbol = toQualifiedCode(stock)
  }

  readonly getView = (): OrderFlowViewState => this.view

  readonly subscribe = (listener: () => void): Release => {
    this.listeners.add(listener)
    this.following ??= this.follow()
    return () => {
      this.listeners.delete(listener)
      if (this.listeners.size > 0) return
      this.following?.dispose()
      this.following = undefined
    }
  }

  readonly retry = (): void => {
    this.show({ depthTimedOut: false, tradesTimedOut: false })
    this.watch.start(TIMEOUT_MS, this.checkSession)
    this.live.forceResync('order-flow-retry')
  }

  private follow(): Owner {
    const { live, stock } = this
    const following = new Owner()
    const date = currentSessionDate(this.market, this.symbol)
    if (date > this.sessionDate) this.begin(date)
    else this.resume()
    live.subscribe(stock)
    for (const channel of CHANNELS) live.subscribeChannel(stock, channel)
    following.own(() => {
      for (const channel of CHANNELS) live.unsubscribeChannel(stock, channel)
      live.unsubscribe(stock)
    })
    following.own(live.addQuoteListener((quote) => this.takeQuote(quote)))
    following.own(live.addTickListener((tick) => this.takeTick(tick)))
    following.own(live.addDepthListener((book) => this.takeBook(book)))
    following.own(live.addOrderFlowListener((snapshot) => this.takeSnapshot(snapshot)))
    following.own(live.addDerivedListener((derived) => this.takeDerived(derived)))
    following.own(() => this.watch.clear())
    return following
  }

  /** Who comes back in the same session finds the trades that were there. An open market tells its book anew. */
  private resume(): void {
    const restingSince = this.readRest()
    const { bids, asks, hasDepthData } = restingSince === null ? NOTHING : this.view
    const missed = { depthTimedOut: false, tradesTimedOut: false }
    this.view = { ...this.view, restingSince, bids, asks, hasDepthData, ...missed }
    this.watch.start(TIMEOUT_MS, this.checkSession)
  }

  private begin(date: string): void {
    const restingSince = this.readRest()
    // The closing book stays until the next session: a resting market tells it only once.
    const { bids, asks, hasDepthData } = restingSince === null ? NOTHING : this.view
    this.view = { ...NOTHING, restingSince, bids, asks, hasDepthData }
    this.sessionDate = date
    this.knownTrades = new Set()
    this.volumes = { sum: 0, count: 0 }
    this.toldUntilMs = Infinity
    this.watch.start(TIMEOUT_MS, this.checkSession)
    this.tell()
  }

  /**
   * Whether a record of this time is of the day that is shown. The first one of a later day begins that day: a page that
   * has slept gets the whole of it within moments, and a market at rest tells it only once.
   */
  private isOfShownDay(timeMs: number): boolean {
    if (timeMs <= 0) return false
    const date = resolveSessionDate(timeMs, this.market, this.symbol)
    if (date > this.sessionDate) {
      const today = currentSessionDate(this.market, this.symbol)
      // On a weekend, the records of Friday come to a day that shows no trades.
      this.begin(date > today ? date : today)
    }
    if (this.view.hasDepthData && date > this.bookDate) this.show({ bids: [], asks: [], hasDepthData: false })
    return date === this.sessionDate
  }

  private readRest(): number | null {
    return tradingScheduleOf(this.stock).restingSince(Date.now()) ?? null
  }

  private readonly checkSession = (): void => {
    const date = currentSessionDate(this.market, this.symbol)
    if (date > this.sessionDate) return this.begin(date)
    this.watch.start(SESSION_CHECK_MS, this.checkSession)
    const restingSince = this.readRest()
    const { hasDepthData, hasTradeData } = this.view
    this.show({
      restingSince,
      depthTimedOut: restingSince === null && !hasDepthData,
      tradesTimedOut: restingSince === null && !hasTradeData,
    })
  }

  /**
   * Before the first trade of a day, there may be no other record of it. The price of a live bar bears the time of its
   * arrival: a week's bar also comes at night, when nothing of the next day has happened yet.
   */
  private takeQuote(quote: Quote): void {
    if (!quote.priceOnly && payloadMatchesStock(this.stock, quote)) this.isOfShownDay(quote.timestamp ?? 0)
  }

  private takeTick(tick: RealtimeTick): void {
    if (!payloadMatchesStock(this.stock, tick)) return
    const { seq, tick_time: time, price, volume, turnover, trade_direction: side, tradeType: type } = tick
    const trade = toOrderFlowTrade({ id: seq, time, price, volume, turnover, side, type }, this.symbol)
    if (trade && this.isOfShownDay(trade.timestamp)) this.addTrades([trade])
  }

  private takeBook(book: RealtimeDepthBook): void {
    if (!payloadMatchesStock(this.stock, book)) return
    const timeMs = parseTradeTimeMs(book.tick_time)
    this.isOfShownDay(timeMs)
    this.bookDate = resolveSessionDate(timeMs, this.market, this.symbol)
    const levelsOf = (levels: RealtimeDepthBook['bids']) =>
      levels.map(({ price, volume }) => ({ price: toFiniteNumber(price), volume: toFiniteNumber(volume) }))
    this.show({ bids: levelsOf(book.bids), asks: levelsOf(book.asks), hasDepthData: true, depthTimedOut: false })
  }

  private takeSnapshot(snapshot: OrderflowSnapshot): void {
    if (!payloadMatchesStock(this.stock, snapshot)) return
    this.isOfShownDay(parseTradeTimeMs(snapshot.recentTrades.at(-1)?.['time']))
    this.noticeGap(snapshot)
    // Each snapshot repeats the last trades and the whole line, of which a tick changes little.
    const recentTrades = snapshot.recentTrades.filter(({ eventId }) => !this.knownTrades.has(String(eventId)))
    const { buys, sells, neutral } = tradesFromOrderflow({ recentTrades }, this.symbol, this.market, this.symbol)
    this.addTrades([...buys, ...sells, ...neutral])
    const lastPointMs = snapshot.cvd.at(-1)?.time
    if (lastPointMs !== this.view.cvd.at(-1)?.time) {
      this.show({ cvd: filterCvdToSession(snapshot.cvd, this.market, this.symbol) })
    }
  }

  /**
   * After a pause, the service tells only the last trades. If these don't reach back to the ones that are held, others are
   * missing between them, and the lists begin anew.
   */
  private noticeGap({ recentTrades, quality }: OrderflowSnapshot): void {
    const [first, last] = [recentTrades[0], recentTrades.at(-1)]
    if (!first || !last) return
    const isFromService = quality !== 'derived'
    if (isFromService && parseTradeTimeMs(first['time']) > this.toldUntilMs) {
      this.knownTrades = new Set()
      this.show({ buys: [], sells: [], neutral: [], largeOrders: [] })
    }
    this.toldUntilMs = parseTradeTimeMs(last['time'])
  }

  private takeDerived(derived: OrderflowDerivedMetrics): void {
    if (!payloadMatchesStock(this.stock, derived)) return
    // Over a weekend the service tells the last session's figures, which are no part of this one.
    if (!this.isOfShownDay(derived.timestamp)) return
    const [buyVolume, sellVolume] = [toFiniteNumber(derived.activeBuyVolume), toFiniteNumber(derived.activeSellVolume)]
    this.show({
      buyVolume,
      sellVolume,
      buyTurnover: toFiniteNumber(derived.activeBuyTurnover),
      sellTurnover: toFiniteNumber(derived.activeSellTurnover),
      netBuyVolume: buyVolume - sellVolume,
      vwapDeviation: derived.vwapDeviation,
      windowMinute: copyFlowTotals(derived.windowMinute),
      windowHour: copyFlowTotals(derived.windowHour),
      largeOrderCount: largeOrderCountOf(derived),
      statisticsFrom: derived.sessionComplete ? null : derived.coverageStartMs,
    })
  }

  /** The stream and the snapshots tell many trades twice, and after a break also out of order. */
  private addTrades(trades: readonly OrderFlowTrade[]): void {
    const { bids, asks, lastPrice } = this.view
    const fresh = trades
      .filter(({ tradeId, price }) => {
        return !this.knownTrades.has(tradeId) && isPlausibleTradePrice(price, { bids, asks }, lastPrice)
      })
      .toSorted((a, b) => compareTrades(b, a))
      .map((trade) => this.withTier(trade))
    if (fresh.length === 0) return
    if (this.knownTrades.size > MAX_KNOWN_TRADES) this.forgetOldTrades()
    for (const { tradeId } of fresh) this.knownTrades.add(tradeId)
    const changes: Partial<Record<'buys' | 'sells' | 'neutral' | 'largeOrders', readonly OrderFlowTrade[]>> = {}
    for (const side of ['buy', 'sell', 'neutral'] as const) {
      const own = fresh.filter((trade) => trade.side === side)
      if (own.length > 0) changes[LIST_OF_SIDE[side]] = this.merge(this.view[LIST_OF_SIDE[side]], own)
    }
    const large = fresh.filter(({ tier }) => tier)
    if (large.length > 0) changes.largeOrders = this.merge(this.view.largeOrders, large)
    const newest = newestOf({ ...this.view, ...changes })
    this.show({ ...changes, lastPrice: newest?.price ?? lastPrice, hasTradeData: true, tradesTimedOut: false })
  }

  /** What the lists have dropped is too old to be told again. */
  private forgetOldTrades(): void {
    const { buys, sells, neutral } = this.view
    this.knownTrades = new Set([buys, sells, neutral].flatMap((list) => list.map(({ tradeId }) => tradeId)))
  }

  /** `fresh` is oldest first. Nearly always all of it is newer than what is held. */
  private merge(held: readonly OrderFlowTrade[], fresh: readonly OrderFlowTrade[]): OrderFlowTrade[] {
    const merged = [...fresh.toReversed(), ...held]
    if (held[0] && compareTrades(fresh[0]!, held[0]) > 0) merged.sort(compareTrades)
    return merged.slice(0, MAX_LISTED_TRADES)
  }

  private withTier(trade: OrderFlowTrade): OrderFlowTrade {
    const { sum, count } = this.volumes
    this.volumes = { sum: sum + trade.volume, count: count + 1 }
    const size = count < FEWEST_FOR_AVERAGE ? 0 : trade.volume / (sum / count)
    const tier = size >= TIERS.xlarge ? 'xlarge' : size >= TIERS.large ? 'large' : undefined
    return tier ? { ...trade, tier } : trade
  }

  private show(changes: Partial<OrderFlowViewState>): void {
    const next = { ...this.view, ...changes }
    if ((Object.keys(changes) as (keyof OrderFlowViewState)[]).every((key) => next[key] === this.view[key])) return
    this.view = next
    this.tell()
  }

  private tell(): void {
    if (this.isTelling) return
    this.isTelling = true
    queueMicrotask(() => {
      this.isTelling = false
      for (const listener of this.listeners) listener()
    })
  }
}

function newestOf({ buys, sells, neutral }: Pick<OrderFlowViewState, 'buys' | 'sells' | 'neutral'>) {
  return [buys[0], sells[0], neutral[0]].filter((trade) => trade !== undefined).sort(compareTrades)[0]
}

let lastFeed: { key: string; feed: OrderFlowFeed } | undefined
onStartFresh(() => (lastFeed = undefined))

/** The feed that last followed the instrument keeps its trades for whoever comes back to it. */
export function orderFlowFeedOf(stock: StockInfo, live: RealtimeDataManager): OrderFlowFeed {
  const key = canonicalSymbolKey(stock)
  if (lastFeed?.key !== key) lastFeed = { key, feed: new OrderFlowFeed(stock, live) }
  return lastFeed.feed
}

/** The last trades of all sides. */
export function latestTrades({ buys, sells, neutral }: OrderFlowViewState, count: number): OrderFlowTrade[] {
  return [buys, sells, neutral]
    .flatMap((list) => list.slice(0, count))
    .sort(compareTrades)
    .slice(0, count)
}
