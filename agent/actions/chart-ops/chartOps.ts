// Runs the operations of an action on the charts, finds out how an interrupted run has ended, and takes a run back.
import { createActionJournal, type JournalOwner, type JournalTicket } from '#agent/actions/journal/ActionJournal.ts'
import type { JournalEntry } from '#agent/actions/journal/JournalRecords.ts'
import type { ActionCommandResult, ActionView } from '#agent/actions/kinds/ActionKindSpec.ts'
import { t } from '#app/i18n/i18n.ts'
import { waitForChartTimeframe } from '#chart/host/timeframe/waitForChartTimeframe.ts'
import { receiptOf, type ActionReceipt } from '#packages/core/agent/actions/ActionReceipt.ts'
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import { turnIdOfShape } from '#packages/core/agent/actions/agentLayer.ts'
import { isValidChartOp, MAX_CHART_OPS, type ChartOp } from '#packages/core/agent/actions/ChartOp.ts'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import { annotationExceedsScope } from '#packages/core/agent/actions/requiresConfirmation.ts'
import type { AdvancedIndicatorType } from '#packages/core/indicators/IndicatorConfig.ts'
import { createAbortError } from '#packages/core/lifetime/abort.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartTimeframeOf } from '#state/workspace/symbols/chartSlots.ts'
import { chartIndexOfAction, demandActionChart } from './actionChart.ts'
import { applyChartOp, chartCheckOf, undoChartOp, type OpSituation, type UndoOutcome } from './applyChartOp.ts'
import { ChartOpError } from './ChartOpError.ts'
import { CHANGED_SINCE, isRevertable, toOpReceipt, type ChartOpResult } from './ChartOpResult.ts'
import { judgeInterruptedOps, rebuildChartOpUndo } from './judgeChartOps.ts'
import { waitForReplayControls } from './workspace/replay.ts'
import { isSwitchedAgain, TIMEFRAME_WAIT_MS, withoutEarlierSwitch, type ViewSnapshot } from './workspace/chartView.ts'

type Results = ChartOpResult[]

export interface ChartOpsView extends ActionView {
  /** What is known of each operation. One that has not been reached has no record. */
  ops: readonly ChartOpResult[]
  /** Some operations can be taken back, and others can't. */
  partialUndo?: boolean
  /** The analyses that the action has put on the chart. */
  openedTools: readonly AdvancedIndicatorType[]
}

const MAX_ID_LENGTH = 100
const HASH = /^[a-f0-9]{64}$/
/**
 * Exactly one digit is accepted, so "chart-3" passes and "chart-10" is refused.
 */
const CHART_ID = /^chart-\d$/

/**
 * Each record carries the results in `local`. Both executing and undoing write an intent here
 * before they touch a chart, and that intent is what a later resume finds.
 */
const journal = createActionJournal<Results>({
  prefix: 'chart-ops',
  // Also what tells that an operation had nothing to change.
  keepLocal: ({ local }) => local?.some(({ undo }) => undo !== undefined) === true,
  residue: ({ local = [] }) => local.filter(isRevertable),
})

/** Returns the action, or throws when it isn't whole. */
export function checkChartOpsAction(turn: ActionTurn): AgentAction & { chartOps: ChartOp[] } {
  const { id, context, contextHash, action } = turn
  const ops = action?.chartOps ?? []
  // The null check has to come first, because the next test reads the context. The colon after the
  // turn's id matters: turn "t1" accepts "t1:a" but not "t10:a". The hash must also equal the
  // turn's own, so an action planned for another context is refused.
  const isWhole =
    context !== null &&
    CHART_ID.test(context.chartId) &&
    action?.type === 'chart_ops' &&
    action.id.length <= MAX_ID_LENGTH &&
    action.id.startsWith(`${id}:`) &&
    HASH.test(action.contextHash) &&
    action.contextHash === contextHash &&
    ops.length > 0 &&
    ops.length <= MAX_CHART_OPS &&
    ops.every(isValidChartOp) &&
    ops.every((op) => op.kind !== 'indicator_note' || op.notes.every((note) => turnIdOfShape(note.id) === id)) &&
    // Whatever goes beyond marks needs the user's word, which nobody has given for an answer's own marks.
    (action.requiresConfirmation || !annotationExceedsScope(action))
  if (!isWhole) throw refusal('actionIncomplete')
  return { ...action, chartOps: ops }
}

/**
 * Everything up to the intent can refuse without having touched a chart. After the intent, the
 * operations run and their results are recorded as a receipt.
 */
export function executeChartOps(
  turn: ActionTurn,
  { signal, confirmed }: { signal?: AbortSignal; confirmed: boolean },
): Promise<ActionCommandResult> {
  return journal.command(
    turn,
    signal,
    () => checkChartOpsAction(turn),
    async (action, owner, ticket) => {
      // An action that is already settled or declined gives its turn back unchanged, so a repeated
      // press is not an error.
      if (!isOpen(turn)) return { turn, receiptPending: false }
      // A record of an action that is still open means that an earlier attempt has got somewhere.
      // Running again could apply operations twice, so this refuses and leaves the matter to
      // resumeChartOps.
      if (journal.hasRecord(owner, turn)) throw refusal('unconfirmedCheck')
      if (action.requiresConfirmation && !confirmed) throw refusal('needsConfirmation')
      if (!journal.mayRun(turn, ticket, confirmed)) throw refusal('previousAction')
      if (signal?.aborted) throw createAbortError(t('chartAgent.chartOps.logic.stopped'))
      // This situation serves the checks alone. applyAll builds its own, because it changes it
      // while the operations run.
      const situation = situationOf(turn, action.chartOps)
      demandActionChart(
        turn,
        action.chartOps.map((op) => chartCheckOf(op, situation)),
      )
      // The intent must be stored before the first change. If the run breaks off, or applyAll
      // throws, no receipt is recorded, and the remaining intent is what makes chartOpsView ask
      // for recovery.
      if (!(await journal.writeIntent(owner, turn, 'apply'))) throw refusal('storageUnavailable')
      journal.assertIdentity(owner)
      const results = await applyAll(turn, action.chartOps, { owner, signal })
      return record(turn, action, results, { owner, ticket, signal })
    },
  )
}

interface Run {
  owner: JournalOwner
  signal: AbortSignal | undefined
}

function situationOf(turn: ActionTurn, ops: readonly ChartOp[]): OpSituation {
  // One drawing anywhere in the list sets replacesMarks for all operations, whatever their order.
  return { turn, replacesMarks: ops.some(({ kind }) => kind === 'draw'), isOwnReplay: false }
}

/**
 * Carries out the operations one after another. An operation that returns as failed or skipped
 * doesn't stop the others, but a thrown error or an abort ends the run and loses the collected
 * results, which resumeChartOps then has to judge from the chart.
 */
async function applyAll(turn: ActionTurn, ops: readonly ChartOp[], { owner, signal }: Run): Promise<Results> {
  const chartIndex = chartIndexOfAction(turn)
  const situation = situationOf(turn, ops)
  const results: Results = []
  for (const index of applyOrder(ops)) {
    const op = ops[index]!
    // The bars of the new timeframe come from the service.
    if (situation.interval && isAboutBars(op)) {
      // The interval is set only once a timeframe switch of this run has been applied, so without
      // one there is no wait. The ranks put the switch before drawings, notes and replay, which
      // would otherwise meet the old bars.
      await waitForChartTimeframe(chartIndex, situation.interval, { timeoutMs: TIMEFRAME_WAIT_MS, signal })
      journal.assertIdentity(owner)
    }
    if (op.kind === 'replay' && ['play', 'pause', 'step'].includes(op.op)) {
      // Starting a replay is not in the list, because it is what these three build upon.
      await waitForReplayControls(signal)
      journal.assertIdentity(owner)
    }
    const outcome = applyChartOp(situation, op, index)
    // A plain result is not awaited, since even that would let other code run between two
    // operations. The identity needs a new check only after a real wait.
    const isLate = outcome instanceof Promise
    const result = isLate ? await outcome : outcome
    results.push(result)
    // Another user may have signed in while the operation waited. The rest is none of theirs.
    if (isLate) journal.assertIdentity(owner)
    if (result.status !== 'applied') continue
    if (op.kind === 'view' && op.op === 'set_timeframe') {
      // Read back from the store, so later operations wait for the timeframe that the chart really
      // has.
      situation.interval = chartTimeframeOf(useAppStore.getState(), chartIndex)
    }
    if (op.kind === 'replay' && op.op === 'start') situation.isOwnReplay = true
  }
  // The results were collected in running order. Callers get them in the order of the action's
  // list.
  return results.toSorted((a, b) => a.index - b.index)
}

/**
 * The positions of the operations in the order in which they are carried out. What others build upon comes first: the
 * charts, what is cleared, and the timeframe. An undo goes the other way round and stops at the first operation that it
 * can't revert, so a panel, which the user may have left since, is its last. Of several indicators of one type, the last
 * one comes first, because those behind a closed one get its number.
 */
function applyOrder(ops: readonly ChartOp[]): number[] {
  // For a drawing, a timeframe switch, a replay, MA.1 and MA.2, in this order, the result is 1, 4,
  // 3, 0, 2: the switch, MA.2, MA.1, the drawing, the replay. Sorting is stable, so operations
  // with equal rank and number keep their order.
  return [...ops.keys()].toSorted((a, b) => {
    return rankOf(ops[a]!) - rankOf(ops[b]!) || numberOf(ops[b]!) - numberOf(ops[a]!)
  })
}

/** The 2 of "MA.2", or 0. */
function numberOf(op: ChartOp): number {
  // "MA.2#x" also gives 2, while "MA" and "MA.2b" give 0.
  return op.kind === 'indicator' ? Number(/\.(\d+)(?:#|$)/.exec(op.indicator.indicatorId)?.[1] ?? 0) : 0
}

/**
 * The position in this list is the rank, so moving an entry changes both the running order and the
 * undo order.
 */
const RANKS = ['panel', 'layout', 'indicator_clear', 'template', 'timeframe', 'other', 'replay']

function rankOf(op: ChartOp): number {
  const isTimeframe = op.kind === 'view' && op.op === 'set_timeframe'
  // Only a view operation that sets the timeframe ranks early. Any other view operation isn't
  // found in the list and falls back to "other", like a drawing or an indicator.
  const rank = RANKS.indexOf(isTimeframe ? 'timeframe' : op.kind)
  return rank < 0 ? RANKS.indexOf('other') : rank
}

/** Whether the operation needs the bars or drawings of its chart. */
export function isAboutBars({ kind }: ChartOp): boolean {
  return ['view', 'draw', 'erase', 'indicator_note', 'replay'].includes(kind)
}

export function buildChartOpsReceipt(
  action: AgentAction,
  results: Results,
  state: 'applied' | 'undone',
): ActionReceipt {
  const chartOpResults = results.toSorted((a, b) => a.index - b.index).map(toOpReceipt)
  const failed = chartOpResults.find(({ status }) => status === 'failed')
  // One applied operation is enough to make the whole action applied: applied plus failed stays
  // "applied", with both results listed, while skipped plus failed becomes "failed". If all were
  // skipped, it still counts as applied.
  if (state === 'applied' && failed && !chartOpResults.some(({ status }) => status === 'applied')) {
    return receiptOf(action, 'failed', { errorCode: failed.errorCode ?? 'chart_unavailable', chartOpResults })
  }
  // Several operations may name the same object, and the receipt lists it once.
  const objectIds = [...new Set(chartOpResults.flatMap((result) => result.objectIds))]
  return receiptOf(action, state, { objectIds, chartOpResults })
}

type Command = { owner: JournalOwner; ticket: JournalTicket; signal: AbortSignal | undefined }

function record(
  turn: ActionTurn,
  action: AgentAction,
  results: Results,
  { owner, ticket, signal }: Command,
): Promise<ActionCommandResult> {
  const receipt = buildChartOpsReceipt(action, results, 'applied')
  const hasResidue = results.some(({ residueIds }) => residueIds !== undefined)
  const note = hasResidue ? t('chartAgent.chartOps.err.rollbackIncomplete') : undefined
  return journal.record(owner, ticket, { turn, receipt, confirmed: false, local: results, note }, signal)
}

/** Finds out how an interrupted run has ended. */
export function resumeChartOps(turn: ActionTurn, signal?: AbortSignal): Promise<ActionCommandResult> {
  return journal.command(
    turn,
    signal,
    () => checkChartOpsAction(turn),
    async (action, owner, ticket) => {
      const stored = journal.readStored(owner, turn)
      if (stored?.phase !== 'intent') throw refusal('unconfirmed')
      const { operation, local, receipt } = stored
      // The interrupted command was an undo or a cleanup. Its intent was written with the results
      // and the applied receipt, so these are kept as they stand, and the chart isn't judged.
      if (operation !== 'apply') {
        // Each operation tells by itself whether it has been taken back, so the undo can simply be pressed again.
        const kept = journal.restore(owner, turn) ?? { turn, receipt: receipt!, confirmed: true, local }
        const note = local?.some(isRevertable) ? t('chartAgent.chartOps.logic.undoIncomplete') : undefined
        return journal.keep(owner, ticket, { ...kept, local, note })
      }
      // The operations are not run again. Their results are worked out afterwards and recorded
      // like those of a normal run.
      const results = judgeInterruptedOps(turn, action.chartOps)
      return record(turn, action, results, { owner, ticket, signal })
    },
  )
}

/** A chart that is gone counts as switched. */
const UNDO_REASONS: Partial<Record<string, string>> = {
  chart_changed: 'logic.chartSwitchedUndo',
  chart_unavailable: 'logic.chartSwitchedUndo',
  replay_unavailable: 'err.replayUnavailable',
}

export function undoChartOps(turn: ActionTurn, signal?: AbortSignal): Promise<ActionCommandResult> {
  return journal.serialize(turn, async (owner, ticket) => {
    const action = checkChartOpsAction(turn)
    const known = journal.restore(owner, turn)
    // A receipt that is still waiting goes out first. If it can't be delivered now, the undo stops
    // here, before anything on the chart changes.
    if (known && journal.view(known).receiptPending) {
      const uploaded = await journal.upload(known, owner, signal)
      if (uploaded.receiptPending) return uploaded
    }
    // Read again, because the upload may have changed the entry.
    const entry = journal.restore(owner, turn)
    const current = entry?.turn ?? turn
    // A cleanup removes what an action has left behind, so it skips the test for an applied state.
    const isCleanup = entry !== undefined && journal.view(entry).canCleanup === true
    if (!isCleanup) {
      const state = current.action?.state
      if (state === 'undone') return entry ? journal.resultFor(entry) : { turn, receiptPending: false }
      if (state !== 'applied') throw refusal('notApplied')
    }
    // Without a local record, the undo data is rebuilt from the action. If that fails too, this
    // device can't take it back.
    const before = entry?.local ?? rebuildChartOpUndo(current, current.action!)
    if (!before) throw refusal('undoElsewhere')
    // The loop below changes the results in place, while `before` must stay intact to be stored
    // again when nothing could be reverted.
    const results = structuredClone(before)
    if (signal?.aborted) throw createAbortError(t('chartAgent.chartOps.logic.stoppedUndo'))
    const applied = entry?.receipt ?? buildChartOpsReceipt(action, results, 'applied')
    const kept: JournalEntry<Results> = entry ?? { turn: current, receipt: applied, confirmed: true }
    const operation = isCleanup ? 'cleanup' : 'undo'
    if (!(await journal.writeIntent(owner, current, operation, undefined, results, applied))) {
      throw refusal('storageUnavailableUndo')
    }
    journal.assertIdentity(owner)
    let hasReverted = false
    // The running order backwards: 1, 4, 3, 0, 2 becomes 2, 0, 3, 4, 1, so MA.1 is restored before
    // MA.2.
    for (const index of applyOrder(action.chartOps).toReversed()) {
      const result = results.find((other) => other.index === index)
      if (!result || !isRevertable(result)) continue
      const view = result.undo?.kind === 'view' ? result.undo.snapshot : undefined
      let outcome: UndoOutcome
      try {
        // The later actions are changed before this switch is undone. Once one of them has taken
        // over the starting view, this operation counts as undone, whatever undoChartOp reports.
        const isHandedOn = view && isSwitchedAgain(view) && (await handSwitchOn(owner, turn, view))
        outcome = await undoChartOp({ ...turn, action }, result, signal)
        if (isHandedOn) outcome = 'undone'
      } catch (failure) {
        const reason = failure instanceof ChartOpError ? UNDO_REASONS[failure.code] : undefined
        const note = t(`chartAgent.chartOps.${reason ?? 'logic.restoreIncomplete'}`)
        // What was reverted so far has already lost its undo data in `results`. Storing them lets
        // the next attempt go on from the operation that failed. Those further along in the undo
        // order are left untouched.
        await journal.keep(owner, ticket, { ...kept, local: results, note })
        throw new Error(note, { cause: failure })
      }
      journal.assertIdentity(owner)
      hasReverted ||= outcome !== 'left'
      // Anything short of a full undo is marked as skipped. A failed operation that only had a
      // residue keeps its failed status when it is cleaned up.
      if (outcome !== 'undone') Object.assign(result, { status: 'skipped', errorCode: CHANGED_SINCE })
      else if (result.status === 'applied') result.status = 'undone'
      // With its undo data and residue gone, the operation has nothing left for a second undo to
      // revert.
      delete result.undo
      delete result.residueIds
    }
    // What a cleanup can't revert is the user's own by now, and leaves nothing to clean up.
    if (!isCleanup && !hasReverted && results.some(({ errorCode }) => errorCode === CHANGED_SINCE)) {
      // The user may still bring back what the action has set, and then undo it.
      await journal.keep(owner, ticket, { ...kept, local: before })
      throw refusal('undoChanged')
    }
    if (isCleanup) {
      // A cleanup keeps the existing receipt and only clears the messages, since the action's
      // outcome hasn't changed.
      return journal.keep(owner, ticket, { ...kept, local: results, note: undefined, error: undefined })
    }
    const receipt = buildChartOpsReceipt(action, results, 'undone')
    return journal.record(owner, ticket, { turn: current, receipt, confirmed: false, local: results }, signal)
  })
}

/** Returns whether a later action has switched on from here. Its undo then goes back to where this one began. */
async function handSwitchOn(owner: JournalOwner, turn: ActionTurn, earlier: ViewSnapshot): Promise<boolean> {
  let isHandedOn = false
  const withoutSwitch = (result: ChartOpResult): ChartOpResult => {
    const { undo } = result
    if (undo?.kind !== 'view') return result
    const snapshot = withoutEarlierSwitch(undo.snapshot, earlier)
    // The same object coming back means that this snapshot wasn't affected.
    if (snapshot === undo.snapshot) return result
    isHandedOn = true
    return { ...result, undo: { ...undo, snapshot } }
  }
  // The flag is set inside the callback, so it can be read only after this call has finished.
  await journal.changeLater(owner, turn, (later) => later.map(withoutSwitch))
  return isHandedOn
}

/** Declines the changes. */
export function cancelChartOps(turn: ActionTurn, signal?: AbortSignal): Promise<ActionCommandResult> {
  return journal.command(
    turn,
    signal,
    () => checkChartOpsAction(turn),
    async (action, owner, ticket) => {
      if (!isOpen(turn)) return { turn, receiptPending: false }
      if (journal.hasRecord(owner, turn)) throw refusal('unconfirmedCheck')
      // Nothing was applied, so there are no local results to keep.
      return journal.record(owner, ticket, { turn, receipt: receiptOf(action, 'cancelled'), confirmed: false }, signal)
    },
  )
}

export function markChartOpsFresh(turn: ActionTurn): void {
  if (checkChartOpsAction(turn).requiresConfirmation) throw refusal('needsConfirmation')
  journal.markFresh(turn)
}

const NOTHING = {
  needsConfirmation: false,
  receiptPending: false,
  recoveryRequired: false,
  canUndo: false,
  ops: [],
  openedTools: [],
}

/**
 * Takes the best source there is: the local entry, then signs of an unreadable or interrupted
 * record, and last what the action itself reports.
 */
export function chartOpsView(turn: ActionTurn): ChartOpsView {
  const { action } = turn
  if (action?.type !== 'chart_ops') return { ...NOTHING, state: 'unavailable' }
  const { state, errorCode, chartOps = [], chartOpResults = [] } = action
  const { entry, stored, unreadable } = journal.inspect(turn)
  if (entry) {
    const view = journal.view(entry, turn)
    const ops = entry.local ?? toResults(entry.turn.action ?? action)
    // A superseded entry still shows its operations but offers no undo.
    const isOwn = view.state === 'applied' && !journal.isSuperseded(entry, turn)
    const canUndo = isOwn && ops.some(isRevertable)
    return {
      ...NOTHING,
      ...view,
      ops,
      canUndo,
      ...(isOwn && !canUndo && !ops.some(({ unrevertable }) => unrevertable) && { changedNothing: true }),
      ...(entry.note && !view.error && { error: entry.note }),
      openedTools: view.state === 'applied' ? openedTools(chartOps, ops) : [],
    }
  }
  // An unreadable record comes before the service's results, so no undo is offered on uncertain
  // ground.
  if (unreadable) return { ...NOTHING, state, ...journal.unreadableView() }
  if (stored?.phase === 'intent' && state === 'pending') {
    const error = t('chartAgent.chartOps.logic.unconfirmed')
    return { ...NOTHING, state, receiptPending: true, recoveryRequired: true, error }
  }
  // Reached without a local entry, as for an action applied on another device. Undo is offered
  // only if it can be rebuilt.
  const rebuilt = state === 'applied' ? rebuildChartOpUndo(turn, action) : undefined
  const ops = rebuilt ?? toResults({ chartOps, chartOpResults })
  const canUndo = rebuilt?.some(isRevertable) === true
  return {
    ...NOTHING,
    state,
    ops,
    needsConfirmation: isOpen(turn),
    canUndo,
    ...(rebuilt && !canUndo && { changedNothing: true }),
    ...(rebuilt?.some(({ unrevertable }) => unrevertable) && { partialUndo: true }),
    ...(errorCode && { errorCode }),
    openedTools: state === 'applied' ? openedTools(chartOps, ops) : [],
  }
}

/** What the service tells, for an action that was carried out on another device. */
function toResults({ chartOps = [], chartOpResults = [] }: Pick<AgentAction, 'chartOps' | 'chartOpResults'>): Results {
  return chartOpResults.flatMap((result) => {
    // A result whose index points to no operation is dropped: with two operations, index 5 yields
    // nothing.
    const op = chartOps[result.index]
    return op ? { ...result, kind: op.kind } : []
  })
}

function openedTools(ops: readonly ChartOp[], results: readonly ChartOpResult[]): AdvancedIndicatorType[] {
  return results.flatMap(({ index, status }) => {
    const op = ops[index]
    // Once the opening is undone its status is no longer "applied", so the tool leaves the list.
    return status === 'applied' && op?.kind === 'research_tool' && op.op === 'open' ? op.tool : []
  })
}

/** The action still waits for being carried out. */
function isOpen({ action, status }: ActionTurn): boolean {
  return action?.state === 'pending' && status === 'pending_action'
}

function refusal(reason: string): Error {
  return new Error(t(`chartAgent.chartOps.logic.${reason}`))
}
