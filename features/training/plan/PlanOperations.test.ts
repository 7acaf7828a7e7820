/*
 * Tests how PlanOperations collects typed prices and follows the run of its dock, using a
 * hand-made dock.
 */
import { beforeEach, expect, test } from 'vitest'
import { createStore } from 'zustand'
import type { TrainingDock } from '#features/training/dock/TrainingDock.ts'
import { openTestRun, play } from '#packages/core/training/training.testing.ts'
import type { TrainingRun } from '#packages/core/training/TrainingRun.ts'
import { openTestPage } from '#services/page.testing.ts'
import { PlanOperations } from './PlanOperations.ts'

/**
 * Both run and the subscription read the same store, so setting activeRun is enough to drive the
 * plan. It has no command methods: without an active run, sendPlan stops before needing one.
 */
const dock = {
  view: createStore<{ activeRun: TrainingRun | null }>(() => ({ activeRun: null })),
  get run() {
    return this.view.getState().activeRun
  },
  playback: { hold() {}, release() {}, isPlaying: false },
  say() {},
}
let plan: PlanOperations

beforeEach(async () => {
  await openTestPage()
  dock.view.setState({ activeRun: null })
  plan = new PlanOperations(dock as unknown as TrainingDock)
  // Vitest runs a function returned from beforeEach as the cleanup after the test.
  return () => plan.dispose()
})

test('a typed price answers what the chart asks for, and the next click sets the next price', () => {
  plan.chooseTradeStyle('plan')
  const asked = () => plan.view.getState().pickMode
  expect(asked()).toBe('entry')
  plan.setPrice('entry', 1000)
  expect(asked()).toBe('stop')
  // The entry is no longer the price asked for, so changing it leaves the question for the stop
  // open.
  plan.setPrice('entry', 1010)
  expect(asked()).toBe('stop')
  plan.setPrice('stop', 950)
  plan.setPrice('target', 1100)
  expect({ asked: asked(), side: plan.view.getState().side }).toEqual({ asked: null, side: 'long' })
})

test('the lines of a plan that never filled go with its round', () => {
  const levels = { side: 'long', entryCents: 900, stopCents: 850, targetCents: 1100 } as const
  const waiting = play(openTestRun([10, 10].map((price) => [price, price, price, price])), {
    type: 'set_plan',
    plan: levels,
  })
  dock.view.setState({ activeRun: waiting })
  expect(plan.shown().prices).toEqual({ entry: 900, stop: 850, target: 1100 })
  // Finishing an active run resets the inputs, which is where the prices shown without a position
  // come from.
  dock.view.setState({ activeRun: play(waiting, { type: 'finish' }) })
  expect(plan.shown().prices).toEqual({ entry: null, stop: null, target: null })
})
