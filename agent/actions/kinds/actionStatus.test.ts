/*
 * Checks how the status of an action or a plan is derived from plain turn data, without a page or
 * a service. One made-up kind, `test`, is registered first, because the status functions find a
 * kind by its type and a refused tool by its name. The tables then feed small turns through
 * `actionStatusOf`, one for single actions and one for plans. The last two tests hold the status
 * against `refusedChanges`, so that a refusal isn't told twice.
 */
import { Box } from 'lucide-react'
import { beforeAll, expect, test } from 'vitest'
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import { planTurnStatus } from '#packages/core/agent/actions/planTurn.ts'
import { sampleTurn } from '#packages/core/agent/samples.testing.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { refusedChanges } from '#agent/answers/turns/toolProgress.ts'
import { registerActionKind } from './actionKinds.ts'
import { actionStatusOf, actionStatusTone, type StatusOptions } from './actionStatusOf.ts'

// Registered once for the whole module, since `registerActionKind` throws on a second call with
// the same type.
beforeAll(() => {
  const view = { needsConfirmation: false, receiptPending: false, recoveryRequired: false, canUndo: false }
  registerActionKind('test', {
    status: 'test',
    statusLabelKey: '',
    icon: Box,
    summary: () => '',
    tools: ['do_test'],
    reasonText: (reason) => reason,
    needsContext: false,
    autoExecutable: () => true,
    waitsForClick: () => false,
    cardPresent: () => true,
    inspect: () => ({ ...view, state: 'pending' }),
    executor: { execute: (turn) => Promise.resolve({ turn, receiptPending: false }), failureKey: '' },
  })
})

/**
 * A fixed clock that the tables pass as `now`, so deadlines don't depend on when the tests run.
 */
const NOW = Date.parse('2026-01-05T12:00:00Z')
const at = (minutes: number) => new Date(NOW + minutes * 60_000).toISOString()

/**
 * A pending step that asks for nothing. Each row overrides only what it is about.
 */
function step(changes: Partial<AgentAction>): AgentAction {
  return { type: 'test', id: 'a', state: 'pending', contextHash: '', requiresConfirmation: false, ...changes }
}

/**
 * Without this turn status a pending action isn't taken as asking, even when it requires
 * confirmation.
 */
const PENDING = { status: 'pending_action' } as const
const asking = (expiresAt?: string) => step({ requiresConfirmation: true, ...(expiresAt && { expiresAt }) })

// `at(0)` equals `NOW` and already counts as expired. The row that runs also sets
// `recoveryRequired`, to show that `busy` wins. In the refused row the last failed step is `read`,
// which no kind claims, so the status goes back to `do_test`.
test.each<[string, Partial<Turn>, StatusOptions, object | undefined]>([
  ['waits for a word', { ...PENDING, action: asking(at(1)) }, {}, { kind: 'awaiting_confirmation' }],
  ['waited too long', { ...PENDING, action: asking(at(0)) }, {}, { kind: 'expired' }],
  ['has no deadline', { ...PENDING, action: asking() }, {}, { kind: 'awaiting_confirmation' }],
  ['is still being proposed', { ...PENDING, action: step({}) }, { fresh: true }, { kind: 'waiting' }],
  ['runs', { ...PENDING, action: step({}) }, { busy: true, recoveryRequired: true }, { kind: 'running' }],
  ['was interrupted', { ...PENDING, action: step({}) }, { recoveryRequired: true }, { kind: 'recovery_required' }],
  [
    'was done in part',
    {
      action: step({
        state: 'applied',
        itemResults: [
          { index: 0, status: 'applied' },
          { index: 1, status: 'failed', errorCode: 'x' },
        ],
      }),
    },
    {},
    { kind: 'partial', applied: 1, total: 2, reasonCode: 'x' },
  ],
  [
    'expired at the service',
    { action: step({ state: 'failed', errorCode: 'action_expired' }) },
    {},
    { kind: 'expired' },
  ],
  [
    'was refused by its tool',
    {
      toolSteps: [
        { name: 'do_test', state: 'rejected', errorCode: 'x' },
        { name: 'read', state: 'failed' },
      ],
    },
    {},
    { kind: 'not_executed', reasonCode: 'x' },
  ],
  ['is of an unknown type', { action: step({ type: 'other' }) }, {}, undefined],
])('an action that %s', (_name, turn, options, expected) => {
  const status = actionStatusOf(sampleTurn(undefined, turn), { now: NOW, ...options })
  if (expected) expect(status).toMatchObject({ action: 'test', ...expected })
  else expect(status).toBeUndefined()
})

// The step of an unknown type is still pending, so it counts as not executed and leaves 1 of 2
// applied. Of the deadlines at 9 and 3 minutes, the plan tells the earlier one.
test.each<[string, Partial<AgentAction>[], object]>([
  [
    'failed',
    [{ state: 'applied' }, { state: 'failed', errorCode: 'x' }],
    { kind: 'failed', reasonCode: 'x', reasonAction: 'test' },
  ],
  [
    'was stopped',
    [{ state: 'applied' }, { state: 'cancelled', errorCode: 'plan_aborted' }],
    { kind: 'failed', reasonCode: 'plan_aborted' },
  ],
  ['was taken back in part', [{ state: 'applied' }, { state: 'undone' }], { kind: 'partial', applied: 1, total: 2 }],
  ['was declined in part', [{ state: 'applied' }, { state: 'cancelled' }], { kind: 'partial', applied: 1, total: 2 }],
  [
    'has a step of an unknown type',
    [{ state: 'applied' }, { type: 'other' }],
    { kind: 'partial', applied: 1, total: 2 },
  ],
  [
    'ended without a word',
    [{ state: 'cancelled' }, { state: 'failed', errorCode: 'action_expired' }],
    { kind: 'cancelled' },
  ],
  [
    'waits',
    [
      { requiresConfirmation: true, expiresAt: at(9) },
      { requiresConfirmation: true, expiresAt: at(3) },
    ],
    { kind: 'awaiting_confirmation', expiresAt: at(3) },
  ],
])('a plan that %s', (_name, changes, expected) => {
  // The position replaces the shared id `a`, because the steps of a plan are looked up by id.
  const actions = changes.map((change, index) => step({ id: String(index), ...change }))
  const turn = sampleTurn(undefined, { actions, action: actions[0]!, status: planTurnStatus(actions) })
  expect(actionStatusOf(turn, { now: NOW })).toMatchObject({ action: 'plan', ...expected })
})

// The status takes the last refusal, so only the first one is left to be told beside the answer.
test('a change that was refused is told once: by the status, or beside the answer', () => {
  const refused = (errorCode: string) => ({ name: 'do_test', state: 'rejected' as const, errorCode })
  const turn = sampleTurn(undefined, { usage: { model: 'small' }, toolSteps: [refused('first'), refused('last')] })
  expect({ status: actionStatusOf(turn)?.reasonCode, beside: refusedChanges(turn, 'Done.').length }).toEqual({
    status: 'last',
    beside: 1,
  })
  // With an action on the turn the status is that of the action and no longer tells a refusal. The
  // list beside the answer must still hold one.
  expect(refusedChanges({ ...turn, action: step({}) }, 'Done.')).toHaveLength(1)
})

test('a change that was not needed is no failure, and is not told beside an action', () => {
  const toolSteps = [{ name: 'do_test', state: 'rejected' as const, errorCode: 'already_in_watchlist' }]
  const turn = sampleTurn(undefined, { toolSteps })
  expect({
    tone: actionStatusTone(actionStatusOf(turn)!),
    beside: refusedChanges({ ...turn, action: step({}) }, ''),
  }).toEqual({ tone: 'muted', beside: [] })
})
