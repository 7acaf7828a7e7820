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

/** The direction that the label shows. A change that is written 0.00% has none, and takes no colour. */
export function percentSign(percent: MaybeNumber, decimals = 2): number {
  return isFiniteNumber(percent) ? Math.sign(Number(percent.toFixed(decimals))) : 0
}

/** A signed percentage as a chart writes it, with a real minus. */
export function formatChartPercent(percent: MaybeNumber): string {
  return withRealMinus(formatPercentLabel(percent))
}
