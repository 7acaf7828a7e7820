/*
 * Checks drawings by what can be seen from outside: the ink on the canvas, the hit test's answer
 * and the exported or imported records. The chart tests open a chart of their own, place drawings
 * by clicks, strokes, taps or import, and then change or probe them. Two parts are also called
 * directly: the pen, on a bare canvas, and the function that finds room for a price tag.
 */
import { expect, test } from 'vitest'
import { findAxisTagTop } from '#chart/drawings/model/labels/axisTags.ts'
import { recordTexts } from '#chart/engine/frames/recordTexts.testing.ts'
import { openDrawingChart } from '#chart/drawings/openDrawingChart.testing.ts'
import type { TextDrawing } from '#chart/drawings/text/TextDrawing.ts'
import { Pen } from './Pen.ts'

const at = (x: number, y: number) => ({ x, y })

// Each case names a place on the shape and one beside it. The ray's second place is level with it
// but behind its start, and the retracement's is at the height of a line but to the right of both
// anchors.
test.each([
  { tool: 'ray', clicks: [at(300, 200), at(400, 200)], on: at(700, 200), off: at(200, 200) },
  { tool: 'horizontalRay', clicks: [at(300, 200)], on: at(700, 200), off: at(200, 200) },
  { tool: 'arc', clicks: [at(400, 200), at(300, 200)], on: at(400, 300), off: at(400, 100) },
  { tool: 'curve', clicks: [at(20, 100), at(360, 100), at(700, 100)], on: at(367, 100), off: at(367, 120) },
  { tool: 'schiffPitchfork', clicks: [at(100, 300), at(200, 100), at(200, 300)], on: at(600, 200), off: at(600, 250) },
  { tool: 'fibRetracement', clicks: [at(100, 300), at(500, 100)], on: at(150, 224), off: at(600, 224) },
  { tool: 'sineLine', clicks: [at(100, 200), at(200, 150)], on: at(550, 250), off: at(550, 150) },
])('a $tool is painted and hit where it runs, and not beside', ({ tool, clicks, on, off }) => {
  const { draw, manager, inkAt } = openDrawingChart()
  const { id } = draw(tool, ...clicks)
  // A stroke of 6 px covers about 3 px to either side of its path, so a sample at whole pixels
  // need not lie exactly on a curve.
  manager.updateStyleById(id, { lineWidth: 6 })
  // A selected figure paints its handles too, and their ink would count as the shape's.
  manager.selectDrawing(null)
  const look = (place: typeof on) => ({ isPainted: inkAt(place) > 0, isHit: !!manager.hitTest(place.x, place.y) })
  expect([look(on), look(off)]).toEqual([
    { isPainted: true, isHit: true },
    { isPainted: false, isHit: false },
  ])
})

test.each([
  { name: 'at the last bar', x: 350, labelBeyond: 480 },
  { name: 'beside the price axis', x: 620, labelBeyond: 590 },
])('the level lines of a short retracement $name are not hidden by their prices', ({ x, labelBeyond }) => {
  const { draw, manager, inkAt } = openDrawingChart()
  const { id } = draw('fibRetracement', at(x, 300), at(x + 80, 100))
  // Without the fill, ink between the anchors has to come from a line or a label.
  manager.updateStyleById(id, { lineWidth: 2, fibFillOpacity: 0 })
  manager.selectDrawing(null)
  // Height 200 is midway between the anchors, and the four samples lie within the 80 px between
  // them. The price is expected outside that span: to the right of it at the last bar, to the left
  // beside the axis.
  const line = [10, 30, 50, 70].map((offset) => inkAt(at(x + offset, 200)))
  expect({ line, label: inkAt(at(labelBeyond, 200)) > 0 }).toEqual({ line: [255, 255, 255, 255], label: true })
})

test('a speed fan stays when its origin is scrolled far away', () => {
  const { manager, lineRecord, inkAt } = openDrawingChart()
  // Both anchors are at height 200 and far to the left of the plot, so ink at 400 shows that a
  // line runs on past the second anchor.
  manager.importDrawings([lineRecord('fan', at(-9000, 200), at(-8900, 200), { type: 'fibSpeedFan' })])
  expect({ ink: inkAt(at(400, 200)), hit: manager.hitTest(400, 200)?.id }).toEqual({ ink: 255, hit: 'fan' })
})

test('the dashes of a circle and a polyline that are cut to the plot lie where those of the whole shape would', () => {
  const { draw } = openDrawingChart()
  const drawing = draw('circle', at(100, 100), at(200, 100))
  const corners = [at(-3000, 50), at(300, 100), at(2000, 3000), at(500, 300)]
  const inked = (paint: (pen: Pen) => void) => {
    const ctx = new OffscreenCanvas(700, 400).getContext('2d')!
    paint(new Pen(ctx, drawing).use({ width: 4, dash: [30, 30] }))
    // Keeps every fourth byte, the alpha, and leaves out a margin of 10 px.
    return ctx.getImageData(10, 10, 680, 380).data.filter((_, i) => i % 4 === 3)
  }
  const cut = inked((pen) => pen.polyline(corners).arc(at(-600, 200), 900))
  // Uses the pen only for its stroke settings and draws the whole shapes straight on the canvas.
  // The new path before the arc keeps the polyline from being stroked twice.
  const whole = inked(({ ctx }) => {
    for (const { x, y } of corners) ctx.lineTo(x, y)
    ctx.stroke()
    ctx.beginPath()
    ctx.arc(-600, 200, 900, 0, 2 * Math.PI)
    ctx.stroke()
  })
  // Smoothed edges may differ slightly, so a pixel counts only when its alpha is off by more than
  // half. Dashes that were shifted would exceed a tenth of the inked pixels.
  const differing = cut.filter((alpha, i) => Math.abs(alpha - whole[i]!) > 128).length
  expect(differing).toBeLessThan(whole.filter((alpha) => alpha > 128).length / 10)
})

test('a stroke keeps its points between the bars, through a drag and a reload', () => {
  const { manager, mouse } = openDrawingChart()
  const xs = [200, 203, 206, 212, 260]
  manager.setCurrentTool('brush')
  mouse.down(at(xs[0]!, 200))
  for (const x of xs.slice(1)) mouse.move(at(x, 200))
  mouse.up()
  // Grabs the stroke between its points at 212 and 260 and moves it by 50 and 20, hence the
  // expected x + 50 and 220.
  mouse.drag(at(230, 200), at(280, 220))
  manager.importDrawings(JSON.parse(JSON.stringify(manager.exportDrawings())))
  expect(manager.getDrawings()[0]!.pathPoints).toMatchObject(
    xs.map((x) => ({ x: expect.closeTo(x + 50), y: expect.closeTo(220) })),
  )
})

test('a polygon closes at its first vertex, and a double tap ends a path', () => {
  const { draw, manager, fingers, clock } = openDrawingChart()
  const corners = [at(100, 100), at(300, 100), at(200, 250)]
  // The fourth click is about 11 px from the first corner, so it closes the shape and adds no
  // point.
  expect(draw('polygon', ...corners, at(110, 105)).points).toHaveLength(3)

  manager.setCurrentTool('path')
  for (const corner of corners) {
    // The pause keeps two corners from being taken for a double tap. The last tap, about 7 px from
    // the third corner, comes without one.
    clock.advance(1000)
    fingers.tap(corner)
  }
  fingers.tap(at(206, 254))
  expect(manager.getDrawings().map(({ type, points }) => [type, points.length])).toEqual([
    ['polygon', 3],
    ['path', 3],
  ])
})

test('the corner of a text scales its font, and never below the least box', () => {
  const { draw, mouse } = openDrawingChart()
  const text = draw('text', at(200, 200)) as TextDrawing
  const pull = (dx: number, dy: number) => {
    // The handle is read anew for each pull, since the one before has moved it.
    const corner = text.getControlPoints()[1]!
    mouse.drag(corner, at(corner.x + dx, corner.y + dy))
    return { fontSize: text.style.fontSize, height: Math.round(text.height) }
  }
  expect(pull(112, 28)).toEqual({ fontSize: 24, height: 64 })
  expect(pull(-400, -150)).toEqual({ fontSize: 8, height: 27 })
})

test.each(['text', 'noteText', 'callout'])('the box of a %s grows with what is written in it', (tool) => {
  const { draw, manager, context } = openDrawingChart()
  const drawing = draw(tool, at(200, 300))
  manager.updateTextById(drawing.id, 'a text of many words '.repeat(5) + 'end')
  const { ctx } = context.canvasManager.ensureLayer('drawing')
  expect(recordTexts(ctx, () => drawing.render(ctx)).at(-1)!.text).toMatch(/end$/)
})

test('the trend time keeps away the levels that were removed, and an early record gains the later ones', () => {
  const { draw, manager } = openDrawingChart()
  const { id, fibLevels } = draw('fibTrendTime', at(200, 300), at(400, 200))
  manager.updateFibLevelsById(id, fibLevels!.slice(0, 7))
  const [stored] = manager.exportDrawings()
  // Without this mark the same record counts as an early one and ends with nine levels, while the
  // marked one keeps its seven.
  const { offersLaterLevels: _, ...early } = stored!
  manager.importDrawings([stored!, { ...early, id: 'early' }])
  expect(manager.getDrawings().map((drawing) => drawing.fibLevels!.length)).toEqual([7, 9])
})

// A tag 20 px high is centred on its price, so 100 gives a top of 90. The obstacle spans 200 to
// 220: at 205 the tag ends at 198, and at 215 it starts at 222, each 2 px clear.
test.each([
  { name: 'stands at its price', y: 100, top: 90 },
  { name: 'steps above the last price', y: 205, top: 178 },
  { name: 'steps below it', y: 215, top: 222 },
  { name: 'is left out above the pane', y: 5, top: null },
])('a price tag $name', ({ y, top }) => {
  expect(findAxisTagTop(y, 20, { top: 6, bottom: 400, obstacles: [{ top: 200, bottom: 220 }] })).toBe(top)
})
