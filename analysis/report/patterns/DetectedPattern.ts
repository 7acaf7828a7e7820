import { detectIndicatorDivergences } from '#analysis/divergence/detectDivergences.ts'
import { normalizeDivergenceConfig, type DivergenceRecord } from '#packages/core/analysis/divergence.ts'
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import { sumIn } from '#packages/core/indicators/series/spans.ts'
import type { Phrase } from '#analysis/report/reportTexts.ts'
import type { ReportIndicators } from '#analysis/report/ReportIndicators.ts'
import { findMultiScalePeaks, findMultiScaleTroughs, findPeaks, findTroughs } from '#analysis/report/series.ts'
import type { VolatilityContext, VolatilityState } from '#analysis/report/volatilityContext.ts'
import { findGaps, type Gap } from './findGaps.ts'
import { readCandles, type CandleShape } from './candleShapes.ts'

export type PatternType = 'bullish' | 'bearish' | 'neutral'

/** One finding. */
export interface DetectedPattern {
  /** An id of `PATTERN_REGISTRY`. */
  patternId: string
  /** In the language of the report. */
  name: string
  type: PatternType
  /** 0 to 100. */
  strength: number
  /** The bar at which it was found. */
  position: number
  /** The first of its bars, where it has several. */
  startPosition?: number
  description: string
}

/** A finding before it is put into words. */
export interface PatternRecord extends Omit<DetectedPattern, 'name' | 'description'> {
  message: Phrase | undefined
}

/** What a rule says of its pattern. */
export interface Finding {
  position: number
  confidence: number
  /** Of a pattern that goes both ways. */
  type?: PatternType
  startPosition?: number
  message?: Phrase
}

/** Turning points, as indices of bars, oldest first. */
export interface Pivots {
  peaks: readonly number[]
  troughs: readonly number[]
}

/** What the detectors of one report read. */
export interface DetectorSeries {
  bars: BarColumns
  /** The bars after these have only a part of their volume. */
  closedCount: number
  indicators: ReportIndicators
  /** Of the last 20 bars. */
  meanVolume: number
  divergences: Record<'rsi' | 'macd', readonly DivergenceRecord[]>
  gaps: readonly Gap[]
  /** The newest candles. */
  candles: readonly CandleShape[]
  /** The ends of large swings. */
  swings: Pivots
  /** Of highs and lows, with two and with three bars on each side. */
  narrow: Pivots
  wide: Pivots
  /** Of closes, with three bars on each side. */
  closing: Pivots
  /** The last five of these, if peaks and troughs take turns. */
  turns: readonly number[] | undefined
}

const VOLUME_BARS = 20
const SWING_LOOKBACK = 120
const FEWEST_DIVERGENCE_BARS = 30
const DIVERGENCE_CONFIG = normalizeDivergenceConfig({ lookback: 60 })
/** Of every other family that reads pivots. */
export const LOOKBACK = 80

export function buildDetectorSeries(
  bars: BarColumns,
  indicators: ReportIndicators,
  closedCount = bars.length,
): DetectorSeries {
  const { length, high, low, close, volume } = bars
  const first = windowStart(length, LOOKBACK)
  const swingsFirst = windowStart(length, SWING_LOOKBACK)
  const pivotsOf = (highs: Column, lows: Column, halfWindow: number): Pivots => ({
    peaks: findPeaks(highs, halfWindow, first),
    troughs: findTroughs(lows, halfWindow, first),
  })
  const closing = pivotsOf(close, close, 3)
  return {
    bars,
    closedCount,
    indicators,
    meanVolume: sumIn(volume, length - VOLUME_BARS, length - 1) / Math.min(VOLUME_BARS, length),
    divergences: {
      rsi: findDivergences(bars, indicators.rsi),
      macd: findDivergences(bars, indicators.macd.histogram),
    },
    gaps: findGaps(bars),
    candles: readCandles(bars),
    swings: { peaks: findMultiScalePeaks(high, swingsFirst), troughs: findMultiScaleTroughs(low, swingsFirst) },
    narrow: pivotsOf(high, low, 2),
    wide: pivotsOf(high, low, 3),
    closing,
    turns: lastFiveTurns(closing),
  }
}

function lastFiveTurns({ peaks, troughs }: Pivots): number[] | undefined {
  const turns = [...peaks, ...troughs].toSorted((a, b) => a - b).slice(-5)
  const isPeak = turns.map((index) => peaks.includes(index))
  return turns.length === 5 && isPeak.every((peak, i) => i === 0 || peak !== isPeak[i - 1]) ? turns : undefined
}

/** Only those that later bars can't undo. */
function findDivergences(bars: BarColumns, values: Column): DivergenceRecord[] {
  if (bars.length < FEWEST_DIVERGENCE_BARS) return []
  return detectIndicatorDivergences(bars, values, '', DIVERGENCE_CONFIG).filter(
    ({ kind, confirmation }) => kind === 'classic' && confirmation === 'confirmed',
  )
}

export function windowStart(length: number, lookback: number): number {
  return Math.max(0, length - lookback)
}

/** Adapts a threshold to how volatile the instrument is. */
export type Scaled = (threshold: number) => number
export type PatternRule = (series: DetectorSeries, scaled: Scaled) => Finding[]
export type PatternRules = Readonly<Record<string, PatternRule>>

/** A family of patterns. It finds nothing for an id of another one. */
export type PatternFamily = (
  patternId: string,
  series: DetectorSeries,
  context: VolatilityContext,
  type: PatternType,
) => PatternRecord[]

export function createFamily(rules: PatternRules, fewestBars: number): PatternFamily {
  return (patternId, series, context, type) => {
    if (series.bars.length < fewestBars || !Object.hasOwn(rules, patternId)) return []
    const findings = rules[patternId]!(series, (threshold) => scaleThreshold(threshold, context))
    const trust = TRUST[context.volatilityState]
    return findings.map(({ position, confidence, startPosition, message, type: own = type }) => {
      return { patternId, type: own, strength: Math.round(confidence * trust), position, startPosition, message }
    })
  }
}

/**
 * A quarter of the multiplier's deviation from 1. With all of it, a volume of 0.8 times the average would have to count as
 * more than the average in a wild market.
 */
function scaleThreshold(threshold: number, { sensitivityMultiplier }: VolatilityContext): number {
  return threshold * (1 + (sensitivityMultiplier - 1) / 4)
}

/** In a wild market more shapes come about by chance. */
const TRUST: Record<VolatilityState, number> = { extreme_low: 1, low: 1, normal: 1, high: 0.95, extreme_high: 0.9 }
