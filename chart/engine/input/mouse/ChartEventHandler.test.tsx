/*
 * Drives a whole chart with mouse, wheel and touch events, and checks the viewport, the crosshair
 * and the calls to the host. `mouse.move` and `mouse.drag` run a frame, while `mouse.send` leaves
 * a move waiting, and several tests depend on that difference. The clock is manual, so coasting
 * advances just when a test runs a frame or settles. The expected numbers rest on the chart that
 * opens by default: 300 bars, candles 8 px wide and slots of 10 px, so that a pan by 50 px shifts
 * the view by 5 bars.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { openHandledChart, type HandledChart } from '#chart/engine/input/hands.testing.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'

failOnLeaks()

/**
 * One point in each of the zones that a press can hit: the plot, the price axis and the time axis.
 */
const PLOT = { x: 300, y: 150 }
const PRICE_AXIS = { x: 770, y: 150 }
const TIME_AXIS = { x: 300, y: 490 }
const by = ({ x, y }: Point, dx: number, dy = 0) => ({ x: x + dx, y: y + dy })

test('the bar under the pointer stays there through a pan, earlier bars, new bars and other buttons', () => {
  // The chart opens with the middle 300 bars. The last one is appended and the first 100 are
  // prepended during the pan.
  const all = generateBars({ count: 401 })
  const { chart, context, viewport, mouse } = openHandledChart({ bars: all.slice(100, 400) })
  const held = viewport.indexToTime(viewport.xToIndex(PLOT.x))
  mouse.down(PLOT)
  chart.appendCandle(all[400]!)
  mouse.move(by(PLOT, 50))
  chart.prependCandles(all.slice(0, 100))
  // `buttons: 1` says that the left button is still held, so the right button must not end the
  // pan.
  for (const type of ['mousedown', 'mouseup']) mouse.send(type, undefined, { button: 2, buttons: 1 })
  mouse.send('mouseleave')
  // This goes to x = 1200, far beyond the right edge, and the next move comes back. The held bar
  // must return with the pointer.
  mouse.move(by(PLOT, 900))
  mouse.move(by(PLOT, 120))
  expect(context.mousePosition).toMatchObject({ x: PLOT.x + 120, time: held })
  // The prepended bars are in at once, which makes 400. The appended bar waits for the release and
  // then makes 401.
  expect({ cursor: context.canvas.style.cursor, bars: viewport.getAllCandles().length }).toEqual({
    cursor: 'grabbing',
    bars: 400,
  })
  mouse.up()
  expect({ cursor: context.canvas.style.cursor, bars: viewport.getAllCandles().length }).toEqual({
    cursor: 'grab',
    bars: 401,
  })
})

test('the moves of a frame count once, are drawn in that frame, and draw no candle unless the view moves', () => {
  const onMouseMove = vi.fn()
  const { context, clock, mouse } = openHandledChart({ onMouseMove })
  const drawCandles = vi.spyOn(context.renderers.candlestickRenderer, 'render')
  // These 19 moves wait without a frame. The 20th runs one, and the host hears of its position
  // alone, x = 319.
  for (let dx = 0; dx < 19; dx++) mouse.send('mousemove', by(PLOT, dx))
  mouse.move(by(PLOT, 19))
  expect(onMouseMove).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ x: 319, inPricePane: true }))
  expect([drawCandles.mock.calls.length, clock.frames.size]).toEqual([0, 0])

  // Presses where the pointer was last, at x = 319, so the move to 360 pans by 41 px and draws the
  // candles once.
  mouse.down()
  mouse.move(by(PLOT, 60))
  expect([drawCandles.mock.calls.length, clock.frames.size]).toEqual([1, 0])
})

test('a move that is still waiting counts for a release, and not after the mouse has left', () => {
  const { context, viewport, mouse, settle } = openHandledChart()
  const start = viewport.getStartIndex()
  mouse.down(PLOT)
  // No frame runs before the release, so the release itself must apply the 50 px, which are 5
  // bars.
  mouse.send('mousemove', by(PLOT, 50))
  mouse.up()
  expect(viewport.getStartIndex()).toBe(start - 5)
  // This move is still waiting when the mouse leaves. If it were kept, the crosshair would come
  // back in the next frame.
  mouse.send('mousemove', PLOT)
  mouse.send('mouseleave')
  settle()
  expect(context.mousePosition).toBeNull()
})

test('a fling coasts under a crosshair that keeps reading the bars, until a press stops it', () => {
  const { context, viewport, mouse, frame, settle } = openHandledChart()
  mouse.fling()
  const released = viewport.getStartIndex()
  frame()
  frame()
  const stopped = viewport.getStartIndex()
  expect(stopped).toBeLessThan(released)
  // The fling makes four moves of 30 px from x = 200, so the pointer rests at 320 while the bars
  // slide beneath it.
  expect(context.mousePosition?.index).toBe(viewport.xToIndex(320))
  mouse.down()
  settle()
  expect(viewport.getStartIndex()).toBe(stopped)
})

// The first case waits 200 ms so that the speed has lapsed. The second reports no button on a move
// 210 px further on, which must not pan the view.
test.each<{ name: string; end: (opened: HandledChart) => void }>([
  { name: 'a release after holding still', end: ({ clock, mouse }) => (clock.advance(200), mouse.up()) },
  { name: 'a release that the page never saw', end: ({ mouse }) => mouse.move(by(PLOT, 300), { buttons: 0 }) },
  { name: 'the loss of the window', end: () => window.dispatchEvent(new Event('blur')) },
])('$name ends a pan where it is, even if the host fails', ({ end }) => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => logged.mockRestore())
  // Parsing a lone brace throws a `SyntaxError`, which stands for a host whose callback fails.
  const onPanEnd = vi.fn(() => JSON.parse('{') as void)
  const opened = openHandledChart({ onPanEnd })
  const { chart, viewport, mouse, bars } = opened
  mouse.down(PLOT)
  for (const dx of [30, 60, 90]) mouse.move(by(PLOT, dx))
  // This bar arrives during the pan and is held back. The count of 301 below shows that it is
  // added even though the host throws.
  chart.appendCandle({ ...bars.at(-1)!, time: bars.at(-1)!.time + 60_000 })
  const start = viewport.getStartIndex()
  end(opened)
  // The pan is over by now, so a further release and move must neither shift the view nor call
  // `onPanEnd` again.
  mouse.up()
  mouse.move(PLOT)
  opened.settle()
  expect([viewport.getStartIndex(), viewport.getAllCandles().length, chart.isUserDragging()]).toEqual([
    start,
    301,
    false,
  ])
  expect(onPanEnd).toHaveBeenCalledOnce()
  expect(logged).toHaveBeenCalledWith('[ChartController]', 'onPanEnd failed:', expect.any(SyntaxError))
})

test('the price axis takes the range over, a slow pan then carries it, and a double click gives it back', () => {
  const { chart, viewport, mouse } = openHandledChart()
  const span = () => viewport.getRange().maxPrice - viewport.getRange().minPrice
  const automatic = span()
  // Neither drag may end the automatic range: the plot ignores vertical travel while it is on, and
  // the second drag leaves y unchanged on the price axis.
  mouse.drag(PLOT, by(PLOT, 0, 40))
  mouse.drag(PRICE_AXIS, by(PRICE_AXIS, 3))
  expect(chart.isPriceAutoScale()).toBe(true)
  mouse.drag(PRICE_AXIS, by(PRICE_AXIS, 0, 20))
  // Each pixel widens the range by 1%, so 20 px give a factor of about 1.22.
  expect(span() / automatic).toBeCloseTo(1.01 ** 20)

  const held = viewport.yToPrice(PLOT.y)
  mouse.down(PLOT)
  // Steps of 1 px lie within the vertical slack and are ignored one by one. They must add up, so
  // that the price ends the full 20 px lower.
  for (let dy = 1; dy <= 20; dy++) mouse.move(by(PLOT, 0, dy))
  mouse.up()
  expect(viewport.priceToY(held)).toBeCloseTo(PLOT.y + 20)
  mouse.doubleClick(PRICE_AXIS)
  expect(span()).toBeCloseTo(automatic)
})

test('the time axis zooms by at most four steps a move, and a double click on it leads to the latest bar', () => {
  const { chart, viewport, mouse } = openHandledChart()
  // Leaves the latest bar, so that the double click has somewhere to return from.
  chart.scrollToIndex(100)
  mouse.drag(TIME_AXIS, by(TIME_AXIS, 200))
  mouse.doubleClick(TIME_AXIS)
  // 200 px would be 10 steps, but one move is limited to 4, which widens the candles from 8 to
  // about 9.72 px.
  expect(viewport.getCandleWidth()).toBeCloseTo(8 * 1.05 ** 4)
  expect(viewport.getEndIndex()).toBeGreaterThan(299)
})

test.each([true, false])('a double click on the plot resets the view unless the host takes it: %s', (isTaken) => {
  const { chart, viewport, mouse } = openHandledChart({ onChartBodyDoubleClick: () => isTaken })
  chart.zoomByDelta(5)
  mouse.doubleClick(PLOT)
  // 8 px is the width after a reset, and the zoom above has changed it. So the width tells whether
  // the reset took place.
  expect(viewport.getCandleWidth() === 8).toBe(!isTaken)
})

test('a click, and then at once a drag, are no double click', () => {
  const { chart, viewport, mouse } = openHandledChart()
  chart.zoomByDelta(5)
  // A press and release on one spot, followed by a second press that the browser counts as the
  // same run of clicks.
  mouse.drag(PLOT, PLOT)
  mouse.drag(PLOT, by(PLOT, 100), { detail: 2 })
  // The browser may still report a double click here. The 100 px of travel must keep it from
  // resetting the zoom.
  mouse.send('dblclick', undefined, { detail: 2 })
  expect(viewport.getCandleWidth()).toBeGreaterThan(8)
})

test.each<{ name: string; change: (opened: HandledChart) => void }>([
  {
    name: 'a new bar',
    change: ({ chart, bars }) => chart.appendCandle({ ...bars[299]!, time: bars[299]!.time + 60_000 }),
  },
  { name: 'a new high', change: ({ chart, bars }) => chart.appendCandle({ ...bars[299]!, high: 2 * bars[299]!.high }) },
  { name: 'a zoom by call', change: ({ chart }) => chart.zoomByDelta(10) },
  { name: 'the wheel', change: ({ mouse }) => mouse.wheel(PLOT, { deltaX: -200 }) },
])('after $name, a resting crosshair reads what lies under it', ({ change }) => {
  const onMouseMove = vi.fn()
  const opened = openHandledChart({ onMouseMove })
  const { context, viewport } = opened
  opened.mouse.move(PLOT)
  change(opened)
  opened.frame()
  const index = viewport.xToIndex(PLOT.x)
  const under = { ...PLOT, index, time: viewport.indexToTime(index), price: viewport.yToPrice(PLOT.y) }
  expect(context.mousePosition).toMatchObject(under)
  // One call is for the mouse move and one for the change, though the mouse itself has not moved
  // again.
  expect(onMouseMove).toHaveBeenCalledTimes(2)
  expect(onMouseMove).toHaveBeenLastCalledWith(context.mousePosition)
})

test('Ctrl pulls the crosshair to the nearest of the bar’s prices', () => {
  const { context, viewport, mouse, bars } = openHandledChart()
  // The pointer is 3 px beside the bar and almost at the top of the chart, where the high is the
  // nearest price. Both x and price must snap.
  mouse.move({ x: viewport.indexToX(260) + 3, y: 1 }, { ctrlKey: true })
  context.renderPipeline.renderSync()
  expect(context.mousePosition).toMatchObject({ x: viewport.indexToX(260), price: bars[260]!.high })
})

// On a Mac, a click with Ctrl is a right click, so it must not start a pan there.
test.each([
  { system: 'Macintosh', moves: false },
  { system: 'Windows NT 10.0', moves: true },
])('a press with Ctrl moves the chart on $system: $moves', ({ system, moves }) => {
  const agent = vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(`Mozilla/5.0 (${system})`)
  onTestFinished(() => agent.mockRestore())
  const { viewport, mouse } = openHandledChart()
  const start = viewport.getStartIndex()
  mouse.drag(PLOT, by(PLOT, 50), { ctrlKey: true })
  expect(viewport.getStartIndex() !== start).toBe(moves)
})

test('in the phone layout the mouse leaves the crosshair to the finger', () => {
  const { chart, context, mouse, bars } = openHandledChart({ mobile: true })
  // The crosshair is set from outside at bar 280. Neither the move nor the leaving mouse may shift
  // or clear it.
  chart.setExternalCrosshairByTime(bars[280]!.time)
  mouse.move(PLOT)
  mouse.send('mouseleave')
  expect(context.mousePosition?.index).toBe(280)
})

// `shown` turns a point of the chart into the window point where the CSS puts it. Turned right,
// (300, 150) appears at (350, 300).
test.each<{ name: string; css: string; shown: (point: Point) => Point }>([
  { name: 'zoomed', css: 'zoom: 2', shown: ({ x, y }) => ({ x: 2 * x, y: 2 * y }) },
  {
    name: 'turned right',
    css: 'transform: translate(500px) rotate(90deg)',
    shown: ({ x, y }) => ({ x: 500 - y, y: x }),
  },
  {
    name: 'turned left',
    css: 'transform: translate(0, 800px) rotate(-90deg)',
    shown: ({ x, y }) => ({ x: y, y: 800 - x }),
  },
])('on a page that is $name, mouse and finger keep their bar and find their panel', ({ css, shown }) => {
  const onContextMenu = vi.fn()
  const { container, context, viewport, mouse, fingers } = openHandledChart({ showVolume: true, onContextMenu })
  // The origin must be the top left corner, or the formulas of `shown` would not match the
  // transforms.
  container.style.cssText += `; transform-origin: 0 0; ${css}`
  container.dataset['forcedLandscape'] = 'true'
  const held = viewport.xToIndex(PLOT.x)
  mouse.drag(shown(PLOT), shown(by(PLOT, 100)))
  expect(context.mousePosition).toMatchObject({ ...by(PLOT, 100), index: held })

  const inPanel = shown({ x: 100, y: 450 })
  mouse.send('contextmenu', inPanel, { button: 2 })
  // The host gets the position in the window, while the panel is found with the position in the
  // chart.
  expect(onContextMenu).toHaveBeenCalledWith({ ...inPanel, target: { kind: 'subpanel', panelType: '__volume__' } })

  // The finger takes hold where the mouse let go, so the same bar must follow it for another 50
  // px.
  fingers.down(shown(by(PLOT, 100)))
  fingers.move(shown(by(PLOT, 150)))
  expect(viewport.xToIndex(PLOT.x + 150)).toBe(held)
})

test('the mouse events that follow a touch do nothing, until the mouse itself moves', () => {
  const heard = { onChartBodyDoubleClick: vi.fn(), onContextMenu: vi.fn() }
  const { context, mouse, fingers } = openHandledChart(heard)
  // Two quick taps make a double tap, which accounts for the single call expected below.
  fingers.tap(PLOT)
  fingers.tap(PLOT)
  // A stylus on a tablet sends touches too.
  context.canvas.dispatchEvent(new PointerEvent('pointermove', { pointerType: 'pen', buttons: 1 }))
  mouse.doubleClick(PLOT)
  // The menu event is suppressed as well, and the host is not asked for a menu.
  expect(mouse.send('contextmenu').defaultPrevented).toBe(true)
  expect([heard.onChartBodyDoubleClick.mock.calls.length, heard.onContextMenu.mock.calls.length]).toEqual([1, 0])

  // A pointer event of type `mouse` shows that a real mouse is in use, so the next double click
  // counts.
  context.canvas.dispatchEvent(new PointerEvent('pointermove', { pointerType: 'mouse' }))
  mouse.doubleClick(PLOT)
  expect(heard.onChartBodyDoubleClick).toHaveBeenCalledTimes(2)
})

// Each case leaves something unfinished, such as a waiting move, a held finger or a running timer,
// for `destroy` to clear up.
test.each<{ name: string; start: (opened: HandledChart) => void }>([
  { name: 'a button is down', start: ({ mouse }) => (mouse.down(PLOT), mouse.send('mousemove', by(PLOT, 50))) },
  { name: 'the wheel turns', start: ({ mouse, frame }) => (mouse.wheel(PLOT, { deltaY: 9 }), frame()) },
  { name: 'a finger rests', start: ({ fingers }) => fingers.down(PLOT) },
  {
    name: 'a pinch frame is due',
    start: ({ fingers }) => (fingers.down(PLOT, TIME_AXIS), fingers.move(PLOT, PRICE_AXIS)),
  },
  { name: 'an arrow flashes', start: ({ chart }) => chart.flashArrowAtIndex(290, 'neutral') },
])('destroyed while $name, the chart leaves nothing running', ({ start }) => {
  const onPanEnd = vi.fn()
  const opened = openHandledChart({ onPanEnd })
  start(opened)
  opened.chart.destroy()
  // Late events on the document must not revive the drag. No frame, timer or call to the host may
  // remain.
  for (const type of ['mousemove', 'mouseup']) document.dispatchEvent(new MouseEvent(type, { buttons: 1 }))
  expect([opened.clock.frames.size, opened.clock.timers.size, onPanEnd.mock.calls.length]).toEqual([0, 0, 0])
})

test.each([
  { name: 'without bars', bars: [] },
  { name: 'with one bar', bars: generateBars({ count: 1 }) },
  { name: '30 px wide', width: 30 },
  { name: 'of the usual kind' },
])('a chart $name survives zooms and pans far past its limits', (options) => {
  const logged = vi.spyOn(console, 'error')
  onTestFinished(() => logged.mockRestore())
  const { viewport, mouse, frame, settle } = openHandledChart(options)
  const at = { x: 10, y: 100 }
  for (const sign of [1, -1]) {
    for (let i = 0; i < 10; i++) mouse.wheel(at, { deltaY: sign * 5000, deltaX: sign * 5000 })
    frame()
    // Throws the plot and both axes 100,000 px one way, and the opposite way in the second round.
    for (const from of [at, TIME_AXIS, PRICE_AXIS])
      mouse.drag(from, by(from, sign * 1e5, sign * 1e5), { ctrlKey: true })
    settle()
    expect(Object.values(viewport.getRange()).every(Number.isFinite)).toBe(true)
    // Without bars, the start may be at most below 1 and the end may be -1. With bars, the start
    // must stay before the end of the data.
    expect(viewport.getStartIndex()).toBeLessThan(Math.max(1, viewport.getAllCandles().length))
    expect(viewport.getEndIndex()).toBeGreaterThanOrEqual(-1)
  }
  expect(logged).not.toHaveBeenCalled()
})
