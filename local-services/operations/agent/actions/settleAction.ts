import { Failure } from '#local-services/operations/api/failures.ts'
import { applyReceipt, isActionReceipt, type ActionReceipt } from '#packages/core/agent/actions/ActionReceipt.ts'
import type { ActionState, AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import {
  isPlanTurn,
  planTurnStatus,
  turnActions,
  turnStatusForActionState,
} from '#packages/core/agent/actions/planTurn.ts'
import type { ToolState, ToolStep, Turn } from '#packages/core/agent/Turn.ts'

/** What may become of an action in each state. */
const NEXT: Record<ActionState, readonly ActionState[]> = {
  pending: ['applied', 'failed', 'cancelled'],
  applied: ['undone'],
  failed: [],
  cancelled: [],
  undone: [],
}

/** The last receipt that was accepted for each action of a turn, by the receipt's key. */
export type AcceptedReceipts = Record<string, string>

/**
 * Takes over how an action has ended on the user's device. The same receipt again changes nothing and answers with the
 * same turn. It counts however late it comes, because the change has been made.
 */
export function settleAction(
  turn: Turn,
  body: unknown,
  accepted: AcceptedReceipts,
): { turn: Turn; accepted: AcceptedReceipts } {
  const receipt = readReceipt(turn, body)
  const action = turnActions(turn).find(({ id }) => id === receipt.actionId)!
  const { state, key = '' } = receipt
  if (action.state === state && (accepted[action.id] ?? '') === key) return { turn, accepted }
  if (!NEXT[action.state].includes(state)) {
    throw new Failure('CHART_AGENT_ACTION_CONFLICT', { reason: 'action_settled' })
  }
  return { turn: withAction(turn, applyReceipt(action, receipt)), accepted: { ...accepted, [action.id]: key } }
}

/**
 * Undefined when no action of the turn waits any more. A plan that has stopped because one of its steps failed tells of
 * each other step that it was given up.
 */
export function cancelActions(turn: Turn, failedActionId?: string): Turn | undefined {
  const waiting = turnActions(turn).filter(({ state }) => state === 'pending')
  if (waiting.length === 0) return undefined
  return waiting.reduce<Turn>((next, action) => {
    const errorCode = action.id === failedActionId ? 'step_failed' : 'plan_aborted'
    return withAction(next, { ...action, state: 'cancelled', ...(failedActionId && { errorCode }) })
  }, turn)
}

function readReceipt(turn: Turn, body: unknown): ActionReceipt {
  const isFitting =
    isActionReceipt(body) &&
    body.contextHash === turn.contextHash &&
    turnActions(turn).some(({ id, chartOps }) => id === body.actionId && hasResultsOf(chartOps?.length ?? 0, body))
  if (!isFitting) throw new Failure('CHART_AGENT_INVALID_RECEIPT')
  return body
}

/** Results without an operation would make the card tell of something that was never proposed. */
function hasResultsOf(opCount: number, { chartOpResults = [] }: ActionReceipt): boolean {
  const indexes = chartOpResults.map(({ index }) => index)
  return indexes.every((index) => index < opCount) && new Set(indexes).size === indexes.length
}

/** The steps of the answer tell what has become of what they proposed. */
export function withAction(turn: Turn, action: AgentAction): Turn {
  const status = action.state as ToolState
  const isOpen = (state: ToolState) => state === 'pending_action' || state === 'applied'
  const isOfAction = ({ actionId }: ToolStep) => actionId === undefined || actionId === action.id
  const toolSteps = turn.toolSteps?.map((step) => {
    return isOpen(step.state) && isOfAction(step) ? { ...step, state: status } : step
  })
  const next = toolSteps ? { ...turn, toolSteps } : turn
  if (!isPlanTurn(turn)) return { ...next, action, status: turnStatusForActionState(action.state) }
  const actions = turn.actions!.map((other) => (other.id === action.id ? action : other))
  return { ...next, actions, action: actions[0]!, status: planTurnStatus(actions) }
}
