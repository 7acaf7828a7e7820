/*
 * Builds a question record around one training run for tests; the caller's fields are spread last
 * and so win over the defaults.
 */
import { summarizeTrainingRound } from '#packages/core/training/trainingRunMetrics.ts'
import type { TrainingRun } from '#packages/core/training/TrainingRun.ts'
import type { DrillReview } from '#packages/core/wire/drills.ts'

/** The record of a question of one round. */
export function reviewOf(run: TrainingRun, fields: Partial<DrillReview> = {}): DrillReview {
  // The candles leave the run here and come back as the question's own bars.
  const { source, ...state } = run
  // The round number is written after the summary, so it is 1 whatever the summary holds.
  const record = { ...summarizeTrainingRound(run), roundNo: 1, plan: run.plan, events: run.events }
  return {
    questionNo: 7,
    official: false,
    symbol: { code: '600000.SH', name: 'Bank', market: 'SH' },
    timeframe: '15m',
    adjust: 'none',
    priceScale: 100,
    startIndex: 0,
    bars: { from: 0, items: source.candles },
    run: state,
    records: [record],
    ...fields,
  } as unknown as DrillReview
}
