/*
 * Shows a script that an answer has written, with its check, its code, the outcome of its latest
 * matching run and the buttons that act on it. Running, fixing and changing are handed to the
 * requests in the context, while saving and opening run here, one at a time, and can be stopped. A
 * run's outcome comes back over the event bus, not from the button that asked for it. Errors of
 * the check and of the run are merged to decide whether the main button fixes or runs, and
 * pressing an error that has a line opens the code there.
 */
import { CircleAlert, FileCode } from 'lucide-react'
import { use, useEffect, useRef, useState } from 'react'
import { ActionMoreMenu, CardActionButton } from '#agent/actions/cards/ActionCard.tsx'
import { ActionRunnerContext, type ScriptRequests } from '#agent/actions/running/ActionRunnerContext.ts'
import { announceToAgent } from '#agent/answers/evidence/ChartAgentAnnouncer.tsx'
import { describeAgentError } from '#agent/service/agentErrors.ts'
import { formatChartPercent } from '#app/i18n/numbers/percent.ts'
import { t } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import type { ScriptRunOutcome } from '#chart/host/scripts/scriptCommands.ts'
import { isPineDraft, isValidPineDraftCheck, kindOfDraft, type PineDraft } from '#packages/core/agent/pineDraft.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { isAbortError } from '#packages/core/lifetime/abort.ts'
import type { PineDiagnostic } from '#packages/core/scripts/PineScriptResult.ts'
import { explainDiagnostic, locateDiagnostic } from '#scripts/editor/translateScriptMessage.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { errorsToFix, isAppliedOnChart, isChartOf, pineRunOutcomeMatches } from './draftOutcome.ts'
import { PineCodeView } from './PineCodeView.tsx'

type DraftCommand = 'save' | 'import'

/** The script that an answer has written. Its turn shows it above whatever the answer does. */
export function PineDraftCard({ turn }: { turn: Turn }) {
  const requests = use(ActionRunnerContext)?.scripts
  const { pineDraft } = turn
  // Without a provider `requests` is undefined, and the card still shows the script but with its
  // actions disabled.
  return isPineDraft(pineDraft) ? <DraftCard turn={turn} draft={pineDraft} requests={requests} /> : null
}

interface DraftCardProps {
  turn: Turn
  draft: PineDraft
  requests: ScriptRequests | undefined
}

function DraftCard({ turn, draft, requests }: DraftCardProps) {
  const { t } = useI18n()
  const [isCodeOpen, setCodeOpen] = useState(false)
  const [line, setLine] = useState<number>()
  const { running, status, error, start, stop } = useDraftCommands(turn)
  const outcome = useRunOutcome(turn, draft)
  // An invalid check counts as none. A compiled draft then gets the text for an unvalidated one,
  // since there are no figures to show.
  const check = isValidPineDraftCheck(draft.check) ? draft.check : undefined
  const kind = kindOfDraft(draft)
  const title = t(`agentCards.pine.kind.${kind}`)
  // A running command blocks the other actions too. Stop isn't built from this flag, so it stays
  // usable.
  const isBlocked = running !== undefined || requests === undefined || requests.disabled
  const canRefine = requests?.canWrite(kind) === true
  // Both updates land in one render, so the code opens with the line already marked and can scroll
  // to it.
  const showLine = (target: number) => {
    setLine(target)
    setCodeOpen(true)
  }

  // One error is enough to make fixing the main button and to move running to the top of the menu.
  // With none, running is the main button and isn't repeated in the menu.
  const fixes = errorsToFix(draft, outcome)
  const run = {
    label: t(`agentCards.pineRun.${kind === 'strategy' ? 'applyBacktest' : 'applyRun'}`),
    disabled: isBlocked || !turn.context,
    onClick: () => requests?.run(turn),
  }
  const fix = {
    label: t('agentCards.pine.fix'),
    disabled: isBlocked || !canRefine,
    onClick: () => requests?.fix(turn, fixes),
  }
  // Saving and opening need the turn's chart context, as running does. Fixing and changing need
  // the right to write this kind of script instead.
  const command = (name: DraftCommand, label: string) => ({
    label,
    disabled: isBlocked || !turn.context,
    onClick: () => void start(name),
  })
  const more = [
    ...(fixes.length > 0 ? [run] : []),
    command('save', t('chartAgent.pine.save')),
    { label: t('chartAgent.pine.refine'), disabled: isBlocked || !canRefine, onClick: () => requests?.refine(turn) },
  ]
  return (
    <section
      className="action-card action-card--open"
      aria-label={title}
      aria-busy={running && true}
      data-kind="pine_draft"
    >
      <header className="action-card__head">
        <Icon icon={FileCode} />
        <h4 className="action-card__title">{title}</h4>
        <DraftBadge draft={draft} isSynthetic={check?.dataSource === 'synthetic'} />
      </header>
      <div className="action-card__body">
        <DraftValidation draft={draft} check={check} showLine={showLine} />
        <PineCodeView
          source={draft.source}
          line={line}
          open={isCodeOpen}
          onToggle={() => {
            // Toggling by hand drops the mark, so code that is opened again this way doesn't jump
            // to an error pressed earlier.
            setLine(undefined)
            setCodeOpen(!isCodeOpen)
          }}
        />
        {outcome && <DraftOutcome outcome={outcome} showLine={showLine} />}
        {status && <p className="action-card__note">{status}</p>}
        {error && (
          <p className="action-card__error">
            <Icon icon={CircleAlert} size="sm" />
            <span>{error}</span>
          </p>
        )}
      </div>
      <div className="action-card__buttons">
        <CardActionButton button={fixes.length > 0 ? fix : run} variant="secondary" />
        {running ? (
          <CardActionButton button={{ label: t('chartAgent.pine.stop'), onClick: stop }} variant="secondary" />
        ) : (
          <CardActionButton button={command('import', t('agentCards.pine.openEditor'))} variant="secondary" />
        )}
        <ActionMoreMenu items={more} label={t('agentCards.button.more')} />
      </div>
    </section>
  )
}

function DraftBadge({ draft: { validationState }, isSynthetic }: { draft: PineDraft; isSynthetic: boolean }) {
  const { t } = useI18n()
  // Made-up bars change the badge only of a compiled draft. A failed or unvalidated one keeps its
  // name whatever data was used.
  const names = {
    compiled: isSynthetic ? 'synthetic' : 'compiled',
    check_failed: 'checkFailed',
    unvalidated: 'unvalidated',
  }
  return (
    <Badge size="sm" tone={validationState === 'check_failed' ? 'warning' : 'neutral'}>
      {t(`agentCards.pine.badge.${names[validationState]}`)}
    </Badge>
  )
}

interface ValidationProps {
  draft: PineDraft
  /**
   * The check after validation, which is undefined where `draft.check` is malformed. Use this one
   * and not the draft's.
   */
  check: PineDraft['check']
  showLine: (line: number) => void
}

/** What the service has found when it ran the script. */
function DraftValidation({ draft: { validationState }, check, showLine }: ValidationProps) {
  const { t } = useI18n()
  const text = (name: string, values?: Record<string, number>) => t(`chartAgent.pine.validation.${name}`, values)
  if (validationState !== 'compiled' || !check) {
    return (
      <>
        <p>{text(validationState === 'check_failed' ? 'checkFailed' : 'unvalidated')}</p>
        {check?.errors?.map((error, index) => (
          <ErrorLine key={index} error={error as PineDiagnostic} showLine={showLine} />
        ))}
      </>
    )
  }
  const { bars, plots, strategy, dataSource } = check
  // A strategy with 500 bars, 14 orders and 7 closed trades gives four parts, joined by the
  // translated separator. An indicator gives three, ending with its number of plots.
  const parts = [
    text(dataSource === 'synthetic' ? 'compiledSynthetic' : 'compiled'),
    text('bars', { count: bars }),
    ...(strategy
      ? [text('orders', { orders: strategy.orders }), text('closedTrades', { count: strategy.closedTrades })]
      : [text('plots', { count: plots })]),
  ]
  return <p className="action-card__note">{parts.join(text('separator'))}</p>
}

function ErrorLine({ error, showLine }: { error: PineDiagnostic; showLine: (line: number) => void }) {
  const { t } = useI18n()
  // Lines count from 1, so a missing line and 0 both mean that there is no place to go to. The
  // message then stands as plain text instead of a button.
  const { line } = locateDiagnostic(error)
  const message = explainDiagnostic(error)
  const text = line ? t('chartAgent.pine.lineError', { line, message }) : message
  return (
    <p className="action-card__error">
      <Icon icon={CircleAlert} size="sm" />
      {line ? (
        <button type="button" className="pine-code__link" onClick={() => showLine(line)}>
          {text}
        </button>
      ) : (
        <span>{text}</span>
      )}
    </p>
  )
}

/** How the last run in the studio went. */
function DraftOutcome({ outcome, showLine }: { outcome: ScriptRunOutcome; showLine: (line: number) => void }) {
  const { t } = useI18n()
  const { status, target, errors = [], outputDispatched, backtestResult } = outcome
  // Success alone doesn't prove that the chart shows the result. That takes a receipt for the same
  // chart and source, and without it output that was sent is told as not confirmed.
  const isApplied = isAppliedOnChart(outcome)
  const text = t('agentCards.pine.outcomeTarget', {
    status: t(`chartAgent.pine.outcome.${status}`),
    symbol: target?.symbolCode ?? '',
  })
  // Depends on the text, so renders that leave it unchanged announce nothing more.
  useEffect(() => announceToAgent(text), [text])
  // Missing metrics count as 0. The drawdown is cut to two decimals, so 12.3456 reads 12.35%.
  const { totalTrades: trades = 0, totalReturnPct = 0, maxDrawdownPct = 0 } = backtestResult?.metrics ?? {}
  return (
    <>
      <p>{text}</p>
      {(isApplied || outputDispatched) && (
        <p className="action-card__note">{t(`agentCards.pine.${isApplied ? 'applied' : 'notConfirmed'}`)}</p>
      )}
      {isApplied && backtestResult && (
        <p>
          {t('chartAgent.pine.backtest', {
            trades,
            returnPct: formatChartPercent(totalReturnPct),
            drawdownPct: `${maxDrawdownPct.toFixed(2)}%`,
          })}
        </p>
      )}
      {errors.map((error, index) => (
        <ErrorLine key={index} error={error} showLine={showLine} />
      ))}
    </>
  )
}

/** It is forgotten once the editor holds another text, or the chart shows something else. */
function useRunOutcome(turn: Turn, { source }: PineDraft): ScriptRunOutcome | undefined {
  const [outcome, setOutcome] = useState<ScriptRunOutcome>()
  useEffect(() => {
    const clear = () => setOutcome(undefined)
    // One subscription sets the outcome and two clear it. The stores may call `clear` on many
    // changes, which costs little, as setting undefined again changes no state.
    const releases = [
      eventBus.on('script:run-outcome', (event) => {
        // An event of another script, chart or user is ignored and leaves the outcome already
        // shown.
        if (pineRunOutcomeMatches(turn, event)) setOutcome(event.outcome)
      }),
      useScriptStore.subscribe(({ currentCode }) => currentCode !== source && clear()),
      useAppStore.subscribe((workspace) => turn.context && !isChartOf(turn.context, workspace) && clear()),
    ]
    return () => releases.forEach((release) => release())
  }, [turn, source])
  return outcome
}

/** Runs one command at a time. Whoever leaves the card stops it. */
function useDraftCommands(turn: Turn) {
  const { t } = useI18n()
  const [running, setRunning] = useState<DraftCommand>()
  const [told, setTold] = useState<{ status?: string; error?: string }>({})
  // Holds the controller of the latest command. A ref lets `stop` and the cleanup reach it without
  // another render.
  const controller = useRef<AbortController>(undefined)
  // The studio lies below the chart.
  const showChart = use(ActionRunnerContext)?.showChart
  // The ref is read when the card goes away, not when the effect is set up, so the command that
  // runs at that time is the one aborted.
  useEffect(() => () => controller.current?.abort(), [])

  async function start(name: DraftCommand): Promise<void> {
    if (running) return
    const { signal } = (controller.current = new AbortController())
    setRunning(name)
    // Saving shows a waiting text at once. Opening only clears what the previous command has told.
    setTold(name === 'save' ? { status: t('chartAgent.pine.saveWaiting') } : {})
    const outcome = await run(turn, name, { signal, showChart })
    // After a stop, the texts are already set and another command may be running. A late outcome
    // must not overwrite them or clear `running`.
    if (signal.aborted) return
    setTold(outcome)
    setRunning(undefined)
  }

  function stop(): void {
    // The card is free again at once, without waiting for the command to settle. `running` still
    // holds the stopped command in this render, which picks the text.
    controller.current?.abort()
    setTold({ status: t(`chartAgent.pine.${running === 'save' ? 'stoppedSave' : 'cancelledImport'}`) })
    setRunning(undefined)
  }
  return { running, start, stop, ...told }
}

/**
 * Turns the end of a command, failures included, into a text for the card, so `start` needs no
 * catch of its own. It is no hook and therefore uses the imported `t`.
 */
async function run(
  turn: Turn,
  name: DraftCommand,
  { signal, showChart }: { signal: AbortSignal; showChart: (() => void) | undefined },
): Promise<{ status?: string; error?: string }> {
  try {
    // Loaded inside the `try`, so that a module that fails to load is told on the card like a
    // failed command.
    const { importPineDraft, savePineDraft } = await import('./pineDraftCommands.ts')
    if (name === 'import') {
      await importPineDraft(turn, signal)
      // Comes after the import has succeeded, so a failed or stopped one doesn't move the view.
      showChart?.()
      return { status: t('chartAgent.pine.imported') }
    }
    const { state } = await savePineDraft(turn, signal)
    // States other than `saved` have a text under their own name, as `busy` has under
    // `saveState.busy`.
    return { status: state === 'saved' ? t('agentCards.pine.savedLocal') : t(`chartAgent.pine.saveState.${state}`) }
  } catch (failure) {
    // The user has kept what the editor held.
    const key = name === 'save' ? 'keptOriginalSave' : 'keptOriginalImport'
    // An abort by Stop can end here too, but `start` drops its text because the signal is aborted.
    // What reaches the card is an abort that the command raised by itself.
    if (isAbortError(failure)) return { status: t(`agentCards.pine.${key}`) }
    return { error: describeAgentError(failure, t('chartAgent.pine.failed')).text }
  }
}
