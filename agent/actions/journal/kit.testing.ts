/*
 * Lets the tests of a kind propose an action and press its buttons without a real service.
 * `propose` puts a pending turn into a shared map, and the replaced `actionReceipt` applies each
 * reported receipt to the turn stored there. Every later command and `outcome` read that map
 * again, so they see what the service would know.
 */
import { vi } from 'vitest'
import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import { applyReceipt, type ActionReceipt } from '#packages/core/agent/actions/ActionReceipt.ts'
import type { ActionPayload } from '#packages/core/agent/actions/AgentAction.ts'
import { actionIdOf } from '#packages/core/agent/actions/agentLayer.ts'
import { turnStatusForActionState } from '#packages/core/agent/actions/planTurn.ts'
import { sampleTurn } from '#packages/core/agent/samples.testing.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import type { JournaledActionKit } from './createJournaledActionKit.ts'

/**
 * Shared by all proposals, so the latest mock also serves the turns proposed earlier.
 */
const turns = new Map<string, Turn>()

/** An action of an answer, with the user's clicks. The agent's service takes over whatever the page reports. */
export function propose<Payload>(
  kit: JournaledActionKit<Payload>,
  type: string,
  payload: ActionPayload,
  request?: TurnRequest,
) {
  const id = crypto.randomUUID()
  const turn = sampleTurn(request, { id, status: 'pending_action' })
  const { contextHash } = turn
  const open = { id: actionIdOf(id), state: 'pending', contextHash, requiresConfirmation: true } as const
  // The payload is spread last and can therefore override a default such as
  // `requiresConfirmation`.
  const action = { type, ...open, ...payload }
  turns.set(id, { ...turn, action })
  vi.spyOn(chartAgentApi, 'actionReceipt').mockImplementation(async (turnId, receipt) => {
    const before = turns.get(turnId)!
    const next = applyReceipt(before.action!, receipt as ActionReceipt)
    const after = { ...before, action: next, status: turnStatusForActionState(next.state) }
    turns.set(turnId, after)
    return after
  })
  // Read at each call, so that `undo` gets the turn that `execute` has left and not the first one.
  const now = () => turns.get(id)!
  return {
    action,
    execute: () => kit.execute(now(), { signal: new AbortController().signal, confirmed: true }),
    undo: () => kit.undo(now()),
    /** What has become of the action, and of each of its items. */
    outcome: () => {
      const { state, errorCode, itemResults = [] } = now().action!
      const items = itemResults.map((item) => item.errorCode ?? item.status)
      // Items take the place of the action's own code: an applied action with one applied and one
      // skipped item gives "applied applied skipped", and a failed one without items gives its
      // state and code.
      return [state, ...(items.length > 0 ? items : [errorCode])].filter(Boolean).join(' ')
    },
  }
}
