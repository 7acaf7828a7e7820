import { actionKindFor } from '#agent/actions/kinds/actionKinds.ts'
import { isPlanTurn } from '#packages/core/agent/actions/planTurn.ts'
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
  // Plans are run by whoever knows how to take a half-done one back.
  if (recovery || isPlanTurn(turn) || status !== 'pending_action' || action?.state !== 'pending') return false
  const kind = actionKindFor(action.type)
  if (!kind || (kind.needsContext && !context)) return false
  if (direct) return ASKED_BY_BUTTON[direct] === action.type
  return !action.requiresConfirmation && kind.autoExecutable(action)
}
