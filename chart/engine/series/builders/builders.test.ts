/*
 * Checks how bars turn into range, line break, kagi and point and figure elements, and into
 * average true range and heikin-ashi values. The first tests feed short hand-made price lists to
 * full builds and compare the results with literals. The last group drives one long-lived series
 * through ticks, new bars and prepended history, and expects it to equal a build from scratch at
 * each check. A wrong rule therefore shows in the literals, and a wrong resume in the last group.
 */
import { describe, expect, test } from 'vitest'
import { ChartBars } from '#chart/engine/bars/ChartBars.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { computeAverageTrueRange } from '#chart/engine/series/derived/averageTrueRange.ts'
import { candlesAt, type BarPrices } from '#chart/engine/series/derived/derivedBars.testing.ts'
import {
  buildElements,
  ELEMENT_CAP,
  ElementSeries,
  type ElementBuilder,
} from '#chart/engine/series/derived/ElementSeries.ts'
import {
  buildPointFigureColumns,
  POINT_FIGURE_BUILDER,
} from '#chart/engine/series/point-figure/buildPointFigureColumns.ts'
import { defaultSeriesOptions } from '#chart/engine/series/seriesOptions.ts'
import { toBarColumns } from '#packages/core/bars/BarColumns.ts'
import { buildKagiSegments, KAGI_BUILDER } from './buildKagiSegments.ts'
import { buildLineBreakBars, LINE_BREAK_BUILDER } from './buildLineBreakBars.ts'
import { buildRangeBars, RANGE_BUILDER } from './buildRangeBars.ts'
import { RENKO_BUILDER } from './buildRenkoBricks.ts'
import { HeikinAshiSeries } from './HeikinAshiSeries.ts'

const barsAt = (...prices: BarPrices[]) => toBarColumns(candlesAt(prices))

test('the average true range is a mean while its period fills, then smoothed, and passes over holes', () => {
  const bars = barsAt(NaN, [10, 11, 9, 10], [13, 14, 13, 14], NaN, [14, 15, 14, 15])
  // The period of 2.7 is floored to 2. The first true range is 2 and the next is 4, from the high
  // of 14 down to the previous close of 10, so the mean is 3. The last bar compares with the close
  // of 14 before the hole, has a true range of 1 and gives (3 + 1) / 2 = 2.
  expect([...computeAverageTrueRange(bars, 2.7)]).toEqual([0, 2, 3, 3, 2])
})

describe('range bars', () => {
  test('go up first, then down, and reach at most one range beyond their bodies', () => {
    // The first bar counts as a rise from 10 to 13 and then a fall to 11. The first body ends at
    // 11, so its high stops at 12 although the bar went to 13.5, while the second body's low is
    // the bar's own 10.5.
    const built = buildRangeBars(barsAt([10, 13.5, 10.5, 11], 12.2), { mode: 'fixed', rangeSize: 1 })
    expect(built.map(({ open, high, low, close, provisional }) => [open, high, low, close, provisional])).toEqual([
      [10, 12, 10, 11, false],
      [11, 13, 10.5, 12, false],
      [12, 13.5, 11, 13, false],
      [13, 13.5, 11, 12, false],
      [12, 13, 10.5, 11, false],
      [11, 12.2, 11, 12, true],
    ])
  })

  test('keep the newest when a tiny size makes billions', () => {
    // Steps of a millionth over 10,000 up and 5,000 down make fifteen billion range bars, so a
    // build that listed them all could not finish.
    const built = buildRangeBars(barsAt(60_000, 70_000, 65_000), { mode: 'fixed', rangeSize: 1e-6 })
    expect(built).toHaveLength(ELEMENT_CAP)
    // Four digits allow an error below 0.00005, so the position must not drift over the billions
    // of steps.
    expect(built.at(-1)!.close).toBeCloseTo(65_000, 4)
  })
})

test('a line is added only by a close beyond the last lines', () => {
  // After 14 the last three lines reach down to 11. The closes 11.5 and 11 are not below that, but
  // 10.5 is, and its line starts at 13, where the line before it opened. The 13.9 adds nothing
  // because the last three lines still reach up to 14.
  const lines = buildLineBreakBars(barsAt([10, 11, 10, 11], 12, 13, 14, 11.5, 11, 10.5, 13.9), { count: 3 })
  expect(lines.map(({ isUp, open, close, sourceIndex }) => [isUp, open, close, sourceIndex])).toEqual([
    [true, 10, 11, 0],
    [true, 11, 12, 1],
    [true, 12, 13, 2],
    [true, 13, 14, 3],
    [false, 13, 10.5, 6],
  ])
})

describe('kagi', () => {
  test('turns after the reversal amount, and marks what passes a shoulder or a waist', () => {
    const bars = barsAt(10, 11, 12, 15, 14, 13, 15, 9)
    const segments = buildKagiSegments(bars, { reversalMode: 'absolute', reversalAbsolute: 2 })
    // The values are compared in the order in which a segment's properties are created. The fall
    // from 15 to 14 is too small, so the first segment ends with bar 5 at 13. The third only
    // equals the earlier peak of 15 and keeps both flags false, while the last falls through the
    // low of 13.
    expect(segments.map((segment) => Object.values(segment))).toEqual([
      [1, 10, 15, 0, 5, true, false],
      [-1, 15, 13, 5, 6, false, false],
      [1, 13, 15, 6, 7, false, false],
      [-1, 15, 9, 7, 7, true, true],
    ])
  })

  // The negative price matters because a percentage taken with its sign would be a negative
  // threshold, which any move would pass.
  test.each([100, -100])('has no segment while closes stay within a percent of %d', (price) => {
    expect(buildKagiSegments(barsAt(price, price + 0.9, price - 0.9))).toEqual([])
  })
})

describe('point and figure', () => {
  const columnsOf = (boxSize: number, prices: BarPrices[]) =>
    buildPointFigureColumns(toBarColumns(candlesAt(prices)), { autoBoxSize: false, boxSize }).map(
      ({ type, startRow, endRow, endSourceIndex }) => `${type} ${startRow}-${endRow} @${endSourceIndex}`,
    )

  // With boxes of 1, the fall from 15 to 12 is three rows and starts a new column one row lower,
  // at 14. In the boundary case 1.15 / 0.05 comes out just below 23 in floating point, so plain
  // flooring would give row 22.
  test.each([
    { name: 'a series that never moves is one X', size: 1, prices: [10, 10.5], columns: ['X 10-10 @1'] },
    { name: 'two boxes do not reverse', size: 1, prices: [10, 15, 13], columns: ['X 10-15 @2'] },
    { name: 'three do', size: 1, prices: [10, 15, 12, 11, 14], columns: ['X 10-15 @2', 'O 14-11 @4', 'X 12-14 @4'] },
    { name: 'a price on a boundary has the row above', size: 0.05, prices: [1, 1.15], columns: ['X 20-23 @1'] },
    { name: 'a bar adds 500 rows at most', size: 1, prices: [9000, 10], columns: ['O 9000-8500 @1'] },
  ])('$name', ({ size, prices, columns }) => expect(columnsOf(size, prices)).toEqual(columns))

  // Each bar after the first two turns the column, which makes 5999 columns, and the oldest 999
  // are dropped.
  test('keeps the newest columns', () => {
    const columns = columnsOf(
      1,
      Array.from({ length: 6000 }, (_, i) => (i % 2 ? 20 : 10)),
    )
    expect({ count: columns.length, last: columns.at(-1) }).toEqual({ count: 5000, last: 'X 11-20 @5999' })
  })
})

test('heikin-ashi starts at the first valid bar, and an invalid one repeats the values before it', () => {
  const series = new HeikinAshiSeries()
  series.sync(new ChartBars(candlesAt([0, [10, 14, 8, 12], [12, 9, 13, 12], [12, 16, 12, 16], 20])))
  // The zero price and the bar whose high of 9 is below its low of 13 are invalid. The fourth bar
  // opens at (11 + 11) / 2 = 11 and closes at (12 + 16 + 12 + 16) / 4 = 14, so the fifth opens at
  // (11 + 14) / 2 = 12.5.
  expect([...series.haOpen.subarray(0, 5)]).toEqual([NaN, 11, 11, 11, 12.5])
  expect([...series.haClose.subarray(0, 5)]).toEqual([NaN, 11, 11, 14, 20])
})

describe('a living series equals a full build', () => {
  /** Ticks that overshoot and come back, new bars, and older bars in front. */
  function live(check: (bars: ChartBars) => void): void {
    const candles = generateBars({ count: 160, volatility: 0.01 })
    const bars = new ChartBars()
    // Without bars the last index is -1, and a series has to accept that too.
    check(bars)
    for (const candle of candles.slice(20)) {
      bars.append({ ...candle, high: candle.high + 4, close: candle.high + 4 })
      check(bars)
      bars.updateLast(candle)
      // Not after each, so that a bar's last tick and the next bar also come in one frame.
      if (bars.length % 2) check(bars)
    }
    // Older bars in front shift each index, so nothing that was kept from before may be reused.
    bars.prepend(candles.slice(0, 20))
    check(bars)
  }

  const { renko, range, lineBreak, kagi } = defaultSeriesOptions()
  test.each<[string, ElementBuilder<never, unknown>, unknown]>([
    ['renko', RENKO_BUILDER, renko],
    ['range', RANGE_BUILDER, range],
    ['line break', LINE_BREAK_BUILDER, lineBreak],
    ['kagi', KAGI_BUILDER, kagi],
    ['point and figure', POINT_FIGURE_BUILDER, { boxSize: 0.5, reversalBoxes: 3 }],
  ])('%s', (_, builder: ElementBuilder<unknown, unknown>, options) => {
    let steps = 0
    // Only the living series counts its steps, since the full builds below use the plain builder.
    const series = new ElementSeries({ ...builder, step: (...given) => (steps++, builder.step(...given)) })
    live((bars) => {
      // The same options object is passed each time, because a new one would make the series start
      // over.
      series.sync(bars, options, bars.length - 1)
      expect(series.slice()).toEqual(buildElements(builder, bars, options))
    })
    expect(series.length).toBeGreaterThan(10)
    // The 210 checks before the prepend cost one step each, settling bars costs 139 more, and the
    // rebuild after it 160, so 509 in all. Rebuilding at each check would take about 15,000.
    expect(steps).toBeLessThan(4 * 160)
  })

  test('heikin-ashi', () => {
    const series = new HeikinAshiSeries()
    live((bars) => {
      const full = new HeikinAshiSeries()
      for (const each of [series, full]) each.sync(bars)
      for (const name of ['haOpen', 'haClose'] as const)
        expect(series[name].subarray(0, bars.length)).toEqual(full[name].subarray(0, bars.length))
    })
  })
})
