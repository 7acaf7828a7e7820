// The records of the order flow, from what the stream sends. Whatever can't be used is left out, and nothing throws.
import type { OrderflowDerivedMetrics, OrderflowSnapshot } from '#market-data/live/events/Orderflow.ts'
import { symbolCodeKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { normalizeMarketCode } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { resolveSessionDate } from '#packages/core/markets/sessions/resolveSessionDate.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { dateKeyOfDay, SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { trimmedText, upperText } from '#packages/core/records/trimmedText.ts'
import type { CvdPoint, FlowTotals } from '#packages/core/wire/stream.ts'

export const MAX_LISTED_TRADES = 5000
/** How far a price may lie from the last price or the book, as a part of it. */
const PRICE_BAND = 0.25
/** Times from here on are in milliseconds. Lower ones are in seconds. */
const FIRST_MS = 10 ** 12

const FUTURES_MARKETS = 'FUT FUTURES SHF SHFE DCE CZC CZCE ZCE CFX CFFEX INE GFEX GFE'.split(' ')

export interface OrderFlowTrade {
  symbol: string
  tradeId: string
  price: number
  volume: number
  turnover: number
  side: 'buy' | 'sell' | 'neutral'
  tradeType?: number
  timestamp: number
  /** Only large trades have one. */
  tier?: 'large' | 'xlarge'
}

/** The best level of each side comes first. */
export interface BookSides {
  bids: readonly BookLevel[]
  asks: readonly BookLevel[]
}

export interface BookLevel {
  price: number
  volume: number
}

/** By the sides of the trades, newest first. */
export interface SideLists {
  buys: OrderFlowTrade[]
  sells: OrderFlowTrade[]
  neutral: OrderFlowTrade[]
}

/** Milliseconds from a number of seconds or milliseconds, or from a date's text. 0 for anything else. */
export function parseTradeTimeMs(value: unknown): number {
  const text = trimmedText(value)
  const number = typeof value === 'number' ? value : /^\d+(?:\.\d+)?$/.test(text) ? Number(text) : NaN
  if (!Number.isNaN(number)) {
    if (!isFiniteNumber(number) || number <= 0) return 0
    return number < FIRST_MS ? Math.round(number * SECOND_MS) : number
  }
  return (text && Date.parse(text.includes('T') ? text : text.replace(' ', 'T'))) || 0
}

export function toFiniteNumber(value: unknown): number {
  const number = typeof value === 'number' ? value : Number.parseFloat(String(value))
  return isFiniteNumber(number) ? number : 0
}

/** The market by whose hours the sessions of an instrument are told apart. */
export function orderFlowSessionMarket(stock: Pick<StockInfo, 'code' | 'market'> | null | undefined): string {
  if (!stock) return 'SH'
  const market = upperText(stock.market)
  const suffix = /\.(\w+)$/.exec(upperText(stock.code))?.[1] ?? ''
  return FUTURES_MARKETS.includes(market) || FUTURES_MARKETS.slice(2).includes(suffix) ? 'FUT' : market || 'SH'
}

export function isCurrentSessionTime(timeMs: number, market: string, symbol: string): boolean {
  return timeMs > 0 && resolveSessionDate(timeMs, market, symbol) === currentSessionDate(market, symbol)
}

/** Once a future's night has opened, its trading day goes on through the hours of rest that follow. */
export function currentSessionDate(market: string, symbol: string): string {
  const nowMs = Date.now()
  return normalizeMarketCode(market, symbol) === 'FUTURES'
    ? dateKeyOfDay(tradingScheduleOf({ market, symbol }).tradingDayOf(nowMs))
    : resolveSessionDate(nowMs, market, symbol)
}

/** The points are in order of time, so only the border of the session is looked for. */
export function filterCvdToSession(points: readonly CvdPoint[], market: string, symbol: string): readonly CvdPoint[] {
  const today = currentSessionDate(market, symbol)
  let [first, end] = [0, points.length]
  while (first < end) {
    const middle = (first + end) >> 1
    if (resolveSessionDate(points[middle]!.time, market, symbol) < today) first = middle + 1
    else end = middle
  }
  return first === 0 ? points : points.slice(first)
}

/** Newest first. The service numbers its trades, so the numbers order those of one moment. */
export function compareTrades(a: OrderFlowTrade, b: OrderFlowTrade): number {
  if (a.timestamp !== b.timestamp) return b.timestamp - a.timestamp
  const [first, second] = [Number(a.tradeId), Number(b.tradeId)]
  if (isFiniteNumber(first) && isFiniteNumber(second) && first !== second) return second - first
  return a.tradeId === b.tradeId ? 0 : a.tradeId < b.tradeId ? 1 : -1
}

/** The trades of the current session, each once. */
export function dedupeAndSortTrades(
  trades: readonly OrderFlowTrade[],
  market: string,
  symbol: string,
): OrderFlowTrade[] {
  const byId = new Map<string, OrderFlowTrade>()
  for (const trade of trades) {
    if (!byId.has(trade.tradeId) && isCurrentSessionTime(trade.timestamp, market, symbol))
      byId.set(trade.tradeId, trade)
  }
  return [...byId.values()].sort(compareTrades).slice(0, MAX_LISTED_TRADES)
}

/** A trade in the form in which the stream or a snapshot has it. Undefined without a time, price or volume. */
export function toOrderFlowTrade(
  item: {
    id: unknown
    time: unknown
    price: unknown
    volume: unknown
    turnover: unknown
    side: unknown
    type?: unknown
  },
  symbol: string,
): OrderFlowTrade | undefined {
  const [timestamp, price, volume] = [
    parseTradeTimeMs(item.time),
    toFiniteNumber(item.price),
    toFiniteNumber(item.volume),
  ]
  if (timestamp <= 0 || price <= 0 || volume <= 0) return undefined
  const side = Number(item.side) === 1 ? 'buy' : Number(item.side) === -1 ? 'sell' : 'neutral'
  const id = typeof item.id === 'number' ? String(item.id) : trimmedText(item.id)
  return {
    symbol,
    tradeId: id || [timestamp, price, volume, side].join(':'),
    price,
    volume,
    turnover: toFiniteNumber(item.turnover),
    side,
    ...(Number.isInteger(item.type) && { tradeType: item.type as number }),
    timestamp,
  }
}

/** The last trades that come with a snapshot of the order flow. */
export function tradesFromOrderflow(
  snapshot: Pick<OrderflowSnapshot, 'recentTrades'> | null | undefined,
  symbol: string,
  market: string,
  sessionSymbol: string,
): SideLists {
  const trades = (snapshot?.recentTrades ?? []).flatMap((item) => {
    const { eventId, time, price, volume, turnover, side } = item
    return toOrderFlowTrade({ id: eventId, time, price, volume, turnover, side }, symbol) ?? []
  })
  const listOf = (side: OrderFlowTrade['side']) =>
    dedupeAndSortTrades(
      trades.filter((trade) => trade.side === side),
      market,
      sessionSymbol,
    )
  return { buys: listOf('buy'), sells: listOf('sell'), neutral: listOf('neutral') }
}

/** Guards the lists against stray prices. Without a last price and a book there is nothing to compare with. */
export function isPlausibleTradePrice(price: number, { bids, asks }: BookSides, lastPrice: number | null): boolean {
  if (!isFiniteNumber(price) || price <= 0) return false
  const best = [bids[0]?.price ?? 0, asks[0]?.price ?? 0].filter((level) => level > 0)
  const references = [lastPrice ?? 0, best.reduce((sum, level) => sum + level, 0) / best.length].filter(
    (reference) => reference > 0,
  )
  return (
    references.length === 0 || references.some((reference) => Math.abs(price - reference) / reference <= PRICE_BAND)
  )
}

/** How many large trades the service has counted. Null when it doesn't say. */
export function largeOrderCountOf(
  derived: Pick<OrderflowDerivedMetrics, 'recentLargeOrderCount'> | null,
): number | null {
  if (!derived) return null
  const count: unknown = derived.recentLargeOrderCount
  const hasList = Array.isArray(fieldsOf(derived)['recentLargeOrders'])
  if (!isFiniteNumber(count) || count < 0) return hasList ? 0 : null
  return count === 0 && !hasList ? null : Math.floor(count)
}

/** Null for totals of which one is missing or negative. */
export function copyFlowTotals(record: unknown): FlowTotals | null {
  const { buyVolume, sellVolume, buyTurnover, sellTurnover } = fieldsOf(record)
  const totals = { buyVolume, sellVolume, buyTurnover, sellTurnover }
  return Object.values(totals).every((total) => isFiniteNumber(total) && total >= 0) ? (totals as FlowTotals) : null
}

/** Whether something that the stream has sent is about the instrument. */
export function payloadMatchesStock(
  stock: StockInfo,
  payload: { instrumentId?: string; code?: string; symbol?: string },
): boolean {
  const id = trimmedText(stock.instrumentId)
  if (id && id === trimmedText(payload.instrumentId)) return true
  const code = trimmedText(payload.code) || trimmedText(payload.symbol)
  if (!code) return false
  return (
    code === id ||
    symbolCodeKey(code) === symbolCodeKey(stock) ||
    upperText(code) === upperText(stock.displaySymbol || stock.code) ||
    upperText(code) === upperText(stock.code)
  )
}
