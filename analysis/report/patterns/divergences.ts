/*
 * Turns the divergences that `buildDetectorSeries` has already found and filtered into findings,
 * one rule for each pairing of indicator and direction. Nothing is searched for here.
 */
import type { DivergenceRecord } from '#packages/core/analysis/divergence.ts'
import { createFamily, type DetectorSeries, type PatternRule } from './DetectedPattern.ts'

const FEWEST_BARS = 30

export const detectDivergencePatterns = createFamily(
  {
    rsi_bullish_divergence: diverging('rsi', 'bull', 'analysisData.detector.rsiBullishDivergence'),
    rsi_bearish_divergence: diverging('rsi', 'bear', 'analysisData.detector.rsiBearishDivergence'),
    macd_bullish_divergence: diverging('macd', 'bull', 'analysisData.detector.macdBullishDivergence'),
    macd_bearish_divergence: diverging('macd', 'bear', 'analysisData.detector.macdBearishDivergence'),
  },
  FEWEST_BARS,
)

/**
 * Keeps the records of one direction and reports each at its end. The strength becomes a
 * percentage: 0.62 gives a confidence of 62, which `createFamily` lowers to 59 when volatility is
 * high.
 */
function diverging(
  indicator: keyof DetectorSeries['divergences'],
  wanted: DivergenceRecord['direction'],
  key: string,
): PatternRule {
  return ({ divergences }) =>
    divergences[indicator]
      .filter(({ direction }) => direction === wanted)
      .map(({ startIndex, endIndex, startPrice, endPrice, strength }) => ({
        position: endIndex,
        startPosition: startIndex,
        confidence: Math.round(strength * 100),
        message: { key, prices: { from: startPrice, to: endPrice } },
      }))
}
