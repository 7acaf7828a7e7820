/*
 * Drives range selection through an opened chart with simulated mouse and finger input, and checks
 * what the asker's callback receives and which highlight the context holds. Each test starts from
 * `openArmed`, where a selection owned by `OWNER` already waits for its press. The chart opens
 * with the last 300 of 400 bars, so that a test can prepend the first 100 and shift every index by
 * 100. The later tests cover how a selection ends without a range, and who may clear or restore
 * its highlight.
 */
import { expect, test, vi } from 'vitest'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { openHandledChart, type HandledChart } from '#chart/engine/input/hands.testing.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'

failOnLeaks()

const ALL = generateBars({ count: 400 })
const OWNER = {}

function openArmed() {
  const opened = openHandledChart({ bars: ALL.slice(100) })
  const onDone = vi.fn()
  opened.chart.beginRangeSelection(onDone, OWNER)
  // The x is read from the viewport at the time of the call, so after a prepend the index must be
  // the shifted one.
  return { ...opened, onDone, bar: (index: number) => ({ x: opened.viewport.indexToX(index), y: 150 }) }
}

test('a backward drag reports its bars and their figures, though earlier bars arrive meanwhile', () => {
  const { chart, context, mouse, onDone, bar } = openArmed()
  expect(context.canvas.style.cursor).toBe('crosshair')
  mouse.down(bar(270))
  // The pressed bar 270 becomes bar 370. The drag keeps its anchor as a time, so moving to 364
  // spans 364 to 370, which is 7 bars.
  chart.prependCandles(ALL.slice(0, 100))
  mouse.move(bar(364))
  expect(context.patternHighlightRange).toMatchObject({ start: 364, end: 370 })
  mouse.up()
  const picked = ALL.slice(364, 371)
  expect(onDone).toHaveBeenCalledExactlyOnceWith({
    startIndex: 364,
    endIndex: 370,
    startTime: ALL[364]!.time,
    endTime: ALL[370]!.time,
    barCount: 7,
    priceLow: Math.min(...picked.map(({ low }) => low)),
    priceHigh: Math.max(...picked.map(({ high }) => high)),
    changePercent: expect.closeTo((ALL[370]!.close / ALL[364]!.open - 1) * 100, 9),
  })
  expect(context.canvas.style.cursor).toBe('grab')
})

test('among bricks the range runs between the bars that completed them, and its box lies around them', () => {
  const { chart, context, mouse, onDone, settle } = openArmed()
  chart.setChartType('renko')
  settle()
  const bricks = context.renderers.candlestickRenderer.getRenkoDisplayBricks()
  // One bar may complete several bricks.
  const from = bricks.find(({ time }) => time === bricks[3]!.time)!
  const to = bricks.findLast(({ time }) => time === bricks[12]!.time)!
  const drawBox = vi.spyOn(context.ctx, 'roundRect')
  mouse.drag({ x: from.x, y: 150 }, { x: to.x, y: 150 })
  expect(onDone).toHaveBeenCalledWith(expect.objectContaining({ startTime: from.time, endTime: to.time }))
  // For each rounded box drawn, this is the worse miss of its left and right edges. The smallest
  // one belongs to the best fit, and other boxes don't matter.
  const missesPx = drawBox.mock.calls.map(([x, , width]) => Math.max(Math.abs(x - from.x), Math.abs(x + width - to.x)))
  expect(Math.min(...missesPx)).toBeLessThan(from.width)
})

test('a finger selects too, also from the price axis, and only up to the last bar', () => {
  const { fingers, onDone, bar } = openArmed()
  fingers.down({ x: 780, y: 150 })
  fingers.move(bar(290))
  fingers.up()
  // The press at x 780 is clamped to the last of the 300 bars, index 299, which becomes the end
  // because the finger then moves back.
  expect(onDone).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ startIndex: 290, endIndex: 299 }))
})

// A release on the pressed bar gives the span 270 to 270. A range needs two different bars, so
// this too is reported as null.
test.each<{ name: string; end: (opened: HandledChart) => void }>([
  { name: 'a release on the same bar', end: ({ mouse }) => mouse.up() },
  { name: 'its owner', end: ({ chart }) => chart.cancelRangeSelection(OWNER) },
  { name: 'another request', end: ({ chart }) => chart.beginRangeSelection(() => {}, 'other') },
  { name: 'the loss of the window', end: () => window.dispatchEvent(new Event('blur')) },
  { name: 'the chart’s end', end: ({ chart }) => chart.destroy() },
])('ended by $name, the asker hears of no range exactly once', ({ end }) => {
  const opened = openArmed()
  const { chart, context, mouse, onDone, bar } = opened
  mouse.down(bar(270))
  chart.cancelRangeSelection('stranger')
  expect(onDone).not.toHaveBeenCalled()
  end(opened)
  // By now the request is gone or belongs to 'other', so neither this cancel nor the late mouse
  // events may call `onDone` again.
  chart.cancelRangeSelection(OWNER)
  mouse.move({ x: 100, y: 100 })
  mouse.up()
  expect([onDone.mock.calls, context.patternHighlightRange]).toEqual([[[null]], null])
})

test('a highlight is cleared and restored by its owner alone, and never in place of another', () => {
  const { chart, mouse, bar } = openArmed()
  const clear = chart.clearRangeSelectionHighlightIfOwned
  const restore = chart.restoreRangeSelectionHighlightIfAvailable
  // The selection is still armed, and nothing can be restored while one is active.
  expect(restore(1, 5, OWNER)).toBe(false)
  mouse.drag(bar(260), bar(270))
  chart.prependCandles(ALL.slice(0, 100))
  // The calls run in order. The second `clear(OWNER)` finds the highlight already gone and returns
  // false.
  expect([clear('stranger'), restore(1, 5, 'stranger'), clear(OWNER), clear(OWNER)]).toEqual([
    false,
    false,
    true,
    false,
  ])
  // With 400 bars the last index is 399, so 400 is out of range, and 5 to 5 is a single bar.
  expect([restore(1, 400, OWNER), restore(5, 5, OWNER), restore(1, 399, OWNER)]).toEqual([false, false, true])
  // This highlight carries no preview id, so it doesn't count as the owner's even though the owner
  // showed the one before it.
  chart.setPatternHighlightRange({ start: 1, end: 399, color: '#ffffff' })
  expect([clear(OWNER), restore(1, 5, OWNER)]).toEqual([false, false])
})
