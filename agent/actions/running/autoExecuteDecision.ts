import { actionKindFor } from '#agent/actions/kinds/actionKinds.ts'
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import { isPlanTurn, turnActions } from '#packages/core/agent/actions/planTurn.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import type { TurnMode } from '#packages/core/agent/TurnRequest.ts'

interface Arrival {
  /** The question had been sent before. Its action may have run already, here or elsewhere. */
  recovery: boolean
  /** The mode of a question that a button of an answer has sent. */
  direct?: TurnMode | undefined
}

/** The action that each button asks for. The press was the user's word for it. */
const ASKED_BY_BUTTON: Partial<Record<TurnMode, string>> = { mark_key_levels: 'chart_ops', pine_run: 'pine_run' }

/** Whether the action of an answer that has just been completed runs without a click. */
export function autoExecuteDecision(turn: Turn, { recovery, direct }: Arrival): boolean {
  const { action, status, context } = turn
  if (recovery || status !== 'pending_action' || action?.state !== 'pending') return false
  const canRun = ({ type }: AgentAction) => {
    const kind = actionKindFor(type)
    return kind !== undefined && (!kind.needsContext || context !== null)
  }
  if (direct) return !isPlanTurn(turn) && canRun(action) && ASKED_BY_BUTTON[direct] === action.type
  return turnActions(turn).every((step) => {
    const isFree = step.state === 'pending' && !step.requiresConfirmation
    return isFree && canRun(step) && actionKindFor(step.type)!.autoExecutable(step)
  })
}
