// A turn that proposes more than one action is a plan. Whoever runs one of its steps sees a turn with just that action.
import type { Turn, TurnStatus } from '#packages/core/agent/Turn.ts'
import type { ActionState, AgentAction } from './AgentAction.ts'

/** What those who run an action need of its turn. An outcome changes nothing else, so the answer never travels along. */
export type ActionTurn = Pick<
  Turn,
  'id' | 'conversationId' | 'status' | 'context' | 'contextHash' | 'createdAt' | 'toolSteps' | 'action' | 'actions'
>

/** So many steps are still read at a glance. */
export const MAX_PLAN_STEPS = 8

/** These codes mark a step that was cancelled because the plan had stopped. */
export const STOPPED_PLAN_CODES = ['plan_aborted', 'step_failed']

export function toActionTurn(turn: ActionTurn): ActionTurn {
  const { id, conversationId, status, context, contextHash, createdAt, toolSteps, action, actions } = turn
  return { id, conversationId, status, context, contextHash, createdAt, toolSteps, action, actions }
}

export function turnActions({ action, actions }: Pick<Turn, 'action' | 'actions'>): AgentAction[] {
  if (isPlan(actions)) return actions
  return action ? [action] : []
}

export function isPlanTurn(turn: Pick<Turn, 'actions'>): boolean {
  return isPlan(turn.actions)
}

export function turnStatusForActionState(state: ActionState): TurnStatus {
  if (state === 'pending') return 'pending_action'
  return state === 'applied' || state === 'undone' ? 'completed' : state
}

export function planTurnStatus(steps: AgentAction[]): TurnStatus {
  if (steps.some(({ state }) => state === 'pending')) return 'pending_action'
  if (steps.some(hasStoppedPlan)) return 'failed'
  return steps.some(({ state }) => state === 'applied' || state === 'undone') ? 'completed' : 'cancelled'
}

/** Returns the plan as a turn with this step as its only action. */
export function focusPlanStep<Shape extends ActionTurn>(turn: Shape, stepId: string): Shape {
  const step = isPlan(turn.actions) ? turn.actions.find(({ id }) => id === stepId) : undefined
  if (!step) return turn
  const { actions: _plan, ...focused } = turn
  return { ...focused, action: step, status: turnStatusForActionState(step.state) } as Shape
}

/** Puts the turn that came back from running one step into its plan again. */
export function mergePlanStepTurn<Shape extends ActionTurn>(
  planTurn: ActionTurn,
  stepTurn: Shape,
  stepId: string,
): Shape {
  const { action } = stepTurn
  if (isPlanTurn(stepTurn) || !isPlan(planTurn.actions) || action?.id !== stepId) return stepTurn
  const actions = planTurn.actions.map((step) => (step.id === stepId ? action : step))
  return { ...stepTurn, actions, action: actions[0], status: planTurnStatus(actions) }
}

export function turnNeedsConfirmation(turn: Pick<Turn, 'action' | 'actions'>): boolean {
  return turnActions(turn).some(({ state, requiresConfirmation }) => state === 'pending' && requiresConfirmation)
}

function isPlan(actions: AgentAction[] | undefined): actions is AgentAction[] {
  return Array.isArray(actions) && actions.length > 1
}

function hasStoppedPlan({ state, errorCode = '' }: AgentAction): boolean {
  return state === 'failed' || (state === 'cancelled' && STOPPED_PLAN_CODES.includes(errorCode))
}
