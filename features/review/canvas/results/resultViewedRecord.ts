/*
 * Sums up a run as a few coarse values, without any text of its answers.
 */
import type { ReviewCanvasRun } from '#packages/core/canvas/ReviewCanvas.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'

/** What the usage report says of a result that somebody has looked at. */
export function resultViewedRecord({ status, answers, list, date }: ReviewCanvasRun) {
  const writers = new Set(answers.map(({ by }) => by))
  // Days are counted from midnight at UTC+8: a run dated Monday and seen there on Wednesday at
  // 10:00 gives 2. An unreadable date gives NaN, which is reported as 0.
  const ageDays = Math.floor((Date.now() - Date.parse(`${date}T00:00:00+08:00`)) / DAY_MS)
  return {
    state: status === 'failed' ? 'failed' : answers.length === 0 && !list ? 'empty' : 'content',
    hasHoldings: list?.items.some(({ held }) => held) ?? false,
    hasPlans: false,
    promptBy: writers.size > 1 ? 'mixed' : ([...writers][0] ?? 'none'),
    ageDays: Math.max(0, ageDays || 0),
  }
}
