import { AskAiButton } from '#agent/asking/entry/AskAiButton.tsx'
import { openAskAi } from '#agent/asking/entry/askAi.ts'
import { reviewObjectKey } from '#agent/asking/entry/entryKeys.ts'
import { buildReviewStepAskContext } from '#state/review/model/reviewData.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'

/** The step of the review that each scene asks about. */
const STEPS = {
  'review.market': 'market',
  'review.sector': 'sector',
  'review.dragon': 'dragon',
  'review.news': 'news',
} as const

interface ReviewStepAskButtonProps {
  scene: keyof typeof STEPS
  /** The day of the step's figures, "YYYY-MM-DD". There is no button without one. */
  date: string | null | undefined
  className?: string
}

/** Asks the agent about a step of the mainland review. */
export function ReviewStepAskButton({ scene, date, className }: ReviewStepAskButtonProps) {
  if (!date) return null
  return <AskAiButton size="sm" scene={scene} className={className} onAsk={() => askStep(scene, { date }, date)} />
}

interface ReviewMarketAskButtonProps {
  scene: 'review.market' | 'review.sector'
  /** The name of the market as the user reads it. There is no button without one. */
  market: string
  /** The review's own date unless given. */
  date?: string
  className?: string
}

/** Asks the agent about another market, which the question names. */
export function ReviewMarketAskButton({ scene, market, date, className }: ReviewMarketAskButtonProps) {
  if (!market) return null
  return (
    <AskAiButton
      size="sm"
      scene={scene}
      className={className}
      onAsk={() => askStep(scene, { market }, date ?? useReviewWorkspaceStore.getState().reviewDate)}
    />
  )
}

function askStep(scene: keyof typeof STEPS, values: Record<string, string>, date: string): void {
  openAskAi({
    scene,
    values,
    data: date ? buildReviewStepAskContext({ date, step: STEPS[scene] }) : null,
    object: date ? reviewObjectKey(date) : undefined,
    onDone: () => useReviewWorkspaceStore.getState().minimize(),
  })
}
