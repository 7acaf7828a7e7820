import { normalizeMarketCode } from '#packages/core/markets/codes/normalizeMarketCode.ts'
import { decimalsToTell } from '#packages/core/numbers/decimals.ts'
import { quotedDecimals } from './quotedDecimals.ts'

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

/** The instrument's quoted decimals, and more where a small price would lose its digits in them. */
export function instrumentPriceDecimals(price: number, market?: Text, code?: Text): number {
  if (last.market !== market || last.code !== code) last = describe(market, code)
  return Math.abs(price) < last.smallBelow ? decimalsToTell(price, last.decimals) : last.decimals
}

function describe(market: Text, code: Text) {
  const marketCode = normalizeMarketCode(market, code)
  const smallBelow = marketCode === 'FX' || marketCode === 'US' || !marketCode ? SMALL_COIN_PRICE : SMALL_PRICE
  return { market, code, decimals: quotedDecimals(marketCode, code ?? ''), smallBelow }
}
