/*
 * Sends wheel events to an opened chart and reads the outcome from its viewport and host
 * callbacks. The controller merges events until the next frame, so nothing can be checked before
 * `frame()` runs. Expected widths start from candles 8 px wide.
 */
import { expect, test, vi } from 'vitest'
import { openHandledChart } from '#chart/engine/input/hands.testing.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'

failOnLeaks()

const AT = { x: 300, y: 150 }

// Three lines count as 3 × 100/3 = 100 px, a full notch. The glide's two events multiply to 1.1 **
// (0.02 + 0.03), and the spin's 1.1 ** 90 is capped at 2.
test.each([
  { name: 'a notch up', events: [{ deltaY: -100 }], factor: 1.1 },
  { name: 'a notch down, in lines', events: [{ deltaY: 3, deltaMode: 1 }], factor: 1 / 1.1 },
  { name: 'a trackpad’s glide', events: [{ deltaY: -2 }, { deltaY: -3 }], factor: 1.1 ** 0.05 },
  { name: 'a trackpad’s pinch', events: [{ deltaY: -5, ctrlKey: true }], factor: Math.exp(0.05) },
  { name: 'a notch with Ctrl held', events: [{ deltaY: -100, ctrlKey: true }], factor: 1.1 },
  { name: 'a wild spin', events: [{ deltaY: -9000 }], factor: 2 },
])('$name zooms around the pointer', ({ events, factor }) => {
  const { viewport, mouse, frame } = openHandledChart()
  const x = viewport.indexToX(260)
  for (const deltas of events) mouse.wheel({ x, y: 150 }, deltas)
  frame()
  expect(viewport.getCandleWidth()).toBeCloseTo(8 * factor, 6)
  expect(viewport.indexToX(260)).toBeCloseTo(x, 6)
})

test('zooming in and out alike brings back the same bars at the same places', () => {
  const { viewport, mouse, frame } = openHandledChart()
  const before = [viewport.getStartIndex(), viewport.getEndIndex(), viewport.indexToX(250)]
  // The deltas sum to zero in a different order, so the factors multiply to 1. None reaches the
  // cap, which would break this.
  for (const deltaY of [-100, -37, -120, 100, 120, 37]) {
    mouse.wheel(AT, { deltaY })
    frame()
  }
  const after = [viewport.getStartIndex(), viewport.getEndIndex(), viewport.indexToX(250)]
  expect(after).toEqual(before.map((value) => expect.closeTo(value, 6)))
})

test('a zoom ends when the wheel rests, and reports its range once more', () => {
  const onViewportChange = vi.fn()
  const { viewport, mouse, frame, clock } = openHandledChart({ onViewportChange })
  mouse.wheel(AT, { deltaY: -100 })
  frame()
  expect({ isZooming: viewport.isZoomGesture(), changes: onViewportChange.mock.calls.length }).toEqual({
    isZooming: true,
    changes: 1,
  })
  // This outlasts the 160 ms pause, so the timer ends the gesture and forces the second report.
  clock.advance(1000)
  expect({ isZooming: viewport.isZoomGesture(), changes: onViewportChange.mock.calls.length }).toEqual({
    isZooming: false,
    changes: 2,
  })
})

// The threshold applies to each event, not to the sum: 0.4 px is dropped 80 times, while 80 ×
// 0.625 = 50 px moves five bars.
test.each([
  { deltaX: -0.4, bars: 0 },
  { deltaX: -0.625, bars: 5 },
])('80 sideways events of $deltaX px scroll by $bars bars', ({ deltaX, bars }) => {
  const { viewport, mouse, frame } = openHandledChart()
  const start = viewport.getStartIndex()
  for (let i = 0; i < 80; i++) mouse.wheel(AT, { deltaX })
  frame()
  expect({ movedBars: start - viewport.getStartIndex(), candleWidth: viewport.getCandleWidth() }).toEqual({
    movedBars: bars,
    candleWidth: 8,
  })
})

test('a swipe against the oldest bar asks again for earlier ones', () => {
  const onLoadMore = vi.fn(() => false)
  const { mouse, frame, clock } = openHandledChart({ onLoadMore })
  // The first swipe runs into the oldest bar. The second cannot move the window, yet must still
  // ask.
  for (const deltaX of [-9000, -100]) {
    clock.advance(100)
    mouse.wheel(AT, { deltaX })
    frame()
  }
  expect(onLoadMore).toHaveBeenCalledTimes(2)
})
