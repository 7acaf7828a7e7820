// The optimiser's ranges, results and runs. They outlast the dialog, so that the user can run the best values in the
// studio and come back. One sweep or one walk-forward analysis runs at a time, on a subject of its own: whatever
// changes in the studio meanwhile only makes its result outdated.
import { create } from 'zustand'
import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { windowCandlesOf, type RunBars } from '#scripts/run/RunBars.ts'
import { setStudioCode } from '#scripts/studio/studioCommands.ts'
import { followBusyWork } from '#services/BusyWorkRegistry.ts'
import { onUserNamespaceChange } from '#state/persistence/PersistenceManager.ts'
import { applyParamsToScript, withoutDefaults } from './inputs/applyParamToScript.ts'
import { readParamRows, type NumericParamRow, type ParamRow, type ParamValues } from './inputs/paramRows.ts'
import { describeSweepPlan, planSweep } from './sweep/paramGrid.ts'
import type { SweepSortKey } from './sweep/sweepRows.ts'
import { sliceBacktestOf, sweepStrategy, type Sweep, type SweepSubject } from './sweep/sweepStrategy.ts'
import { runWalkForward } from './walk-forward/runWalkForward.ts'
import type { WalkForwardResult } from './walk-forward/WalkForwardResult.ts'

const SELECTED_AT_FIRST = 2

type Script = Pick<SweepSubject, 'code' | 'scriptId'>

export interface OptimizerState {
  /** The script that `paramRanges` were read from. Undefined when it could not be parsed. */
  parsedScript: Script | undefined
  paramRanges: ParamRow[]
  selectedParams: ReadonlySet<string>
  sortKey: SweepSortKey
  sortAsc: boolean
  running: { kind: 'sweep' | 'walkForward'; percent: number } | undefined
  sweep: Sweep | undefined
  /** `sweep` is the one that was on screen when the analysis started. */
  walkForward:
    | { result: WalkForwardResult; subject: SweepSubject; numbers: NumericParamRow[]; sweep: Sweep }
    | undefined
  walkForwardError: string | undefined
}

const INITIAL_STATE: OptimizerState = {
  parsedScript: undefined,
  paramRanges: [],
  selectedParams: new Set(),
  sortKey: 'sharpeRatio',
  sortAsc: false,
  running: undefined,
  sweep: undefined,
  walkForward: undefined,
  walkForwardError: undefined,
}

export const useOptimizerStore = create<OptimizerState>(() => INITIAL_STATE)
const { getState, setState } = useOptimizerStore

/** Of the run whose result is still wanted. A stopped sweep stays here, since it delivers the rows it has. */
let currentRun: AbortController | undefined

onUserNamespaceChange(reset)
onStartFresh(reset)
followBusyWork(useOptimizerStore, ({ running }) => running !== undefined, {
  reason: 'script-optimizer',
  describe: () => t('scriptStudio.codeModal.tabOptimizer'),
})

/** Reads the inputs of the editor's script, each with its suggested range. */
export function handleParse(): void {
  const script = editorScript()
  const rows = readParamRows(script.code)
  const selectedParams = new Set(rows?.slice(0, SELECTED_AT_FIRST).map(({ title }) => title))
  setState({ parsedScript: rows && script, paramRanges: rows ?? [], selectedParams })
}

/**
 * For the opening dialog. The same script keeps its ranges, and on the same instrument and timeframe its results too.
 * Elsewhere they would stand under another name.
 */
export function followStudio(bars: RunBars): void {
  const { parsedScript, paramRanges, selectedParams, sweep } = getState()
  const isSame = parsedScript && isInEditor(parsedScript, paramRanges)
  if (!isSame || !sweep || seriesOf(sweep.subject.bars) !== seriesOf(bars)) reset()
  handleParse()
  if (!isSame) return
  const withUsersRange = (row: ParamRow): ParamRow => {
    const before = paramRanges.find(({ title }) => title === row.title)
    if (row.options || !before || before.options) return row
    return { ...row, min: before.min, max: before.max, step: before.step }
  }
  setState({ paramRanges: getState().paramRanges.map(withUsersRange), selectedParams })
}

export function setParamRanges(paramRanges: ParamRow[]): void {
  setState({ paramRanges })
}

export function handleToggleParam(title: string): void {
  const selectedParams = new Set(getState().selectedParams)
  if (!selectedParams.delete(title)) selectedParams.add(title)
  setState({ selectedParams })
}

/** A new column starts with its best values, and a second click turns it round. */
export function handleSort(key: SweepSortKey): void {
  setState(({ sortKey, sortAsc }) => ({ sortKey: key, sortAsc: key === sortKey ? !sortAsc : key === 'maxDrawdownPct' }))
}

export async function handleOptimize(subject: SweepSubject): Promise<void> {
  const rows = checkedSelection()
  if (!rows) return
  const run = startRun('sweep')
  const onProgress = (done: number, total: number) => run.report(Math.floor((done / total) * 100))
  const sweep = await sweepStrategy(subject, rows, { signal: run.signal, onProgress })
  const hasNothingNew = sweep.summary.cancelled && sweep.rows.length === 0 && getState().sweep?.rows.length
  if (run.finish(hasNothingNew ? {} : { sweep }) && sweep.summary.notStrategy)
    notify.warning(t('scriptStudio.panels.optimizer.notStrategy'))
}

/** Switches and choices keep the script's own values. Those of the best row were chosen with the unseen bars in view. */
export async function handleWalkForward(subject: SweepSubject): Promise<void> {
  const { sweep } = getState()
  const rows = checkedSelection()
  if (!sweep || !rows) return
  const numbers = rows.filter((row) => row.options === undefined)
  const run = startRun('walkForward')
  try {
    const result = await runWalkForward(sliceBacktestOf(subject, run.signal), windowCandlesOf(subject.bars), {
      paramRanges: numbers.map((row) => ({ name: row.title, ...row })),
      signal: run.signal,
      onProgress: run.report,
    })
    run.finish({ walkForward: { result, subject, numbers, sweep } })
  } catch (error) {
    run.finish(run.signal.aborted ? {} : { walkForward: undefined, walkForwardError: messageOf(error) })
  }
}

export function handleCancel(): void {
  currentRun?.abort()
}

export function handleApplyBestParams(params: ParamValues): void {
  const { sweep } = getState()
  if (!sweep || !isInEditor(sweep.subject, sweep.paramRanges)) {
    notify.warning(t('scriptStudio.panels.optimizer.otherScript'))
    return
  }
  const { source, unwritten } = applyParamsToScript(editorScript().code, params, sweep.paramRanges)
  setStudioCode(source)
  if (unwritten.length > 0)
    notify.warning(t('scriptStudio.panels.optimizer.notWritten', { names: unwritten.join(', ') }))
  else notify.success(t('scriptStudio.panels.optimizer.applied'))
}

function reset(): void {
  handleCancel()
  currentRun = undefined
  setState(INITIAL_STATE)
}

/** The selected inputs, or nothing when they can't be run. The user is then told why. */
function checkedSelection(): ParamRow[] | undefined {
  const { paramRanges, selectedParams } = getState()
  const rows = paramRanges.filter(({ title }) => selectedParams.has(title))
  const plan = planSweep(rows)
  if (!plan.ok) notify.warning(describeSweepPlan(plan))
  return plan.ok ? rows : undefined
}

function startRun(kind: 'sweep' | 'walkForward') {
  handleCancel()
  const run = (currentRun = new AbortController())
  setState({ running: { kind, percent: 0 }, walkForwardError: undefined })
  return {
    signal: run.signal,
    report: (percent: number): void => {
      if (run === currentRun && percent !== getState().running?.percent) setState({ running: { kind, percent } })
    },
    /** A run ends a moment after it was stopped. By then another run, script or account may have taken its place. */
    finish(result: Partial<OptimizerState>): boolean {
      if (run !== currentRun) return false
      currentRun = undefined
      setState({ ...result, running: undefined })
      return true
    },
  }
}

function seriesOf({ symbol, timeframe }: RunBars): string {
  return `${symbol.market} ${symbol.code} ${timeframe}`
}

function editorScript(): Script {
  const { currentCode, currentScriptId } = useScriptStore.getState()
  return { code: currentCode, scriptId: currentScriptId }
}

/** A saved script is known by its id. An unsaved one has only its text, in which the inputs' defaults may differ. */
export function isInEditor(script: Script, rows: readonly ParamRow[]): boolean {
  const { code, scriptId } = editorScript()
  if (script.scriptId !== null) return script.scriptId === scriptId
  return code === script.code || withoutDefaults(code, rows) === withoutDefaults(script.code, rows)
}
