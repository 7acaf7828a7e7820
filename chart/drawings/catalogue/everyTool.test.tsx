/*
 * Puts every drawing type through what a user can do with it: placing, painting, saving, hitting,
 * dragging, selecting and copying, and then through distorted and absurd records. Each test opens
 * a chart of its own, and most place one sample of each type and import the exported records
 * again, changed or one at a time. They count on importDrawings replacing what the chart held,
 * since they then find drawings by their position in the list. Several tests gather faults by type
 * and compare the whole list with an empty one, so that a single run names each type that fails.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import type { DrawingManager } from '#chart/drawings/manager/DrawingManager.ts'
import type { DrawingObject } from '#chart/drawings/model/DrawingObject.ts'
import { growBounds } from '#chart/drawings/model/geometry.ts'
import { openDrawingChart } from '#chart/drawings/openDrawingChart.testing.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { isAiDrawing, type DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { ALL_TYPES, isStroke, placeSample, RETIRED_TYPES, samplePlaces } from './placeSample.testing.ts'

/**
 * The sample places are percentages of this area, so 50, 50 lands at x 350, y 210.
 */
const AREA = { x: 150, y: 100, width: 400, height: 220 }

beforeEach(() => speak('en'))

/** Paints on a surface of its own, and returns the texts that were written and the number of strokes and fills. */
function paint(manager: DrawingManager) {
  // One pixel is enough, as only the calls are counted and no pixel is read. The spies still pass
  // each call on to the context.
  const ctx = new OffscreenCanvas(1, 1).getContext('2d')!
  const texts = vi.spyOn(ctx, 'fillText')
  const shapes = (['stroke', 'fill'] as const).map((name) => vi.spyOn(ctx, name))
  manager.render(ctx)
  // Read after the render, so that a drawing that fails in this very paint is counted.
  const failed = manager.getDrawings().filter(({ hasFailed }) => hasFailed)
  // A text is broken if a bad number or a missing value was formatted into it, as in "NaN". Blank
  // means that not one text, stroke or fill was called for.
  return {
    failed: failed.map(({ type }) => type),
    brokenTexts: texts.mock.calls.map(([text]) => text).filter((text) => /NaN|Infinity|undefined|renderUi/.test(text)),
    isBlank: [texts, ...shapes].every(({ mock }) => mock.calls.length === 0),
  }
}

/**
 * The records come in the order of ALL_TYPES, which the first test checks.
 */
function placeAll(manager: DrawingManager): DrawingRecord[] {
  for (const type of ALL_TYPES) placeSample(manager, type, AREA)
  return manager.exportDrawings()
}

test('every kind is placed, paints in every state without an edit, and loads as it was saved', () => {
  const { manager } = openDrawingChart()
  // The trip through JSON drops undefined fields, as storing the text would, so the comparison is
  // with what really survives a save.
  const saved = JSON.parse(JSON.stringify(placeAll(manager))) as DrawingRecord[]
  expect(saved.map(({ type }) => type)).toEqual(ALL_TYPES)

  for (const record of saved) {
    // Each record is loaded twice, as the user's own and as one from the agent. For undefined the
    // spread below adds nothing.
    for (const metadata of [undefined, { source: 'ai-analysis', aiLabel: 'Seen by the agent' }]) {
      manager.importDrawings([{ ...record, ...(metadata && { metadata }) }])
      const drawing = manager.getDrawings()[0]!
      const before = drawing.serialize()
      expect({ type: record.type, ...before.data }).toMatchObject(record)
      // The states add up, because Object.assign resets nothing: the third paint is both hovered
      // and selected.
      for (const state of [{}, { hovered: true }, { selected: true }]) {
        Object.assign(drawing, state)
        expect(paint(manager), record.type).toEqual({ failed: [], brokenTexts: [], isBlank: false })
      }
      // Equal only if painting changed no saved field, and if hovering and selecting leave no
      // trace in the record.
      expect(drawing.serialize()).toEqual(before)
    }
  }
})

test('every kind can be hit, and only within its bounds', () => {
  const { manager } = openDrawingChart()
  placeAll(manager)
  const faults = manager.getDrawings().filter((drawing) => {
    // A hit may lie a little outside the bounds, as hitTest is given a tolerance of 5, so the
    // bounds are widened first.
    const { minX, maxX, minY, maxY } = growBounds(drawing.getSpatialBounds()!, 10)
    let hits = 0
    // Steps of 9 are narrower than the 10 pixels that a tolerance of 5 covers across a thin line,
    // so a level or upright line can't slip between two rows or columns.
    for (let x = 0; x < 800; x += 9) {
      for (let y = 0; y < 500; y += 9) {
        if (!drawing.hitTest(x, y, 5)) continue
        if (x < minX || x > maxX || y < minY || y > maxY) return true
        hits++
      }
    }
    // A drawing that was never hit is a fault as well.
    return hits === 0
  })
  expect(faults.map(({ type }) => type)).toEqual([])
})

test.each([
  { name: 'no key', keys: {}, magnet: 'off' },
  { name: 'the strong magnet', keys: {}, magnet: 'strong' },
  { name: 'Ctrl', keys: { ctrlKey: true }, magnet: 'off' },
  { name: 'Shift', keys: { shiftKey: true }, magnet: 'weak' },
] as const)('with $name, every tool draws, drags and selects what lies under the pointer', ({ keys, magnet }) => {
  const { manager, mouse, click, lineRecord } = openDrawingChart()
  const other = lineRecord('other', { x: 40, y: 380 }, { x: 90, y: 390 })
  // With Shift the drag goes straight sideways, so that the drawing still ends under the pointer
  // if the key holds it to one axis.
  const by = { x: 40, y: 'shiftKey' in keys ? 0 : 30 }

  function tryTool(type: string) {
    // This line takes index 0, so the drawing made by the tool is expected at index 1.
    manager.importDrawings([other])
    manager.setMagnetMode(magnet)
    manager.setCurrentTool(type)
    const places = samplePlaces(type, { x: 100, y: 40, width: 600, height: 300 })
    for (const [i, place] of places.entries()) {
      mouse.move(place, keys)
      // A stroke is one press at the first place, moves through the rest and a release at the
      // last. Other tools get a full click at each place.
      if (!isStroke(type) || i === 0) mouse.down(place, keys)
      if (!isStroke(type) || i === places.length - 1) mouse.up()
    }
    manager.finishActiveDrawing()
    const drawing = manager.getDrawings()[1]
    if (!drawing) return 'not placed'
    if (isStroke(type) && !places.every(({ x, y }) => drawing.hitTest(x, y, 5))) return 'not where it was drawn'

    const from = bodyPlaceOf(drawing)
    const to = { x: from.x + by.x, y: from.y + by.y }
    // Cleared first, so that being selected afterwards proves that the drag did it.
    manager.selectDrawing(null)
    mouse.drag(from, to, keys)
    if (!drawing.selected) return 'not selected'
    // A drawing that depends on the bars may look different at its new place, so it needn't lie
    // under the pointer.
    if (!drawing.dependsOnBars && !drawing.hitTest(to.x, to.y, 5)) return 'not dragged'
    // Both are selected now, so the Ctrl click has to take out this drawing and leave the other.
    // Its body is searched for again because it has moved.
    manager.selectDrawing(manager.getDrawingById('other')!, 'add')
    click(bodyPlaceOf(drawing), { ctrlKey: true })
    const selected = manager.getSelectedDrawings().map(({ id }) => id)
    return selected.join() === 'other' ? '' : 'not taken out of the selection'
  }

  const tools = ALL_TYPES.filter((type) => !RETIRED_TYPES.includes(type))
  // An empty string means no fault and is filtered out.
  const faults = tools.map((type) => [type, tryTool(type)]).filter(([, fault]) => fault)
  expect(Object.fromEntries(faults)).toEqual({})
})

/** Returns a place that hits the drawing and none of its handles, with room around it. */
function bodyPlaceOf(drawing: DrawingObject): Point {
  // The search ends at x 639 and y 339, so a drag by 40 and 30 ends at 679 and 369 at most.
  for (let y = 60; y < 340; y += 3) {
    for (let x = 120; x < 640; x += 3)
      if (drawing.hitTest(x, y, 4) && drawing.hitTestControlPoint(x, y, 9) < 0) return { x, y }
  }
  throw new Error(`${drawing.type} has no place to grab.`)
}

test.each([
  { name: 'beside drawings in view', panPx: 0, timeframe: '1m' },
  { name: 'when their anchors lie left of the view', panPx: -600, timeframe: '1m' },
  { name: 'on a timeframe on which they are hidden', panPx: 0, timeframe: '5m' },
])('$name, a copy of every kind can be seen and is the user’s own', ({ panPx, timeframe }) => {
  const { manager, chart, viewport, mouse, settle } = openDrawingChart()
  viewport.pan(1000)
  settle()
  // Shown on "1m" only, which is what hides the originals in the "5m" case.
  const style = { timeframeVisibility: { '*': false, '1m': true } }
  const metadata = { source: 'ai-analysis', aiLabel: 'Seen by the agent' }
  const records = placeAll(manager).map((record) => ({ ...record, metadata, style: { ...record.style, ...style } }))
  const show = (shownTimeframe: string, byPx: number) => {
    chart.setTimeframe(shownTimeframe)
    viewport.pan(byPx)
    chart.render()
    settle()
  }

  function faultOf(original: DrawingObject): string {
    // Works because the chart holds just the original and, if the copying worked, one more.
    const copy = manager.getDrawings().find((drawing) => drawing !== original)
    if (!copy) return 'not copied'
    if (isAiDrawing(copy)) return 'still the agent’s'
    if (!placeIn(manager, copy)) return 'out of sight'
    const offsetPx = Math.hypot(copy.points[0]!.x - original.points[0]!.x, copy.points[0]!.y - original.points[0]!.y)
    // The distance counts only while the original is in view. Otherwise the copy has to land
    // elsewhere to be seen.
    return placeIn(manager, original) && offsetPx > 50 ? 'far from the original' : ''
  }

  const ways: Record<string, (original: DrawingObject) => unknown> = {
    duplicate: () => manager.duplicateSelected(),
    paste: () => manager.pasteClipboard(),
    Alt(original) {
      const from = placeIn(manager, original)
      if (from) mouse.drag(from, { x: from.x + 20, y: from.y + 20 }, { altKey: true })
      return from
    },
  }
  const faults = records.flatMap((record) =>
    Object.entries(ways).flatMap(([way, copy]) => {
      // Imported afresh for each way, so that a copy made by the last one isn't taken for this
      // one's.
      manager.importDrawings([record])
      const original = manager.getDrawings()[0]!
      manager.selectDrawing(original)
      // Copied before the view changes, so that the paste meets another pan or timeframe than the
      // copy did.
      manager.copySelected()
      show(timeframe, panPx)
      manager.selectDrawing(original)
      // What can't be seen can't be dragged either.
      const fault = copy(original) ? faultOf(original) : ''
      // Undoes the pan and the timeframe for the next round, and only after faultOf has looked at
      // the changed view.
      show('1m', -panPx)
      return fault ? [`${record.type}, ${way}: ${fault}`] : []
    }),
  )
  expect(faults).toEqual([])
})

/** Returns a place of the plot that hits the drawing beside its handles, if there is one. */
function placeIn(manager: DrawingManager, drawing: DrawingObject): Point | undefined {
  const { x: left, y: top, width, height } = manager.scene.plot
  for (let y = top + 5; y < top + height - 5; y += 5) {
    for (let x = left + 5; x < left + width - 5; x += 5) {
      if (manager.hitTestAll(x, y).includes(drawing) && drawing.hitTestControlPoint(x, y, 9) < 0) return { x, y }
    }
  }
  return undefined
}

/**
 * Each entry gets an anchor, the first anchor and the index. "At zero and below" gives three
 * anchors the prices 0, -1 and -2; "far before and beyond the bars" moves even ones back and odd
 * ones forward.
 */
const DISTORTIONS: Record<
  string,
  (anchor: { time: number; price: number }, first: typeof anchor, i: number) => typeof anchor
> = {
  'on one pixel': (_, first) => first,
  'at one price': ({ time }, { price }) => ({ time, price }),
  'at one time': ({ price }, { time }) => ({ time, price }),
  'far before and beyond the bars': ({ time, price }, _, i) => ({ time: time + (i % 2 ? 1e10 : -1e10), price }),
  'at zero and below': ({ time }, _, i) => ({ time, price: -i }),
}

test.each([
  { price: 100, scale: 'linear', isInverted: false, count: 300 },
  { price: 1e-8, scale: 'log', isInverted: true, count: 300 },
  { price: 1e7, scale: 'percent', isInverted: false, count: 300 },
  { price: 100, scale: 'linear', isInverted: false, count: 0 },
] as const)(
  'odd anchors break no kind at $price on a $scale scale with $count bars',
  ({ price, scale, isInverted, count }) => {
    const { manager, chart, settle } = openDrawingChart({ bars: generateBars({ count: 300, price }) })
    chart.setScaleType(scale)
    chart.setInvertScale(isInverted)
    settle()
    const records = placeAll(manager)
    // The bars go only after the samples were placed on them, so the records hold real times and
    // prices although the chart is empty.
    if (count === 0) chart.setCandles([])
    settle()
    for (const [name, distort] of Object.entries(DISTORTIONS)) {
      manager.importDrawings(
        records.map((record) => ({
          ...record,
          points: record.points.map((point, i) => distort(point, record.points[0]!, i)),
        })),
      )
      // Selected, so that whatever a selection adds is painted too.
      for (const drawing of manager.getDrawings()) drawing.selected = true
      // Blank is allowed here: a pitchfork with all anchors on one pixel, for one, has no rays.
      expect(paint(manager), name).toMatchObject({ failed: [], brokenTexts: [] })
      expect(() => manager.hitTestAll(300, 200)).not.toThrow()
    }
  },
)

test('records with absurd fields load, and paint no more than a screenful', () => {
  const { manager } = openDrawingChart()
  const records = placeAll(manager)
  const { time, price } = records[0]!.points[0]!
  // Every record gets all of these fields, whether its type reads them or not.
  const absurd = {
    text: 'x'.repeat(100_000),
    width: 1e9,
    config: [1, 2],
    volumeProfileParams: 'many',
    fibLevels: Array.from({ length: 10_000 }, (_, i) => ({ value: i / 10 - 2 })),
    pathPoints: Array.from({ length: 200_000 }, (_, i) => ({ time: time + i, price })),
  }
  manager.importDrawings(records.map((record) => ({ ...record, ...absurd })))
  // The spy sits on the prototype because paint makes a context of its own. The limit holds for
  // all drawings together, while each record brings 200,000 path points.
  const lineTo = vi.spyOn(OffscreenCanvasRenderingContext2D.prototype, 'lineTo')
  expect(paint(manager)).toMatchObject({ failed: [], brokenTexts: [] })
  expect(lineTo.mock.calls.length).toBeLessThan(20_000)
  // The prototype is shared, so the spy must not outlive the test.
  lineTo.mockRestore()
})
