// How every training screen writes a return, a size and a plain number. Rates are fractions: 0.05 is 5 %.
import { MISSING_NUMBER, withRealMinus, type MaybeNumber } from '#packages/core/numbers/decimals.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'

export type ReturnTone = 'up' | 'down' | 'flat'

/** By the figure as it is written: what reads as zero has no direction. */
export function returnTone(rate: MaybeNumber, decimals = 2): ReturnTone {
  const shown = isFiniteNumber(rate) ? Number(roundedText(rate * 100, decimals)) : 0
  return shown === 0 ? 'flat' : shown > 0 ? 'up' : 'down'
}

export function formatTrainingPercent(rate: MaybeNumber, decimals = 2, signed = true): string {
  if (!isFiniteNumber(rate)) return MISSING_NUMBER
  const text = roundedText(rate * 100, decimals)
  if (!signed) return `${text.replace('-', '')}%`
  return `${Number(text) > 0 ? '+' : ''}${withRealMinus(text)}%`
}

/** At most two decimals, without trailing zeros. */
export function trimDecimal(value: number): string {
  return String(Number(roundedText(value, 2)))
}

export function formatWholePercent(fraction: MaybeNumber): string {
  return isFiniteNumber(fraction) ? `${roundedText(fraction * 100, 0)}%` : MISSING_NUMBER
}

/**
 * What binary fractions lack, as 1.005 does, and what sums of returns lose. The service rounds a return by as much, and
 * its boards must show the same figure as the dock.
 */
const LOST_BY_SUMS = 5e-9

/** A half is rounded away from zero, also where the sum lies just below it. */
function roundedText(value: number, decimals: number): string {
  const nudged = Math.abs(value) + LOST_BY_SUMS
  const text = (Math.round(nudged * 10 ** decimals) / 10 ** decimals).toFixed(decimals)
  return value < 0 && Number(text) !== 0 ? `-${text}` : text
}
