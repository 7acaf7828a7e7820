// Actions on what the service itself keeps. The page asks for them by their ids, when the user has pressed the button or
// none was needed.
import { Failure } from '#local-services/operations/api/failures.ts'
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import { turnActions } from '#packages/core/agent/actions/planTurn.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { alertChange, createPriceAlert } from './alertActions.ts'
import { notificationChange } from './noticeActions.ts'
import { conflict, type Acting, type ServiceAction } from './ServiceAction.ts'
import { withAction } from './settleAction.ts'
import { supportTicket } from './ticketActions.ts'

const SERVICE_ACTIONS: Record<string, ServiceAction> = {
  create_price_alert: createPriceAlert,
  alert_change: alertChange,
  notification_change: notificationChange,
  support_ticket: supportTicket,
}

/** Returns the answer with the action's new state. What was done before is not done again, and answers the same. */
export function executeServiceAction(turn: Turn, body: unknown, acting: Acting): Turn {
  const [action, { execute }] = findAction(turn, body)
  if (action.state === 'applied') return turn
  if (action.state !== 'pending') throw conflict('action_settled')
  const { expiresAt } = action
  if (expiresAt !== undefined && acting.operations.now() >= Date.parse(expiresAt)) throw conflict('action_expired')
  return withAction(turn, { ...action, ...execute(action, acting), state: 'applied' })
}

export function undoServiceAction(turn: Turn, body: unknown, acting: Acting): Turn {
  const [action, { undo }] = findAction(turn, body)
  if (action.state === 'undone') return turn
  if (action.state !== 'applied' || action.undoable === false || !undo) throw conflict('action_settled')
  undo(action, acting)
  return withAction(turn, { ...action, state: 'undone' })
}

function findAction(turn: Turn, body: unknown): [AgentAction, ServiceAction] {
  const { actionId, contextHash } = fieldsOf(body)
  const action = turnActions(turn).find(({ id }) => id === actionId)
  const ofType = action && Object.hasOwn(SERVICE_ACTIONS, action.type) ? SERVICE_ACTIONS[action.type] : undefined
  if (!action || !ofType || action.contextHash !== contextHash) throw new Failure('CHART_AGENT_INVALID_RECEIPT')
  return [action, ofType]
}
