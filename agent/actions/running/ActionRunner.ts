import { createStore } from 'zustand/vanilla'
import { followJournal } from '#agent/actions/journal/JournalRecords.ts'
import type { ActionCommand, ActionCommandResult } from '#agent/actions/kinds/ActionKindSpec.ts'
import { actionCommandHandler, actionKindFor, whenReady } from '#agent/actions/kinds/actionKinds.ts'
import { isActionExpired } from '#agent/actions/kinds/actionStatusOf.ts'
import { planCommandHandler } from '#agent/actions/plans/planCommands.ts'
import { describeLastingError, type LastingError } from '#agent/service/agentErrors.ts'
import { refreshPolicy } from '#agent/service/agentPolicy.ts'
import { t } from '#app/i18n/i18n.ts'
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import { isPlanTurn, turnActions, type ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import type { TurnMode } from '#packages/core/agent/TurnRequest.ts'
import { isAbortError } from '#packages/core/lifetime/abort.ts'
import { captureAccountScope, isAccountScopeCurrent, type AccountScope } from '#services/auth/accountScope.ts'

/** The conversation that is on screen. */
export interface ActionConversation {
  turns(): readonly Turn[]
  /** Takes over what has become of a turn's action. */
  settle(turn: ActionTurn): void
}

export interface RunnerState {
  /** The turn whose action changes the workspace. There is one at a time. */
  actionBusy: string | null
  /** The turns whose action only computes, which happens beside everything else. */
  computing: ReadonlySet<string>
  /** Why the last command of each turn failed. */
  cardErrors: ReadonlyMap<string, CommandFailure>
}

interface CommandFailure extends LastingError {
  /** The command that may be tried again. */
  retry?: ActionCommand
}

const IDLE: RunnerState = { actionBusy: null, computing: new Set(), cardErrors: new Map() }

/** These begin a change, for which the time may have run out. What was changed is reported however late it is. */
const NEEDS_TIME: readonly ActionCommand[] = ['execute', 'confirm']

/** Carries out the commands of the cards, and the actions that run by themselves. The page has one. */
export class ActionRunner {
  readonly store = createStore(() => IDLE)
  /** By the turns whose action runs. */
  private readonly stopping = new Map<string, AbortController>()

  constructor(private readonly conversation: ActionConversation) {}

  /** Reads what this device knows of its actions. The cards show it when it is there. */
  open(): void {
    followJournal()
  }

  /** Undefined when no action runs. */
  whenIdle(): Promise<void> | undefined {
    if (this.store.getState().actionBusy === null) return undefined
    return new Promise((resolve) => {
      const release = this.store.subscribe(({ actionBusy }) => {
        if (actionBusy !== null) return
        release()
        resolve()
      })
    })
  }

  /** Runs the action of an answer that has just arrived and needs no click. */
  async runFreshAction(turn: Turn, direct?: TurnMode): Promise<void> {
    const account = captureAccountScope()
    if (!account) return
    // The user may have pressed the button of another card while the answer was written.
    for (let running = this.whenIdle(); running; running = this.whenIdle()) await running
    if (!isAccountScopeCurrent(account)) return
    // A button of an answer has been pressed for this, which confirms the action.
    if (direct) return this.runRegisteredAction(turn, 'confirm')
    try {
      // The steps of a plan are confirmed together.
      if (!isPlanTurn(turn)) actionKindFor(turn.action?.type)?.executor.registerFresh?.(turn)
    } catch (failure) {
      const { text } = describeLastingError(failure, 'chartAgent.journal.actionIncomplete')
      return this.showError(turn.id, { text })
    }
    await this.runRegisteredAction(turn, 'execute')
  }

  /** Does nothing while another action changes the workspace, so a second press on a button changes nothing. */
  async runRegisteredAction(turn: ActionTurn, command: ActionCommand): Promise<void> {
    const { id } = turn
    const account = captureAccountScope()
    const { actionBusy, computing } = this.store.getState()
    const onlyComputes = NEEDS_TIME.includes(command) && !isPlanTurn(turn) && computes(turn)
    if (!account || computing.has(id) || (actionBusy !== null && (!onlyComputes || actionBusy === id))) return
    const retry = command === 'execute' ? undefined : command
    // A tab that slept still shows a live button.
    if (NEEDS_TIME.includes(command) && turnActions(turn).some(isOverdue)) {
      return this.showError(id, { text: () => t('chartAgent.journal.expired') })
    }
    const stopping = new AbortController()
    const run = this.handlerFor(turn, command, account, stopping.signal)
    if (!run) return
    if (command === 'confirm') turnActions(turn).forEach(({ type }) => actionKindFor(type)?.onConfirmClick?.())
    this.stopping.set(id, stopping)
    this.store.setState(onlyComputes ? { computing: new Set([...computing, id]) } : { actionBusy: id })
    this.showError(id, undefined)
    try {
      const result = await run()
      if (isAccountScopeCurrent(account)) this.take(result)
    } catch (failure) {
      if (!isAccountScopeCurrent(account) || isAbortError(failure)) return
      this.showError(id, { ...describeLastingError(failure, failureKeyOf(turn)), ...(retry && { retry }) })
    } finally {
      if (isAccountScopeCurrent(account)) {
        this.stopping.delete(id)
        const others = [...this.store.getState().computing].filter((other) => other !== id)
        this.store.setState(onlyComputes ? { computing: new Set(others) } : { actionBusy: null })
        if (command !== 'resume') void refreshPolicy()
      }
    }
  }

  /** Stops the turn's action, as far as its kind can be stopped. */
  stop(turnId: string): void {
    this.stopping.get(turnId)?.abort()
  }

  /** Sends the outcome of an earlier command again, beside whatever else runs. The card tells how that goes. */
  async syncReceipt(turn: ActionTurn): Promise<void> {
    const account = captureAccountScope()
    const run = account && this.handlerFor(turn, 'resume', account)
    const result = await run?.()
    if (result && account && isAccountScopeCurrent(account)) this.conversation.settle(result.turn)
  }

  /** Another user has signed in, or nobody. */
  reset(): void {
    this.stopping.clear()
    this.store.setState(IDLE)
  }

  /** Undefined for a command that the turn's kind of action doesn't have. */
  private handlerFor(turn: ActionTurn, command: ActionCommand, { signal }: AccountScope, stopped?: AbortSignal) {
    const loadedTurn = (id: string) => this.conversation.turns().find((other) => other.id === id)
    const context = { signal, loadedTurn, ...(stopped && { stopped }) }
    if (isPlanTurn(turn)) return planCommandHandler(turn, command, context)
    const kind = actionKindFor(turn.action?.type)
    const run = kind && actionCommandHandler(kind, turn, command, context)
    return run && (() => whenReady(kind, turn, signal).then(run))
  }

  private take({ turn, receiptPending, error }: ActionCommandResult): void {
    this.conversation.settle(turn)
    // While the receipt is on its way, the card says so itself.
    if (error && !receiptPending) this.showError(turn.id, { text: () => error })
  }

  private showError(turnId: string, error: CommandFailure | undefined): void {
    const { cardErrors } = this.store.getState()
    if (!error && !cardErrors.has(turnId)) return
    const next = new Map(cardErrors)
    next.delete(turnId)
    if (error) next.set(turnId, error)
    this.store.setState({ cardErrors: next })
  }
}

function isOverdue(action: AgentAction): boolean {
  return action.state === 'pending' && isActionExpired(action)
}

function computes({ action }: ActionTurn): boolean {
  return action !== undefined && actionKindFor(action.type)?.runsBeside?.(action) === true
}

function failureKeyOf(turn: ActionTurn): string {
  const kind = isPlanTurn(turn) ? undefined : actionKindFor(turn.action?.type)
  return kind?.executor.failureKey ?? 'chartAgent.plan.failed'
}
