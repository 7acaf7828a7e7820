/*
 * Checks the rows that tell a player what leaving does, once for a plan that still waits and once
 * for an open trade with two resting orders. Both runs are played through real commands, and the
 * texts are compared in English.
 */
import { expect, test } from 'vitest'
import { t } from '#app/i18n/i18n.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { openTestRun, play, type TestBar } from '#packages/core/training/training.testing.ts'
import type { TrainingPlan } from '#packages/core/training/TrainingRun.ts'
import { trainingSettleSummary } from './trainingSettleSummary.ts'

const BARS: TestBar[] = [
  [10, 10, 10, 10],
  [10, 10.5, 10, 10.5],
]
const plan: TrainingPlan = { side: 'long', entryCents: 950, stopCents: 900, targetCents: 1200, size: 0.5 }

test('whoever leaves a question reads what becomes of the plan, the trade and its orders', async () => {
  await speak('en')
  const waiting = play(openTestRun(BARS), { type: 'set_plan', plan })
  // The advance has to come before the scale orders, since it fills the plan at the next open, 10,
  // and so gives them a position.
  const held = play(
    openTestRun(BARS),
    { type: 'set_plan', plan: { ...plan, entryMode: 'next_open' } },
    { type: 'advance' },
    { type: 'place_scale_order', scale: 'add', priceCents: 980, fraction: 0.25 },
    { type: 'place_scale_order', scale: 'reduce', priceCents: 1100, fraction: 0.5 },
  )
  expect(trainingSettleSummary(waiting, t)).toEqual([
    { label: 'Plan', value: 'Long · Entry 9.50 · Target 12.00 · Stop 9.00', outcome: 'Canceled' },
  ])
  // The change is that of the price, from 10 to 10.5, and not its half for a size of 0.5.
  expect(trainingSettleSummary(held, t)).toMatchObject([
    { label: 'Position', change: { text: '+5.00%', tone: 'up' }, outcome: 'Closed' },
    { label: 'Orders', value: 'Target 12.00 · Stop 9.00 · Add 9.80 · Reduce 11.00', outcome: 'Canceled' },
  ])
  expect(trainingSettleSummary(held, t, 'keep').map(({ outcome }) => outcome)).toEqual(['Kept', 'Kept'])
})
