// Patterns that contradict each other at the same place are settled before anybody reads them.
import { meanIn } from '#packages/core/indicators/series/spans.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { DetectorSeries, PatternRecord, PatternType } from './DetectedPattern.ts'

/** The newest ones. Nobody acts on older ones, and even a random walk is full of them. */
const MAX_PATTERNS = 12

/** Patterns that begin within so many bars of the first one are judged together. */
const WINDOW_BARS = 3
/** Weights closer than this contradict each other, and neither side wins. */
const CLEAR_LEAD = 10
/** Of what the winning side leaves of a loser's strength, and the two strongest of a conflict. */
const LOSER_SHARE = 0.7
const CONFLICT_SHARE = 0.6

const FEWEST_TREND_BARS = 25
const TREND_BARS = 10
const FEWEST_AVERAGES = 3
const CLEAR_TREND = 10

const VOLUME_BARS = 20
const CONFIRMING_VOLUME = 1.5

export interface PatternWindow {
  /** The position of its first pattern. */
  windowCenter: number
  bullish: PatternRecord[]
  bearish: PatternRecord[]
  neutral: PatternRecord[]
}

export function postProcessPatterns(patterns: readonly PatternRecord[], series: DetectorSeries): PatternRecord[] {
  return groupPatternsByWindow(newestOfEach(patterns), WINDOW_BARS)
    .flatMap((window) => resolvePatternConflicts(window, series))
    .toSorted((a, b) => a.position - b.position)
    .slice(-MAX_PATTERNS)
}

export function groupPatternsByWindow(patterns: readonly PatternRecord[], width: number): PatternWindow[] {
  const windows: PatternWindow[] = []
  for (const pattern of patterns.toSorted((a, b) => a.position - b.position)) {
    let window = windows.at(-1)
    if (!window || pattern.position - window.windowCenter > width) {
      window = { windowCenter: pattern.position, bullish: [], bearish: [], neutral: [] }
      windows.push(window)
    }
    window[pattern.type].push(pattern)
  }
  return windows
}

export function resolvePatternConflicts(
  { windowCenter, bullish, bearish, neutral }: PatternWindow,
  series: DetectorSeries,
): PatternRecord[] {
  if (bullish.length === 0 || bearish.length === 0) return [...bullish, ...bearish, ...neutral]

  const weights = { bullish: sumOfStrengths(bullish), bearish: sumOfStrengths(bearish), neutral: 0 }
  const { direction, confidence } = trendContextAt(series, windowCenter)
  const { ratio, isConfirmed } = volumeConfirmationAt(series, windowCenter)
  weights[direction] += 0.5 * confidence + (isConfirmed ? Math.min(20, (ratio - 1) * 30) : 0)

  const [bull, bear] = [strongestOf(bullish), strongestOf(bearish)]
  const isOpen = Math.abs(weights.bullish - weights.bearish) < CLEAR_LEAD
  if (isOpen && Math.abs(bull.strength - bear.strength) < CLEAR_LEAD) {
    const strength = Math.round(CONFLICT_SHARE * Math.min(bull.strength, bear.strength))
    const values = { bull: { key: patternNameKey(bull) }, bear: { key: patternNameKey(bear) } }
    return [
      ...neutral,
      { ...bull, type: 'neutral', strength, message: { key: 'logicUi.engine.conflict.description', values } },
    ]
  }
  const [winners, losers] = weights.bullish > weights.bearish ? [bullish, bearish] : [bearish, bullish]
  const weakened = losers
    .filter((loser) => !winners.some((winner) => patternsCollide(winner, loser)))
    .map((loser) => ({ ...loser, strength: Math.round(LOSER_SHARE * loser.strength) }))
  return [...neutral, ...winners, ...weakened]
}

/** Where price stands against its 20-bar average at a bar, and how that has moved. */
export function trendContextAt(
  { bars: { length, close }, indicators }: DetectorSeries,
  position: number,
): { direction: PatternType; confidence: number } {
  const neutral = { direction: 'neutral', confidence: 0 } as const
  const at = Math.min(position, length - 1)
  const average = indicators.averages[20]
  const values = average.subarray(Math.max(0, at - TREND_BARS), at + 1).filter((value) => !Number.isNaN(value))
  if (length < FEWEST_TREND_BARS || Number.isNaN(average[at]) || values.length < FEWEST_AVERAGES) return neutral
  const slope = (values.at(-1)! - values[0]!) / values[0]!
  const distance = (close[at]! - average[at]!) / average[at]!
  const grade = clamp(slope * 5000 + distance * 1000, -100, 100)
  const confidence = Math.abs(grade)
  if (confidence < CLEAR_TREND) return { direction: 'neutral', confidence }
  return { direction: grade > 0 ? 'bullish' : 'bearish', confidence }
}

export function patternNameKey({ patternId }: Pick<PatternRecord, 'patternId'>): string {
  return `analysisData.patternNames.${patternId}`
}

/** The volume of a bar against the mean of those before it. */
function volumeConfirmationAt({ bars: { volume } }: DetectorSeries, position: number) {
  const mean = meanIn(volume, position - VOLUME_BARS, position - 1)
  const ratio = mean > 0 ? volume[position]! / mean : 1
  return { ratio, isConfirmed: ratio >= CONFIRMING_VOLUME }
}

/** Of two readings of one bar, only the better one is kept. */
function patternsCollide(winner: PatternRecord, loser: PatternRecord): boolean {
  return winner.position === loser.position
}

/**
 * Neighbouring swings may make the same formation again and again. Of findings of one pattern that overlap, the newest
 * counts, and the strongest among those with the same end.
 */
function newestOfEach(patterns: readonly PatternRecord[]): PatternRecord[] {
  /** By pattern: the first bar of the newest findings that are kept. */
  const firstBars = new Map<string, number>()
  return patterns
    .toSorted((a, b) => b.position - a.position || b.strength - a.strength)
    .filter(({ patternId, position, startPosition = position }) => {
      if (position >= (firstBars.get(patternId) ?? Infinity)) return false
      firstBars.set(patternId, startPosition)
      return true
    })
}

function strongestOf(patterns: readonly PatternRecord[]): PatternRecord {
  return patterns.reduce((best, pattern) => (pattern.strength > best.strength ? pattern : best))
}

function sumOfStrengths(patterns: readonly PatternRecord[]): number {
  return patterns.reduce((sum, { strength }) => sum + strength, 0)
}
