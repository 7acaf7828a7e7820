/*
 * Names the state of the market from five analyses and blends their scores into one number. The
 * regime comes first, because it selects the row of weights for compositeScore.
 */
import type { MaAnalysis } from './scoreMaStructure.ts'
import type { MomentumAnalysis } from './scoreMomentum.ts'
import type { TrendAnalysis } from './scoreTrend.ts'
import type { VolatilityAnalysis } from './scoreVolatility.ts'
import type { VolumeAnalysis } from './scoreVolume.ts'

export interface Analyses {
  trendAnalysis: TrendAnalysis
  maAnalysis: MaAnalysis
  momentumAnalysis: MomentumAnalysis
  volatilityAnalysis: VolatilityAnalysis
  volumeAnalysis: VolumeAnalysis
}

export type MarketRegime = 'trending' | 'ranging' | 'pre-breakout' | 'panic-sell' | 'climax-buy'

/** How much each score counts. Every row adds up to 1. */
const WEIGHTS: Record<MarketRegime, Record<keyof Analyses, number>> = {
  trending: weigh(0.35, 0.15, 0.25, 0.1, 0.15),
  ranging: weigh(0.15, 0.2, 0.2, 0.25, 0.2),
  'pre-breakout': weigh(0.2, 0.3, 0.15, 0.25, 0.1),
  'panic-sell': weigh(0.1, 0.1, 0.15, 0.35, 0.3),
  'climax-buy': weigh(0.15, 0.1, 0.35, 0.2, 0.2),
}

export function classifyMarketRegime(analyses: Analyses): MarketRegime {
  const { trendAnalysis: trend, maAnalysis, momentumAnalysis, volatilityAnalysis, volumeAnalysis } = analyses
  const { rsiValue } = momentumAnalysis
  const { atrRatio, bollState } = volatilityAnalysis
  const isBusy = volumeAnalysis.relativeVolume >= 2
  // The order decides where conditions overlap. The two extremes come first, and tight averages or
  // a squeeze win over a trend: a trend score of 80 with an adhesion of 78 is a pre-breakout.
  if (rsiValue <= 25 && atrRatio >= 1.8 && isBusy && trend.direction === 'down') return 'panic-sell'
  if (rsiValue >= 80 && atrRatio >= 1.3 && isBusy && trend.direction === 'up') return 'climax-buy'
  if (maAnalysis.adhesion >= 75 || bollState === 'squeeze') return 'pre-breakout'
  // A low score is as clear as a high one, as it stands for a fall.
  const isClear = trend.score >= 65 || trend.score <= 35
  return trend.maAlignment !== 'mixed' && isClear ? 'trending' : 'ranging'
}

export function compositeScore(analyses: Analyses, regime: MarketRegime): number {
  const weights = WEIGHTS[regime]
  let score = 0
  // Scores of 80, 60, 70, 50 and 40 in a trending market give 28 + 9 + 17.5 + 5 + 6 = 65.5,
  // rounded to 66.
  for (const name in weights) score += weights[name as keyof Analyses] * analyses[name as keyof Analyses].score
  // Weights such as 0.15 are not exact, and must not round a half down.
  return Math.round(Number(score.toFixed(9)))
}

/**
 * The arguments are told apart by position alone, so their order must match the rows above.
 */
function weigh(trend: number, ma: number, momentum: number, volatility: number, volume: number) {
  return {
    trendAnalysis: trend,
    maAnalysis: ma,
    momentumAnalysis: momentum,
    volatilityAnalysis: volatility,
    volumeAnalysis: volume,
  }
}
