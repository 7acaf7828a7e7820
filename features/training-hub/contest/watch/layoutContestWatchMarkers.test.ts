/*
 * Checks the placement of trades and of the start line on a made-up chart with round numbers, so
 * that each expected pixel can be worked out by hand.
 */
import { expect, test } from 'vitest'
import { layoutContestWatchMarkers } from './layoutContestWatchMarkers.ts'
import type { ContestWatchMarker } from './useContestWatchStore.ts'

const AREA = { left: 0, right: 100, top: 0, bottom: 200 }
/** Ten bars, 10 px apart, each a time unit long. A price of 1 lies at 1 px. */
const VIEW = {
  // Bar 4 has its middle at 45.
  xOfBar: (index: number) => 5 + 10 * index,
  priceToY: (price: number) => price,
  getAllCandles: () => ({
    time: Float64Array.from({ length: 10 }, (_, index) => index),
    high: new Float32Array(10).fill(80),
    low: new Float32Array(10).fill(120),
    length: 10,
  }),
} as unknown as Parameters<typeof layoutContestWatchMarkers>[0]

function layout(trades: Partial<ContestWatchMarker>[], startDay: string | null = null) {
  return layoutContestWatchMarkers(VIEW, AREA, {
    markers: trades.map(
      (trade, index) => ({ id: String(index), side: 'buy', price: 100, ...trade }) as ContestWatchMarker,
    ),
    labelOf: () => 'Buy',
    widthOf: () => 30,
    startDay,
    // With ten bars the number has one digit, so the names sort as text in the order of time.
    dayOf: (time) => `day ${time}`,
  })
}

test('trades of one side on one bar are stacked away from it', () => {
  // The low lies at 120, so the first buy points at 124 and the next one 34 further down. The sell
  // starts from the high: 80 - 4 = 76.
  const { markers } = layout([{ time: 4 }, { time: 4.5 }, { time: 4, side: 'sell' }])
  expect(markers.map(({ tipY }) => tipY)).toEqual([124, 124 + 34, 76])
})

test('a trade after the last bar is not drawn, and a label stays within the plot', () => {
  // Centered on 95, the label of 40 would begin at 75 and leave the plot, so it moves back to 60.
  const { markers } = layout([{ time: 10.5 }, { time: 9.5 }])
  expect(markers).toMatchObject([{ id: '1', x: 95, labelX: 60, labelWidth: 40 }])
})

test.each([
  ['day 3', 30],
  ['day 0', null],
  ['day 99', null],
])('the line before %s stands at %s', (startDay, x) => {
  expect(layout([], startDay).startLineX).toBe(x)
})
