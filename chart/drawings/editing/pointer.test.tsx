/*
 * Plays mouse and finger input on a test chart and checks what becomes of the drawings, the
 * selection and the undo steps. Several tests start from `openWithLine`, which imports one line
 * and reports how far its anchors have moved since. Bars are 10 px and one minute apart here, so
 * the expected offsets and times follow from the pixels of each gesture.
 */
import { expect, test, vi } from 'vitest'
import { openDrawingChart } from '#chart/drawings/openDrawingChart.testing.ts'
import type { TestChartOptions } from '#chart/engine/openTestChart.testing.ts'
import type { DrawingAnchor } from '#packages/core/drawings/DrawingRecord.ts'

/**
 * The line rises 100 px over 200, so it gains one pixel of height for every two across.
 */
const [A, B] = [
  { x: 200, y: 200 },
  { x: 400, y: 100 },
]
/** On the line from A to B, and on none of its handles. */
const ON_LINE = { x: 250, y: 175 }

function openWithLine(options?: TestChartOptions) {
  const opened = openDrawingChart(options)
  opened.manager.importDrawings([opened.lineRecord('line', A, B)])
  // Copied, so that a later drag cannot change what the offsets are measured from.
  const start = opened.manager.getDrawings()[0]!.points.map((point) => ({ ...point }))
  /** How far each anchor of the topmost drawing is from where the line began, in px. */
  const offsets = () =>
    opened.manager
      .getDrawings()
      .at(-1)!
      .points.map(({ x, y }, i) => [Math.round(x - start[i]!.x) + 0, Math.round(y - start[i]!.y) + 0].join())
  return { ...opened, start, offsets }
}

test('two clicks place a line on their bars and prices, selected, and put the tool away', () => {
  const { manager, draw, viewport, inkAt } = openDrawingChart()
  const line = draw('trendLine', A, B)
  // The expected time comes from the bar under the pixel, and the price straight from the height.
  const anchors = [A, B].map(({ x, y }) => ({
    time: viewport.indexToTime(viewport.xToIndex(x)),
    price: viewport.yToPrice(y),
  }))
  expect(manager.exportDrawings()[0]!.points).toEqual(anchors)
  expect({ selected: line.selected, tool: manager.getCurrentTool() }).toEqual({ selected: true, tool: 'cursor' })
  expect(inkAt(line.points[0]!)).toBe(255)
})

test('the first anchor shows before the pointer has moved on', () => {
  const { manager, draw, inkAt } = openDrawingChart()
  // One press leaves the figure in placement, so it is read as the active drawing and not from the
  // list.
  draw('fibRetracement', A)
  expect(inkAt(manager.getActiveDrawing()!.points[0]!)).toBe(255)
})

// The release finds a stroke of a single point and cancels it. Cancelling does not touch the tool,
// which is why the brush stays.
test('a mere click with the brush leaves nothing, and the brush in hand', () => {
  const { manager, draw } = openDrawingChart()
  draw('brush', A)
  expect({
    drawings: manager.getDrawings(),
    isEditing: manager.isEditing(),
    currentTool: manager.getCurrentTool(),
  }).toEqual({ drawings: [], isEditing: false, currentTool: 'brush' })
})

test('a press on the price axis places nothing, and another tool gives up the placement', () => {
  const { manager, draw, steps } = openDrawingChart()
  // This press lies right of the plot, on the axis, so the placement never starts.
  draw('trendLine', { x: 790, y: 100 })
  expect(manager.getActiveDrawing()).toBeNull()
  draw('trendLine', A)
  expect(manager.getDrawingGuideInfo()).toMatchObject({ currentPoints: 1, requiredPoints: 2 })
  // Changing the tool drops the unfinished line, and since it was never added there is no step to
  // undo.
  manager.setCurrentTool('cursor')
  expect([manager.getActiveDrawing(), steps]).toEqual([null, []])
})

// 29 px come to three whole bars, hence 30, while the height follows the pointer exactly. With
// Shift, 30 across outweighs 12 down and the height is held. With Alt the offsets are those of the
// copy, which lies topmost.
test.each([
  { name: 'a drag moves it by whole bars', by: { x: 29, y: 20 }, keys: {}, offset: '30,20', count: 1 },
  { name: 'Shift keeps it level', by: { x: 30, y: 12 }, keys: { shiftKey: true }, offset: '30,0', count: 1 },
  { name: 'Alt takes a copy along', by: { x: 30, y: 20 }, keys: { altKey: true }, offset: '30,20', count: 2 },
])('$name, as one step', ({ by, keys, offset, count }) => {
  const { mouse, manager, steps, offsets } = openWithLine()
  const before = manager.exportDrawings()
  mouse.drag(ON_LINE, { x: ON_LINE.x + by.x, y: ON_LINE.y + by.y }, keys)
  // Both anchors must show the same offset, or the line has changed its shape.
  expect({ offsets: offsets(), count: manager.getDrawings().length, steps: steps.length }).toEqual({
    offsets: [offset, offset],
    count,
    steps: 1,
  })
  // A step holds the drawings as they were before the drag, so a copy is not among them.
  expect(steps[0]!.drawings).toEqual(before)
})

test('a line keeps its shape on a log scale, and its time within the bar', () => {
  const { chart, mouse, manager, lineRecord, settle } = openDrawingChart()
  chart.setScaleType('log')
  settle()
  const record = lineRecord('line', A, B)
  // Puts the anchor a quarter of the way into its one-minute bar.
  record.points[0]!.time += 15_000
  manager.importDrawings([record])
  mouse.drag(ON_LINE, { x: ON_LINE.x + 10, y: ON_LINE.y + 80 })
  const [first, second] = manager.getDrawings()[0]!.points
  // The 10 px across are one bar, so exactly a minute is added and the 15 seconds survive.
  expect(first!.time - record.points[0]!.time).toBe(60_000)
  // The anchors began 100 px apart and must remain so, although equal distances on a log scale are
  // unequal price differences.
  expect(first!.y - second!.y).toBeCloseTo(100)
})

test('a handle follows the pointer to the edge of the plot and no further; a click records nothing', () => {
  const { mouse, click, manager, steps, start, offsets } = openWithLine()
  // A press and release without movement goes through a whole drag, yet must record nothing.
  click(ON_LINE)
  expect(steps).toEqual([])
  // The target is below the plot, so the handle stops at the bottom edge. It began at y 100, and
  // its offset is the edge less that.
  mouse.drag(start[1]!, { x: start[1]!.x, y: 490 })
  const { y, height } = manager.scene.plot
  expect(offsets()).toEqual(['0,0', `0,${y + height - B.y}`])
})

test('a drag that is cancelled puts the line back, and ends', () => {
  const { mouse, manager, steps, offsets } = openWithLine()
  mouse.down(ON_LINE)
  mouse.move({ x: 300, y: 250 })
  manager.cancelEditing()
  // The button is still down after the cancel, so this movement must find no drag to continue.
  mouse.move({ x: 350, y: 250 })
  mouse.up()
  expect({ offsets: offsets(), steps }).toEqual({ offsets: ['0,0', '0,0'], steps: [] })
})

// The corner is 400 px across but only 20 down. The square takes the longer side, so its corner
// goes to 300 + 400 = 700. The press itself is inside the plot, and that is what decides whether
// it is taken.
test('Shift places a square as its preview shows it, even if a corner lies out of the plot', () => {
  const { manager, click } = openDrawingChart()
  const [first, corner] = [
    { x: 98, y: 300 },
    { x: 498, y: 320 },
  ]
  manager.setCurrentTool('rectangle')
  click(first)
  click(corner, { shiftKey: true })
  expect(manager.getDrawings()[0]?.points).toMatchObject([first, { x: 498, y: 700 }])
})

test('time zones that are pulled by a line inside a panel move only sideways', () => {
  const { mouse, manager, settle, lineRecord, context } = openDrawingChart()
  context.subIndicators = [{ type: 'A', title: 'A', result: { type: 'A', values: {} } }]
  context.renderPipeline.updateLayout()
  settle()
  manager.importDrawings([lineRecord('zones', A, { x: 260, y: 200 }, { type: 'fibTimeZone' })])
  const [{ time, price }] = manager.exportDrawings()[0]!.points as [DrawingAnchor]
  // A height inside the indicator's panel, away from the price plot.
  const y = context.subPanels[0]!.top + 40
  mouse.drag({ x: 260, y }, { x: 290, y: y + 5 })
  // The 30 px across are three bars of a minute. The price must not change, although the pointer
  // also went down by 5 px.
  expect(manager.exportDrawings()[0]!.points[0]).toEqual({ time: time + 3 * 60_000, price })
})

test('quick clicks on overlapping lines go through them, and pass a locked one', () => {
  const { click, manager, lineRecord, clock } = openDrawingChart()
  manager.importDrawings([
    lineRecord('locked', A, B, { locked: true }),
    lineRecord('low', A, B),
    lineRecord('top', A, B),
  ])
  // Clicks where all three lines overlap and returns the id that is then selected.
  const pick = () => (click(ON_LINE), manager.getSelectedDrawing()?.id)
  // The first click takes the topmost line, the second the next below it, and the third wraps
  // round to the top. The locked line is passed over each time.
  expect([pick(), pick(), pick()]).toEqual(['top', 'low', 'top'])
  // More than the 600 ms within which a press moves on to the next line. The selected one is
  // therefore kept; still cycling would give 'low'.
  clock.advance(700)
  expect(pick()).toBe('top')
})

test('a marquee selects what it touches, and the selection moves and aligns as one', () => {
  const { mouse, manager, lineRecord } = openDrawingChart()
  const lower = (id: string, locked: boolean) => lineRecord(id, { x: 300, y: 260 }, { x: 500, y: 280 }, { locked })
  manager.importDrawings([lineRecord('a', A, B), lower('locked', true), lower('b', false)])
  // The rectangle touches all three lines, but the locked one is left out of the selection.
  mouse.drag({ x: 100, y: 60 }, { x: 320, y: 300 }, { shiftKey: true })
  expect(manager.getSelectedDrawings().map(({ id }) => id)).toEqual(['a', 'b'])
  mouse.drag(ON_LINE, { x: ON_LINE.x, y: ON_LINE.y + 10 })
  // The second alignment finds nothing left to change and returns false. Distributing two drawings
  // returns false as well.
  expect([manager.alignSelected('left'), manager.alignSelected('left'), manager.alignSelected('distributeX')]).toEqual([
    true,
    false,
    false,
  ])
  // The gap skips the locked line, which is second in the list.
  const [a, , b] = manager.getDrawings().map(({ points }) => points[0]!)
  // Line b went down from 260 to 270 along with a, though only a was grabbed, and then took over
  // a's left edge.
  expect({ x: b!.x, y: Math.round(b!.y) }).toEqual({ x: a!.x, y: 270 })
})

test('the magnet finds the anchor of another line, but not the one being dragged', () => {
  const { manager, draw, start, mouse } = openWithLine()
  manager.setMagnetMode('weak')
  // The press is 2 px off the first line's anchor in both directions, near enough for the weak
  // magnet to pull it on.
  const { points } = draw('trendLine', { x: start[0]!.x + 2, y: A.y + 2 }, { x: 600, y: 30 })
  expect(points[0]).toMatchObject({ time: start[0]!.time, price: start[0]!.price })
  // Only 4 px from where the handle began. If the line's own anchor attracted it, the handle would
  // spring back to 30.
  mouse.drag(points[1]!, { x: points[1]!.x, y: 34 })
  expect(manager.getDrawings()[1]!.points[1]!.y).toBeCloseTo(34)
})

test('a finger reaches further than the mouse, and a tap on the empty chart lets go', () => {
  const { fingers, manager, offsets } = openWithLine()
  // The line passes at y 175 here, so the finger comes down 12 px below it and still takes hold.
  fingers.down({ x: 250, y: 187 })
  fingers.move({ x: 250, y: 207 })
  fingers.up()
  expect(offsets()).toEqual(['0,20', '0,20'])
  // Far from the line, so the tap hits nothing and clears the selection.
  fingers.tap({ x: 600, y: 300 })
  expect(manager.getSelectedDrawing()).toBeNull()
})

test('a trembling finger that rests on a line opens its menu, and moves nothing', () => {
  const onContextMenu = vi.fn()
  const { fingers, clock, offsets, manager } = openWithLine({ onContextMenu })
  fingers.down(ON_LINE)
  // A movement this small must not count as a drag, or the long press would never open the menu.
  fingers.move({ x: ON_LINE.x + 1, y: ON_LINE.y + 2 })
  clock.advance(600)
  expect(onContextMenu.mock.calls).toMatchObject([[{ target: { kind: 'drawing', drawingId: 'line' } }]])
  expect({ offsets: offsets(), isDragging: manager.isDragging() }).toEqual({
    offsets: ['0,0', '0,0'],
    isDragging: false,
  })
})
