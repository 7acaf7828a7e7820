import { formatPrice } from '#chart/engine/context/priceFormat.ts'
import { clamp } from '#packages/core/math/clamp.ts'

const EXPONENT_FROM = 1e15
const MAX_DECIMALS = 12

/** Formats a value with two decimals. A value below 1 gets enough decimals for four significant digits. */
export function formatScriptValue(value: number): string {
  const size = Math.abs(value)
  if (size >= EXPONENT_FROM) return value.toExponential(2)
  const priceDecimals = size >= 1 || size === 0 ? 2 : clamp(3 - Math.floor(Math.log10(size)), 4, MAX_DECIMALS)
  return formatPrice({ priceDecimals }, value)
}
