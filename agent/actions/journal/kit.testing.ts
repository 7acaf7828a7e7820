import { randomUUID } from 'node:crypto'
import { applyReceipt, type ActionReceipt } from '#packages/core/agent/actions/ActionReceipt.ts'
import type { ActionPayload } from '#packages/core/agent/actions/AgentAction.ts'
import { actionIdOf } from '#packages/core/agent/actions/agentLayer.ts'
import { turnStatusForActionState } from '#packages/core/agent/actions/planTurn.ts'
import { sampleTurn } from '#packages/core/agent/samples.testing.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { success, type TestPage } from '#services/page.testing.ts'
import type { JournaledActionKit } from './createJournaledActionKit.ts'

/** An action of an answer, with the user's clicks. The agent's service takes over whatever the page reports. */
export function propose<Payload>(
  page: TestPage,
  kit: JournaledActionKit<Payload>,
  type: string,
  payload: ActionPayload,
) {
  const id = randomUUID()
  const turn = sampleTurn(undefined, { id, status: 'pending_action' })
  const { contextHash } = turn
  const action = {
    type,
    id: actionIdOf(id),
    state: 'pending',
    contextHash,
    requiresConfirmation: true,
    ...payload,
  } as const
  let stored: Turn = { ...turn, action }
  page.answer(`chart-agent/turns/${id}/actions/receipt`, ({ body }) => {
    const next = applyReceipt(action, body as ActionReceipt)
    stored = { ...stored, action: next, status: turnStatusForActionState(next.state) }
    return success(stored)
  })
  return {
    action,
    execute: () => kit.execute(stored, { signal: new AbortController().signal, confirmed: true }),
    undo: () => kit.undo(stored),
    /** What has become of the action, and of each of its items. */
    outcome: () => {
      const { state, itemResults = [] } = stored.action!
      return [state, ...itemResults.map(({ status, errorCode }) => errorCode ?? status)].join(' ')
    },
  }
}
