/*
 * Carries out, undoes, resumes and declines a switch of the instrument on one chart, and derives
 * the card's view. Each change of a chart follows the same path: check the turn, look up the
 * record, write an intent to the journal, switch, then read the chart to see whether it worked.
 * The receipt is recorded last. An intent without a receipt therefore marks an interrupted switch,
 * which `resumeSymbolSwitch` settles by looking at the chart. Checks are repeated after awaits,
 * because the user or the chart may have moved on meanwhile.
 */
import { createActionJournal } from '#agent/actions/journal/ActionJournal.ts'
import type { JournalEntry } from '#agent/actions/journal/JournalRecords.ts'
import type { ActionCommandResult, ActionView } from '#agent/actions/kinds/ActionKindSpec.ts'
import { withChartName } from '#agent/actions/chart-ops/actionChart.ts'
import { isTurnUsableUnderReplay } from '#agent/asking/charts/agentChartState.ts'
import { t } from '#app/i18n/i18n.ts'
import { receiptOf } from '#packages/core/agent/actions/ActionReceipt.ts'
import type { AgentAction, SymbolSwitch } from '#packages/core/agent/actions/AgentAction.ts'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { createAbortError } from '#packages/core/lifetime/abort.ts'
import { lowerText } from '#packages/core/records/trimmedText.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartCellSymbol, chartCountOf } from '#state/workspace/symbols/chartSlots.ts'
import { isSymbolOpening, selectChartSymbol } from '#state/workspace/symbols/openSymbol.ts'
import { resolveSwitchTarget } from './resolveSwitchTarget.ts'

export interface SymbolSwitchView extends ActionView {
  symbolSwitch?: SymbolSwitch
}

/** The chart's record before the switch is all that an undo needs. */
const journal = createActionJournal<StockInfo | null>({
  prefix: 'symbol-switch',
  // The former record is kept only with an applied receipt; a failed or cancelled switch has
  // nothing to put back.
  keepLocal: ({ receipt }) => receipt.state === 'applied',
  residue: ({ receipt, local }) => (receipt.state === 'applied' && local ? [local] : []),
})

const CHART_ID = /^chart-(\d+)$/
const HASH = /^[a-f0-9]{64}$/

/**
 * A turn that has passed `checkTurn`, with the chart's index already taken from its id.
 */
interface Checked {
  action: AgentAction
  change: SymbolSwitch
  chartIndex: number
}

function checkTurn(turn: ActionTurn): Checked {
  const { action, context, contextHash } = turn
  const change = action?.type === 'switch_symbol' ? action.symbolSwitch : undefined
  // 'chart-2' gives 2. A missing or differently formed id gives NaN, which the condition below
  // rejects; index 0 is valid, so a plain falsy test wouldn't do.
  const chartIndex = Number(CHART_ID.exec(change?.chartId ?? '')?.[1] ?? NaN)
  const [from, to] = [lowerText(change?.fromInstrumentId), lowerText(change?.toInstrumentId)]
  // Ties the action to the context it was proposed in: both must carry the same hash, and it must
  // be 64 lower-case hex digits.
  const isOfTurn = context && action && HASH.test(action.contextHash) && action.contextHash === contextHash
  // A missing `fromInstrumentId` passes, as for a chart that was only just added. A switch to the
  // instrument it starts from does not.
  if (!isOfTurn || !change || Number.isNaN(chartIndex) || !to || from === to) {
    throw new Error(t('chartAgent.symbolSwitch.actionIncomplete'))
  }
  return { action, change, chartIndex }
}

/** Returns the action, or throws when it isn't whole. */
export function symbolSwitchAction(turn: ActionTurn): AgentAction {
  return checkTurn(turn).action
}

export function executeSymbolSwitch(turn: ActionTurn, signal?: AbortSignal): Promise<ActionCommandResult> {
  return journal.command(
    turn,
    signal,
    () => checkTurn(turn),
    async ({ action, change, chartIndex }, owner, ticket) => {
      // An action that is already settled is handed back as it is, so a repeated call doesn't
      // switch again.
      if (action.state !== 'pending' || turn.status !== 'pending_action') return { turn, receiptPending: false }
      // A record in the journal means that an earlier attempt may have reached the chart, so a
      // second one must not start.
      if (journal.hasRecord(owner, turn)) throw new Error(t('chartAgent.symbolSwitch.unconfirmedCheck'))
      if (!isTurnUsableUnderReplay(turn.context)) throw new Error(t('chartAgent.replay.actionIncompatible'))
      // Puts the outcome into the journal as not yet confirmed. `fail` uses it without a local
      // record, while success hands over the chart's former instrument.
      const record = (receipt: JournalEntry['receipt'], local?: StockInfo | null) =>
        journal.record(owner, ticket, { turn, receipt, confirmed: false, local }, signal)
      const fail = (errorCode: string) => record(receiptOf(action, 'failed', { errorCode }))
      assertUnchanged(chartIndex, change)
      const target = await resolveSwitchTarget(change.toInstrumentId, [change.displaySymbol, change.name], signal)
      // The awaits leave time for the user to change, so the owner is compared again before
      // anything is written in their name.
      journal.assertIdentity(owner)
      if (!target) return fail('symbol_unresolved')
      throwIfStopped(signal)
      // To check an instrument aborts the one that the user is opening.
      if (isSymbolOpening()) throw new Error(t('chartAgent.symbolSwitch.chartChanged'))
      const check = { chartIndex, checkOnly: true, notify: false, label: change.name }
      // A trial run with `checkOnly`. An instrument that can't be opened is recorded as failed
      // here, before an intent exists.
      const outcome = await selectChartSymbol(target, check)
      journal.assertIdentity(owner)
      if (outcome === 'unresolved') return fail('symbol_unresolved')
      if (outcome === 'superseded') throw new Error(t('chartAgent.symbolSwitch.chartChanged'))
      throwIfStopped(signal)

      // The lookup and the trial took time, so the chart must still show the instrument that the
      // proposal started from.
      assertUnchanged(chartIndex, change)
      const before = shownOn(chartIndex)
      // `before` goes into the intent, so that an undo still has the former record if the page
      // closes between the switch and its receipt.
      await writeIntent(journal.writeIntent(owner, turn, 'apply', undefined, before))
      journal.assertIdentity(owner)
      // Writing the intent was another await, and from here the switch follows at once.
      assertUnchanged(chartIndex, change)
      await selectChartSymbol(target, { chartIndex, trusted: 'checked' })
      // Success is read from the chart and not from the call's result.
      if (!shows(chartIndex, change.toInstrumentId)) return fail('chart_unavailable')
      return record(receiptOf(action, 'applied', { objectIds: [objectIdOf(change)] }), before)
    },
  )
}

/**
 * Puts the former instrument back, or clears up what a switch has left on the chart when the
 * journal's view says `canCleanup`. Works without a journal entry too, from the turn alone, as
 * long as its action is applied.
 */
export function undoSymbolSwitch(turn: ActionTurn, signal?: AbortSignal): Promise<ActionCommandResult> {
  return journal.serialize(turn, async (owner, ticket) => {
    const { action, change, chartIndex } = checkTurn(turn)
    const known = journal.restore(owner, turn)
    // A receipt that the service hasn't confirmed is uploaded first. If it is still pending
    // afterwards, the undo stops and returns that state.
    if (known && journal.view(known).receiptPending) {
      const uploaded = await journal.upload(known, owner, signal)
      if (uploaded.receiptPending) return uploaded
    }
    // Read again, because the upload may have replaced the entry.
    const entry = journal.restore(owner, turn)
    const current = entry?.turn ?? turn
    // A cleanup skips the test for an applied action: the chart was changed although the action's
    // state doesn't say so.
    const isCleanup = entry !== undefined && journal.view(entry).canCleanup === true
    const state = current.action?.state
    if (!isCleanup) {
      // A repeated undo returns the known result instead of failing.
      if (state === 'undone') return entry ? journal.resultFor(entry) : { turn, receiptPending: false }
      if (state !== 'applied') throw new Error(t('chartAgent.symbolSwitch.notApplied'))
    }
    const former = formerOf(change, entry?.local)
    // The user may have gone back already.
    const isBack = shows(chartIndex, former)
    if (!isBack) assertShows(chartIndex, change.toInstrumentId, 'undoChartChanged')
    // The stored record serves only if it is the instrument to put back; otherwise that one is
    // looked up by its id.
    const isHeld = entry?.local && lowerText(entry.local.instrumentId) === lowerText(former)
    const before = isHeld ? entry.local : await resolveSwitchTarget(former, [], signal)
    journal.assertIdentity(owner)
    if (!before) throw new Error(t('chartAgent.symbolSwitch.undoUnresolved'))
    throwIfStopped(signal)
    // The lookup may have taken a while, and a chart that the user has switched since must not be
    // overwritten.
    if (!isBack) assertShows(chartIndex, change.toInstrumentId, 'undoChartChanged')

    const objectIds = action.objectIds ?? [objectIdOf(change)]
    // Without an entry the applied receipt is rebuilt from the action, so the undone one can keep
    // its `objectIds`.
    const applied = entry?.receipt ?? receiptOf(action, 'applied', { objectIds })
    const operation = isCleanup ? 'cleanup' : 'undo'
    await writeIntent(journal.writeIntent(owner, current, operation, undefined, before, applied))
    journal.assertIdentity(owner)
    if (!isBack) await selectChartSymbol(before, { chartIndex, trusted: 'restore' })
    const kept = entry ?? { turn: current, receipt: applied, confirmed: true }
    // When the chart doesn't show the former instrument, the entry is kept with its record and a
    // note before the error is thrown, so another attempt has what it needs.
    if (!shows(chartIndex, former)) {
      const note = t('chartAgent.symbolSwitch.undoFailed')
      await journal.keep(owner, ticket, { ...kept, local: before, note })
      throw new Error(note)
    }
    // A cleanup changes no receipt; it only drops the local record and the error.
    if (isCleanup) return journal.keep(owner, ticket, { ...kept, local: undefined, error: undefined })
    const receipt = { ...applied, state: 'undone' as const }
    return journal.record(owner, ticket, { turn: current, receipt, confirmed: false }, signal)
  })
}

/** Finds out from the chart how an interrupted switch has ended. */
export function resumeSymbolSwitch(turn: ActionTurn, signal?: AbortSignal): Promise<ActionCommandResult> {
  return journal.command(
    turn,
    signal,
    () => checkTurn(turn),
    async ({ action, change, chartIndex }, owner, ticket) => {
      const stored = journal.readStored(owner, turn)
      // Only an intent can be resumed. With a receipt already stored, or nothing at all, there is
      // no open question.
      if (stored?.phase !== 'intent') throw new Error(t('chartAgent.symbolSwitch.nothingToSave'))
      const { operation, local } = stored
      const applied = stored.receipt ?? receiptOf(action, 'applied', { objectIds: [objectIdOf(change)] })
      // An interrupted undo or cleanup counts as done if the chart shows the former instrument. If
      // not, the entry stays with a note, and no switch is tried from here.
      if (operation !== 'apply') {
        const entry = journal.restore(owner, turn) ?? {
          turn,
          receipt: applied,
          confirmed: action.state === 'applied',
          local,
        }
        if (!shows(chartIndex, formerOf(change, local))) {
          return journal.keep(owner, ticket, { ...entry, note: t('chartAgent.symbolSwitch.undoFailed') })
        }
        if (operation === 'cleanup')
          return journal.keep(owner, ticket, { ...entry, local: undefined, error: undefined })
        const receipt = { ...applied, state: 'undone' as const }
        return journal.record(owner, ticket, { turn: entry.turn, receipt, confirmed: false }, signal)
      }
      if (action.state !== 'pending') throw new Error(t('chartAgent.symbolSwitch.nothingToSave'))
      // The chart alone decides: showing the target means applied, anything else is recorded as
      // failed with 'chart_unavailable'.
      const receipt = shows(chartIndex, change.toInstrumentId)
        ? applied
        : receiptOf(action, 'failed', { errorCode: 'chart_unavailable' })
      return journal.record(owner, ticket, { turn, receipt, confirmed: false, local }, signal)
    },
  )
}

/** Declines the switch. */
export function cancelSymbolSwitch(turn: ActionTurn, signal?: AbortSignal): Promise<ActionCommandResult> {
  return journal.command(
    turn,
    signal,
    () => checkTurn(turn),
    async ({ action }, owner, ticket) => {
      if (action.state !== 'pending') return { turn, receiptPending: false }
      // Once a record exists the switch may have taken place, and declining it would contradict
      // the chart.
      if (journal.hasRecord(owner, turn)) throw new Error(t('chartAgent.symbolSwitch.unconfirmedCheck'))
      return journal.record(owner, ticket, { turn, receipt: receiptOf(action, 'cancelled'), confirmed: false }, signal)
    },
  )
}

export function markSymbolSwitchFresh(turn: ActionTurn): void {
  // Actions that need the user's confirmation are refused here, so they can't be marked as fresh.
  if (checkTurn(turn).action.requiresConfirmation) throw new Error(t('chartAgent.journal.needsConfirmation'))
  journal.markFresh(turn)
}

export function symbolSwitchSummary({ action }: ActionTurn): string {
  if (!action?.symbolSwitch) return ''
  const { name, displaySymbol: symbol, chartId } = action.symbolSwitch
  return withChartName(t('chartAgent.symbolSwitch.proposal', { name, symbol }), chartId)
}

/**
 * The base of the views that no journal entry backs; each of them switches on just the flags that
 * it needs.
 */
const NOTHING = { needsConfirmation: false, receiptPending: false, recoveryRequired: false, canUndo: false }

/**
 * Builds the view from the best source there is: a journal entry, then an unreadable record, then
 * an open intent, and last the action's own state.
 */
export function inspectSymbolSwitch(turn: ActionTurn): SymbolSwitchView {
  const { action } = turn
  const symbolSwitch = action?.symbolSwitch
  if (!action || !symbolSwitch) return { ...NOTHING, state: 'unavailable' }
  const { state, errorCode } = action
  const { entry, stored, unreadable } = journal.inspect(turn)
  if (entry) {
    const view = journal.view(entry, turn)
    // An entry must be confirmed and not superseded before it can be undone.
    const canUndo = view.state === 'applied' && entry.confirmed && !journal.isSuperseded(entry, turn)
    return { ...view, canUndo, symbolSwitch }
  }
  if (unreadable) return { ...NOTHING, state, symbolSwitch, ...journal.unreadableView() }
  // The switch was begun without a known end, so the card asks for recovery and offers neither
  // confirmation nor undo.
  if (stored?.phase === 'intent') {
    const error = t('chartAgent.symbolSwitch.unconfirmed')
    return { ...NOTHING, state, symbolSwitch, receiptPending: true, recoveryRequired: true, error }
  }
  return {
    ...NOTHING,
    state,
    symbolSwitch,
    needsConfirmation: state === 'pending' && turn.status === 'pending_action',
    canUndo: state === 'applied',
    ...(errorCode && { errorCode }),
  }
}

/** What an undo puts back. Of a chart that was only just added, the answer didn't know it. */
function formerOf({ fromInstrumentId }: SymbolSwitch, local: StockInfo | null | undefined): string {
  // The proposal's own id wins over the stored record. If neither exists, the result is an empty
  // text.
  return fromInstrumentId ?? local?.instrumentId ?? ''
}

function objectIdOf({ chartId, toInstrumentId }: SymbolSwitch): string {
  return `${chartId}:${toInstrumentId}`
}

/** Null also for a chart that the present layout lacks. */
function shownOn(chartIndex: number): StockInfo | null {
  const workspace = useAppStore.getState()
  // With two charts in the layout, indices 0 and 1 are looked up and 2 gives null.
  return chartIndex < chartCountOf(workspace.chartLayout) ? chartCellSymbol(workspace, chartIndex) : null
}

function shows(chartIndex: number, instrumentId: string): boolean {
  // Compared without regard to case, like the ids in `checkTurn`.
  return lowerText(shownOn(chartIndex)?.instrumentId) === lowerText(instrumentId)
}

/** A chart that was only just added may show anything. */
function assertUnchanged(chartIndex: number, { fromInstrumentId }: SymbolSwitch): void {
  if (fromInstrumentId !== undefined) assertShows(chartIndex, fromInstrumentId, 'chartChanged')
}

function assertShows(chartIndex: number, instrumentId: string, reason: 'chartChanged' | 'undoChartChanged'): void {
  if (!shows(chartIndex, instrumentId)) throw new Error(t(`chartAgent.symbolSwitch.${reason}`))
}

function throwIfStopped(signal: AbortSignal | undefined): void {
  if (signal?.aborted) throw createAbortError(t('chartAgent.symbolSwitch.stopped'))
}

async function writeIntent(written: Promise<boolean>): Promise<void> {
  // Without a stored intent an interrupted switch couldn't be resumed, so the chart is left alone
  // when the write reports false.
  if (!(await written)) throw new Error(t('chartAgent.symbolSwitch.storageUnavailable'))
}
