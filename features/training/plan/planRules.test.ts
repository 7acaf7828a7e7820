/*
 * Exercises the plan rules the way the chart uses them: dragging one line of a whole plan, and
 * filling an empty plan click by click.
 */
import { expect, test } from 'vitest'
import { openTestRun } from '#packages/core/training/training.testing.ts'
import {
  clampToWall,
  lineBounds,
  lineConflicts,
  NO_PRICES,
  nextMissingKind,
  planOf,
  rewardToRisk,
  sideOfPrices,
  targetForRatio,
} from './planRules.ts'

const run = openTestRun([
  [10, 10, 10, 10],
  [10, 10, 10, 10],
])
const KINDS = ['entry', 'stop', 'target'] as const

test.each([
  { side: 'long', prices: { entry: 1000, stop: 950, target: 1100 } },
  { side: 'short', prices: { entry: 1000, stop: 1060, target: 900 } },
] as const)('however the lines of a $side plan are dragged, it stays one', ({ side, prices }) => {
  for (const kind of KINDS) {
    // The wanted prices lie on, between and far beyond the plan's lines. Dragging the long entry
    // to 5000 stops at 1099, one below the target.
    for (const wanted of [1, 900, 950, 1000, 1001, 1060, 1100, 5000]) {
      const dragged = { ...prices, [kind]: clampToWall(wanted, lineBounds(run, side, prices, kind)) }
      expect(lineConflicts(side, dragged), `${kind} to ${wanted}`).toEqual({})
      expect(sideOfPrices(dragged)).toBe(side)
    }
  }
  // The long plan risks 50 to win 100, so its ratio of 2 leads back to 1000 + 2 × 50 = 1100.
  expect(targetForRatio(prices, side, rewardToRisk(prices)!)).toBe(prices.target)
})

test('clicks on the chart make a plan whole, and a target without room is none', () => {
  const inputs = { side: 'long', entryMode: 'price', openSize: 0.5, ...NO_PRICES } as const
  const given = { entry: 1000, stop: 950, target: 1100 }
  const picked: string[] = []
  let prices = NO_PRICES
  for (let kind = nextMissingKind(prices, 'price'); kind; kind = nextMissingKind(prices, 'price')) {
    // A plan is null for as long as a price is missing, so this holds on each pass.
    expect(planOf({ ...inputs, ...prices })).toBeNull()
    picked.push(kind)
    prices = { ...prices, [kind]: given[kind] }
  }
  expect(picked).toEqual(KINDS)
  expect(planOf({ ...inputs, ...prices })).toMatchObject({ entryCents: 1000, stopCents: 950, targetCents: 1100 })
  // A short with a risk of 60 would need 100 − 120 = −20, which is no price.
  expect(targetForRatio({ ...NO_PRICES, entry: 100, stop: 160 }, 'short', 2)).toBeNull()
})
