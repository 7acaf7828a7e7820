import { openAskAi } from '#agent/asking/entry/askAi.ts'
import { reviewObjectKey } from '#agent/asking/entry/entryKeys.ts'
import { buildReviewStepAskContext } from '#state/review/model/reviewData.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'

export const HOLDINGS_SCENE = 'review.holdings'

/** Asks the agent about all that is held. `onAsked` takes away what would cover the agent's panel. */
export function askAboutHoldings(holdings: string, date: string, onAsked?: () => void): void {
  if (!holdings || !date) return
  openAskAi({
    scene: HOLDINGS_SCENE,
    values: { holdings, date },
    data: buildReviewStepAskContext({ date, step: 'holdings' }),
    object: reviewObjectKey(date),
    onDone() {
      useReviewWorkspaceStore.getState().minimize()
      onAsked?.()
    },
  })
}
