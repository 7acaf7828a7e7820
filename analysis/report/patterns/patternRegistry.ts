/*
 * Ties each pattern id to its usual direction and to the family that can detect it, and runs one
 * such entry on a series. The entries of a family share one detect function, so a run hands the id
 * back to it along with the direction. The order of the list is that of the spread groups, and
 * within a group that of the keys in its literal.
 */
import type { VolatilityContext } from '#analysis/report/volatilityContext.ts'
import { detectBreakoutPatterns } from './breakouts.ts'
import { detectCandlestickPatterns } from './candlesticks.ts'
import type { DetectorSeries, PatternFamily, PatternRecord, PatternType } from './DetectedPattern.ts'
import { detectDivergencePatterns } from './divergences.ts'
import { detectGapPatterns } from './gaps.ts'
import { detectHarmonicPatterns } from './harmonics.ts'
import { detectReversalPatterns } from './reversals.ts'
import { detectTrendLinePatterns } from './trendLines.ts'
import { detectTrianglePatterns } from './triangles.ts'
import { detectVolumePatterns } from './volumes.ts'
import { detectWavePatterns } from './waves.ts'

interface PatternEntry {
  /**
   * Has to equal the key of a rule in the family, as `gartley` does in `harmonics.ts`. The key of
   * the pattern's name ends with it too, so renaming an id also means renaming its text.
   */
  id: string
  /** What the pattern announces. Those that go both ways say it of each finding. */
  type: PatternType
  /**
   * The same function for a whole family; only the id tells it which pattern is wanted.
   */
  detect: PatternFamily
}

/** Every pattern that a report looks for, in this order. Their names stand in `locales/analysisData/patternNames/`. */
export const PATTERN_REGISTRY: readonly PatternEntry[] = [
  ...entries(detectCandlestickPatterns, {
    hammer: 'bullish',
    inverted_hammer: 'bullish',
    bullish_engulfing: 'bullish',
    bearish_engulfing: 'bearish',
    morning_star: 'bullish',
    evening_star: 'bearish',
    doji: 'neutral',
    three_white_soldiers: 'bullish',
    three_black_crows: 'bearish',
    hanging_man: 'bearish',
    shooting_star: 'bearish',
    dark_cloud_cover: 'bearish',
    piercing_line: 'bullish',
    bullish_harami: 'bullish',
    bearish_harami: 'bearish',
  }),
  ...entries(detectReversalPatterns, {
    head_shoulders_top: 'bearish',
    head_shoulders_bottom: 'bullish',
    double_top: 'bearish',
    double_bottom: 'bullish',
    triple_top: 'bearish',
    triple_bottom: 'bullish',
    rounding_top: 'bearish',
    rounding_bottom: 'bullish',
  }),
  ...entries(detectTrianglePatterns, {
    ascending_triangle: 'bullish',
    descending_triangle: 'bearish',
    symmetrical_triangle: 'neutral',
    rising_wedge: 'bearish',
    falling_wedge: 'bullish',
    flag: 'neutral',
    pennant: 'neutral',
    rectangle: 'neutral',
  }),
  ...entries(detectBreakoutPatterns, {
    resistance_breakout: 'bullish',
    support_breakdown: 'bearish',
    range_breakout: 'neutral',
    new_high_breakout: 'bullish',
    new_low_breakdown: 'bearish',
    gap_breakout: 'bullish',
    ma_breakout: 'neutral',
    bollinger_breakout: 'neutral',
  }),
  ...entries(detectWavePatterns, {
    abcd_pattern: 'bullish',
    elliott_impulse: 'bullish',
    one_two_three_reversal: 'neutral',
    abc_correction: 'neutral',
    elliott_correction: 'neutral',
  }),
  ...entries(detectHarmonicPatterns, {
    gartley: 'neutral',
    butterfly: 'neutral',
    crab: 'neutral',
    bat: 'neutral',
    shark: 'neutral',
  }),
  ...entries(detectTrendLinePatterns, {
    uptrend_line: 'bullish',
    downtrend_line: 'bearish',
    ascending_channel: 'bullish',
    descending_channel: 'bearish',
    trend_reversal: 'neutral',
  }),
  ...entries(detectGapPatterns, {
    breakaway_gap: 'neutral',
    runaway_gap: 'neutral',
    exhaustion_gap: 'neutral',
    gap_fill: 'neutral',
  }),
  ...entries(detectVolumePatterns, {
    volume_breakout: 'bullish',
    low_volume_pullback: 'bullish',
    climax_volume_top: 'bearish',
    dryup_volume_bottom: 'bullish',
    volume_price_divergence: 'neutral',
  }),
  ...entries(detectDivergencePatterns, {
    rsi_bullish_divergence: 'bullish',
    rsi_bearish_divergence: 'bearish',
    macd_bullish_divergence: 'bullish',
    macd_bearish_divergence: 'bearish',
  }),
]

/**
 * The type of the entry goes along because some findings, such as those of `double_top`, carry
 * none of their own.
 */
export function runPatternDetector(
  { id, type, detect }: PatternEntry,
  series: DetectorSeries,
  context: VolatilityContext,
): PatternRecord[] {
  return detect(id, series, context, type)
}

/**
 * `Object.entries` keeps the written order only for keys that do not look like whole numbers; an
 * id such as `123` would move to the front of its group.
 */
function entries(detect: PatternFamily, types: Record<string, PatternType>): PatternEntry[] {
  // From `detectHarmonicPatterns` and `gartley: 'neutral'` comes an entry with the id `gartley`,
  // the type `neutral` and that function.
  return Object.entries(types).map(([id, type]) => ({ id, type, detect }))
}
