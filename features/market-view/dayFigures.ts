import type { Candle } from '#packages/core/bars/Candle.ts'
import { symbolCodeKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import type { Quote } from '#packages/core/quotes/Quote.ts'
import { changeBasisPrice, usesSettlementBasis } from '#packages/core/quotes/quoteChange.ts'

export interface DayFigures {
  open: number
  high: number
  low: number
  /** What the day's prices are compared with: the previous close, and for a mainland future the previous settlement. */
  basis: number | undefined
  turnover: number | undefined
  /** Of the previous close. */
  amplitudePercent: number | undefined
}

/** The name of `basis`. */
export function basisLabelKey(stock: StockInfo): string {
  const usesSettlement = usesSettlementBasis({ instrumentId: stock.instrumentId, symbol: symbolCodeKey(stock) })
  return `marketIntel.quote.${usesSettlement ? 'preSettlement' : 'preClose'}`
}

/**
 * The bar, if it is of the quote's day. A suspended share is quoted each day, and its newest bar is that of the last day on
 * which it was traded.
 */
export function barOfQuotedDay(
  stock: StockInfo,
  quote: Pick<Quote, 'timestamp'> | null | undefined,
  dayBar: Candle | undefined,
): Candle | undefined {
  if (!dayBar || !quote?.timestamp) return dayBar
  const schedule = tradingScheduleOf(stock)
  return schedule.dayOfDailyBar(dayBar.time) < schedule.lastOpenedDay(quote.timestamp) ? undefined : dayBar
}

/** The day as the quote tells it, else as the bar of the day does. A quote may lack the range, and most bars are shorter. */
export function dayOf(quote: Partial<Quote> | null | undefined, dayBar: Candle | undefined): DayFigures | undefined {
  const range = [quote, dayBar].find((source) => [source?.open, source?.high, source?.low].every(isFiniteNumber))
  if (!range) return undefined
  const { open, high, low } = range as Pick<Candle, 'open' | 'high' | 'low'>
  const preClose = isFiniteNumber(quote?.preClose) && quote.preClose > 0 ? quote.preClose : undefined
  return {
    open,
    high,
    low,
    basis: changeBasisPrice(quote ?? {}, preClose, quote?.previousSettlement) ?? undefined,
    turnover: isFiniteNumber(quote?.turnover) ? quote.turnover : undefined,
    amplitudePercent: preClose && (100 * (high - low)) / preClose,
  }
}
