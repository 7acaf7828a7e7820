// What a holding is worth at the live price, and what today has brought it.
import { quoteStaleness } from '#features/watchlist/quotes/quoteStaleness.ts'
import { displayQuoteOf } from '#market-data/quotes/watchlist/WatchlistQuote.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { decimalProduct, decimalSum } from '#packages/core/math/Decimal.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import type { Quote } from '#packages/core/quotes/Quote.ts'
import { computePositionFromTrades } from '#packages/core/review/ledger/computePositionFromTrades.ts'
import { defaultCurrencyOf, ledgerTradesOf, marketDateOf, type Holding } from '#packages/core/review/ledger/Holding.ts'
import { holdingOnDay } from '#packages/core/review/ledger/holdingOnDay.ts'
import type { HeldInstrument } from './heldInstruments.ts'
import type { RawCloses } from './useRawCloses.ts'

export interface LiveQuote {
  price: number
  prevClose: number | null
  changePercent: number | null
  /** The date of the price on the clock of its market. */
  day: string | null
}

/** One holding as the tables show it. Null is what isn't known. */
export interface HoldingViewRow {
  /** The holding's id. */
  key: string
  symbol: string
  name: string
  quantity: number
  cost: number | null
  price: number | null
  /** Whether the price is the last screenshot's. */
  priceFromShot?: boolean
  marketValue: number | null
  pnl: number | null
  pnlPct: number | null
  /** What the day of the price has earned. */
  todayPnl: number | null
  /** See `holdingOnDay`. */
  isDayUnknown: boolean
  /** That day, unless it is today in the holding's market. */
  pastDay: string | null
  todayPct: number | null
}

const SECONDS_LIMIT = 10_000_000_000

/** A wrong ledger has no value, and neither has a holding in another currency than its market's prices. */
export function pricedRowOf(
  { holding, trades, stock, currency, shotPrice }: HeldInstrument,
  quote: Quote | null,
  nowMs: number,
  closes: RawCloses | undefined,
): HoldingViewRow {
  const row = ledgerRowOf(holding)
  if (computePositionFromTrades(trades).invalidTrade) return row
  const live = liveHoldingQuote(stock, quote, nowMs)
  if (!live || currency !== defaultCurrencyOf(holding.market)) {
    return shotPrice && row.quantity > 0 ? { ...withPrice(row, shotPrice), priceFromShot: true } : row
  }
  // On a Sunday the latest price is Friday's.
  const today = marketDateOf(nowMs, holding.market)
  const day = live.day ?? today
  const { profit, isUnknown } = holdingOnDay(holding, day, {
    price: live.price,
    previousClose: live.prevClose,
    rawCloseBefore: () => closes?.findLast((candle) => candle.date < day)?.close,
  })
  const ofDay = { todayPnl: profit, isDayUnknown: isUnknown, pastDay: day === today ? null : day }
  // What was sold on the day has no value any more, but has still earned or lost.
  return row.quantity > 0
    ? { ...withPrice(row, live.price), ...ofDay, todayPct: live.changePercent }
    : { ...row, ...ofDay }
}

/** Null for a quote that must not price a holding: none, or an old one. A suspended share keeps its last close. */
export function liveHoldingQuote(stock: StockInfo, quote: Quote | null, nowMs: number): LiveQuote | null {
  if (!quote || quote.source === 'simulated' || !(isFiniteNumber(quote.price) && quote.price > 0)) return null
  if (quoteStaleness(stock, displayQuoteOf(stock, quote), nowMs)) return null
  const { price, preClose, change, changePercent, timestamp = 0 } = quote
  const before = isPositive(preClose) ? preClose : isFiniteNumber(change) ? decimalSum(price, -change) : null
  const prevClose = isPositive(before) ? before : null
  const eventMs = timestamp < SECONDS_LIMIT ? timestamp * 1000 : timestamp
  return {
    price,
    prevClose,
    changePercent: isFiniteNumber(changePercent) ? changePercent : prevClose && ((price - prevClose) / prevClose) * 100,
    day: eventMs > 0 ? marketDateOf(eventMs, stock.market) : null,
  }
}

/** A holding without a price. */
function ledgerRowOf(holding: Holding): HoldingViewRow {
  const { id: key, symbol, name } = holding
  const { quantity, avgCost } = computePositionFromTrades(ledgerTradesOf(holding))
  const unknown = {
    price: null,
    marketValue: null,
    pnl: null,
    pnlPct: null,
    todayPnl: null,
    isDayUnknown: false,
    pastDay: null,
    todayPct: null,
  }
  return { key, symbol, name, quantity, cost: avgCost > 0 ? avgCost : null, ...unknown }
}

function withPrice(row: HoldingViewRow, price: number): HoldingViewRow {
  const { quantity, cost } = row
  const marketValue = decimalProduct(price, quantity)
  return {
    ...row,
    price,
    marketValue,
    ...(cost && {
      pnl: decimalSum(marketValue, -decimalProduct(cost, quantity)),
      pnlPct: ((price - cost) / cost) * 100,
    }),
  }
}

type SummedRow = Pick<HoldingViewRow, 'quantity' | 'marketValue' | 'todayPnl' | 'isDayUnknown' | 'pastDay' | 'pnl'>

/**
 * Pass the rows of one currency that count, with what was sold on the day. Where a price is missing, the others are worth
 * something all the same, so their sum stands beside the number of those that it lacks. The profit is that of the newest
 * day: what hasn't traded on it has earned nothing. It stands beside the number of holdings that it lacks, too.
 */
export function sumPaneTotals(rows: readonly SummedRow[]) {
  const held = rows.filter(({ quantity }) => quantity > 0)
  const priced = held.filter(({ marketValue }) => marketValue !== null)
  const earning = rows.filter(({ todayPnl, isDayUnknown }) => todayPnl !== null || isDayUnknown)
  const days = earning.map((row) => row.pastDay)
  const isToday = days.includes(null)
  const pastDay = isToday ? null : days.reduce((newest, day) => (day! > (newest ?? '') ? day : newest), null)
  const ofDay = earning.filter((row) => row.pastDay === pastDay)
  return {
    marketValue: sumKnown(priced.map((row) => row.marketValue)),
    pnl: sumKnown(priced.map((row) => row.pnl)),
    todayPnl: sumKnown(ofDay.map((row) => row.todayPnl)),
    pastDay,
    unknownCount: ofDay.filter((row) => row.isDayUnknown).length,
    /** 0 while nothing has a price, since then nothing is summed. */
    unpricedCount: priced.length > 0 ? held.length - priced.length : 0,
  }
}

/** Null when nothing is known. */
function sumKnown(values: readonly (number | null)[]): number | null {
  const known = values.filter(isFiniteNumber)
  return known.length > 0 ? known.reduce(decimalSum, 0) : null
}

function isPositive(value: number | null): value is number {
  return isFiniteNumber(value) && value > 0
}
