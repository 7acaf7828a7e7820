/*
 * Turns the description of one kind of action into the commands and the view that its card needs,
 * backed by a journal on the device. `execute` checks the turn, lets the kind run, and passes the
 * outcome through `report` into the journal, which also sends the receipt to the service. The kind
 * has to call `begin` before its first change, because the intent stored there is what `resume`
 * works from after an interruption. `undo` needs the `local` value that the run left behind, so it
 * goes by the journal's entry and not by the turn alone. `inspect` changes nothing and prefers the
 * journal's entry to what the turn says.
 */
import type {
  ActionCommandContext,
  ActionCommandResult,
  ActionKindSpec,
  ActionView,
} from '#agent/actions/kinds/ActionKindSpec.ts'
import { t } from '#app/i18n/i18n.ts'
import {
  itemsReceiptOf,
  receiptOf,
  type ActionItemResult,
  type ActionReceipt,
} from '#packages/core/agent/actions/ActionReceipt.ts'
import type { PineRunResult } from '#packages/core/agent/actions/scriptActions.ts'
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import { createAbortError } from '#packages/core/lifetime/abort.ts'
import type { JournalEntry } from './JournalRecords.ts'
import { ActionJournal, type JournalOwner, type JournalTicket } from './ActionJournal.ts'

/** How a run has ended: with a code, as a whole, or item by item. */
export type KitOutcome<Local> =
  | { errorCode: string }
  /** The user has declined a question of the workspace. */
  | { cancelled: true; local?: undefined }
  | { objectIds?: string[]; local?: Local; note?: string; pineRun?: PineRunResult }
  | { results: ActionItemResult[]; objectIds?: string[]; local?: Local }

/**
 * What an undo has achieved. A refused index becomes a skipped item of the undo receipt, while the
 * other applied items count as undone.
 */
interface KitUndone {
  objectIds?: string[]
  /** The indexes of the items that the user has changed since. */
  refused?: readonly number[]
}

/**
 * What `run` and `undo` both get. For `run`, `signal` also aborts when the user stops the action;
 * for `undo` it is the caller's own and may be missing.
 */
interface KitRun<Payload> {
  action: AgentAction
  payload: Payload
  signal: AbortSignal | undefined
  /** Throws when another account has signed in. Every wait is followed by it. */
  assertIdentity: () => void
}

/** What differs between kinds that are carried out in one step. */
export interface JournaledKindSpec<Payload, Local, Intent> {
  /** Names the kind's records in the journal. */
  prefix: string
  type: string
  /**
   * Undefined means that the action can't be read as this kind: commands throw and `inspect`
   * answers "unavailable". A payload has to be truthy, since `check` and `inspect` test it that
   * way. `autoExecutable` and `waitsForClick` call this without comparing `type` first.
   */
  payload(action: AgentAction): Payload | undefined
  /** False when the payload doesn't fit the turn. */
  complete?(payload: Payload, turn: ActionTurn): boolean
  /** The payload waits for a click even when the service asks for none. */
  confirms?(payload: Payload): boolean
  /**
   * Asked again for each view and each undo, not just once after the run, so the answer should
   * depend on the payload alone.
   */
  undoable(payload: Payload): boolean
  /** `begin` notes down what is about to happen. It comes right before the first change. */
  run(
    run: KitRun<Payload> &
      Pick<ActionCommandContext, 'loadedTurn'> & {
        turn: ActionTurn
        /**
         * Rejects when the run was stopped, the account has changed or nothing could be stored,
         * and the kind must then leave everything unchanged. The `local` given here comes back to
         * `judge` as `before`.
         */
        begin: (intent: Intent, local?: Local) => Promise<void>
      },
  ): Promise<KitOutcome<Local>>
  /** Changes nothing and throws when the user has changed the thing since. Of a list, single items may be refused. */
  undo?(run: KitRun<Payload> & { local: Local }): Promise<KitUndone>
  /** Tells from the present state how an interrupted run has ended. */
  judge(run: {
    action: AgentAction
    payload: Payload
    intent: Intent | undefined
    before: Local | undefined
  }): Promise<KitOutcome<Local>>
}

/** The view of a kit's card. */
export interface KitView<Payload> extends ActionView {
  payload?: Payload
  /** Of the run of a script. */
  result?: PineRunResult
}

export interface JournaledActionKit<Payload> {
  payloadOf: (turn: ActionTurn) => Payload | undefined
  execute: (
    turn: ActionTurn,
    context: Pick<ActionCommandContext, 'signal' | 'confirmed' | 'stopped'> &
      Partial<Pick<ActionCommandContext, 'loadedTurn'>>,
  ) => Promise<ActionCommandResult>
  undo: (turn: ActionTurn, signal?: AbortSignal) => Promise<ActionCommandResult>
  cancel: (turn: ActionTurn, signal?: AbortSignal) => Promise<ActionCommandResult>
  resume: (turn: ActionTurn, signal?: AbortSignal) => Promise<ActionCommandResult>
  inspect: (turn: ActionTurn) => KitView<Payload>
  /**
   * Has to come before an `execute` without `confirmed`, which is refused otherwise.
   */
  registerFresh: (turn: ActionTurn) => void
  autoExecutable: (action: AgentAction) => boolean
  waitsForClick: (action: AgentAction) => boolean
}

/** That of a question without a chart is empty. */
const HASH = /^(?:[a-f0-9]{64})?$/

/** Builds everything that runs a kind of action from what is particular to it. */
export function createJournaledActionKit<Payload, Local = undefined, Intent = undefined>(
  spec: JournaledKindSpec<Payload, Local, Intent>,
): JournaledActionKit<Payload> {
  // True while an entry still holds what an undo needs. `undefined` is the mark for "nothing
  // kept", so a kind whose `local` may be null can still be undone.
  const hasLocal = ({ receipt, local }: { receipt: ActionReceipt; local?: Local | undefined }) =>
    receipt.state === 'applied' && local !== undefined
  const journal = new ActionJournal<Local, Intent>({
    prefix: spec.prefix,
    keepLocal: hasLocal,
    residue: (entry) => (hasLocal(entry) ? [entry.local] : []),
  })

  const payloadOf = ({ action }: ActionTurn) => (action?.type === spec.type ? spec.payload(action) : undefined)
  const confirms = (payload: Payload) => spec.confirms?.(payload) === true
  // A missing `undoable` on the action counts as permission; only an explicit false forbids the
  // undo, and then the kind isn't asked.
  const isReversible = (action: AgentAction, payload: Payload) => action.undoable !== false && spec.undoable(payload)

  /** The action must belong to this turn, and be whole. */
  function check(turn: ActionTurn): { action: AgentAction; payload: Payload } {
    const { action, contextHash } = turn
    const payload = payloadOf(turn)
    // Both hashes have to be equal as well as well-formed, so an action made for another context
    // is turned away before anything runs. Two empty hashes match, which lets a question without a
    // chart through.
    const isWhole = action && payload && HASH.test(action.contextHash) && action.contextHash === contextHash
    if (!isWhole || spec.complete?.(payload, turn) === false) throw new Error(t('chartAgent.journal.actionIncomplete'))
    return { action, payload }
  }

  /** What a change needs for its undo is kept on the device that has made it. Elsewhere only the results can tell. */
  function hasChangedNothing(turn: ActionTurn, entry?: JournalEntry<Local>): boolean {
    // The entry's turn comes first because the turn that the page has loaded may be older. The `!`
    // relies on callers having established that there is an action.
    const action = entry?.turn.action ?? turn.action!
    const payload = spec.payload(action)
    if (action.state !== 'applied' || !payload || !isReversible(action, payload)) return false
    const { itemResults = [], objectIds = [] } = action
    // An action without item results is never said to have changed nothing, even when it names no
    // objects.
    if (itemResults.length === 0) return false
    const isKeptHere = entry?.confirmed === true && entry.local === undefined
    // Two skipped items are enough on any device. With one applied and one skipped item and no
    // object ids, the answer is true only where a confirmed entry without `local` exists, because
    // another device can't know whether something was kept for an undo.
    return (isKeptHere && objectIds.length === 0) || itemResults.every(({ status }) => status === 'skipped')
  }

  async function report(
    turn: ActionTurn,
    action: AgentAction,
    outcome: KitOutcome<Local>,
    { owner, ticket, signal }: { owner: JournalOwner; ticket: JournalTicket; signal: AbortSignal | undefined },
  ): Promise<ActionCommandResult> {
    // The kind's last wait may have ended under another account, whose journal must not receive
    // this outcome.
    journal.assertIdentity(owner)
    // The defaults let every shape of outcome be taken apart alike: one with an error code simply
    // yields no `local` and no note.
    const { local, note } = { local: undefined, note: undefined, ...outcome } as { local?: Local; note?: string }
    const receipt = receiptOfOutcome(action, outcome)
    // The entry starts unconfirmed, as the service has not yet answered.
    return journal.record(owner, ticket, { turn, receipt, confirmed: false, local, note }, signal)
  }

  return {
    payloadOf,

    execute: (turn, { signal, confirmed, stopped, loadedTurn = () => undefined }) =>
      journal.command(
        turn,
        signal,
        () => check(turn),
        async ({ action, payload }, owner, ticket) => {
          // A click on a card that is out of date ends here with the turn as it is, not with an
          // error.
          if (!isOpen(turn)) return { turn, receiptPending: false }
          // A record that is still there, such as the intent of a run that was cut off, means the
          // change may already have been made. Running again could make it twice; `resume` has to
          // settle it first.
          if (journal.hasRecord(owner, turn)) throw new Error(t('chartAgent.journal.unconfirmed'))
          // Either side can demand the click: the service through the action, or the kind through
          // its payload.
          const needsConfirmation = action.requiresConfirmation || confirms(payload)
          if (!journal.mayRun(turn, ticket, confirmed, needsConfirmation)) {
            throw new Error(t('chartAgent.journal.needsConfirmation'))
          }
          const assertIdentity = () => journal.assertIdentity(owner)
          // A stop reaches the kind through this joint signal only. `report` below gets the plain
          // `signal`, so the receipt of a stopped run is still sent.
          const runSignal = stopped ? AbortSignal.any([signal, stopped]) : signal
          const begin = async (intent: Intent, local?: Local) => {
            assertIdentity()
            // Checked before the intent is written, so that a run stopped this early leaves no
            // record to recover from.
            if (runSignal.aborted) throw createAbortError(t('chartAgent.journal.stopped'))
            const isStored = await journal.writeIntent(owner, turn, 'apply', intent, local)
            // Without a stored intent an interruption would leave no trace, so the kind isn't
            // allowed to start its change.
            if (!isStored) throw new Error(t('chartAgent.journal.storageUnavailable'))
            assertIdentity()
          }
          const outcome = await spec.run({
            action,
            payload,
            turn,
            signal: runSignal,
            assertIdentity,
            begin,
            loadedTurn,
          })
          return report(turn, action, outcome, { owner, ticket, signal })
        },
      ),

    undo: (turn, signal) =>
      journal.serialize(turn, async (owner, ticket) => {
        const { action, payload } = check(turn)
        const entry = journal.restore(owner, turn)
        if (entry && journal.view(entry).receiptPending) {
          // The service has to learn of the outcome before it can be told of its undo. If the
          // upload doesn't get through, the undo ends here and nothing is taken back.
          const uploaded = await journal.upload(entry, owner, signal)
          if (uploaded.receiptPending) return uploaded
        }
        // Read again because the upload may have altered the entry: it can now be confirmed, or
        // left for cleanup because another device came first.
        const settled = journal.restore(owner, turn)
        const current = settled?.turn ?? turn
        const isCleanup = settled !== undefined && journal.view(settled).canCleanup === true
        const state = current.action?.state
        if (!isCleanup) {
          // Asking twice is harmless: an action already undone is answered with its present
          // result.
          if (state === 'undone') return settled ? journal.resultFor(settled) : { turn, receiptPending: false }
          if (state !== 'applied') throw new Error(t('chartAgent.journal.notApplied'))
        }
        // Nothing has to be reverted, so the undo is only recorded and the kind's `undo` isn't
        // called. This also works without a `local`.
        if (!isCleanup && hasChangedNothing(current, settled)) {
          const undone = receiptOf(action, 'undone', { itemResults: current.action!.itemResults })
          return journal.record(owner, ticket, { turn: current, receipt: undone, confirmed: false }, signal)
        }
        if (!settled || settled.local === undefined || !spec.undo || !isReversible(action, payload)) {
          throw new Error(t('chartAgent.memberManage.undoUnavailable'))
        }
        const { local, receipt } = settled
        // Stored before the first change, together with `local` and the receipt, so that an undo
        // cut off midway still has what it needs for another try.
        if (!(await journal.writeIntent(owner, current, isCleanup ? 'cleanup' : 'undo', undefined, local, receipt))) {
          throw new Error(t('chartAgent.journal.storageUnavailable'))
        }
        let undone: KitUndone
        try {
          const assertIdentity = () => journal.assertIdentity(owner)
          undone = await spec.undo({ action, payload, local, signal, assertIdentity })
        } catch (refusal) {
          // Nothing was taken back, so the action stands as before and can be undone later.
          await journal.keep(owner, ticket, settled)
          throw refusal
        }
        // A cleanup concerns this device alone. The service keeps the other device's outcome, so
        // no receipt is recorded; dropping `local` ends the offer to clean up.
        if (isCleanup) return journal.keep(owner, ticket, { ...settled, local: undefined, error: undefined })
        const itemResults = receipt.itemResults?.map((result) => toUndone(result, undone.refused))
        const undoReceipt = receiptOf(action, 'undone', { itemResults, objectIds: undone.objectIds })
        return journal.record(owner, ticket, { turn: current, receipt: undoReceipt, confirmed: false }, signal)
      }),

    cancel: (turn, signal) =>
      journal.command(
        turn,
        signal,
        () => check(turn),
        async ({ action }, owner, ticket) => {
          if (!isOpen(turn)) return { turn, receiptPending: false }
          // After a run that was begun, "cancelled" could be untrue, so a cancel is refused as
          // long as there is any record.
          if (journal.hasRecord(owner, turn)) throw new Error(t('chartAgent.journal.unconfirmed'))
          const receipt = receiptOf(action, 'cancelled')
          return journal.record(owner, ticket, { turn, receipt, confirmed: false }, signal)
        },
      ),

    resume: (turn, signal) =>
      journal.command(
        turn,
        signal,
        () => check(turn),
        async ({ action, payload }, owner, ticket) => {
          const stored = journal.readStored(owner, turn)
          // An interrupted undo was stored with its receipt and can be restored to an entry. An
          // interrupted run has only its intent and goes on to `judge`.
          const entry = journal.restore(owner, turn)
          // Whether an interrupted undo has changed anything shows when it is tried again.
          if (entry && stored?.phase === 'intent') return journal.keep(owner, ticket, entry)
          // Only a run that was begun and whose action the service still holds as pending is
          // judged; anything else has no open question.
          if (stored?.phase !== 'intent' || stored.operation !== 'apply' || action.state !== 'pending') {
            throw new Error(t('chartAgent.journal.nothingToSave'))
          }
          const outcome = await spec.judge({ action, payload, intent: stored.intent, before: stored.local })
          return report(turn, action, outcome, { owner, ticket, signal })
        },
      ),

    inspect(turn) {
      const { action } = turn
      const payload = payloadOf(turn)
      if (!action || !payload) return { ...SERVICE_VIEW, state: 'unavailable' }
      const { entry, stored, unreadable } = journal.inspect(turn)
      if (entry) {
        const view = journal.view(entry, turn)
        // Once confirmed, the service's item results count. Until then the local receipt is all
        // there is.
        const itemResults = entry.confirmed ? entry.turn.action?.itemResults : entry.receipt.itemResults
        const result = entry.receipt.pineRun ?? entry.turn.action?.pineRunResult
        // An undo is offered only after the service has confirmed the action, so a card with a
        // pending receipt shows none even though `local` is there.
        const isWhole = entry.confirmed && entry.local !== undefined && !journal.isSuperseded(entry, turn)
        const canUndo = view.state === 'applied' && isWhole && isReversible(action, payload)
        return {
          ...view,
          payload,
          canUndo,
          ...(hasChangedNothing(turn, entry) && { changedNothing: true }),
          ...(itemResults && { itemResults }),
          ...runView(result),
        }
      }
      const { state, itemResults, errorCode, pineRunResult } = action
      if (unreadable) return { ...SERVICE_VIEW, state, payload, ...journal.unreadableView() }
      // An intent counts only while the turn is pending. If the service already knows an outcome,
      // the card shows that one.
      if (stored?.phase === 'intent' && state === 'pending') {
        const error = t('chartAgent.journal.unconfirmed')
        return { ...SERVICE_VIEW, state, payload, receiptPending: true, recoveryRequired: true, error }
      }
      // Says only that the action is still open. Whether it may run without a click is decided in
      // `execute`.
      const needsConfirmation = isOpen(turn)
      return {
        ...SERVICE_VIEW,
        state,
        payload,
        needsConfirmation,
        ...(hasChangedNothing(turn) && { changedNothing: true }),
        ...(itemResults && { itemResults }),
        ...(errorCode && { errorCode }),
        ...runView(pineRunResult),
      }
    },

    registerFresh(turn) {
      const { action, payload } = check(turn)
      // Refused here already, so that an action that needs a click is never marked as fresh.
      if (action.requiresConfirmation || confirms(payload)) throw new Error(t('chartAgent.journal.needsConfirmation'))
      journal.markFresh(turn)
    },
    autoExecutable(action) {
      const payload = spec.payload(action)
      // Looks at the payload alone; the action's own `requiresConfirmation` is examined by
      // `registerFresh` and `execute`.
      return payload !== undefined && !confirms(payload)
    },
    waitsForClick(action) {
      const payload = spec.payload(action)
      return payload !== undefined && confirms(payload)
    },
  }
}

/**
 * The starting point of views for which the journal has no entry: nothing is pending and nothing
 * can be undone.
 */
const SERVICE_VIEW = { needsConfirmation: false, receiptPending: false, recoveryRequired: false, canUndo: false }

/** The part of a kind's row that follows from its kit. */
export function kindOfKit<Payload>(
  kit: JournaledActionKit<Payload>,
): Pick<ActionKindSpec, 'needsContext' | 'autoExecutable' | 'waitsForClick' | 'cardPresent' | 'inspect' | 'executor'> {
  return {
    needsContext: false,
    autoExecutable: kit.autoExecutable,
    waitsForClick: kit.waitsForClick,
    inspect: kit.inspect,
    // Goes by type and payload only, so a finished action keeps its card.
    cardPresent: (turn) => kit.payloadOf(turn) !== undefined,
    executor: {
      registerFresh: kit.registerFresh,
      execute: kit.execute,
      undo: (turn, { signal }) => kit.undo(turn, signal),
      cancel: (turn, { signal }) => kit.cancel(turn, signal),
      resume: (turn, { signal }) => kit.resume(turn, signal),
      failureKey: 'chartAgent.journal.failed',
    },
  }
}

function runView(result: PineRunResult | undefined): Pick<KitView<never>, 'result' | 'pineRunStatus'> {
  // An empty object adds no keys when spread, so actions without a script don't get undefined
  // fields.
  return result ? { result, pineRunStatus: result.status } : {}
}

/** The action still waits for being carried out. */
function isOpen({ action, status }: ActionTurn): boolean {
  return action?.state === 'pending' && status === 'pending_action'
}

function receiptOfOutcome(action: AgentAction, outcome: KitOutcome<unknown>): ActionReceipt {
  // The keys decide, not their values, and the first match wins. Whatever has none of the three
  // keys counts as applied, even an empty object.
  if ('errorCode' in outcome) return receiptOf(action, 'failed', { errorCode: outcome.errorCode })
  if ('cancelled' in outcome) return receiptOf(action, 'cancelled')
  if ('results' in outcome) return itemsReceiptOf(action, outcome.results, outcome.objectIds)
  return receiptOf(action, 'applied', { objectIds: outcome.objectIds, pineRun: outcome.pineRun })
}

function toUndone(result: ActionItemResult, refused: readonly number[] = []): ActionItemResult {
  // Items that failed or were skipped have nothing to take back and keep their result.
  if (result.status !== 'applied') return result
  const { index, count } = result
  // With `refused` = [2], applied item 2 becomes skipped with "review_changed", while applied item
  // 0 with a count of 3 becomes undone with the same count.
  if (refused.includes(index)) return { index, status: 'skipped', errorCode: 'review_changed' }
  return { index, status: 'undone', ...(count !== undefined && { count }) }
}
