import { quotedDecimals } from '#packages/core/instruments/prices/quotedDecimals.ts'
import { normalizeMarketCode } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { decimalsToTell, formatFixed, formatSigned, MISSING_NUMBER, type MaybeNumber } from './decimals.ts'

const USUAL_DECIMALS = 2
/** Coins and US penny stocks trade in finer steps below 1. */
const SMALL_COIN_PRICE = 1
/**
 * No stock exchange quotes below this price, so a lower one means that the instrument's quoted decimals cannot be
 * trusted.
 */
const SMALL_PRICE = 0.01

type Text = string | null | undefined

/**
 * Many labels in a row are formatted for one instrument, so caching the last one avoids nearly every classification.
 */
let last = describe(undefined, undefined)

export function formatInstrumentPrice(price: MaybeNumber, market?: Text, code?: Text): string {
  return isFiniteNumber(price) ? formatFixed(price, instrumentPriceDecimals(price, market, code)) : MISSING_NUMBER
}

/** The instrument's quoted decimals, and more where a small price would lose its digits in them. */
export function instrumentPriceDecimals(price: number, market?: Text, code?: Text): number {
  if (last.market !== market || last.code !== code) last = describe(market, code)
  return Math.abs(price) < last.smallBelow ? decimalsToTell(price, last.decimals) : last.decimals
}

/** Pass `instrumentPriceDecimals` of the price, so that the change has the same decimals as it. */
export function formatChangeText(amount: MaybeNumber, decimals?: number): string {
  if (!isFiniteNumber(amount)) return MISSING_NUMBER
  const isSmall = Math.abs(amount) < SMALL_PRICE
  return formatSigned(amount, decimals ?? (isSmall ? decimalsToTell(amount, USUAL_DECIMALS) : USUAL_DECIMALS))
}

function describe(market: Text, code: Text) {
  const marketCode = normalizeMarketCode(market, code)
  const smallBelow = marketCode === 'FX' || marketCode === 'US' || !marketCode ? SMALL_COIN_PRICE : SMALL_PRICE
  return { market, code, decimals: quotedDecimals(marketCode, code ?? ''), smallBelow }
}
