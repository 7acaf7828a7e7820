/*
 * Checks that a plan's status follows from the states of its steps, and that a step run on its own
 * comes back into its old place.
 */
import { expect, test } from 'vitest'
import type { ActionState, AgentAction } from './AgentAction.ts'
import { sampleTurn } from '#packages/core/agent/samples.testing.ts'
import { focusPlanStep, mergePlanStepTurn, planTurnStatus, turnActions } from './planTurn.ts'

const step = (id: string, state: ActionState, errorCode?: string): AgentAction => ({
  type: 'chart_ops',
  id,
  state,
  contextHash: '',
  requiresConfirmation: false,
  errorCode,
})

// The code goes to every step of a row but counts only on a cancelled one, so in the second row it
// turns "completed" into "failed".
test.each<[ActionState[], string | undefined, string]>([
  [['pending', 'applied', 'cancelled'], undefined, 'pending_action'],
  [['applied', 'applied', 'cancelled'], 'plan_aborted', 'failed'],
  [['applied', 'undone', 'cancelled'], undefined, 'completed'],
  [['cancelled', 'cancelled'], undefined, 'cancelled'],
])('a plan whose steps are %o (%s) is %s', (states, errorCode, status) => {
  expect(planTurnStatus(states.map((state, index) => step(String(index), state, errorCode)))).toBe(status)
})

test('a step is run as a turn of its own, and its result goes back into the plan', () => {
  const actions = [step('a', 'applied'), step('b', 'pending')]
  const plan = sampleTurn(undefined, { actions, action: actions[0], status: 'pending_action' })
  const focused = focusPlanStep(plan, 'b')
  expect(turnActions(focused)).toEqual([actions[1]])

  const merged = mergePlanStepTurn(plan, { ...focused, action: step('b', 'applied') }, 'b')
  // No step is pending any more, so the status is worked out anew, while `action` is the plan's
  // first step again.
  expect(merged).toEqual({ ...plan, actions: [actions[0], step('b', 'applied')], status: 'completed' })
  // The focused turn holds step b, so under the id "a" it comes back unmerged, as the same object.
  expect(mergePlanStepTurn(plan, focused, 'a')).toBe(focused)
})
