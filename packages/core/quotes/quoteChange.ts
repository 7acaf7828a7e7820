import { isFuturesSymbol } from '#packages/core/markets/codes/futuresSymbols.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import type { Quote, QuoteQuality } from './Quote.ts'

const MAINLAND_FUTURES_PREFIX = 'cn.futures'

interface QuotedInstrument {
  instrumentId?: string | null | undefined
  symbol?: string | null | undefined
}

/** What a source says of a price and its change. Figures may come as texts. */
interface ReportedChange extends QuotedInstrument {
  price: number
  preClose?: unknown
  previousSettlement?: unknown
  change?: unknown
  changePercent?: unknown
  quality?: QuoteQuality | undefined
}

/** Mainland futures are measured against the previous settlement price, and never against the previous close. */
export function usesSettlementBasis({ instrumentId, symbol }: QuotedInstrument): boolean {
  return instrumentId ? instrumentId.startsWith(MAINLAND_FUTURES_PREFIX) : isFuturesSymbol(symbol)
}

/** Returns the price that the instrument's change is measured against, or null when that price is unknown. */
export function changeBasisPrice(
  instrument: QuotedInstrument,
  previousClose: number | null | undefined,
  previousSettlement: number | null | undefined,
): number | null {
  const basis = usesSettlementBasis(instrument) ? previousSettlement : previousClose
  return isFiniteNumber(basis) && basis > 0 ? basis : null
}

/** The change is computed from its basis. The source's own figures are used only when a complete quote has none. */
export function deriveQuoteChange(quote: ReportedChange): Pick<Quote, 'preClose' | 'change' | 'changePercent'> {
  const preClose = numberOrNull(quote.preClose) || null
  const basis = changeBasisPrice(quote, preClose, numberOrNull(quote.previousSettlement))
  if (basis !== null) {
    const change = quote.price - basis
    return { preClose, change, changePercent: (change / basis) * 100 }
  }
  const change = numberOrNull(quote.change)
  const changePercent = numberOrNull(quote.changePercent)
  const isTrusted = quote.quality === 'complete' && change !== null && changePercent !== null
  if (isTrusted && !usesSettlementBasis(quote)) return { preClose: null, change, changePercent }
  return { preClose: null, change: null, changePercent: null }
}

/** Reads a number or the text of one. An empty text is no number, although `Number` makes 0 of it. */
export function numberOrNull(value: unknown): number | null {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value
  return isFiniteNumber(number) ? number : null
}
