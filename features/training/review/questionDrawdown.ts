import { maxDrawdownOf } from '#packages/core/training/trainingRunMetrics.ts'
import type { ReviewTimeline } from '#packages/core/training/ReviewTimeline.ts'

/** How far the account fell from its highest value in a question, bar by bar. */
export function questionDrawdown({ states }: ReviewTimeline): number {
  return maxDrawdownOf(states.map(({ questionReturn }) => 1 + questionReturn))
}
