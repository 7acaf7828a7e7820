import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import {
  formatFixed,
  formatSigned,
  MISSING_NUMBER,
  withRealMinus,
  type MaybeNumber,
} from '#packages/core/numbers/decimals.ts'

/** A share or rate: 5.5 gives 5.50%. */
export function formatPercent2(percent: MaybeNumber): string {
  return isFiniteNumber(percent) ? `${formatFixed(percent, 2)}%` : MISSING_NUMBER
}

/** A change: 1.25 gives +1.25%. */
export function formatPercentLabel(percent: MaybeNumber, decimals = 2): string {
  return isFiniteNumber(percent) ? `${formatSigned(percent, decimals)}%` : MISSING_NUMBER
}

/** A signed percentage as a chart writes it, with a real minus. */
export function formatChartPercent(percent: MaybeNumber): string {
  return withRealMinus(formatPercentLabel(percent))
}
