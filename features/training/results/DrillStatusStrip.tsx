import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { formatTrainingPercent, returnTone } from '#features/training/archive/trainingFormat.ts'
import { DrillAiEvalButton, DrillAiEvalPanel } from '#features/training/evaluation/DrillAiEvalPanel.tsx'
import { openDrillReview } from '#features/training-hub/review/openDrillReview.ts'
import { openDrillPoster } from '#features/training-hub/useDrillHubStore.ts'
import { DrillRevealCeremony } from './DrillRevealCeremony.tsx'

interface DrillStatusStripProps {
  /** The question of the drill service. Null for one that the page plays by itself, which has no review. */
  sessionId: string | null
  finished: boolean
  /** Null when nothing was traded. */
  questionReturn: number | null
  roundCount: number
}

/** Where a question stands, and afterwards what can be made of it. */
export function DrillStatusStrip({ sessionId, finished, questionReturn, roundCount }: DrillStatusStripProps) {
  const { t } = useI18n()
  if (finished && sessionId) {
    const actions = (
      <>
        <Button onClick={() => void openDrillReview({ sessionId })}>{t('drillSessionUi.review')}</Button>
        <DrillAiEvalButton sessionId={sessionId} />
        <Button onClick={() => openDrillPoster(sessionId)}>{t('drillSessionUi.poster')}</Button>
      </>
    )
    return (
      <>
        <DrillRevealCeremony questionReturn={questionReturn} roundCount={roundCount} actions={actions} />
        <DrillAiEvalPanel sessionId={sessionId} />
      </>
    )
  }
  return (
    <section>
      <div className="training-row">
        <span>{t('drillSessionUi.returnSoFar')}</span>
        <strong data-tone={returnTone(questionReturn)}>{formatTrainingPercent(questionReturn ?? 0)}</strong>
      </div>
      <div className="training-row">
        <span>{t('drillSessionUi.rounds')}</span>
        <strong>{roundCount}</strong>
      </div>
    </section>
  )
}
