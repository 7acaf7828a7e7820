import { Box } from 'lucide-react'
import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { ActionCommandContext } from '#agent/actions/kinds/ActionKindSpec.ts'
import { registerActionKind } from '#agent/actions/kinds/actionKinds.ts'
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import type { ActionTurn } from '#packages/core/agent/actions/planTurn.ts'
import { delay } from '#packages/core/lifetime/abort.ts'
import { sampleContext, sampleTurn } from '#packages/core/agent/samples.testing.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { queuedToast } from '#app/kit/toast/notify.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { adoptCredentials, announceAuthIdentityChange } from '#services/auth/credentials.ts'
import { createGate, openTestPage } from '#services/page.testing.ts'
import { ActionRunner } from './ActionRunner.ts'
import { autoExecuteDecision } from './autoExecuteDecision.ts'
import { focusLevelOnChart, levelMarksCommand } from './levelMarks.ts'

const NO_VIEW = { needsConfirmation: false, receiptPending: false, recoveryRequired: false, canUndo: false }
let executed: { id: string; confirmed: boolean }[] = []
/**
 * The executor reads this variable when it starts, so a new gate holds only later runs; a run that
 * is already waiting stays with its old one.
 */
let gate = createGate()
/** The chart loads. */
let isLoading = false
/** The page was closed while the action ran. */
let recoveryRequired = false

beforeAll(() =>
  registerActionKind('chart_ops', {
    status: 'chart_ops',
    statusLabelKey: '',
    icon: Box,
    summary: () => '',
    tools: [],
    reasonText: (reason) => reason,
    needsContext: true,
    autoExecutable: () => true,
    waitsForClick: () => false,
    cardPresent: () => true,
    // The view says pending whatever the turn holds. Only recoveryRequired varies, and it is read
    // at each call, so a test can change it midway.
    inspect: () => ({ ...NO_VIEW, state: 'pending', recoveryRequired }),
    waits: () => isLoading,
    // Only the action with the id 'computing' may run beside others; the rest take the runner for
    // themselves.
    runsBeside: ({ id }) => id === 'computing',
    executor: {
      async execute(turn: ActionTurn, { confirmed }: ActionCommandContext) {
        // Noted before the wait, so the log counts runs that have started, including those whose
        // result is dropped later.
        executed.push({ id: turn.id, confirmed })
        await gate.wait()
        return { turn: { ...turn, status: 'completed' }, receiptPending: false }
      },
      failureKey: 'chartAgent.journal.failed',
    },
  }),
)

/**
 * Also called in the middle of a test, to change the account while an action still hangs at the
 * gate.
 */
function signIn(userId: string): void {
  adoptCredentials(userId, 'token')
  useAuthStore.setState({ isLoggedIn: true })
  announceAuthIdentityChange('test')
}

beforeEach(async () => {
  await openTestPage()
  signIn('ada')
  executed = []
  gate = createGate()
  recoveryRequired = false
})

/**
 * With no arguments this is a proposal that may run by itself: pending, of the registered kind,
 * and asking for no confirmation. The first argument changes the action, the second the turn
 * around it, so each case names only what differs.
 */
function proposing(changes: Partial<AgentAction> = {}, turn: Partial<Turn> = {}): Turn {
  const action = { type: 'chart_ops', id: 'a', state: 'pending', contextHash: '', requiresConfirmation: false } as const
  return sampleTurn(undefined, { status: 'pending_action', action: { ...action, ...changes }, ...turn })
}

const NEW = { recovery: false }
/**
 * A pressed button stands in for the confirmation, but only for the kind of action it asks for: a
 * switch_symbol proposal is refused even though it needs no confirmation.
 */
const MARKING = { recovery: false, direct: 'mark_key_levels' as const }

test.each([
  ['a new answer', proposing(), NEW, true],
  ['an answer that was looked for again', proposing(), { recovery: true }, false],
  ['one that asks', proposing({ requiresConfirmation: true }), NEW, false],
  ['one whose button was pressed', proposing({ requiresConfirmation: true }), MARKING, true],
  ['another action than the button asks for', proposing({ type: 'switch_symbol' }), MARKING, false],
  ['one about no chart', proposing({}, { context: null }), NEW, false],
  ['a settled one', proposing({ state: 'applied' }), NEW, false],
  ['an unknown one', proposing({ type: 'other' }), NEW, false],
])('%s runs without a click: %#', (_name, turn, arrival, runs) => {
  expect(autoExecuteDecision(turn, arrival)).toBe(runs)
})

test('the button of the key levels goes on with a run that was interrupted', () => {
  expect(levelMarksCommand(proposing())).toBe('confirm')
  // The same pending proposal now gives 'resume' instead of 'confirm'. The applied one below gives
  // no command although this flag is still set.
  recoveryRequired = true
  expect(levelMarksCommand(proposing())).toBe('resume')
  expect(levelMarksCommand(proposing({ state: 'applied' }))).toBeUndefined()
})

/**
 * The runner knows no turns of its own and reports each settled one by its status. The errors are
 * read through a function because they change during a test, and their texts are functions too.
 */
function openRunner() {
  const settled: string[] = []
  const runner = new ActionRunner({ turns: () => [], settle: ({ status }) => void settled.push(status) })
  return { runner, settled, errors: () => [...runner.store.getState().cardErrors.values()].map(({ text }) => text()) }
}

test('a level is shown on a chart that was covered and has to load, and the user is told when it is not there', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const toast = vi.spyOn(queuedToast, 'info').mockReturnValue('')
  let isLoaded = false
  const log: string[] = []
  onTestFinished(
    eventBus.on('analysis:ai-chart-layer', ({ price, result }) => {
      // A chart that isn't loaded leaves affectedIds empty, which is the sign that nothing was
      // focused. Once an id is pushed, the level counts as shown.
      if (!isLoaded) return
      log.push(`focus ${price}`)
      result!.affectedIds.push('ai-line')
    }),
  )
  const press = () => {
    focusLevelOnChart(sampleTurn(), { price: 10, kind: 'support', label: '', evidenceIds: [] }, () =>
      log.push('show chart'),
    )
  }
  press()
  isLoaded = true
  vi.advanceTimersByTime(10_000)
  // One press asks for the chart once and focuses once, though its first try found nothing. No
  // message is due because a later try succeeded within the ten seconds.
  expect({ log, told: toast.mock.calls.length }).toEqual({ log: ['show chart', 'focus 10'], told: 0 })
  isLoaded = false
  press()
  // Two presses on a chart that never loads must end in one message, not two.
  press()
  vi.advanceTimersByTime(10_000)
  expect(toast).toHaveBeenCalledOnce()
})

test('one action runs at a time, and a button that outlived its deadline does nothing', async () => {
  const { runner, settled, errors } = openRunner()
  const [first, second] = [proposing(), proposing({ id: 'b' }, { id: 'other', context: sampleContext() })]
  // Not awaited, because it hangs at the gate. The two calls below meet a busy runner and must
  // return without waiting for it: if they queued, awaiting them before the release would never
  // end.
  const running = runner.runRegisteredAction(first, 'confirm')
  await runner.runRegisteredAction(first, 'confirm')
  await runner.runRegisteredAction(second, 'confirm')
  gate.release()
  await running
  expect({ executed, settled }).toEqual({ executed: [{ id: first.id, confirmed: true }], settled: ['completed'] })

  // The deadline lies one millisecond in the past, so the executor isn't reached: the count stays
  // at 1 and the card gets an error instead.
  await runner.runRegisteredAction(proposing({ expiresAt: new Date(Date.now() - 1).toISOString() }), 'confirm')
  expect({ count: executed.length, errors: errors() }).toEqual({
    count: 1,
    errors: ['The time to confirm this action has passed. Ask again.'],
  })
})

test('what only computes holds nothing else up, and runs once', async () => {
  const { runner } = openRunner()
  const [computing, other] = [proposing({ id: 'computing' }), proposing({ id: 'b' }, { id: 'other' })]
  const runs = [runner.runRegisteredAction(computing, 'confirm'), runner.runRegisteredAction(computing, 'confirm')]
  // Read while the computing action still hangs at the gate. Undefined means there is nothing to
  // wait for, so such an action doesn't make the runner busy.
  const isFree = runner.whenIdle() === undefined
  runs.push(runner.runRegisteredAction(other, 'confirm'))
  gate.release()
  await Promise.all(runs)
  expect({ isFree, executed, left: runner.store.getState().computing.size }).toEqual({
    isFree: true,
    executed: [computing.id, other.id].map((id) => ({ id, confirmed: true })),
    left: 0,
  })
})

test('an action that arrives while another one runs comes after it, and not for the next user', async () => {
  const { runner } = openRunner()
  const [first, second] = [proposing(), proposing({ id: 'b' }, { id: 'other' })]
  const running = runner.runRegisteredAction(first, 'confirm')
  // Unlike runRegisteredAction, which drops a call while another action runs, this one waits for
  // its turn and then executes.
  const arrived = runner.runFreshAction(second)
  gate.release()
  await Promise.all([running, arrived])
  expect(executed.map(({ id }) => id)).toEqual([first.id, second.id])

  // This gate is never released, so the run below never ends and can't be awaited. Only the reset
  // can let the waiting action return.
  gate = createGate()
  void runner.runRegisteredAction(first, 'confirm')
  const late = runner.runFreshAction(second)
  signIn('bob')
  runner.reset()
  await late
  // The three are the first action, the second, and the first again. The second didn't run once
  // more for the new user.
  expect(executed).toHaveLength(3)
})

test('a button that is pressed while the chart loads works once it is there', async () => {
  const { runner } = openRunner()
  isLoading = true
  const running = runner.runRegisteredAction(proposing(), 'confirm')
  // Gives the runner time to reach the executor, so that a count of 0 shows that it really waits
  // for the chart.
  await delay(1)
  const early = executed.length
  isLoading = false
  gate.release()
  await running
  expect({ early, after: executed.length }).toEqual({ early: 0, after: 1 })
})

test("an action that ends after a change of account changes nothing in the next user's panel", async () => {
  const { runner, settled, errors } = openRunner()
  const running = runner.runRegisteredAction(proposing(), 'confirm')
  signIn('bob')
  // The action is still at the gate here. Its completed result arrives after the reset and must
  // neither settle a turn, nor leave an error, nor keep the panel busy.
  runner.reset()
  gate.release()
  await running
  expect({ settled, errors: errors(), busy: runner.store.getState().actionBusy }).toEqual({
    settled: [],
    errors: [],
    busy: null,
  })
})
