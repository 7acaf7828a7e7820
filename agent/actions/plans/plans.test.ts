/*
 * Runs plans of five made-up steps through executePlan and undoPlan and checks which steps still
 * stand afterwards. The kind 'step' registered here reaches neither a chart nor a server: its
 * executor adds an id to `done` when the step takes effect and removes it when the step is undone.
 * `faults` and `changedSince` tell inspect and the executor how a step goes wrong, so a test sets
 * them just before the command that should meet them. All three are reset before each test.
 */
import { Box } from 'lucide-react'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { registerActionKind } from '#agent/actions/kinds/actionKinds.ts'
import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import type { ActionState, AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import { turnActions, type ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import { sampleTurn } from '#packages/core/agent/samples.testing.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { executePlan, undoPlan } from './planCommands.ts'

/** The steps that have changed something, in the order in which they did. */
let done: string[] = []
let changedSince = ''
/** What each of these does goes wrong. */
let faults: Record<string, 'execute' | 'undo' | 'overtaken' | 'lost' | 'nothing' | 'elsewhere'> = {}

/**
 * Replaces `turn.action` alone. The entry in `turn.actions` keeps its old state, so carrying the
 * new one into the plan is left to the caller.
 */
const withState = (turn: ActionTurn, state: ActionState) => {
  return { turn: { ...turn, action: { ...turn.action!, state } }, receiptPending: false }
}

beforeAll(() =>
  registerActionKind('step', {
    status: 'step',
    statusLabelKey: '',
    icon: Box,
    summary: () => '',
    tools: [],
    reasonText: (reason) => reason,
    needsContext: false,
    autoExecutable: () => true,
    waitsForClick: () => false,
    cardPresent: () => true,
    inspect: ({ action }) => {
      const { id, state } = action!
      // An entry in `faults` switches canUndo off, even 'elsewhere' and 'nothing', which the
      // executor doesn't look at. 'nothing' sets changedNothing as well, and that alone separates
      // the undo that is refused in the first test from the one that goes through.
      return {
        canCleanup: state === 'cancelled' && done.includes(id),
        state,
        needsConfirmation: true,
        receiptPending: false,
        recoveryRequired: false,
        canUndo: state === 'applied' && !faults[id],
        changedNothing: faults[id] === 'nothing',
      }
    },
    executor: {
      async execute(turn) {
        const { id } = turn.action!
        if (faults[id] === 'execute') return withState(turn, 'failed')
        // 'execute' fails above this line and leaves no trace. 'lost' and 'overtaken' come after
        // it: the step has taken effect, though the caller gets an error or a cancelled state.
        done.push(id)
        if (faults[id] === 'lost') throw new Error('No answer')
        if (faults[id] === 'overtaken') return { ...withState(turn, 'cancelled'), error: 'Cancelled elsewhere' }
        return withState(turn, 'applied')
      },
      async undo(turn) {
        const { id } = turn.action!
        // inspect knows nothing of `changedSince`, so such a step still reports canUndo and
        // refuses only here, before its id leaves `done`.
        if (faults[id] === 'undo' || changedSince === id) throw new Error('You have changed it since')
        done = done.filter((other) => other !== id)
        return withState(turn, 'undone')
      },
      failureKey: 'chartAgent.journal.failed',
    },
  }),
)

beforeEach(async () => {
  await speak('en')
  done = []
  faults = {}
  changedSince = ''
})

function openPlan(): Turn {
  const actions = ['1', '2', '3', '4', '5'].map((id): AgentAction => {
    return { type: 'step', id, state: 'pending', contextHash: '', requiresConfirmation: true }
  })
  const turn = sampleTurn(undefined, { status: 'pending_action', actions, action: actions[0]! })
  // Calling openPlan again replaces the answer of cancelTurn, so a test that needs another answer
  // has to set it after this call.
  vi.spyOn(chartAgentApi, 'cancelTurn').mockResolvedValue(turn)
  return turn
}

const context = { signal: new AbortController().signal, loadedTurn: () => undefined }
const statesOf = (turn: ActionTurn) => turnActions(turn).map(({ state }) => state)

test('a plan is done in its order and taken back from its end', async () => {
  const { turn } = await executePlan(openPlan(), context)
  expect({ done: done.join(''), states: new Set(statesOf(turn)) }).toEqual({
    done: '12345',
    states: new Set(['applied']),
  })
  faults = { 2: 'elsewhere' }
  await expect(undoPlan(turn, context)).rejects.toThrow('cannot be taken back')
  faults = { 3: 'nothing' }
  const { turn: undone } = await undoPlan(turn, context)
  expect({ done, states: new Set(statesOf(undone)) }).toEqual({ done: [], states: new Set(['undone']) })
})

test('what the user has changed since stays, and the other steps of the plan are taken back', async () => {
  const { turn } = await executePlan(openPlan(), context)
  changedSince = '2'
  const { error } = await undoPlan(turn, context)
  expect({ done, error }).toEqual({ done: ['2'], error: 'You have changed it since' })
})

test('when a step fails, those before it are taken back and those after it are given up', async () => {
  faults = { 3: 'execute' }
  const { error } = await executePlan(openPlan(), context)
  expect({ done, error }).toEqual({ done: [], error: expect.stringContaining('3') })
  expect(chartAgentApi.cancelTurn).toHaveBeenCalledWith(expect.anything(), expect.anything(), {
    reason: 'step_failed',
    actionId: '3',
  })

  faults = { 3: 'overtaken' }
  await executePlan(openPlan(), context)
  expect(done).toEqual([])

  faults = { 3: 'lost' }
  const unanswered = openPlan()
  // The answer to the cancelling settles the step whose own reply was lost: 3 counts as applied,
  // the rest as cancelled, although 1 and 2 have been done by then.
  const actions = unanswered.actions!.map(
    (step) => ({ ...step, state: step.id === '3' ? 'applied' : 'cancelled' }) as const,
  )
  vi.mocked(chartAgentApi.cancelTurn).mockResolvedValue({ ...unanswered, actions })
  await executePlan(unanswered, context)
  expect(done).toEqual([])

  // Step 3 fails and step 2 goes back, but step 1 refuses, so '1' stays and the message has to
  // differ from the plain failure kept in `error`.
  faults = { 1: 'undo', 3: 'execute' }
  const partly = await executePlan(openPlan(), context)
  expect({ done, saysMore: partly.error !== error }).toEqual({ done: ['1'], saysMore: true })
})
