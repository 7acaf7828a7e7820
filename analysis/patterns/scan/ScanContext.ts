import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import { cumulativeSum, scale } from '#packages/core/indicators/series/columns.ts'
import { runningAtr } from '#packages/core/indicators/series/prices.ts'
import { SCAN } from './options.ts'

const ATR_AT_ZERO_PRICE = 1e-9

/**
 * The bars as a detector sees them. Detectors are written for tops only, and find bottoms in the mirrored context,
 * whose prices are negated. So they must compare sizes with absolute prices.
 */
export interface ScanContext extends BarColumns {
  atr: Column
  /** The sum of the ATR up to each bar. */
  atrSums: Column
  isMirrored: boolean
  isExtended: boolean
}

export function createScanContext(bars: BarColumns, isExtended: boolean): ScanContext {
  const { length, time, open, high, low, close, volume } = bars
  const atr = runningAtr(bars, SCAN.atrPeriod).map((range, i) =>
    Math.max(range, SCAN.atrFloor * Math.abs(close[i]!) || ATR_AT_ZERO_PRICE),
  )
  const atrSums = cumulativeSum(atr)
  return { length, time, open, high, low, close, volume, atr, atrSums, isMirrored: false, isExtended }
}

export function mirrorContext(context: ScanContext): ScanContext {
  const { open, high, low, close } = context
  const prices = { open: scale(open, -1), high: scale(low, -1), low: scale(high, -1), close: scale(close, -1) }
  return { ...context, ...prices, isMirrored: true }
}

/** The mean ATR of the bars from `first` to `last`. It is the unit of every size test. */
export function referenceRange({ atrSums }: ScanContext, first: number, last: number): number {
  return (atrSums[last]! - (atrSums[first - 1] ?? 0)) / (last - first + 1)
}

export function isTallEnough(height: number, level: number): boolean {
  return height >= SCAN.minRelativeHeight * Math.abs(level)
}
