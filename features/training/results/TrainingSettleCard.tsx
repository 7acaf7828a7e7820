import type { ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { countTradingDays } from '#features/training/session/barBuckets.ts'
import { reviewMessageText } from '#features/training/session/reviewMessageText.ts'
import { describeTrainingOutcome, explainLastFill } from '#packages/core/training/describeTrainingOutcome.ts'
import type { TrainingRun } from '#packages/core/training/TrainingRun.ts'
import { TrainingTradeSummary } from './TrainingTradeSummary.tsx'

interface TrainingSettleCardProps {
  run: TrainingRun
  action?: ReactNode
}

/** How the last round ended, and by which rule where that needs a word. */
export function TrainingSettleCard({ run, action }: TrainingSettleCardProps) {
  const { t } = useI18n()
  const { title, detail } = describeTrainingOutcome(run)
  // A question has no dates yet, so its days are counted from the one on which the round began.
  const dayOf = (time: number) =>
    `T+${countTradingDays(
      run.source,
      run.startIndex,
      run.source.candles.findIndex((bar) => bar.time === time),
    )}`
  const explanation = explainLastFill(run, dayOf) ?? detail
  return (
    <div className="training-settle" role="group" aria-label={t('miscUi.training.settle.lastTradeAria')}>
      <TrainingTradeSummary run={run} action={action} />
      <p role="status">
        <strong>{reviewMessageText(title, t)}</strong> {reviewMessageText(explanation, t)}
      </p>
    </div>
  )
}
