/*
 * Shows the action of running a saved script as a managed card. The turn is inspected on each
 * render, and the view drives the card's state, while the result, once there is one, fills its
 * body and the second half of its summary. While the action is busy, the card gets a stop button.
 */
import { stopButton } from '#agent/actions/cards/cardButtons.ts'
import { ManagedCard } from '#agent/actions/cards/ManagedCard.tsx'
import type { ActionCardProps } from '#agent/actions/kinds/ActionKindSpec.ts'
import { scriptRunSummary } from '#agent/actions/scripts/scriptTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { RunFigures, useRunSummary } from './RunFigures.tsx'
import { inspectScriptRun } from './scriptRun.ts'

/** Runs one of the user's scripts, and shows what came of it. */
export function ScriptRunCard(props: ActionCardProps) {
  const { t } = useI18n()
  const summaryOf = useRunSummary()
  const view = inspectScriptRun(props.turn)
  const { run, result } = view
  // Stands after the hooks, which React needs to be called in the same order on each render.
  if (!run) return null
  return (
    <ManagedCard
      {...props}
      kind="script_run"
      ariaLabel={t('chartAgent.memberActions.script.runAria')}
      label={t(`chartAgent.pineRun.${run.mode === 'backtest' ? 'titleBacktest' : 'titleRun'}`)}
      view={view}
      summary={[scriptRunSummary(props.turn), summaryOf(result)].filter(Boolean).join(' · ')}
      apply={t('chartAgent.memberActions.script.runNow')}
      {...(props.busy && { receiptAction: stopButton(props.onStop) })}
    >
      {result && <RunFigures result={result} />}
    </ManagedCard>
  )
}
