/*
 * Plays short rounds of made-up bars and checks which outcome or explanation is chosen for them.
 * Each case opens a run, applies its actions in order through play and compares only the listed
 * parts of the result.
 */
import { expect, test } from 'vitest'
import { describeTrainingOutcome, explainLastFill } from './describeTrainingOutcome.ts'
import { openTestRun, play, type TestBar } from './training.testing.ts'

/**
 * Prices here are in hundredths, so 1000 shows as 10.00, while the test bars are written in whole
 * units.
 */
const plan = { side: 'long', entryCents: 1000, stopCents: 900, targetCents: 1100 } as const
const setPlan = { type: 'set_plan', plan } as const
const advance = { type: 'advance' } as const
const CALM: TestBar = [10, 10.2, 9.9, 10]

test.each<[string, TestBar[], object[], object]>([
  ['nothing planned', [CALM, CALM], [], { kind: 'planning' }],
  [
    'an order that waits',
    [[10.5, 10.5, 10.5, 10.5], CALM],
    [setPlan],
    { kind: 'waiting_entry', detail: { values: { entry: '10.00' } } },
  ],
  ['a stop', [CALM, [10, 10, 8, 8]], [setPlan, advance], { kind: 'stop' }],
  ['an order given up', [CALM, CALM], [setPlan, { type: 'finish' }], { kind: 'abandoned' }],
  ['bars that run out', [CALM, CALM], [setPlan, advance, advance], { kind: 'open_end' }],
])('%s is described', (_name, bars, actions, expected) => {
  expect(describeTrainingOutcome(play(openTestRun(bars), ...(actions as never[])))).toMatchObject(expected)
})

test('an exit that was held back is explained with the moment at which it came due', () => {
  // The exit comes due on the third bar but is held back there. The fourth opens at 8.50, so the
  // deferred exit fills at that price and not at the planned 9.00.
  const run = play(openTestRun([CALM, CALM, -9, [8.5, 8.6, 8.4, 8.5]]), setPlan, advance, advance)
  const dateOf = (time: number) => `day ${time / 86_400_000}`
  expect(explainLastFill(run, dateOf)).toMatchObject({ key: 'miscUi.training.explain.limitPending' })
  expect(explainLastFill(play(run, advance), dateOf)).toMatchObject({
    key: 'miscUi.training.explain.limitDeferred',
    values: { triggerDate: 'day 3', date: 'day 4', plan: '9.00', actual: '8.50' },
  })
})
