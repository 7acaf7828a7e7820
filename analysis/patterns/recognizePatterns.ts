import { PATTERN_SCALES, type PatternScale, type PatternScanResult } from '#packages/core/analysis/patterns.ts'
import { sliceBars, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import { positiveOr } from '#packages/core/math/positiveOr.ts'
import { isOneOf } from '#packages/core/records/readFields.ts'
import { scanCandles } from './candles/scanCandles.ts'
import { findStructures } from './scan/findStructures.ts'
import { SCAN } from './scan/options.ts'
import { createScanContext } from './scan/ScanContext.ts'

/** The extended catalogue, which is the default, adds boxes, roundings, spikes and channels. */
type PatternCatalog = 'basic' | 'extended'

export interface PatternScanOptions {
  /** Scans all scales for structures, and lets them compete. */
  auto?: boolean
  structures?: boolean
  candles?: boolean
  /** Without `auto`, the scales of the structures. The first is always the scale of the candle signals. */
  scales?: readonly PatternScale[]
  catalog?: PatternCatalog
}

type PatternRecognition = ({ status: 'ok' } & PatternScanResult) | { status: 'insufficient_history' }

export class InsufficientHistoryError extends Error {
  override name = 'InsufficientHistoryError'
}

/** Returns the structures and candle signals that matter to the newest `lookback` bars. All bars must be closed. */
export function recognizePatterns(
  allBars: BarColumns,
  { lookback, catalog }: { lookback?: number; catalog?: PatternCatalog } = {},
): PatternRecognition {
  const start = Math.max(0, allBars.length - barsNeededFor(lookback))
  const bars = sliceBars(allBars, start, allBars.length)
  if (bars.length < SCAN.minBars) return { status: 'insufficient_history' }

  const { asOf, structures, candles } = detectPatterns(bars, { auto: true, structures: true, candles: true, catalog })
  const since = bars.time[Math.max(0, bars.length - windowOf(lookback))]!
  return {
    status: 'ok',
    asOf,
    structures: structures.filter(({ resolvedAt = Infinity, endT }) => Math.max(resolvedAt, endT) >= since),
    candles: candles
      .filter((signal) => signal.bars.at(-1)! >= since)
      .map((signal) => ({ ...signal, endIndex: start + signal.endIndex })),
  }
}

/** Returns how many of the newest bars `recognizePatterns` reads. */
export function barsNeededFor(lookback: number | undefined): number {
  return windowOf(lookback) + SCAN.warmUpBars
}

export function detectPatterns(bars: BarColumns, options: PatternScanOptions): PatternScanResult {
  const { scales = [], catalog } = options
  if (bars.length < SCAN.minBars) throw new InsufficientHistoryError(`patterns: ${SCAN.minBars} bars are needed`)
  for (const scale of scales as readonly unknown[]) {
    if (!isOneOf(scale, PATTERN_SCALES)) throw new RangeError(`patterns: unsupported scale: ${String(scale)}`)
  }

  const context = createScanContext(bars, catalog !== 'basic')
  const isAuto = options.auto === true
  return {
    asOf: bars.time[bars.length - 1]!,
    structures: options.structures === true ? findStructures(context, isAuto ? 'auto' : scales) : [],
    candles: options.candles === true ? scanCandles(context, scales[0] ?? (isAuto ? 'small' : 'medium')) : [],
  }
}

function windowOf(lookback: number | undefined): number {
  return Math.ceil(positiveOr(lookback, SCAN.defaultLookback))
}
