/*
 * Drives a chart with a simulated mouse and fingers and checks what a press, drag or hover
 * reaches: panels with their dividers and buttons, marks, highlight names and the legend. Panel
 * tests start from `openPanels`, which lays out three panels; the others put hit areas, a range or
 * a stub straight into the context, so the places are known beforehand. Results are read from the
 * context and from the calls to the host.
 */
import { expect, test, vi } from 'vitest'
import { placeHighlightName } from '#chart/engine/highlights/drawPatternHighlightRange.ts'
import type { PatternHighlightRange } from '#chart/engine/highlights/highlights.ts'
import { openHandledChart, type HandledChart } from '#chart/engine/input/hands.testing.ts'
import type { MovableLegend } from '#chart/engine/parts.ts'
import { LazyAnalysesPainter } from '#chart/indicators/analyses/LazyAnalysesPainter.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { failOnLeaks } from '#tools/testing/failOnLeaks.ts'

failOnLeaks()

const RECT = { x: 100, y: 100, w: 40, h: 20 }
/**
 * The far corner of `RECT`, 100 + 40 and 100 + 20, so a hit here also shows that the edges belong
 * to the area.
 */
const IN_RECT = { x: 140, y: 120 }
const down = ({ x, y }: Point, dy: number) => ({ x, y: y + dy })

function openPanels({ mobile = false } = {}) {
  const host = { onRemoveIndicator: vi.fn(), onSubPanelHeightCommit: vi.fn(), onChartBodyDoubleClick: vi.fn() }
  const opened = openHandledChart({ ...host, mobile, height: 700, showVolume: false })
  const { context } = opened
  context.subIndicators = ['A', 'B', 'C'].map((type) => ({ type, title: type, result: { type, values: {} } }))
  // The panels must be laid out before a test can aim at their dividers and buttons.
  context.renderPipeline.updateLayout()
  return { ...opened, ...host, heights: () => context.subPanels.map(({ height }) => height) }
}

/**
 * Aims 2 px below the divider's upper edge. Position 0 lies between the price pane and the first
 * panel, position 1 between the first two panels.
 */
const dividerOf = ({ context }: HandledChart, position: number) => ({
  x: 300,
  y: context.subPanelDividers[position]!.y + 2,
})

function buttonOf({ context }: HandledChart, index: number, name: 'closeBtn' | 'collapseBtn'): Point {
  const { x, y, size } = context.subPanels[index]![name]
  return { x: Math.round(x + size / 2), y: Math.round(y + size / 2) }
}

// The gains are added to the heights before the drag. The drags of 900 px run into the limits: the
// last panel can give up only 24 px, and the price pane 231.
test.each([
  { name: 'the price pane gives to the first panel alone', divider: 0, dy: -40, gains: [40, 0, 0] },
  { name: 'two panels trade', divider: 1, dy: 10, gains: [10, -10, 0] },
  { name: 'a panel keeps its least height', divider: 2, dy: 900, gains: [0, 24, -24] },
  { name: 'the price pane keeps its least height', divider: 0, dy: -900, gains: [231, 0, 0] },
])('dividers: $name', ({ divider, dy, gains }) => {
  const opened = openPanels()
  const expected = opened.heights().map((height, index) => height + gains[index]!)
  const from = dividerOf(opened, divider)
  opened.mouse.drag(from, down(from, dy))
  expect(opened.heights()).toEqual(expected)
  // The host gets shares of the chart's height of 700 px, not pixels, and only once for the whole
  // drag.
  const [A, B, C] = expected.map((height) => height / 700)
  expect(opened.onSubPanelHeightCommit).toHaveBeenCalledExactlyOnceWith({ A, B, C })
})

test('a finger may miss a divider and a second finger commits it; the mouse may not, and a lost window commits nothing', () => {
  const opened = openPanels()
  const { context, mouse, fingers, onSubPanelHeightCommit } = opened
  // Going 4 px up from a point 2 px inside the divider ends 2 px above its edge: a miss for the
  // mouse, but within the 8 px allowed to a finger.
  const near = down(dividerOf(opened, 0), -4)
  mouse.down(near)
  expect(context.subPanelResizing).toBeNull()
  mouse.down(dividerOf(opened, 0))
  // The mouse button is still down, so there is a resize for the blur to end.
  window.dispatchEvent(new Event('blur'))
  expect([context.subPanelResizing, onSubPanelHeightCommit.mock.calls]).toEqual([null, []])

  const [height] = opened.heights()
  fingers.down(near)
  fingers.move(down(near, -30))
  fingers.down(near, IN_RECT)
  expect({ height: opened.heights()[0], commits: onSubPanelHeightCommit.mock.calls.length }).toEqual({
    height: height! + 30,
    commits: 1,
  })
})

test('a panel held by its title takes the place of the one whose centre it passes', () => {
  const { context, mouse, heights } = openPanels()
  const order = () => context.subPanels.map(({ type }) => type).join('')
  const { x, y } = context.subPanels[1]!.dragHandle
  const from = { x: x + 20, y: y + 10 }
  mouse.down(from)
  // A move by the panel's own height does not yet swap B and C; 6 px more does, and the index of
  // the held panel follows it from 1 to 2.
  mouse.move(down(from, heights()[1]!))
  expect(order()).toBe('ABC')
  mouse.move(down(from, heights()[1]! + 6))
  expect({ order: order(), dragging: context.subPanelDragging }).toEqual({ order: 'ACB', dragging: { panelIndex: 2 } })
  mouse.up()
  expect(context.subPanelDragging).toBeNull()

  // The handle is looked up again, because the order is now ACB. One long move then takes A past
  // both others, which keep their order.
  const top = down(context.subPanels[0]!.dragHandle, 10)
  mouse.move(top)
  mouse.down()
  mouse.move(down(top, 600))
  expect([order(), context.mousePosition]).toEqual(['CBA', null])
})

test('the cursor says what a press would do', () => {
  const opened = openPanels()
  const places = [
    IN_RECT,
    { x: 770, y: 100 },
    { x: 300, y: 690 },
    buttonOf(opened, 0, 'closeBtn'),
    dividerOf(opened, 1),
  ]
  const cursors = places.map((point) => (opened.mouse.move(point), opened.context.canvas.style.cursor))
  expect(cursors).toEqual(['grab', 'ns-resize', 'ew-resize', 'pointer', 'ns-resize'])
  // The last move went to the divider at position 1, whose index is 0. After the mouse has left,
  // -2 says that none is hovered.
  expect(opened.context.hoveredSubPanelDividerIndex).toBe(0)
  opened.mouse.send('mouseleave')
  expect(opened.context.hoveredSubPanelDividerIndex).toBe(-2)
})

test('two quick clicks on a button, a divider or a mark are no double click on the chart', () => {
  const opened = openPanels()
  const { context, mouse, onChartBodyDoubleClick } = opened
  const onClick = vi.fn()
  context.barMarkHitAreas = [{ rect: RECT, onClick }]
  // The first click moves the collapse button away from under the second.
  for (const point of [dividerOf(opened, 0), buttonOf(opened, 0, 'collapseBtn'), IN_RECT]) mouse.doubleClick(point)
  // A stays collapsed because the second click misses the button that has moved; a second hit
  // would have opened it again. The mark stays in place and takes both clicks.
  expect({ collapsed: [...context.collapsedPanels], clicks: onClick.mock.calls.length }).toEqual({
    collapsed: ['A'],
    clicks: 2,
  })
  expect(onChartBodyDoubleClick).not.toHaveBeenCalled()
  // The same gesture on free ground, right of `RECT`, shows that the chart does report double
  // clicks.
  mouse.doubleClick({ x: 300, y: 100 })
  expect(onChartBodyDoubleClick).toHaveBeenCalledOnce()
})

// `missPx` is the distance below the button's centre where the finger lands, `slidePx` how far it
// then moves. A slide of 8 px is still a tap; one of 12 px is not, even from the centre.
test.each([
  { mobile: true, missPx: 12, slidePx: 8, closes: true },
  { mobile: true, missPx: 0, slidePx: 12, closes: false },
  { mobile: false, missPx: 0, slidePx: 0, closes: true },
])('a tap on a close button: %o', ({ mobile, missPx, slidePx, closes }) => {
  const opened = openPanels({ mobile })
  const point = down(buttonOf(opened, 1, 'closeBtn'), missPx)
  opened.fingers.down(point)
  opened.fingers.move(down(point, slidePx))
  opened.fingers.up()
  expect(opened.onRemoveIndicator.mock.calls).toEqual(closes ? [['B']] : [])
})

test('annotations, divergences and notes are hovered; marks and annotations take a press or a tap', () => {
  const onAnnotationClick = vi.fn()
  const { chart, context, mouse, fingers } = openHandledChart({ onAnnotationClick })
  const annotation = { id: 'a', kind: 'marker', text: 'Support', color: 'red' } as const
  context.annotationHitAreas = [{ rect: RECT, annotation }]
  context.agentNoteHoverTargets = [{ id: 'note', rect: RECT }]
  // At x 140 the segment is at y 123, so `IN_RECT` lies about 2.1 px from it, within the reach of
  // 5.
  context.divergenceHoverTargets = [{ key: 'rsi', segment: { x1: 100, y1: 83, x2: 200, y2: 183 } }]
  mouse.move(IN_RECT)
  expect(context.annotationTooltipPos).toEqual({ x: 120, y: 100 })
  expect([context.hoveredDivergenceKey, context.hoveredAgentNoteId]).toEqual(['rsi', 'note'])
  // Without an argument the press falls where the mouse last was. The annotation takes it, so no
  // pan begins.
  mouse.down()
  expect(chart.isUserDragging()).toBe(false)
  // This point lies on the segment's line, but beyond its end at (200, 183). Only because the
  // distance is measured to the segment itself is nothing found.
  mouse.move({ x: 230, y: 213 })
  expect([context.hoveredAnnotation, context.hoveredDivergenceKey, context.hoveredAgentNoteId]).toEqual([
    null,
    null,
    null,
  ])

  fingers.tap(IN_RECT)
  const onClick = vi.fn()
  // The mark shares its place with the annotation and is asked first, so the next tap adds no
  // third call for the annotation.
  context.barMarkHitAreas = [{ rect: RECT, onClick }]
  fingers.tap(IN_RECT)
  expect({ annotations: onAnnotationClick.mock.calls, clicks: onClick.mock.calls.length }).toEqual({
    annotations: [[annotation], [annotation]],
    clicks: 1,
  })
})

test('the name of a highlight that can be closed takes a press or a tap', () => {
  const onHighlightClose = vi.fn()
  const { context, mouse, fingers } = openHandledChart({ onHighlightClose })
  const range = { start: 270, end: 280, color: 'red', name: 'Engulfing' }
  const { x, y, width, height } = placeHighlightName(context, { ...range, isClosable: true })!
  const inName = { x: x + width / 2, y: y + height / 2 }
  // Clears the count and sets the range anew, so that one case cannot affect the next.
  const calls = (patternHighlightRange: PatternHighlightRange, press: () => void) => {
    onHighlightClose.mockClear()
    context.patternHighlightRange = patternHighlightRange
    press()
    return onHighlightClose.mock.calls.length
  }
  const click = () => (mouse.down(inName), mouse.up())
  // The tap lands 20 px below the centre of a name 14 px high, so 13 px past its edge, and a
  // finger reaches 15.
  expect({
    click: calls({ ...range, isClosable: true }, click),
    tapBeside: calls({ ...range, isClosable: true }, () => fingers.tap(down(inName, 20))),
    ofAnother: calls(range, click),
  }).toEqual({ click: 1, tapBeside: 1, ofAnother: 0 })
})

test('the legend’s gear asks for the settings, and its drag ends with the loss of the window', () => {
  // The stub decides by x alone: 140 is the gear and 300 begins a drag. Its mouse-up returns no
  // position, so none is saved or reported.
  const legend = {
    isCollapsed: false,
    restingBox: () => ({ x: 0, y: 0, width: 0, height: 0 }),
    handleLegendMouseDown: (x: number) => (x < 200 ? 'settings' : 'drag'),
    handleLegendMouseMove: vi.fn(() => true),
    handleLegendMouseUp: vi.fn(),
  } satisfies MovableLegend
  const onOpenAnalysisSettings = vi.fn()
  const { chart, context, mouse } = openHandledChart({ onOpenAnalysisSettings })
  context.renderers.analysesRenderer = Object.assign(new LazyAnalysesPainter(context, () => {}), {
    getDowTheoryLegend: () => legend,
  })
  mouse.down(IN_RECT)
  expect({ opened: onOpenAnalysisSettings.mock.calls, isDragging: chart.isUserDragging() }).toEqual({
    opened: [['DOW_THEORY']],
    isDragging: false,
  })

  mouse.down({ x: 300, y: 100 })
  mouse.move({ x: 320, y: 100 })
  // The blur releases the drag, which lets go of the legend once, so the move to 340 no longer
  // reaches it.
  window.dispatchEvent(new Event('blur'))
  mouse.move({ x: 340, y: 100 })
  expect(legend.handleLegendMouseMove.mock.calls).toEqual([[320, 100]])
  expect(legend.handleLegendMouseUp).toHaveBeenCalledOnce()
})
