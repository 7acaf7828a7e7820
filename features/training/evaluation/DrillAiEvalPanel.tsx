/*
 * Offers the evaluation of a question and shows it. The button and the panel share no props beyond
 * the session id; both read the same view from the store, so a run started by one shows in the
 * other. The panel looks for an earlier evaluation when it mounts, and also handles consent,
 * retries and asking again.
 */
import { useEffect } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { withoutMarkers } from '#agent/answers/turns/turnTexts.ts'
import { AgentConsentDialog } from '#agent/answers/evidence/AgentConsentDialog.tsx'
import { Button } from '#app/kit/button/Button.tsx'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { AiMarkdown } from '#app/kit/markdown/AiMarkdown.tsx'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import { Spinner } from '#app/kit/status/Spinner.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { checkDrillAiEvaluation, forgetConsent, runDrillAiEvaluation, useDrillAiEvalView } from './drillAiEvaluation.ts'
import './DrillAiEvalPanel.css'

/** Asks the agent for an evaluation. It goes once there is one. */
export function DrillAiEvalButton({ sessionId }: { sessionId: string }) {
  const { t } = useI18n()
  const { phase, evaluation } = useDrillAiEvalView(sessionId)
  // After an error the button stays off, because the panel has the retry, which can replay the
  // last request. `aria-disabled` alone doesn't stop a click, so the handler is taken away too.
  const isOff = evaluation !== null || phase === 'error'
  return (
    <Tooltip content={t('drillSessionUi.aiEvalButtonHint')}>
      <Button
        aria-disabled={isOff}
        loading={phase === 'running'}
        onClick={isOff ? undefined : () => void runDrillAiEvaluation(sessionId)}
      >
        {t('drillSessionUi.aiEvalButton')}
      </Button>
    </Tooltip>
  )
}

/** The evaluation below a question that has ended. It looks for one that was made before. */
export function DrillAiEvalPanel({ sessionId }: { sessionId: string }) {
  const { t } = useI18n()
  const { phase, text, evaluation, error, notice, consent } = useDrillAiEvalView(sessionId)
  const isRunning = phase === 'running'
  // `void` makes the effect return undefined; React would take a returned promise for a cleanup
  // function.
  useEffect(() => void checkDrillAiEvaluation(sessionId), [sessionId])
  // A new run starts only after the user confirms. `again` is needed, since without it the run
  // would settle on the evaluation that already exists.
  const askAgain = async () => {
    const title = t('drillSessionUi.aiEvalAgain')
    const message = t('drillSessionUi.aiEvalAgainConfirm')
    if (await confirmDialog({ title, message, confirmText: title }))
      void runDrillAiEvaluation(sessionId, { again: true })
  }
  // Accepting the consent starts the run once more, with `again` set if an evaluation exists;
  // otherwise the old one would simply be shown again. While a run has no text yet the spinner
  // stands in for it, and errors and buttons wait until it is over.
  return (
    <>
      <AgentConsentDialog
        consent={consent ?? undefined}
        open={consent !== null}
        onClose={() => forgetConsent(sessionId)}
        onAccepted={() => void runDrillAiEvaluation(sessionId, { again: evaluation !== null })}
      />
      {(isRunning || evaluation || error) && (
        <section className="drill-evaluation" aria-label={t('drillSessionUi.aiEvalTitle')}>
          <strong>{t('drillSessionUi.aiEvalTitle')}</strong>
          {isRunning && !text && (
            <p role="status">
              <Spinner size="sm" decorative /> {t('drillSessionUi.aiEvalLoading')}
            </p>
          )}
          {text && <AiMarkdown content={withoutMarkers(text)} streaming={isRunning} />}
          {error && !isRunning && <ErrorLine>{error.text}</ErrorLine>}
          {error?.retry && !isRunning && (
            <Button size="sm" onClick={() => void runDrillAiEvaluation(sessionId, { replay: true })}>
              {t('drillSessionUi.aiEvalRetry')}
            </Button>
          )}
          {notice && <p role="status">{notice}</p>}
          {evaluation && !isRunning && (
            <Button variant="ghost" size="sm" onClick={() => void askAgain()}>
              {t('drillSessionUi.aiEvalAgain')}
            </Button>
          )}
        </section>
      )}
    </>
  )
}
