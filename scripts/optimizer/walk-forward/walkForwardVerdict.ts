// What an analysis has found, in words. They are made while they are shown, so that they follow the page's language.
import type { Translate } from '#app/i18n/i18n.ts'
import { formatFixed, withRealMinus } from '#packages/core/numbers/decimals.ts'
import type { WalkForwardResult } from './WalkForwardResult.ts'
import { tradedWindowsOf } from './walkForwardScores.ts'

/**
 * Shared by the recommendations and the risk, so that a decay reported as high also makes the risk
 * high.
 */
export const HIGH_DECAY = 0.4

/**
 * The order counts: the texts are shown in it, and the summary quotes the first that applies.
 */
const RECOMMENDATIONS: { key: string; applies: (result: WalkForwardResult) => boolean }[] = [
  { key: 'scriptingUi.wfo.recSharpeDecayHigh', applies: ({ avgSharpeDecay }) => avgSharpeDecay > HIGH_DECAY },
  {
    key: 'scriptingUi.wfo.recSharpeDecayMedium',
    // Both bounds keep this apart from the entry above: a decay of exactly 0.4 is medium, and 0.25
    // gets neither text.
    applies: ({ avgSharpeDecay }) => avgSharpeDecay > 0.25 && avgSharpeDecay <= HIGH_DECAY,
  },
  { key: 'scriptingUi.wfo.recConsistencyLow', applies: ({ consistencyScore }) => consistencyScore < 60 },
  { key: 'scriptingUi.wfo.recParamDrift', applies: ({ paramStability }) => paramStability < 55 },
  { key: 'scriptingUi.wfo.recEfficiencyLow', applies: ({ efficiencyRatio }) => efficiencyRatio < 0.6 },
  {
    key: 'scriptingUi.wfo.recFewOosTrades',
    // An average of three trades a window is enough: with 5 windows, 14 trades bring this text and
    // 15 do not.
    applies: ({ aggregatedOOSMetrics, windows }) => aggregatedOOSMetrics.totalTrades < 3 * windows.length,
  },
]

/**
 * The keys are the values that overfitRiskOf returns.
 */
const RISK_KEYS = {
  high: 'scriptingUi.wfo.riskHigh',
  medium: 'scriptingUi.wfo.riskMedium',
  low: 'scriptingUi.wfo.riskLow',
}

/** Fewer than half of the windows traded on unseen bars, so that no score says how the values hold there. */
export function hasTooFewTrades({ windows }: Pick<WalkForwardResult, 'windows'>): boolean {
  // Of 5 windows 2 are too few and 3 are enough. Exactly half is enough as well, and an empty list
  // gives false.
  return tradedWindowsOf(windows).length < windows.length / 2
}

/** At least one. */
export function buildWalkForwardRecommendations(result: WalkForwardResult, t: Translate): string[] {
  // The other scores would rest on too few windows, so this text stands alone.
  if (hasTooFewTrades(result)) return [t('scriptingUi.wfo.recFewOosTrades')]
  const texts = RECOMMENDATIONS.filter(({ applies }) => applies(result)).map(({ key }) => t(key))
  return texts.length > 0 ? texts : [t('scriptingUi.wfo.recStable')]
}

/** The risk that the parameters only fit the past. */
export function overfitRiskOf({ avgSharpeDecay, consistencyScore, paramStability }: WalkForwardResult) {
  // One bad score is enough for a high risk, whereas a low one needs all three to be good.
  if (avgSharpeDecay > HIGH_DECAY || consistencyScore < 55 || paramStability < 50) return 'high'
  // A decay of 0.3 with both scores at 90 is medium, for instance.
  return avgSharpeDecay < 0.2 && consistencyScore >= 70 && paramStability >= 70 ? 'low' : 'medium'
}

export function buildWalkForwardSummary(result: WalkForwardResult, t: Translate): string {
  // Returns before any score is put into words, and tells how many windows traded instead.
  if (hasTooFewTrades(result)) {
    const traded = tradedWindowsOf(result.windows).length
    return t('scriptingUi.wfo.summaryFewTrades', { traded, windows: result.windows.length })
  }
  // The decay is a fraction and is multiplied by 100 below, so 0.25 reads 25.0, while the
  // efficiency stays a ratio.
  const figure = (value: number, decimals: number) => withRealMinus(formatFixed(value, decimals))
  return t('scriptingUi.wfo.summary', {
    windows: result.windows.length,
    profitable: result.windows.filter(({ outOfSampleMetrics }) => outOfSampleMetrics.totalReturn > 0).length,
    oosReturn: figure(result.aggregatedOOSMetrics.totalReturnPct, 2),
    efficiency: figure(result.efficiencyRatio, 2),
    sharpeDecay: figure(result.avgSharpeDecay * 100, 1),
    consistency: figure(result.consistencyScore, 1),
    stability: figure(result.paramStability, 1),
    risk: t(RISK_KEYS[overfitRiskOf(result)]),
    first: buildWalkForwardRecommendations(result, t)[0],
  })
}
