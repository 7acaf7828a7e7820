/*
 * Draws the card of an action that runs a script, with its title, summary, strategy parameters,
 * result and a button to stop or fix. The payload and result are read from the action's turn,
 * while the script belongs to another turn, which the payload names and the context looks up. That
 * turn supplies the source from which the parameters are read, and it is the one handed over for
 * fixing. Everything shown goes through the shared managed card.
 */
import { use, useEffect, useState } from 'react'
import { stopButton } from '#agent/actions/cards/cardButtons.ts'
import { ManagedCard } from '#agent/actions/cards/ManagedCard.tsx'
import type { ActionCardProps } from '#agent/actions/kinds/ActionKindSpec.ts'
import { ActionRunnerContext } from '#agent/actions/running/ActionRunnerContext.ts'
import { RunFigures, useRunSummary } from '#agent/actions/scripts/runs/RunFigures.tsx'
import { pineRunSummary } from '#agent/actions/scripts/scriptTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import type { PineRunStatus } from '#packages/core/agent/actions/scriptActions.ts'
import { cutText } from '#packages/core/records/trimmedText.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { pineRunKit } from './pineRun.ts'

/**
 * The limits come from the schema of the request that carries a fix, so the errors built below
 * stay within what it accepts.
 */
const { maxItems, items } = AGENT_SCHEMA_LIMITS.TurnRequest.pineFix.properties.errors
/** Another text of the script would help. */
const FIXABLE: readonly PineRunStatus[] = ['timed_out', 'runtime_failed', 'parse_failed', 'backtest_failed']

/** Runs a script that an answer has written, and shows what came of it. */
export function PineRunCard(props: ActionCardProps) {
  const { turn, disabled, busy, onStop } = props
  const { t } = useI18n()
  const summaryOf = useRunSummary()
  const scripts = use(ActionRunnerContext)?.scripts
  const view = pineRunKit.inspect(turn)
  const { payload, result } = view
  const draftTurn = payload && scripts?.turnOf(payload.draftTurnId)
  // Stands before the early return because hooks must run in every render. For a target other than
  // the sandbox the source is undefined, and the parameter code isn't loaded.
  const params = useStrategyParams(payload?.target === 'sandbox' ? draftTurn?.pineDraft?.source : undefined)
  if (!payload) return null
  const { target, mode, kind } = payload
  const what = pineRunSummary(turn)
  const title = t(`chartAgent.pineRun.${mode === 'backtest' ? 'titleBacktest' : 'titleRun'}`)
  // Fixing needs a result with a fixable status, a draft turn that was found and the right to
  // write this kind.
  const canFix = result && draftTurn && FIXABLE.includes(result.status) && scripts?.canWrite(kind) === true
  const fix = canFix && {
    label: t('agentCards.pine.fix'),
    disabled: disabled || busy,
    onClick: () => {
      // Errors beyond the limit are dropped from the end, and long messages are shortened.
      const errors = result.errors
        .slice(0, maxItems)
        .map(({ line, column, message }) =>
          withoutUndefined({ line, column, message: cutText(message, items.properties.message.maxLength) }),
        )
      scripts.fix(draftTurn, errors)
    },
  }
  // Stop takes the place of fixing while the action is busy. When neither applies, the value is
  // falsy and the property is left out.
  const receiptAction = busy ? stopButton(onStop) : fix
  // The editor as target decides first, so a backtest there is labelled for the editor and not as
  // a backtest.
  const apply = target === 'editor' ? 'applyEditor' : mode === 'backtest' ? 'applyBacktest' : 'applyRun'
  return (
    <ManagedCard
      {...props}
      kind="pine_run"
      ariaLabel={t('chartAgent.pineRun.aria')}
      label={title}
      view={view}
      summary={[what, summaryOf(result)].filter(Boolean).join(' · ')}
      apply={t(`agentCards.pineRun.${apply}`)}
      {...(receiptAction && { receiptAction })}
    >
      <p>{what}</p>
      {params && <p className="action-card__note">{params}</p>}
      {result && <RunFigures result={result} />}
    </ManagedCard>
  )
}

/** Reading them takes the script engine, whose code loads meanwhile. */
function useStrategyParams(source: string | undefined): string {
  const { t, locale } = useI18n()
  const [text, setText] = useState('')
  useEffect(() => {
    if (source === undefined) return undefined
    let isCurrent = true
    void import('./strategyParams.ts').then(({ pineRunParamsText, strategyParamsOf }) => {
      const params = strategyParamsOf(source)
      // The flag keeps a slow load from writing the text of an earlier source or language.
      if (isCurrent && params) setText(pineRunParamsText(params, t))
    })
    return () => {
      isCurrent = false
    }
  }, [source, t, locale])
  // The state outlives the source it was read from, so it is hidden once there is none.
  return source === undefined ? '' : text
}
