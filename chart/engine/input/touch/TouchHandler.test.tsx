/*
 * Plays whole touches on a chart and checks which gesture comes of them: a pan, an axis drag, a
 * pinch, a long press, a tap or a double tap. Time and frames advance by hand, so limits can be
 * tested to the millisecond. The points given to `down`, `move` and `up` are the fingers on the
 * screen after the event, so `up` without any lifts the last one. `TOUCHES` puts the same four
 * gestures through two interruptions, a second finger and a cancel by the system.
 */
import { expect, test, vi } from 'vitest'
import { openHandledChart, type HandledChart } from '#chart/engine/input/hands.testing.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'

failOnLeaks()

const at = (x: number, y = 150) => ({ x, y })

function open({ mobile = true } = {}) {
  const host = { onPanEnd: vi.fn(), onChartBodyDoubleClick: vi.fn(), onFeedbackCue: vi.fn() }
  return { ...openHandledChart({ ...host, mobile }), ...host }
}

test('a finger pans from where it landed once it has moved, coasts, and is stopped by the next one', () => {
  const { chart, viewport, fingers, frame, settle, onPanEnd } = open()
  // The bar under the finger as it lands must be under it again at 360, so the first few px, which
  // do not yet pan, are not lost.
  const held = viewport.xToIndex(300)
  fingers.down(at(300))
  fingers.move(at(304))
  expect(chart.isUserDragging()).toBe(false)
  for (const x of [306, 330, 360]) fingers.move(at(x))
  expect({ isDragging: chart.isUserDragging(), index: viewport.xToIndex(360) }).toEqual({
    isDragging: true,
    index: held,
  })
  expect(fingers.up().defaultPrevented).toBe(true)
  frame()
  frame()
  const stopped = viewport.xToIndex(360)
  // The bars coast on to the right, which brings an earlier one to the same x.
  expect(stopped).toBeLessThan(held)
  fingers.down(at(300))
  settle()
  expect(viewport.xToIndex(360)).toBe(stopped)
  expect(onPanEnd).toHaveBeenCalledOnce()
})

test('a finger on the price axis scales the prices and never pans', () => {
  const { chart, viewport, fingers, settle, onPanEnd } = open()
  const start = viewport.getStartIndex()
  fingers.down(at(770))
  // The finger goes 30 px left for every 10 px down, yet the start index must not change.
  for (const step of [1, 2, 3]) fingers.move(at(770 - 30 * step, 150 + 10 * step))
  fingers.up()
  settle()
  expect({
    isAutoScale: chart.isPriceAutoScale(),
    startIndex: viewport.getStartIndex(),
    pansEnded: onPanEnd.mock.calls.length,
  }).toEqual({ isAutoScale: false, startIndex: start, pansEnded: 1 })
})

test('a pinch keeps its bar between the fingers, ignores a third, and its last finger reports the end and is no tap', () => {
  const { viewport, fingers, frame, onPanEnd, onChartBodyDoubleClick } = open()
  const x = viewport.indexToX(260)
  fingers.down(at(x - 50))
  fingers.down(at(x - 50), at(x + 50))
  // Together the two moves widen the spread from 100 to 125 px and shift the centre by 50. Only
  // the frame shows it: the candle width goes from 8 to 8 × 1.25 = 10, and bar 260 moves to x +
  // 50.
  fingers.move(at(x - 15), at(x + 95))
  fingers.move(at(x - 12.5), at(x + 112.5))
  expect(viewport.getCandleWidth()).toBe(8)
  frame()
  expect([viewport.getCandleWidth(), viewport.indexToX(260)]).toEqual([expect.closeTo(10), expect.closeTo(x + 50)])

  fingers.down(at(100), at(200), at(600))
  fingers.move(at(100), at(200), at(700))
  fingers.up(at(100), at(200))
  fingers.up(at(100))
  expect(onPanEnd).not.toHaveBeenCalled()
  fingers.up()
  // If the lift of the last finger had counted as a tap, this one at the same place would complete
  // a double tap.
  fingers.tap(at(100))
  expect(viewport.getCandleWidth()).toBeCloseTo(10)
  expect([onPanEnd.mock.calls.length, onChartBodyDoubleClick.mock.calls.length]).toEqual([1, 0])
})

const TOUCHES: { name: string; from: { x: number; y: number }; holdMs?: number; movesView: boolean }[] = [
  { name: 'a pan', from: at(300), movesView: true },
  { name: 'a drag of the price axis', from: at(770), movesView: true },
  { name: 'a drag of the time axis', from: at(300, 490), movesView: true },
  { name: 'a long press', from: at(300), holdMs: 500, movesView: false },
]

function beginTouch({ fingers, clock, chart, bars }: HandledChart, { from, holdMs = 0 }: (typeof TOUCHES)[number]) {
  fingers.down(from)
  clock.advance(holdMs)
  for (const step of [10, 20, 30]) fingers.move(at(from.x + step, from.y - step))
  // A candle that arrives during the touch must be among the 301 that `expectRest` counts once the
  // touch is broken off.
  chart.appendCandle({ ...bars.at(-1)!, time: bars.at(-1)!.time + 60_000 })
}

function expectRest({ chart, context, viewport }: HandledChart): void {
  expect([chart.isUserDragging(), viewport.isInertiaActive(), context.mousePosition]).toEqual([false, false, null])
  expect(viewport.getAllCandles()).toHaveLength(301)
}

test.each(TOUCHES)('a second finger turns $name into a pinch, with one end for both', (touch) => {
  const opened = open()
  beginTouch(opened, touch)
  opened.fingers.down(at(300), at(400))
  expectRest(opened)
  opened.fingers.move(at(290), at(410))
  // No frame has run since the move, so this is the width before the pinch. Lifting the fingers
  // applies the growth from 100 to 120 px at once.
  const width = opened.viewport.getCandleWidth()
  opened.fingers.up()
  expect(opened.viewport.getCandleWidth()).toBeCloseTo(width * 1.2)
  expect(opened.onPanEnd).toHaveBeenCalledOnce()
})

test.each(TOUCHES)('the system cancels $name', (touch) => {
  const opened = open()
  beginTouch(opened, touch)
  opened.fingers.cancel()
  opened.clock.advance(1000)
  expectRest(opened)
  // A long press has moved no view, so it has no end to report.
  expect(opened.onPanEnd).toHaveBeenCalledTimes(touch.movesView ? 1 : 0)
})

test('a long press calls up a crosshair that follows the finger, and on a phone stays until a tap', () => {
  const { context, viewport, fingers, clock, onFeedbackCue, onChartBodyDoubleClick } = open()
  const start = viewport.getStartIndex()
  fingers.down(at(300))
  clock.advance(499)
  expect(context.mousePosition).toBeNull()
  clock.advance(1)
  expect(onFeedbackCue).toHaveBeenCalledWith('select')
  fingers.move(at(400, 100))
  fingers.up()
  clock.advance(10_000)
  expect([context.mousePosition, viewport.getStartIndex()]).toMatchObject([at(400, 100), start])
  // The first tap only takes the crosshair away and is not remembered, so the second one stands
  // alone.
  fingers.tap(at(300))
  fingers.tap(at(300))
  expect([context.mousePosition, onChartBodyDoubleClick.mock.calls.length]).toEqual([null, 0])
})

test('on a larger screen the crosshair goes by itself', () => {
  const { context, fingers, clock } = open({ mobile: false })
  fingers.down(at(300))
  clock.advance(500)
  fingers.up()
  // The crosshair goes 3000 ms after the finger lifts, not after it appeared.
  clock.advance(2999)
  expect(context.mousePosition).not.toBeNull()
  clock.advance(1)
  expect(context.mousePosition).toBeNull()
})

test('a pinned crosshair that a call has taken away swallows no tap', () => {
  const { chart, fingers, clock, onChartBodyDoubleClick } = open()
  fingers.down(at(300))
  clock.advance(500)
  fingers.up()
  // A crosshair counts as pinned only while it has a position, so the first tap is not spent on
  // dismissing it.
  chart.clearExternalCrosshair()
  fingers.tap(at(300))
  fingers.tap(at(300))
  expect(onChartBodyDoubleClick).toHaveBeenCalledOnce()
})

// Each row that must fail exceeds one limit and keeps well within the other.
test.each([
  { afterMs: 250, apartPx: 20, resets: true },
  { afterMs: 301, apartPx: 0, resets: false },
  { afterMs: 0, apartPx: 31, resets: false },
])('two taps $afterMs ms and $apartPx px apart reset the view: $resets', ({ afterMs, apartPx, resets }) => {
  const { chart, viewport, fingers, clock } = open()
  // Moves the candle width away from 8, so that finding 8 afterwards means a reset.
  chart.zoomByDelta(5)
  expect(fingers.tap(at(300)).defaultPrevented).toBe(false)
  clock.advance(afterMs)
  fingers.tap(at(300 + apartPx))
  expect(viewport.getCandleWidth() === 8).toBe(resets)
})

test('double taps on the price axis switch the automatic range off and on, and a third tap starts afresh', () => {
  const { chart, fingers } = open()
  // Taps two and four complete a pair. A completed pair is forgotten; otherwise the third tap
  // would switch the range as well.
  const states = [1, 2, 3, 4].map(() => (fingers.tap(at(770)), chart.isPriceAutoScale()))
  expect(states).toEqual([true, false, false, true])
})
