/*
 * Checks the signals from the outside, mostly by running whole calculations on made-up bars. The
 * theory group draws price paths through chosen turns, so that the expected points can be worked
 * out by hand. The assisted group takes one long random walk and checks properties that must hold
 * for whatever points it yields, comparing runs on changed prices with one shared baseline. Its
 * last table skips the calculator and hands pairs of altered points straight to the compaction.
 */
import { describe, expect, test } from 'vitest'
import { barsThrough, withPrices, type Turn } from '#analysis/chanlun/bars.testing.ts'
import { ChanLunCalculator } from '#analysis/chanlun/ChanLunCalculator.ts'
import { randomWalk } from '#chart/indicators/engine/randomWalk.testing.ts'
import type { ChanLunResult } from '#packages/core/analysis/chanlun/ChanLunResult.ts'
import type { ChanLunSignal } from '#packages/core/analysis/chanlun/ChanLunSignal.ts'
import { resolveProfile } from './assisted/profiles.ts'
import { compactSignals } from './compactSignals.ts'

const calculator = new ChanLunCalculator()

/** Two falling pivots, at 93..98 and at 72..77, joined by a steep stroke. */
const TWO_PIVOTS: Turn[] = [100, 92, 98, 93, 97, 70, 78, 72, 77]
/**
 * A turn is a price, or a price with the number of bars taken to reach it; a bare price takes 5
 * bars. From 77 this falls about 0.011 per bar, against 0.056 for the stroke from 97 to 70 that
 * enters the second pivot.
 */
const SLOW_LOW: Turn = [60, 20]

/**
 * Points come before divergences, each group in the order of the result. Only divergences have a
 * `category`, so only their texts end in one.
 */
function describeSignals({ buySellPoints, divergences }: ChanLunResult, zhongShuId: number): string[] {
  return [...buySellPoints, ...divergences]
    .filter(({ sourceZhongShuId }) => sourceZhongShuId === zhongShuId)
    .map((signal) => `${signal.type} ${signal.price}${'category' in signal ? ` ${signal.category}` : ''}`)
}

describe('theory', () => {
  // The cases differ in slope, not only in price. The fall from 62 to 59 in 20 bars is flatter
  // than the exit to 60, so it still gives a `2buy`; the fall from 62 to 50 in 5 bars loses about
  // 0.039 per bar and gives none.
  test.each<{ name: string; after: Turn[]; expected: string[] }>([
    { name: 'a steep exit is no turn', after: [[30, 4]], expected: [] },
    { name: 'a flat exit from a trend is', after: [SLOW_LOW], expected: ['1buy 60', 'bottom 60 trend'] },
    {
      name: 'a pullback to the very low holds; the rebound stayed below the pivot',
      after: [SLOW_LOW, 70, 60],
      expected: ['1buy 60', '3sell 70', '2buy 60', 'bottom 60 trend'],
    },
    {
      name: 'a new low counts if it is flatter still',
      after: [SLOW_LOW, 62, [59, 20]],
      expected: ['1buy 60', '3sell 62', '2buy 59', 'bottom 60 trend', 'bottom 59 consolidation'],
    },
    {
      name: 'a steep new low does not',
      after: [SLOW_LOW, 62, 50],
      expected: ['1buy 60', '3sell 62', 'bottom 60 trend'],
    },
  ])('$name', ({ after, expected }) => {
    // Pivots made of strokes are numbered from 0 in the order they are found, so 1 is the lower of
    // the two.
    expect(describeSignals(calculator.calculate(barsThrough([...TWO_PIVOTS, ...after])), 1)).toEqual(expected)
  })

  test('one pivot gives a divergence but no point', () => {
    // The entry from 125 to 90 takes 4 bars and the exit from 98 to 85 takes 20, so the force does
    // drop. Without an earlier pivot above, that makes a consolidation and no `1buy`.
    const result = calculator.calculate(barsThrough([130, 120, [125, 5], [90, 4], 100, 92, 98, [85, 20]]))
    expect(describeSignals(result, result.zhongShus.at(-1)!.id)).toEqual(['bottom 85 consolidation'])
  })

  test('a point says why it stands, and which close took it back', () => {
    const { buySellPoints } = calculator.calculate(barsThrough([...TWO_PIVOTS, SLOW_LOW, 62, 50]))
    // The fall from 62 to 50 loses 2.4 per bar, so its first close is 59.6 on bar 67. That is
    // below 59.94, the level of 60 less its buffer.
    expect(buySellPoints.find(({ type }) => type === '1buy')).toMatchObject({
      index: 61,
      explain: { invalidation: ['跌破一类向上转折低点(60)'], invalidationRules: [{ operator: 'below', price: 60 }] },
      invalidatedAt: { index: 67, price: 59.6 },
    })
  })

  test.each([
    { timeframe: '1w', invalidated: undefined },
    { timeframe: 'constructor', invalidated: true },
  ])('a break 70 bars later, on $timeframe', ({ timeframe, invalidated }) => {
    // The rebound to 62 ends on bar 131 and bar 132 breaks the level. The 60 bars of `1w` end at
    // bar 121, too early to see it; an unknown name gets 240 bars, even one that every object has
    // as a property.
    const { buySellPoints } = calculator.calculate(barsThrough([...TWO_PIVOTS, SLOW_LOW, [62, 70], 50]), { timeframe })
    expect(buySellPoints.find(({ type }) => type === '1buy')!.invalidated).toBe(invalidated)
  })
})

describe('assisted', () => {
  const bars = randomWalk(20_000)
  const assisted = (change: (price: number) => number) =>
    calculator.calculate(withPrices(bars, change), { signalMode: 'assisted' }).buySellPoints
  const places = (points: ChanLunSignal[]) => points.map(({ type, index }) => `${type} ${index}`)
  // The baseline for the tests below, on unchanged prices.
  const points = assisted((price) => price)

  test('finds all six types, each within the profile', () => {
    expect(new Set(points.map(({ type }) => type)).size).toBe(6)
    // Comparing the filtered list with an empty one makes a failure print the offending points.
    expect(points.filter(({ strength, explain }) => strength > 1 || explain.totalScore < 0.5)).toEqual([])
  })

  test('each point has a level that would void it, and none that it has broken itself', () => {
    const isBroken = ({ price, explain }: ChanLunSignal) =>
      explain.invalidationRules.some((rule) => (rule.operator === 'below' ? price < rule.price : price > rule.price))
    expect(points.filter(isBroken)).toEqual([])
    expect(points.every(({ explain }) => explain.invalidation.length > 0)).toBe(true)
  })

  test('a sell is a buy upside down, also below zero', () => {
    const mirrored = places(assisted((price) => -price))
    // Only the side is swapped. Type number, bar and order must match as they are.
    const swapped = mirrored.map((place) => place.replace(/buy|sell/, (side) => (side === 'buy' ? 'sell' : 'buy')))
    expect(swapped).toEqual(places(points))
  })

  test('a very cheap coin gets the type-1 points of a dear one', () => {
    const firsts = (all: ChanLunSignal[]) => places(all).filter((place) => place.startsWith('1'))
    const cheap = firsts(assisted((price) => price * 2e-7))
    // Scaling may shift some points, so four fifths of the baseline have to return with the same
    // type on the same bar.
    expect(cheap.filter((place) => firsts(points).includes(place)).length).toBeGreaterThan(firsts(points).length * 0.8)
  })

  test.each([
    { name: 'a weaker opposite point gives way', later: ['1sell', 15, 0.7], kept: ['2buy 1sell'] },
    { name: 'a clearly stronger one stays', later: ['1sell', 15, 0.73], kept: ['2buy', '1sell'] },
    { name: 'on one side the lower type wins', later: ['1buy', 16, 0.1], kept: ['1buy 2buy'] },
    { name: 'beyond the spacing both stay', later: ['1buy', 17, 0.1], kept: ['2buy', '1buy'] },
  ] as const)('$name', ({ later: [type, index, strength], kept }) => {
    // Both are copies of one real point with `alternates` cleared, so the result depends only on
    // type, distance and strength. The first stands on bar 10: bar 16 still competes with it, bar
    // 17 does not.
    const pair = [
      { ...points[0]!, alternates: undefined, type: '2buy' as const, index: 10, strength: 0.6 },
      { ...points[0]!, alternates: undefined, type, index, strength },
    ]
    const compacted = compactSignals(pair, resolveProfile('balanced'))
    // Each text names the kept point first and then those it displaced, so `2buy 1sell` is one
    // point with one alternate.
    expect(compacted.map((point) => [point, ...(point.alternates ?? [])].map((one) => one.type).join(' '))).toEqual(
      kept,
    )
  })
})
