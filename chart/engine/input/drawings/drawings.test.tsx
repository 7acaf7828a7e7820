/*
 * Drives a chart with a simulated mouse and fingers while a `FakeDrawings` takes the manager's
 * place. The tests therefore check the chart's side of the exchange: what it passes to the
 * manager, and how it turns the answers into cursors, scrolling, painting and calls to the host.
 * Each test opens its own chart through `openDrawings`, overriding just the answers that matter to
 * it.
 */
import { expect, test, vi } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { recordTexts } from '#chart/engine/frames/recordTexts.testing.ts'
import { openHandledChart } from '#chart/engine/input/hands.testing.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'
import { fakeDrawing, FakeDrawings } from './FakeDrawings.testing.ts'

failOnLeaks()

const AT = { x: 300, y: 150 }

/**
 * The chart and the test share the same fake and the same host spies, so an answer replaced later
 * takes effect on the open chart.
 */
function openDrawings(answers: Partial<FakeDrawings> = {}) {
  const drawings = Object.assign(new FakeDrawings(), answers)
  const host = { onContextMenu: vi.fn(), onEditDrawing: vi.fn() }
  return { ...openHandledChart({ ...host, parts: { drawingManager: () => drawings } }), ...host, drawings }
}

// Alt outranks Ctrl or Cmd, which outranks Shift. The rows with two keys pin down that order,
// since exactly one option may be on.
test.each([
  { keys: {}, option: 'cycleOverlaps' },
  { keys: { metaKey: true, shiftKey: true }, option: 'toggleSelection' },
  { keys: { shiftKey: true }, option: 'addToSelection' },
  { keys: { altKey: true, ctrlKey: true }, option: 'cloneOnDrag' },
])('a press on a drawing with $keys means $option, and no pan', ({ keys, option }) => {
  const { chart, mouse, drawings } = openDrawings({ handleMouseDown: vi.fn(() => true) })
  mouse.down(AT, keys)
  // The options also hold `snapped`, which is an object, so the filter below asks for exactly
  // true.
  const options = Object.entries(drawings.handleMouseDown.mock.lastCall![1]!)
  expect({ optionsOn: options.filter(([, isOn]) => isOn === true), isDragging: chart.isUserDragging() }).toEqual({
    optionsOn: [[option, true]],
    isDragging: false,
  })
})

test('Shift on the empty chart drags a marquee', () => {
  const { mouse, drawings } = openDrawings()
  mouse.drag(AT, { x: 400, y: 200 }, { shiftKey: true })
  const calls = [drawings.beginMarquee, drawings.updateMarquee, drawings.commitMarquee].map(({ mock }) => mock.calls)
  expect(calls).toEqual([[[300, 150]], [[400, 200]], [['intersect']]])
})

test('a dragged point redraws no candle; held at the edge it scrolls the chart until it is let go', () => {
  const { context, viewport, mouse, drawings, frame, settle } = openDrawings({
    handleMouseDown: vi.fn(() => true),
    handleMouseMove: vi.fn(() => true),
    isDragging: () => true,
  })
  mouse.down(AT)
  // The press itself requests a paint. Letting it finish and clearing the spy leaves only the move
  // to be counted.
  settle()
  const drawCandles = vi.spyOn(context.renderers.candlestickRenderer, 'render')
  drawings.render.mockClear()
  mouse.move({ x: 200, y: 150 })
  expect([drawings.render.mock.calls.length, drawCandles.mock.calls.length]).toEqual([1, 0])

  // In a plot that starts at x 0 and is at least 320 px wide, the edge zone is 32 px. At x 4 the
  // depth is 1 - 4 / 32 = 0.875, so a frame scrolls 0.875 * 12 = 10.5 px, and nine frames 94.5 px.
  const atEdge = viewport.xToIndex(4)
  mouse.move({ x: 4, y: 150 })
  for (let i = 0; i < 9; i++) frame()
  // The mouse has rested since the last move, so the new index shows that scrolling also passes
  // the drawing its changed place under the pointer.
  expect(drawings.handleMouseMove.mock.lastCall![0].index).toBe(atEdge - 12)
  mouse.up()
  settle()
  // `isDragging` still answers true here, so it is the end of the gesture that must stop the
  // scrolling.
  expect({ leftIndex: viewport.xToIndex(4), releases: drawings.handleMouseUp.mock.calls.length }).toEqual({
    leftIndex: atEdge - 12,
    releases: 1,
  })
})

test('the information panel of a bar stays away while a drawing is placed or dragged', async () => {
  await speak('en')
  const { context, mouse, drawings } = openDrawings()
  // The panel is painted on a canvas, so the texts drawn during a move are the evidence that it
  // shows.
  const showsPanel = () =>
    recordTexts(context.canvasManager.overlay.ctx, () => mouse.move(AT)).some(({ text }) => text === 'Pos')
  expect(showsPanel()).toBe(true)
  drawings.getCurrentTool = () => 'trendLine'
  expect(showsPanel()).toBe(false)
  // Back to the cursor first, so that the drag alone can be what hides the panel.
  drawings.getCurrentTool = () => 'cursor'
  drawings.isDragging = () => true
  expect(showsPanel()).toBe(false)
  drawings.isDragging = () => false
  expect(showsPanel()).toBe(true)
})

// The drawing is hovered and selected in every row. The locked one also reports a handle, to show
// that the lock outranks it.
test.each([
  { name: 'a position’s extra handle', type: 'longPosition', handle: 1, cursor: 'ns-resize' },
  { name: 'a position’s point', type: 'longPosition', handle: 0, cursor: 'grab' },
  { name: 'the selected drawing', cursor: 'move' },
  { name: 'a locked drawing', locked: true, handle: 0, cursor: 'pointer' },
])('the cursor over $name is $cursor', ({ type = 'trendLine', locked = false, handle, cursor }) => {
  const drawing = fakeDrawing({ type, locked })
  const { context, mouse } = openDrawings({
    getSelectedDrawing: () => drawing,
    getHoveredDrawing: () => drawing,
    // Index 0 is a real handle, so only undefined may mean that none is hovered.
    getHoveredControlPoint: () => (handle === undefined ? null : { drawing, index: handle }),
  })
  mouse.move(AT)
  expect(context.canvas.style.cursor).toBe(cursor)
})

test.each([
  { type: 'trendLine', shows: true },
  { type: 'noteText', shows: false },
])('over a $type, the bar’s figures show: $shows', async ({ type, shows }) => {
  await speak('en')
  const { context, mouse, settle } = openDrawings({ getHoveredDrawing: () => fakeDrawing({ type }) })
  const texts = recordTexts(context.canvasManager.overlay.ctx, () => {
    mouse.move(AT)
    // Frames still due are painted inside the recording, or a missing text would prove little.
    settle()
  })
  expect(texts.some(({ text }) => text === 'Range')).toBe(shows)
})

test.each(['text', 'trendLine'])('a double click opens a %s once, and leaves the view alone', (type) => {
  const { chart, viewport, mouse, onEditDrawing } = openDrawings({ hitTest: () => fakeDrawing({ type }) })
  // Zoomed in beforehand, so that a view reset by the double click would show in the candle width.
  chart.zoomByDelta(5)
  mouse.doubleClick(AT)
  expect(onEditDrawing).toHaveBeenCalledExactlyOnceWith('line')
  expect(viewport.getCandleWidth()).toBeGreaterThan(8)
})

test('a double click finishes a path', () => {
  const path = fakeDrawing({ type: 'path' })
  const { mouse, drawings } = openDrawings({ getCurrentTool: () => 'path', getActiveDrawing: () => path })
  mouse.doubleClick(AT)
  expect(drawings.finishActiveDrawing).toHaveBeenCalledOnce()
})

test('a double click with another tool in hand leaves the view alone', () => {
  const { chart, viewport, mouse } = openDrawings({ getCurrentTool: () => 'polygon' })
  // Moves the view off its opening position, so that a reset would change the start index.
  chart.scrollToIndex(100)
  const start = viewport.getStartIndex()
  mouse.doubleClick(AT)
  expect(viewport.getStartIndex()).toBe(start)
})

test('on a chart without a time axis, Ctrl leaves the crosshair at the pointer', () => {
  const { chart, context, mouse, settle } = openDrawings()
  chart.setChartType('renko')
  settle()
  // Ctrl inverts the magnet, which is off here. On a derived axis `snapPointer` returns before the
  // magnet is applied, so the position stays as it was.
  mouse.move(AT, { ctrlKey: true })
  expect(context.mousePosition).toMatchObject(AT)
})

test('a right click and a long press select a drawing and ask for its menu', () => {
  const drawing = fakeDrawing()
  const { context, viewport, mouse, fingers, clock, drawings, onContextMenu } = openDrawings({ hitTest: () => drawing })
  mouse.send('contextmenu', AT, { button: 2 })
  fingers.down(AT)
  clock.advance(500)
  const request = { ...AT, target: { kind: 'drawing', drawingId: 'line' } }
  const time = viewport.indexToTime(viewport.xToIndex(AT.x))
  // The long press adds the time of the bar under the finger, while the right click's request has
  // none.
  expect(onContextMenu.mock.calls).toEqual([[request], [{ ...request, time }]])
  expect([drawings.selectDrawing.mock.calls.length, context.mousePosition]).toEqual([2, null])
})

test('with a tool in hand, a tap places a point and a pinch none', () => {
  const { fingers, drawings } = openDrawings({
    getCurrentTool: () => 'horizontalLine',
    handleMouseDown: vi.fn(() => true),
  })
  fingers.down(AT)
  fingers.down(AT, { x: 400, y: 150 })
  fingers.move({ x: 280, y: 150 }, { x: 420, y: 150 })
  fingers.up()
  // The first finger's press has to wait, because a second finger may still make it a pinch.
  // Passed on at once, it would have placed a point.
  expect(drawings.handleMouseDown).not.toHaveBeenCalled()
  fingers.down(AT)
  fingers.up()
  expect(drawings.handleMouseDown.mock.calls.map(([{ x, y }]) => ({ x, y }))).toEqual([AT])
})

test('a finger draws with the magnet, and a second finger releases the drawing', () => {
  const { viewport, bars, fingers, drawings } = openDrawings({
    getCurrentTool: () => 'trendLine',
    getMagnetMode: () => 'strong',
    handleMouseDown: vi.fn(() => true),
  })
  // The heights decide the snap: near the top the bar's high is the closest price, near the bottom
  // its low.
  fingers.down({ x: viewport.indexToX(260), y: 1 })
  fingers.move({ x: viewport.indexToX(270), y: 499 })
  fingers.down(AT, { x: 400, y: 150 })
  expect(drawings.handleMouseDown.mock.lastCall![1]!.snapped!.price).toBe(bars[260]!.high)
  expect(drawings.handleMouseMove.mock.lastCall![1]!.snapped!.price).toBe(bars[270]!.low)
  // The second finger ends the drag through `releaseDrawings`, which lets go of the drawing and
  // then clears the magnet's hint.
  expect(drawings.handleMouseUp).toHaveBeenCalledOnce()
  expect(drawings.setMagnetSnapHint).toHaveBeenLastCalledWith(null)
})
