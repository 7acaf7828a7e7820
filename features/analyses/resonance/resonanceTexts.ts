/*
 * Maps the biases, states and verdicts of the vote to translation keys, and works out the number
 * of votes that a threshold asks for.
 */
import type { Translate } from '#app/i18n/i18n.ts'
import type { resonanceVerdict } from '#packages/core/analysis/resonanceVerdict.ts'

export const BIAS_KEYS = {
  long: 'chartUi.resonance.biasLong',
  short: 'chartUi.resonance.biasShort',
  neutral: 'chartUi.resonance.biasNeutral',
}
export const STATE_KEYS = {
  bull: 'chartUi.resonance.stateBull',
  bear: 'chartUi.resonance.stateBear',
  mixed: 'chartUi.resonance.stateMixed',
}

const VERDICT_KEYS = {
  'bullish-strong': 'miscUi.resonance.bullishStrong',
  bullish: 'miscUi.resonance.bullish',
  'bearish-strong': 'miscUi.resonance.bearishStrong',
  bearish: 'miscUi.resonance.bearish',
  mixed: 'miscUi.resonance.mixed',
  unknown: 'miscUi.resonance.noData',
}

export function resonanceSummaryText({ verdict, counts }: ReturnType<typeof resonanceVerdict>, t: Translate): string {
  // Only timeframes counted under one of the three signals enter the total.
  return t(VERDICT_KEYS[verdict], { ...counts, total: counts.bullish + counts.bearish + counts.neutral })
}

/** Compares shares as the vote does, so that rounding cannot make the two disagree. */
export function requiredResonanceVotes(voterCount: number, threshold: number): number {
  // At least one vote is needed once there is a voter. Without voters the result is 0, because 0 /
  // 0 is NaN and the loop does not start.
  let required = Math.min(1, voterCount)
  // Eight voters at 0.7 need six: 5 / 8 is 0.625, 6 / 8 is 0.75.
  while (required / voterCount < threshold) required++
  return required
}
