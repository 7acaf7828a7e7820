/*
 * Takes commands from the page's event bus, filters them by chart index and hands their results to
 * the chart's outputs. A command with a request is checked first and gets a receipt through its
 * `reply`; one without a request is carried out silently. The result that was applied last is kept
 * with its request, so that a change of the chart's bars can start the same source again through
 * the script runner. That run is asked for here, but its result has to come back as a new command.
 */
import { holdWeakly, readHeld } from '#packages/core/lifetime/holdWeakly.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isJsonObject } from '#packages/core/records/readFields.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { onUserNamespaceChange } from '#state/persistence/PersistenceManager.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { toScriptDrawing, type ChartScriptOutputs } from './ChartScriptOutputs.ts'
import { getChartScriptRunner } from './chartScriptRunner.ts'
import { chartSeriesKnowledge, mayShowResult, type SeriesKnowledge } from './chartSeriesKnowledge.ts'
import type {
  ExecutionArtifactsCommand,
  ScriptApplyReceipt,
  ScriptApplyRequest,
  ScriptClearCommand,
  ScriptRejection,
  ScriptResultCommand,
} from './scriptCommands.ts'

/**
 * The 33rd remembered request pushes out the first, and a repetition of that one then counts as
 * new.
 */
const MAX_RECEIPTS = 32
const MAIN_CHART_INDEX = 0

/** What the script editor holds now. */
interface EditorSource {
  currentCode: string
  currentScriptId: string | null
}

type Outcome = Pick<ScriptApplyReceipt, 'state' | 'errorCode' | 'sourceHash'>

const log = createLogger('ScriptResultBridge')

/**
 * One chart's side of the commands in `scriptCommands.ts`. It applies and clears the result of the script studio,
 * answers each request once, and asks for another run when the chart has moved on from the result's bars.
 */
export class ScriptResultBridge extends Owner {
  /** `subject` is the output or the expected id that the receipt answered. Outputs are large, so `holdWeakly` keeps it. */
  private readonly receipts = new Map<string, { receipt: ScriptApplyReceipt; subject: unknown }>()
  /**
   * `request` is missing for a result that was shown without one. Such a result is drawn, but
   * never run again.
   */
  private applied: { knowledge: SeriesKnowledge | null; request?: ScriptApplyRequest } | undefined
  private rerun: 'idle' | 'running' = 'idle'
  /**
   * Set when a run is wanted while another is going on. However many bars arrive meanwhile, one
   * more attempt follows.
   */
  private isRerunPending = false
  /**
   * The instrument, timeframe, phase and time for which `followChart` last asked for a run.
   */
  private followedTime: string | undefined
  /** A chart that was built anew, as after the intraday view, lacks what the studio had drawn on the earlier one. */
  private lacksLastRun: boolean

  constructor(
    private readonly outputs: ChartScriptOutputs,
    private readonly readEditor: () => EditorSource,
  ) {
    super()
    this.lacksLastRun = this.chart.chartIndex === MAIN_CHART_INDEX
    const isMine = ({ chartIndex }: { chartIndex: number }) => chartIndex === this.chart.chartIndex
    this.own(eventBus.on('script:result', (command) => isMine(command) && this.apply(command)))
    this.own(eventBus.on('script:clear', (command) => isMine(command) && this.clear(command)))
    this.own(eventBus.on('backtest:execution-artifacts', (command) => isMine(command) && this.applyArtifacts(command)))
    this.own(eventBus.on('script:panel-closed', (event) => isMine(event) && outputs.closeAppliedPanel(event.panelKey)))
    // The microtask lets the code that sent the event finish before the runner is asked whether it
    // is still running.
    this.own(eventBus.on('script:run-outcome', () => queueMicrotask(() => this.isRerunPending && this.requestRerun())))
    this.own(this.chart.barsChanged.add(() => this.followChart()))
    this.own(onUserNamespaceChange(() => this.drop()))
    this.askForLastRun()
  }

  private get chart() {
    return this.outputs.chart
  }

  private apply(command: ScriptResultCommand): void {
    const { request, output } = command
    if (!request) return isJsonObject(output) ? this.show(command) : undefined
    const { requestId, sourceHash } = request
    const answer = (outcome: Omit<Outcome, 'sourceHash'>) =>
      this.answer(request, 'apply', output, { ...outcome, sourceHash })
    const reject = (errorCode: ScriptRejection) => answer({ state: 'rejected', errorCode })

    if (this.chart.isDisposed) return reject('chart_unavailable')
    // This comes before the lookup of receipts, so a repetition is also rejected once the editor,
    // the user or the run has changed.
    const invalid = validateScriptApplyRequest(request, this.chart.chartIndex, this.readEditor())
    if (invalid) return reject(invalid)
    const known = this.receipts.get(requestId)
    if (known) {
      const { operation, state, sourceHash: knownHash } = known.receipt
      // A repetition must bring the very same output object and hash. An equal copy under the same
      // id is a conflict.
      if (operation !== 'apply' || knownHash !== sourceHash || readHeld(known.subject) !== output)
        return reject('request_conflict')
      // The old receipt says "applied", which no longer holds once another result has taken the
      // place or it was cleared.
      if (state === 'applied' && this.applied?.request?.requestId !== requestId) return reject('output_superseded')
      return request.reply(known.receipt)
    }
    if (!isJsonObject(output)) return reject('invalid_output')
    try {
      this.show(command)
    } catch (error) {
      log.warn('A script result could not be applied.', error)
      return answer({ state: 'failed', errorCode: 'chart_apply_failed' })
    }
    answer({ state: 'applied' })
    if (!mayShowResult(command.sourceKnowledge, chartSeriesKnowledge(this.chart.chartIndex))) this.requestRerun()
  }

  private show({ request, output, script, sourceKnowledge: knowledge }: ScriptResultCommand): void {
    // Emptied before drawing, so that after a throw no request counts as applied and `followChart`
    // has nothing to run again.
    this.applied = undefined
    const drawing = knowledge ? toScriptDrawing(output, knowledge, script?.title) : undefined
    this.outputs.showApplied(drawing, output.executionArtifacts)
    this.applied = { knowledge, request }
    this.lacksLastRun = false
  }

  private clear({ request }: ScriptClearCommand): void {
    if (!request) return this.drop()
    const { requestId, chartId, expectedAppliedRequestId: expectedId } = request
    // Read before `drop`, which forgets the request. The receipt can thus name the source whose
    // result was cleared.
    const sourceHash = this.applied?.request?.sourceHash ?? null
    const answer = (outcome: Omit<Outcome, 'sourceHash'>) =>
      this.answer(request, 'clear', expectedId, { ...outcome, sourceHash })
    const reject = (errorCode: ScriptRejection) => answer({ state: 'rejected', errorCode })

    if (this.chart.isDisposed) return reject('chart_unavailable')
    if (this.chart.chartIndex !== MAIN_CHART_INDEX || chartId !== this.chart.chartId) return reject('target_mismatch')
    const known = this.receipts.get(requestId)
    // This has to precede the check of the expected id: after a successful clear nothing is
    // applied, and a repetition would be told "output_superseded".
    if (known?.receipt.operation === 'clear' && readHeld(known.subject) === expectedId)
      return request.reply(known.receipt)
    if (known) return reject('request_conflict')
    // Without an expected id, whatever is applied gets cleared.
    if (expectedId !== undefined && expectedId !== this.applied?.request?.requestId) return reject('output_superseded')
    try {
      this.drop()
    } catch (error) {
      log.warn('A script result could not be cleared.', error)
      return answer({ state: 'failed', errorCode: 'chart_clear_failed' })
    }
    answer({ state: 'cleared' })
  }

  private drop(): void {
    this.applied = undefined
    this.outputs.showApplied()
  }

  /** The first answer to a request is the one that is remembered, whatever a repetition is told. */
  private answer(
    { requestId, reply }: Pick<ScriptApplyRequest, 'requestId' | 'reply'>,
    operation: ScriptApplyReceipt['operation'],
    subject: unknown,
    outcome: Outcome,
  ): void {
    const receipt = { requestId, chartId: this.chart.chartId, operation, ...outcome }
    if (!this.receipts.has(requestId)) this.receipts.set(requestId, { receipt, subject: holdWeakly(subject) })
    // A `Map` lists its keys in the order of insertion, so the first key is the oldest request.
    if (this.receipts.size > MAX_RECEIPTS) this.receipts.delete(this.receipts.keys().next().value!)
    reply(receipt)
  }

  private applyArtifacts({ output, target, isCurrent }: ExecutionArtifactsCommand): void {
    const artifacts = output.executionArtifacts
    if ((target && target.chartId !== this.chart.chartId) || isCurrent?.() === false) return
    // Showing artifacts takes both a target and a test of currency. Removing them, with no
    // artifacts in the output, takes neither.
    if (artifacts && !(target && isCurrent)) return
    this.outputs.showArtifacts(artifacts, chartSeriesKnowledge(this.chart.chartIndex))
  }

  private askForLastRun(): void {
    // There is no runner while the studio is closed.
    const runner = getChartScriptRunner()
    // While the runner or the chart's series is missing the flag stays set, and the next change of
    // bars tries again.
    if (!this.lacksLastRun || !runner || !chartSeriesKnowledge(this.chart.chartIndex)) return
    this.lacksLastRun = false
    void runner.runLast()
  }

  private followChart(): void {
    this.askForLastRun()
    if (!this.applied?.request) return
    const current = chartSeriesKnowledge(this.chart.chartIndex)
    const time = current ? [current.instrument, current.timeframe, current.phase, current.time].join('|') : undefined
    // Bars can change while all four values stay the same, and that asks for no new run.
    if (time === this.followedTime) return
    this.followedTime = time
    this.requestRerun()
  }

  private requestRerun(): void {
    // The `finally` below can come after the bridge was disposed.
    if (this.isDisposed) return
    const runner = getChartScriptRunner()
    this.isRerunPending = this.rerun === 'running' || !!runner?.isRunning()
    const current = chartSeriesKnowledge(this.chart.chartIndex)
    const { request, knowledge = null } = this.applied ?? {}
    // A result that knows fewer bars than the chart may still be shown, so the times must also be
    // equal before a run is spared.
    const isFresh = mayShowResult(knowledge, current) && knowledge?.time === current?.time
    if (this.isRerunPending || !runner || !request || !current || isFresh) return
    this.rerun = 'running'
    void runner
      .run({ expectedSourceHash: request.sourceHash, preserveBacktestResult: true })
      .catch((error) => log.debug('The applied script could not be run again.', error))
      .finally(() => {
        // Has to be reset first, or `requestRerun` would take the finished run for a running one
        // and only mark itself pending again.
        this.rerun = 'idle'
        if (this.isRerunPending) this.requestRerun()
      })
  }
}

/**
 * Returns the first reason to refuse, or undefined when the request may be applied. The checks go
 * from the target and the source to the user and the run.
 */
export function validateScriptApplyRequest(
  { target, sourceHash, sourceCode, scriptId, identity, isCurrent }: ScriptApplyRequest,
  chartIndex: number,
  editor: EditorSource,
): ScriptRejection | undefined {
  if (chartIndex !== MAIN_CHART_INDEX || target.chartId !== chartIdOf(chartIndex)) return 'target_mismatch'
  const isOpenInEditor = sourceCode === editor.currentCode && scriptId === editor.currentScriptId
  // The hash is checked for its form, 64 lowercase hex digits, while the code is compared with the
  // editor's as text.
  if (!/^[\da-f]{64}$/.test(sourceHash) || !isOpenInEditor) return 'source_mismatch'
  const { isLoggedIn, user } = useAuthStore.getState()
  // Without a user the id becomes null rather than undefined, so a signed-out request has to carry
  // null to match.
  if (identity.isLoggedIn !== isLoggedIn || identity.userId !== (user?.id ?? null)) return 'identity_changed'
  return isCurrent() ? undefined : 'run_stale'
}
