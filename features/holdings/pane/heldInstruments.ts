import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { decimalProduct } from '#packages/core/math/Decimal.ts'
import type { Quote } from '#packages/core/quotes/Quote.ts'
import { computePositionFromTrades } from '#packages/core/review/ledger/computePositionFromTrades.ts'
import {
  defaultCurrencyOf,
  holdingCurrency,
  ledgerTradesOf,
  marketDateOf,
  type Holding,
  type LedgerTrade,
} from '#packages/core/review/ledger/Holding.ts'
import { hasPayoutOn } from '#packages/core/review/ledger/profits.ts'
import { holdingInstrument } from '#features/holdings/holdingInstrument.ts'
import {
  applyLiveQuote,
  applyShotPrice,
  ledgerRowOf,
  liveHoldingQuote,
  type HoldingViewRow,
} from './liveHoldingQuote.ts'
import type { RawCloses } from './useRawCloses.ts'

/** An open holding with the instrument that prices it. */
export interface HeldInstrument {
  holding: Holding
  trades: readonly LedgerTrade[]
  stock: StockInfo
  currency: string
  /** What the last screenshot showed. It holds where no quote does, as for a suspended share. */
  shotPrice: number | undefined
}

/** The open holdings unless told otherwise, the largest by cost first, so that no tick moves a row. */
export function heldInstrumentsOf(
  holdings: readonly Holding[],
  isListed = isOpenHolding,
  shotPrices?: ReadonlyMap<string, number>,
): HeldInstrument[] {
  const costOf = ({ quantity, avgCost }: Holding) => decimalProduct(quantity, avgCost)
  return holdings
    .filter(isListed)
    .toSorted((a, b) => costOf(b) - costOf(a))
    .map((holding) => ({
      holding,
      trades: ledgerTradesOf(holding),
      stock: holdingInstrument(holding),
      currency: holdingCurrency(holding),
      shotPrice: shotPrices?.get(holding.symbol),
    }))
}

function isOpenHolding({ deletedAt, quantity, status }: Holding): boolean {
  return !deletedAt && quantity > 0 && status !== 'hidden'
}

/** A wrong ledger has no value, and neither has a holding in another currency than its market's prices. */
export function pricedRowOf(
  { holding, trades, stock, currency, shotPrice }: HeldInstrument,
  quote: Quote | null,
  nowMs: number,
  closes: RawCloses | undefined,
): HoldingViewRow {
  const row = ledgerRowOf(holding)
  const { invalidTrade, openingDate } = computePositionFromTrades(trades)
  const live = liveHoldingQuote(stock, quote, nowMs)
  if (invalidTrade) return row
  if (!live || currency !== defaultCurrencyOf(holding.market)) return shotPrice ? applyShotPrice(row, shotPrice) : row
  const date = marketDateOf(nowMs, holding.market)
  const day = live.day ?? date
  const prevClose = hasPayoutOn(trades, day)
    ? (closes?.findLast((candle) => candle.date < day)?.close ?? null)
    : live.prevClose
  const priced = applyLiveQuote(row, { ...live, prevClose }, { trades, date })
  // On a Sunday the latest price is Friday's. A ledger that was begun since then can't tell what Friday has earned.
  return openingDate && openingDate > day ? { ...priced, todayPnl: null } : priced
}
