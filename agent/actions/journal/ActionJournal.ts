import type { ActionCommandResult, ActionView } from '#agent/actions/kinds/ActionKindSpec.ts'
import { agentErrorCodeOf, describeAgentError, readAgentErrorIssues } from '#agent/service/agentErrors.ts'
import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import { t } from '#app/i18n/i18n.ts'
import type { ActionReceipt } from '#packages/core/agent/actions/ActionReceipt.ts'
import { ACTION_PROGRESS } from '#packages/core/agent/actions/AgentAction.ts'
import { focusPlanStep, toActionTurn, type ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import { SerialQueue } from '#packages/core/lifetime/SerialQueue.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { captureAccountScope, isAccountScopeCurrent, type AccountScope } from '#services/auth/accountScope.ts'
import type { NamespaceContext } from '#state/persistence/namespaces.ts'
import { persistenceManager } from '#state/persistence/PersistenceManager.ts'
import { lockAcrossTabs } from '#state/persistence/lockAcrossTabs.ts'
import {
  changeRecords,
  journalRecords,
  keepInMemory,
  readJournal,
  writeRecord,
  type JournalEntry,
  type JournalIntent,
  type JournalOperation,
  type JournalRecord,
} from './JournalRecords.ts'

interface JournalOptions<Local> {
  /** Names the kind's records. */
  prefix: string
  /** Whether what is needed for an undo stays once the service has the receipt. */
  keepLocal(entry: JournalEntry<Local>): boolean
  /** What the entry has left behind here, and a clean-up would take back. */
  residue(entry: JournalEntry<Local>): readonly unknown[]
}

/** The account for which a command was begun. */
export interface JournalOwner {
  readonly account: AccountScope
  readonly context: NamespaceContext
  /** Ends long work when the account changes. */
  readonly signal: AbortSignal
}

/** Goes with one command. */
export interface JournalTicket {
  readonly isFresh: boolean
}

/** As it is stored. In the phase "intent", nobody knows yet how the operation has ended. */
export interface StoredJournalRecord<Intent = unknown, Local = unknown> extends JournalIntent {
  phase: 'intent' | 'recorded'
  intent?: Intent
  local?: Local
}

type Body<Checked> = (checked: Checked, owner: JournalOwner, ticket: JournalTicket) => Promise<ActionCommandResult>

const log = createLogger('ActionJournal')

/** Actions that have arrived in this page's own stream, and may run once without a click. */
const freshIds = new Set<string>()
/** One command at a time for each action. A lock does the same between tabs. */
const queues = new Map<string, SerialQueue>()
onStartFresh(() => {
  freshIds.clear()
  queues.clear()
})

/**
 * Makes it safe to carry out an action of one kind on this page: nothing happens twice, and nothing is forgotten,
 * whatever is closed, cut off or signed out meanwhile. A command writes down what it is about to do (`writeIntent`), does
 * it, and replaces the intent by the outcome (`record`), which then travels to the service. An intent that is still there
 * after a reload means that the outcome is unknown, and the kind's `resume` finds it out. A receipt that has not arrived
 * is sent again before anything else happens to the action.
 */
export class ActionJournal<Local = unknown, Intent = unknown> {
  constructor(private readonly options: JournalOptions<Local>) {}

  /**
   * Runs one command on the action, in all tabs together. `check` returns the action or throws. When the action has been
   * settled since the button was pressed, by another tab for example, that outcome is the result.
   */
  command<Checked>(
    turn: ActionTurn,
    signal: AbortSignal | undefined,
    check: () => Checked,
    body: Body<Checked>,
  ): Promise<ActionCommandResult> {
    return this.serialize(turn, async (owner, ticket) => {
      const entry = this.restore(owner, turn)
      if (entry && isToUpload(entry)) return this.upload(entry, owner, signal)
      const isInterrupted = this.recordOf(turn)?.intent !== undefined
      if (entry && !isInterrupted && turn.action?.state === 'pending') return this.resultFor(entry)
      return body(check(), owner, ticket)
    })
  }

  /** Runs the body alone as well, and leaves the rest to it. */
  serialize(
    { action }: ActionTurn,
    body: (owner: JournalOwner, ticket: JournalTicket) => Promise<ActionCommandResult>,
  ): Promise<ActionCommandResult> {
    const id = action?.id ?? ''
    const owner = captureOwner()
    const ticket = { isFresh: freshIds.delete(id) }
    const queue = queues.get(id) ?? new SerialQueue()
    queues.set(id, queue)
    return queue.run(() =>
      lockAcrossTabs(`agent-action:${id}`, async () => {
        this.assertIdentity(owner)
        await this.refresh()
        this.assertIdentity(owner)
        return body(owner, ticket)
      }),
    )
  }

  hasRecord(_owner: JournalOwner, turn: ActionTurn): boolean {
    return this.recordOf(turn) !== undefined
  }

  mayRun(_turn: ActionTurn, ticket: JournalTicket, confirmed: boolean, needsConfirmation = false): boolean {
    return confirmed || (!needsConfirmation && ticket.isFresh)
  }

  /** False when nothing could be stored. Then nothing may be changed either. */
  async writeIntent(
    owner: JournalOwner,
    turn: ActionTurn,
    operation: JournalOperation,
    intent?: Intent,
    local?: Local,
    receipt?: ActionReceipt,
  ): Promise<boolean> {
    const entry = this.recordOf(turn)?.entry
    try {
      await this.write(owner, turn, { entry, intent: { operation, intent, local, receipt } })
      return true
    } catch (failure) {
      this.assertIdentity(owner)
      log.warn('An intent could not be stored', failure)
      return false
    }
  }

  /** Puts the outcome in the intent's place, and sends its receipt. */
  async record(
    owner: JournalOwner,
    _ticket: JournalTicket,
    entry: JournalEntry<Local>,
    signal?: AbortSignal,
  ): Promise<ActionCommandResult> {
    // The key stays the same when the receipt is sent again, and tells it from another device's.
    const keyed = { ...entry, receipt: { ...entry.receipt, key: crypto.randomUUID() } }
    await this.save(owner, keyed)
    return this.upload(keyed, owner, signal)
  }

  /** Puts the entry in the intent's place, and sends nothing. */
  async keep(owner: JournalOwner, _ticket: JournalTicket, entry: JournalEntry<Local>): Promise<ActionCommandResult> {
    await this.save(owner, entry)
    return this.resultFor(entry)
  }

  /** Changes what the kind's later actions keep for their own undo. */
  async changeLater(owner: JournalOwner, { createdAt }: ActionTurn, change: (local: Local) => Local): Promise<void> {
    this.assertIdentity(owner)
    const isLater = ({ prefix, entry, intent }: JournalRecord) =>
      prefix === this.options.prefix && !intent && entry?.local !== undefined && entry.turn.createdAt >= createdAt
    await changeRecords((record) => {
      if (!isLater(record)) return record
      const [entry, before] = [record.entry!, record.entry!.local as Local]
      const local = change(before)
      return local === before ? record : { ...record, entry: { ...entry, local } }
    }, owner.context)
  }

  /** Sends the receipt again. A change that was made here counts, however late the service learns of it. */
  async upload(entry: JournalEntry<Local>, owner: JournalOwner, signal?: AbortSignal): Promise<ActionCommandResult> {
    const next = await this.send(entry, owner, signal ? AbortSignal.any([signal, owner.signal]) : owner.signal)
    await this.save(owner, next)
    return this.resultFor(next)
  }

  restore(_owner: JournalOwner, turn: ActionTurn): JournalEntry<Local> | undefined {
    return this.recordOf(turn)?.entry as JournalEntry<Local> | undefined
  }

  readStored(_owner: JournalOwner, turn: ActionTurn): StoredJournalRecord<Intent, Local> | undefined {
    return this.storedOf(turn)
  }

  /** What this device knows of the action: its last outcome, else what is stored of it. */
  inspect(turn: ActionTurn): {
    entry?: JournalEntry<Local>
    stored?: StoredJournalRecord<Intent, Local>
    unreadable?: boolean
  } {
    const record = this.recordOf(turn)
    if (!record) return {}
    if (record.unreadable) return { unreadable: true }
    const { entry } = record
    return entry ? { entry: entry as JournalEntry<Local> } : { stored: this.storedOf(turn)! }
  }

  /** How the entry's action stands. `turn` may know of a later state, which another device has reported. */
  view(entry: JournalEntry<Local>, turn: ActionTurn = entry.turn): ActionView {
    const { receipt, confirmed, settledElsewhere, error, note } = entry
    const isKnown = confirmed || settledElsewhere === true
    const settled = isKnown ? (entry.turn.action?.state ?? receipt.state) : receipt.state
    const state = this.isSuperseded(entry, turn) ? turn.action!.state : settled
    return {
      state,
      needsConfirmation: false,
      receiptPending: !isKnown,
      recoveryRequired: this.recordOf(entry.turn)?.intent !== undefined,
      canUndo: false,
      canCleanup: settledElsewhere === true && this.options.residue(entry).length > 0,
      error,
      note,
    }
  }

  /** The service tells a later outcome than this device's own. An undo would be one of something that is gone. */
  isSuperseded(entry: JournalEntry<Local>, turn: ActionTurn): boolean {
    const [own, told] = [entry.turn.action?.state, turn.action?.state]
    return entry.confirmed && own !== undefined && told !== undefined && ACTION_PROGRESS[told] > ACTION_PROGRESS[own]
  }

  resultFor(entry: JournalEntry<Local>): ActionCommandResult {
    const { turn, error } = entry
    return { turn, receiptPending: isToUpload(entry), ...(error && { error }) }
  }

  unreadableView(): Pick<ActionView, 'discardable' | 'error'> {
    return { discardable: true, error: t('chartAgent.journal.unreadable') }
  }

  assertIdentity({ account }: JournalOwner): void {
    if (!isAccountScopeCurrent(account)) throw new Error(t('chartAgent.journal.accountChanged'))
  }

  markFresh({ action }: ActionTurn): void {
    if (action) freshIds.add(action.id)
  }

  localView(turn: ActionTurn): Pick<ActionView, 'receiptPending' | 'recoveryRequired'> {
    const record = this.recordOf(turn)
    return {
      receiptPending: record?.entry !== undefined && isToUpload(record.entry),
      recoveryRequired: record?.intent !== undefined,
    }
  }

  private async send(
    entry: JournalEntry<Local>,
    owner: JournalOwner,
    signal: AbortSignal,
  ): Promise<JournalEntry<Local>> {
    const { turn, receipt } = entry
    try {
      const told = await chartAgentApi.actionReceipt(turn.id, receipt, signal)
      this.assertIdentity(owner)
      const confirmed = { ...entry, turn: turnOf(told, receipt), confirmed: true, error: undefined }
      return this.options.keepLocal(confirmed) ? confirmed : { ...confirmed, local: undefined }
    } catch (failure) {
      this.assertIdentity(owner)
      if (!isSettledElsewhere(failure)) return { ...entry, error: describeAgentError(failure).text }
      // The card tells what the other device has done. Without an answer it says at least that there was one.
      const told = await chartAgentApi.getTurn(turn.id, signal).catch(() => undefined)
      this.assertIdentity(owner)
      const error = t('chartAgent.journal.settledElsewhere')
      return { ...entry, turn: told ? turnOf(told, receipt) : turn, settledElsewhere: true, error }
    }
  }

  /** A change that has been made is never forgotten for want of room: then this page alone remembers it. */
  private async save(owner: JournalOwner, entry: JournalEntry<Local>): Promise<void> {
    this.assertIdentity(owner)
    const slim = { ...entry, turn: toActionTurn(entry.turn) }
    try {
      await this.write(owner, entry.turn, { entry: slim })
    } catch (failure) {
      this.assertIdentity(owner)
      log.warn('The outcome of an action could not be stored', failure)
      keepInMemory(this.toRecord(entry.turn, { entry: slim }))
    }
  }

  private write(owner: JournalOwner, turn: ActionTurn, state: Pick<JournalRecord, 'entry' | 'intent'>): Promise<void> {
    const record = this.toRecord(turn, state)
    return writeRecord(record.actionId, record, owner.context)
  }

  private toRecord(turn: ActionTurn, state: Pick<JournalRecord, 'entry' | 'intent'>): JournalRecord {
    const savedAt = Math.max(Date.now(), (this.recordOf(turn)?.savedAt ?? 0) + 1)
    return { prefix: this.options.prefix, actionId: turn.action!.id, savedAt, ...state }
  }

  /** Takes in what another tab has written. While storage fails, what this page knows must do. */
  private async refresh(): Promise<void> {
    await readJournal().catch((failure) => log.warn('The journal could not be read', failure))
  }

  private storedOf(turn: ActionTurn): StoredJournalRecord<Intent, Local> | undefined {
    const record = this.recordOf(turn)
    if (!record || record.unreadable) return undefined
    const { entry, intent } = record
    const stored: JournalIntent = intent ?? { operation: 'apply', local: entry?.local, receipt: entry?.receipt }
    return { ...stored, phase: intent ? 'intent' : 'recorded' } as StoredJournalRecord<Intent, Local>
  }

  private recordOf({ action }: ActionTurn): JournalRecord | undefined {
    const record = action && journalRecords.getState().records.get(action.id)
    return record?.prefix === this.options.prefix || record?.unreadable ? record : undefined
  }
}

export function createActionJournal<Local = unknown, Intent = unknown>(
  options: JournalOptions<Local>,
): ActionJournal<Local, Intent> {
  return new ActionJournal<Local, Intent>(options)
}

/** Forgets what this device knows of the action. The service's state of it stays. */
export async function discardJournalRecord({ action }: ActionTurn): Promise<void> {
  if (action) await writeRecord(action.id, undefined, captureOwner().context)
}

/** The service tells the whole plan, of which the entry is about one step. */
function turnOf(told: ActionTurn, { actionId }: ActionReceipt): ActionTurn {
  return toActionTurn(focusPlanStep(told, actionId))
}

function captureOwner(): JournalOwner {
  const account = captureAccountScope()
  if (!account) throw new Error(t('agentCards.error.loginFirst'))
  return { account, context: persistenceManager.captureNamespaceContext(), signal: account.signal }
}

function isToUpload({ confirmed, settledElsewhere }: JournalEntry): boolean {
  return !confirmed && !settledElsewhere
}

function isSettledElsewhere(failure: unknown): boolean {
  return (
    agentErrorCodeOf(failure) === 'CHART_AGENT_ACTION_CONFLICT' &&
    readAgentErrorIssues(failure).reason === 'action_settled'
  )
}
