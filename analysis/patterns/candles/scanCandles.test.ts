/*
 * Checks the candle scan on small drawn series and on a random walk. The drawn tests use
 * `afterDecline` to put the bars under test behind a steady fall, and read what `scan` returns at
 * the small scale. The same bars turned upside down have to give the bearish twin of each shape.
 * The random walk covers what a few drawn bars cannot: signals stay apart, and finding one does
 * not depend on later bars.
 */
import { expect, test } from 'vitest'
import { createScanContext, mirrorContext } from '#analysis/patterns/scan/ScanContext.ts'
import { barsOf } from '#chart/indicators/calculators/bars.testing.ts'
import { randomWalk } from '#chart/indicators/engine/randomWalk.testing.ts'
import { sliceBars, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import { scanCandles } from './scanCandles.ts'

/** Open, high, low and close. */
type Row = number[]

/**
 * The low of 98.5 undercuts the lowest low of the lead, 99.75, so the bar stands at the end of the
 * move.
 */
const HAMMER = [99.7, 100.05, 98.5, 100]

const scan = (bars: BarColumns) => scanCandles(createScanContext(bars, true), 'small')

/** Twenty bars with an ATR of 1 that fall to 100 by `step` each, and then the rows. */
function afterDecline(rows: Row[], step = 0.5): BarColumns {
  // With a step of 0.5 the closes run from 109.5 down to 100. Each bar opens at the close before
  // it and spans 0.75 + 0.25 = 1, so there are no gaps to widen the true range.
  const lead = Array.from({ length: 20 }, (_, i) => 100 + (19 - i) * step).map((to) => [
    to + step,
    to + 0.75,
    to - 0.25,
    to,
  ])
  return barsOf([...lead, ...rows].map(([open, high, low, close]) => ({ open, high, low, close })))
}

// oxfmt-ignore
test.each([
  ['morning_star', 'evening_star', [[100, 100, 98.9, 99], [98.9, 99, 98.6, 98.8], [99, 99.8, 99, 99.7]]],
  ['three_white_soldiers', 'three_black_crows', [[99.5, 100.2, 99.4, 100.1], [100, 100.8, 100, 100.7], [100.6, 101.4, 100.6, 101.3]]],
  ['bullish_engulfing', 'bearish_engulfing', [[99.8, 100.9, 99.7, 100.8]]],
  ['piercing_line', 'dark_cloud_cover', [[100, 100, 98.9, 99], [98.8, 99.8, 98.7, 99.7]]],
  ['bullish_harami', 'bearish_harami', [[100, 100, 98.4, 98.5], [98.8, 99.2, 98.7, 99.1]]],
  ['hammer', 'shooting_star', [HAMMER]],
  ['inverted_hammer', 'hanging_man', [[99.5, 101, 99.45, 99.8]]],
  ['doji_bottom', 'doji_top', [[99.8, 100.3, 99.3, 99.82]]],
])('finds a %s after a decline, and upside down a %s', (bullish, bearish, rows) => {
  const bars = afterDecline(rows)
  const upsideDown = mirrorContext(createScanContext(bars, true))
  // Matching an array compares its length too, so the bars of a longer shape must not yield a
  // shorter signal on the way.
  expect(scan(bars)).toMatchObject([{ pattern: bullish, direction: 'bullish', context: 'after_decline' }])
  expect(scan(upsideDown)).toMatchObject([{ pattern: bearish, direction: 'bearish', context: 'after_advance' }])
})

test('a shape without a trend before it is no signal', () => {
  // Without a step the highest high is 100.75, only 1.05 above the hammer's open of 99.7, where
  // the small scale asks for 2.5 ATR.
  expect(scan(afterDecline([HAMMER], 0))).toEqual([])
})

test.each([
  { closes: [99.9, 99.9], state: 'pending' },
  { closes: [99.9, 100.1], state: 'confirmed' },
  { closes: [98.4, 101], state: 'failed' },
  { closes: [99.9, 99.9, 99.9, 101], state: 'expired' },
])('a hammer followed by $closes is $state', ({ closes, state }) => {
  // A close of 98.4 is below the hammer's low of 98.5 and settles the matter, so the 101 after it
  // changes nothing. In the last case 101 comes on the fourth bar, one bar after the signal
  // expired.
  const bars = afterDecline([HAMMER, ...closes.map((close) => [close, close, close, close])])
  expect(scan(bars)[0]).toMatchObject({ pattern: 'hammer', state })
})

test('signals share no bar, and each is known at its last bar', () => {
  const bars = randomWalk(2000)
  const signals = scan(bars)
  const times = signals.flatMap((signal) => signal.bars)
  expect(signals.length).toBeGreaterThan(20)
  expect(new Set(times).size).toBe(times.length)
  // Only the identifier is compared, because a series cut right after the signal leaves it
  // pending.
  for (const { id, endIndex } of signals) expect(scan(sliceBars(bars, 0, endIndex + 1)).at(-1)?.id).toBe(id)
})
