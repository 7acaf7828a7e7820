import { instrumentPriceDecimals } from '#packages/core/instruments/prices/instrumentPriceDecimals.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import {
  decimalsToTell,
  formatFixed,
  formatSigned,
  MISSING_NUMBER,
  type MaybeNumber,
} from '#packages/core/numbers/decimals.ts'

const USUAL_DECIMALS = 2
/** A smaller change would lose its digits in the usual decimals. */
const SMALL_CHANGE = 0.01

export function formatInstrumentPrice(price: MaybeNumber, market?: string | null, code?: string | null): string {
  return isFiniteNumber(price) ? formatFixed(price, instrumentPriceDecimals(price, market, code)) : MISSING_NUMBER
}

/** Pass `instrumentPriceDecimals` of the price, so that the change has the same decimals as it. */
export function formatChangeText(amount: MaybeNumber, decimals?: number): string {
  if (!isFiniteNumber(amount)) return MISSING_NUMBER
  const isSmall = Math.abs(amount) < SMALL_CHANGE
  return formatSigned(amount, decimals ?? (isSmall ? decimalsToTell(amount, USUAL_DECIMALS) : USUAL_DECIMALS))
}
