/*
 * Drives the calculator with made-up bars and checks the zones that come out. A test states its
 * bars as stretches of constant return and volume, which `zonesOf` chains into one price path and
 * runs through a fresh calculator. Zone borders therefore follow from the stretch lengths, and
 * scores can be worked out by hand.
 */
import { expect, test } from 'vitest'
import { barsOf } from '#chart/indicators/calculators/bars.testing.ts'
import { buildMainForceDetails, type MainForceParams } from '#packages/core/analysis/MainForceResult.ts'
import type { Column } from '#packages/core/bars/BarColumns.ts'
import { MainForceCalculator } from './MainForceCalculator.ts'

/** So many bars, each with this return and this volume. */
type Stretch = [bars: number, change: number, volume: number]

const DECLINE: Stretch = [60, -0.005, 1000]
const QUIET_BASE: Stretch = [20, 0.001, 500]
const RALLY: Stretch = [8, 0.04, 1500]
/**
 * Bars 0 to 59, 60 to 79, 80 to 87 and 88 to 93, which makes 94 in all.
 */
const CYCLE: Stretch[] = [DECLINE, QUIET_BASE, RALLY, [6, -0.004, 4000]]

function zonesOf(stretches: Stretch[], params?: Partial<MainForceParams>, turnoverRate?: Column) {
  // The price runs on from one stretch to the next. It starts so low that the expected prices
  // below need eight decimals.
  let close = 0.00002
  const rows = stretches.flatMap(([count, change, volume]) =>
    Array.from({ length: count }, () => {
      const open = close
      close *= 1 + change
      // High and low are the ends of the body, so no bar has a shadow. `isSpike` stays false and
      // no probe phase can arise.
      return { open, close, high: Math.max(open, close), low: Math.min(open, close), volume }
    }),
  )
  return new MainForceCalculator().calculate(barsOf(rows), params, turnoverRate).zones
}

test('a quiet base, a rise on volume and a stall on more are three phases', () => {
  expect(zonesOf(CYCLE)).toMatchObject([
    { action: 'accumulation', startIndex: 60, endIndex: 79 },
    { action: 'rally', startIndex: 80, endIndex: 87 },
    { action: 'distribution', startIndex: 88, endIndex: 93 },
  ])
  // The three phases score 70, 77 and 73, so a threshold of 75 leaves the rally alone.
  expect(zonesOf(CYCLE, { scoreThreshold: 75 }).map(({ action }) => action)).toEqual(['rally'])
})

test('a pullback on thin volume during a rally is a shakeout', () => {
  // The four slow bars bring the pullback to five bars. A phase of one or two would be dropped.
  const zones = zonesOf([DECLINE, QUIET_BASE, RALLY, [1, -0.03, 300], [4, -0.003, 300], RALLY])
  expect(zones.map(({ action }) => action)).toEqual(['accumulation', 'rally', 'shakeout', 'rally'])
})

test('a zone fades to half its score with age, while its lines keep the grade that it earned', () => {
  const rallyAfter = (bars: number) => zonesOf([...CYCLE, [bars, 0, 4000]]).find(({ action }) => action === 'rally')!
  const { score } = rallyAfter(0)
  // The rally ends at bar 87 with 77 points. With 20 more bars it is 26 bars old, one step of
  // decay, which gives 73. With 400 more it is at the floor, which gives 39.
  expect([20, 400].map((bars) => rallyAfter(bars).score)).toEqual([Math.round(0.95 * score), Math.round(0.5 * score)])
  expect(rallyAfter(400)).toMatchObject({ confidence: 'low', figures: { confidence: 'medium' } })
})

test('turnover rates add to the score and to the lines, whose prices take the caller’s format', () => {
  const [without] = zonesOf(CYCLE)
  const [withRates] = zonesOf(CYCLE, {}, new Float64Array(94).fill(1))
  const linesOf = (zone: typeof without) =>
    buildMainForceDetails(
      zone!,
      (_, params) => Object.values(params ?? {}).join(' '),
      (price) => price.toFixed(8),
    )
  // A mean rate of 1 is below the 1.5 of the best turnover tier of an accumulation, which is worth
  // 10 points.
  expect(withRates!.score - without!.score).toBe(10)
  expect(linesOf(without).slice(1)).toEqual(['20 0.50', '0.00001482 0.00001510 1.92'])
  expect(linesOf(withRates)[2]).toBe('1.00 20.0')
})

// Equal prices put the position at 0.5 and missing volume puts the volume ratio at 1. Either value
// keeps the state machine idle.
test.each<{ name: string; stretches: Stretch[] }>([
  { name: 'too few bars', stretches: [DECLINE, [9, 0.001, 500]] },
  { name: 'equal prices', stretches: [[200, 0, 1000]] },
  { name: 'no volume', stretches: CYCLE.map(([bars, change]) => [bars, change, 0]) },
])('$name give no zones', ({ stretches }) => {
  expect(zonesOf(stretches)).toEqual([])
})
