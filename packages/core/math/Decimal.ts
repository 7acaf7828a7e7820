import { Decimal as UnconfiguredDecimal } from 'decimal.js'

/** The one decimal type for money, prices and scores: 20 significant digits, rounded half up. */
export const Decimal = UnconfiguredDecimal.clone({ precision: 20, rounding: UnconfiguredDecimal.ROUND_HALF_UP })
export type Decimal = UnconfiguredDecimal

const POWERS_OF_TEN = Array.from({ length: 11 }, (_, exponent) => Number(`1e${exponent}`))
/** Whole numbers below this have at most 15 digits, which a float holds exactly. */
const EXACT_LIMIT = 1e15

/**
 * `a + b` as decimals give it: 0.1 + 0.2 is 0.3. Prices and amounts have few digits, so they are mostly added as whole
 * numbers of their last digit, with the same result. Making decimals took two thirds of a backtest's time.
 */
export function decimalSum(a: number, b: number): number {
  const scale = Math.max(scaleOf(a), scaleOf(b))
  if (!((Math.abs(a) + Math.abs(b)) * scale < EXACT_LIMIT)) return Decimal.add(a, b).toNumber()
  return (Math.round(a * scale) + Math.round(b * scale)) / scale
}

/** The product as decimals give it, with the same shortcut as `decimalSum`. */
export function decimalProduct(a: number, b: number): number {
  const scaleA = scaleOf(a)
  const scaleB = scaleOf(b)
  const whole = Math.round(a * scaleA) * Math.round(b * scaleB)
  return Math.abs(whole) < EXACT_LIMIT ? whole / (scaleA * scaleB) : Decimal.mul(a, b).toNumber()
}

/** The power of ten that makes a number whole; NaN when it has too many decimals. */
function scaleOf(value: number): number {
  for (let i = 0; i < POWERS_OF_TEN.length; i++) {
    const scale = POWERS_OF_TEN[i]!
    if (Math.round(value * scale) / scale === value) return scale
  }
  return NaN
}
