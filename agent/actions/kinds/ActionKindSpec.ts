import type { LucideIcon } from 'lucide-react'
import type { ComponentType } from 'react'
import type { CardError } from '#agent/actions/cards/CardButton.ts'
import type { ActionItemResult } from '#packages/core/agent/actions/ActionReceipt.ts'
import type { ActionState, AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import type { ChartOpReceipt } from '#packages/core/agent/actions/ChartOp.ts'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import type { ActionStatus } from './ActionStatus.ts'

/** What the buttons of a card ask for. */
export type ActionCommand = 'discard' | 'execute' | 'confirm' | 'undo' | 'resume' | 'cancel'

export interface ActionCommandContext {
  signal: AbortSignal
  /** The user has pressed the button that confirms the action. */
  confirmed: boolean
  /** Finds another turn of the conversation. */
  loadedTurn(turnId: string): Turn | undefined
  /** The action is one step of a plan. */
  planStep?: boolean
  /** Aborts when the user stops the action. What has become of it is still reported, so `signal` goes on. */
  stopped?: AbortSignal
}

export interface ActionCommandResult {
  /** What the card shows from now on. */
  turn: ActionTurn
  /** The change has been made, and the service doesn't know of it yet. */
  receiptPending: boolean
  /** A text for the user. */
  error?: string
}

type Run = (turn: ActionTurn, context: ActionCommandContext) => Promise<ActionCommandResult>

/** How a kind's commands are carried out. A card has no button for a command that is missing here. */
export interface ActionExecutor {
  /** Says that the answer has just arrived here, so that its action may run without a click. Throws when it may not. */
  registerFresh?(turn: ActionTurn): void
  execute: Run
  undo?: Run
  /** Finds out how an interrupted run has ended, and reports it. */
  resume?: Run
  /** Without it, the service cancels the turn's action. */
  cancel?: Run
  /** The text for a failure that has none. */
  failureKey: string
}

/** How an action stands on this device. */
export interface ActionView {
  /** "unavailable" for a turn without an action of the kind. */
  state: ActionState | 'unavailable'
  needsConfirmation: boolean
  receiptPending: boolean
  /** An operation was begun, and nobody knows how it has ended. */
  recoveryRequired: boolean
  canUndo: boolean
  /** The action found everything in place, so there is nothing to take back. */
  changedNothing?: boolean
  /** Another device has settled the action, and what this one has done can be taken back. */
  canCleanup?: boolean
  /** What is stored of the action can't be read, and can only be dropped. */
  discardable?: boolean
  error?: string
  errorCode?: string
  /** What else this device knows of how the action went. */
  note?: string | undefined
  itemResults?: readonly ActionItemResult[]
  /** Of the run of a script. */
  pineRunStatus?: string
  /** Of chart operations. */
  ops?: readonly ChartOpReceipt[]
}

export interface ActionCardProps {
  turn: Turn
  status: ActionStatus | undefined
  /** A command of this turn is running. */
  busy: boolean
  /** No command can be started now. */
  disabled: boolean
  /** How the upload of the outcome stands, while it has not arrived. */
  sync: ReceiptSync | undefined
  error: CardError | undefined
  onCommand: (command: ActionCommand) => void
  /** Stops the running command. Only cards whose action takes long and leaves nothing half-done have a button for it. */
  onStop: () => void
}

export interface ActionDetailsProps {
  turn: ActionTurn
  disabled: boolean
}

export type ReceiptSync = 'syncing' | 'failed'

/** Everything that the agent's panel knows of one type of action. */
export interface ActionKindSpec {
  /** `ActionStatus.action` of its actions. */
  status: string
  /** Its name in a line such as "Symbol switch · done". */
  statusLabelKey: string
  /** What the history calls a turn of this kind. */
  turnKindKey?: string
  icon: LucideIcon
  /** What the turn's action does, in one line and with the names that the user knows. */
  summary(turn: ActionTurn): string
  /** The tools that propose it. What becomes of their steps is told by the action's line. */
  tools: readonly string[]
  /** Says what a reason means to the user. */
  reasonText(reason: string): string
  /** It can only run for a turn about a chart. */
  needsContext: boolean
  autoExecutable(action: AgentAction): boolean
  waitsForClick(action: AgentAction): boolean
  /** The turn has something to show on the kind's card. */
  cardPresent(turn: ActionTurn): boolean
  inspect(turn: ActionTurn): ActionView
  /** It only computes and changes nothing of the workspace, so that other actions and questions need not wait for it. */
  runsBeside?(action: AgentAction): boolean
  /** What the action works on is still loading, so that its commands have to wait a moment. */
  waits?(turn: ActionTurn): boolean
  /** Called within the click that confirms the action, for what a browser allows only there. */
  onConfirmClick?(): void
  executor: ActionExecutor
  /** What the user should know before the click, such as that nothing brings it back. */
  warning?(action: AgentAction): string | false | undefined
  /** What the user has to read, or can still correct, before the click. A plan shows it below the step's summary. */
  Details?: ComponentType<ActionDetailsProps>
  Card?: ComponentType<ActionCardProps>
}
