// What a holding is worth at the live price, and what today has brought it.
import { quoteStaleness } from '#features/watchlist/quotes/quoteStaleness.ts'
import { displayQuoteOf } from '#market-data/quotes/watchlist/WatchlistQuote.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { decimalProduct, decimalSum } from '#packages/core/math/Decimal.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import type { Quote } from '#packages/core/quotes/Quote.ts'
import { computePositionFromTrades } from '#packages/core/review/ledger/computePositionFromTrades.ts'
import {
  defaultCurrencyOf,
  ledgerTradesOf,
  marketDateOf,
  type Holding,
  type LedgerTrade,
} from '#packages/core/review/ledger/Holding.ts'
import { computeHoldingDayPnl, hasPayoutOn } from '#packages/core/review/ledger/profits.ts'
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
  todayPnl: number | null
  todayPct: number | null
}

/** A row's entries, and the day that counts as today while its quote names none. */
export interface LedgerLink {
  trades: readonly LedgerTrade[]
  date: string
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
  if (!live || currency !== defaultCurrencyOf(holding.market)) return shotPrice ? applyShotPrice(row, shotPrice) : row
  const date = marketDateOf(nowMs, holding.market)
  // On a Sunday the latest price is Friday's.
  const day = live.day ?? date
  const prevClose = hasPayoutOn(trades, day)
    ? (closes?.findLast((candle) => candle.date < day)?.close ?? null)
    : live.prevClose
  // What was sold on the day has no value any more, but has still earned or lost.
  if (row.quantity <= 0) return { ...row, todayPnl: computeHoldingDayPnl(trades, day, live.price, prevClose) }
  return applyLiveQuote(row, { ...live, prevClose }, { trades, date })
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
export function ledgerRowOf(holding: Holding): HoldingViewRow {
  const { id: key, symbol, name } = holding
  const { quantity, avgCost } = computePositionFromTrades(ledgerTradesOf(holding))
  const unknown = { price: null, marketValue: null, pnl: null, pnlPct: null, todayPnl: null, todayPct: null }
  return { key, symbol, name, quantity, cost: avgCost > 0 ? avgCost : null, ...unknown }
}

export function applyLiveQuote(row: HoldingViewRow, live: LiveQuote | null, link?: LedgerLink): HoldingViewRow {
  const { quantity, cost } = row
  if (!live || !(quantity > 0)) return row
  const { price, prevClose, changePercent, day } = live
  const marketValue = decimalProduct(price, quantity)
  return {
    ...row,
    price,
    marketValue,
    ...(cost && {
      pnl: decimalSum(marketValue, -decimalProduct(cost, quantity)),
      pnlPct: ((price - cost) / cost) * 100,
    }),
    todayPnl: todayPnlOf(row, live, link && computeHoldingDayPnl(link.trades, day ?? link.date, price, prevClose)),
    todayPct: changePercent ?? row.todayPct,
  }
}

/** A price of an earlier day tells nothing about today. */
export function applyShotPrice(row: HoldingViewRow, price: number): HoldingViewRow {
  const priced = applyLiveQuote(row, { price, prevClose: null, changePercent: null, day: null })
  return { ...priced, priceFromShot: true }
}

function todayPnlOf(row: HoldingViewRow, { price, prevClose }: LiveQuote, ofLedger: number | null | undefined) {
  if (isFiniteNumber(ofLedger)) return ofLedger
  if (prevClose === null) return row.todayPnl
  return ofLedger === undefined ? decimalProduct(decimalSum(price, -prevClose), row.quantity) : null
}

/**
 * Pass the rows of one currency that count, with what was sold on the day. Where a price is missing, the others are worth
 * something all the same, so their sum stands beside the number of those that it lacks.
 */
export function sumPaneTotals(rows: readonly Pick<HoldingViewRow, 'quantity' | 'marketValue' | 'todayPnl' | 'pnl'>[]) {
  const held = rows.filter(({ quantity }) => quantity > 0)
  const priced = held.filter(({ marketValue }) => marketValue !== null)
  return {
    marketValue: sumKnown(priced.map((row) => row.marketValue)),
    pnl: sumKnown(priced.map((row) => row.pnl)),
    todayPnl: sumKnown(rows.map((row) => row.todayPnl)),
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
