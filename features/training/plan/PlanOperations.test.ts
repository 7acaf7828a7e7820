import { expect, test } from 'vitest'
import { createStore } from 'zustand'
import type { TrainingDock } from '#features/training/dock/TrainingDock.ts'
import { openTestPage } from '#services/page.testing.ts'
import { PlanOperations } from './PlanOperations.ts'

test('a typed price answers what the chart asks for, and the next click sets the next price', async () => {
  await openTestPage()
  const dock = {
    view: createStore(() => ({ activeRun: null })),
    run: null,
    playback: { hold() {}, release() {}, isPlaying: false },
    say() {},
  }
  const plan = new PlanOperations(dock as unknown as TrainingDock)
  plan.chooseTradeStyle('plan')
  const asked = () => plan.view.getState().pickMode
  expect(asked()).toBe('entry')
  plan.setPrice('entry', 1000)
  expect(asked()).toBe('stop')
  plan.setPrice('entry', 1010)
  expect(asked()).toBe('stop')
  plan.setPrice('stop', 950)
  plan.setPrice('target', 1100)
  expect({ asked: asked(), side: plan.view.getState().side }).toEqual({ asked: null, side: 'long' })
})
