/*
 * Puts drawings on a chart opened for tests, edits them by calls of the manager or by simulated
 * pointer input, and judges the outcome by what comes out: exported records, the ink at a pixel,
 * hit tests and recorded undo steps. A chart is opened inside the test that uses it, so tests
 * share only the fixed places A, B and ON_LINE. Order matters within a test: the list is imported
 * first, then modes, cursors or spies are set, and only then comes the change under test. Records
 * are copied before a change where they serve as the expected value afterwards.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { openDrawingChart } from '#chart/drawings/openDrawingChart.testing.ts'
import { memorySettings } from '#chart/drawings/style/memorySettings.testing.ts'
import type { DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import { CLASSIC_LIGHT_THEME } from '#packages/core/theme/themes.ts'

/**
 * Both places have the same y, so a line between them is horizontal and covers x 200 to 400 at y
 * 200. Tests can therefore probe the stroke by x alone.
 */
const [A, B] = [
  { x: 200, y: 200 },
  { x: 400, y: 200 },
]
/**
 * This place is 50 px from A and 150 px from B, so a press or a probe here meets the stroke and
 * not an end point.
 */
const ON_LINE = { x: 250, y: 200 }

/**
 * The lines named by the ids lie on top of each other, the last id uppermost. They come in by an
 * import, which records no undo step, so `steps` starts empty. `line` only builds a record; it
 * adds nothing to the chart.
 */
function openWithLines(...ids: string[]) {
  const opened = openDrawingChart()
  const line = (id: string, more?: Partial<DrawingRecord>) => opened.lineRecord(id, A, B, more)
  opened.manager.importDrawings(ids.map((id) => line(id)))
  return { ...opened, line, listed: () => opened.manager.exportDrawings().map(({ id }) => id) }
}

test('a chart has no canvas for drawings until it has one, and the last one leaves no ink behind', () => {
  const { manager, line, container, settle, inkAt } = openWithLines()
  settle()
  // These two canvases are there while the list is still empty. A third one here would mean that a
  // layer for drawings is made before it is needed.
  expect(container.querySelectorAll('canvas')).toHaveLength(2)
  manager.addExternalDrawing(line('a'))
  expect(inkAt(ON_LINE)).toBeGreaterThan(0)
  manager.deleteById('a')
  // With the list empty there is nothing left to paint, yet the old stroke must still be wiped.
  expect(inkAt(ON_LINE)).toBe(0)
})

test('ninety random edits with failing transactions: each step begins where the last one ended, and all can be undone', () => {
  const { manager, line, clock, steps } = openWithLines('a', 'b', 'c')
  let seed = 7
  // The fixed seed makes each run choose the same edits, so a failure can be repeated. The product
  // stays far below 2^53 and is thus exact. The first call turns 7 into 337897, and 337897 % 8 is
  // 1, so the first edit is a deletion; the next draw % 3 is 0, which makes 'a' its target.
  const below = (count: number) => (seed = (seed * 48_271) % 2_147_483_647) % count
  // The edits can empty the list. Then `below(1)` gives 0, nothing is found there, and the
  // fallbacks keep the lookup from throwing.
  const anyId = () => manager.getDrawings()[below(manager.getDrawings().length || 1)]?.id ?? ''
  // Clears the list and adds a record before it throws, so putting things back means both bringing
  // drawings back and taking 'never' away.
  const failing = () => {
    manager.clearAll()
    manager.addExternalDrawing(line('never'))
    throw new Error('failed')
  }
  // The first edit needs new ids because it can run many times with the same record, and it
  // selects what it adds so that `duplicateSelected` has something to work on.
  const edits = [
    () => manager.addExternalDrawings([line('new')], { regenerateIds: true, selectAdded: true }),
    () => manager.deleteById(anyId()),
    () => manager.updateStyleById(anyId(), { lineWidth: 1 + below(4) }),
    () => manager.updatePointPriceById(anyId(), below(2), 90 + below(20)),
    () => manager.sendToBack(anyId()),
    () => manager.setAllLocked(below(2) === 0),
    () => manager.duplicateSelected(),
    () => expect(() => manager.runHistoryTransaction('fails', failing)).toThrow('failed'),
  ]
  // The copy is needed because an unedited drawing exports the very record it gave before. A
  // change made inside such a record would otherwise alter the expected value too.
  const first = structuredClone(manager.exportDrawings())
  for (let count = 0; count < 90; count++) {
    edits[below(edits.length)]!()
    // Gaps of 0 to 999 ms lie on both sides of the pause that ends a run of restyles, so merged
    // steps can occur in the chain as well.
    clock.advance(below(1000))
  }
  const last = structuredClone(manager.exportDrawings())
  // In a step, `drawings` is the list before it and `after` the list behind it. Each step must
  // begin with the `after` of the one before. An edit that recorded nothing, or a remnant of a
  // failed transaction, would show as a break in this chain.
  expect(steps.map(({ drawings }) => drawings)).toEqual([first, ...steps.slice(0, -1).map(({ after }) => after)])
  expect(steps.at(-1)!.after).toEqual(last)
  // The newest step goes first, since each restores the list from which it started; the oldest
  // therefore ends at `first`.
  for (const step of steps.toReversed()) manager.restoreGlobalHistorySnapshot(step)
  expect(manager.exportDrawings()).toEqual(first)
})

test.each<[string, (opened: ReturnType<typeof openWithLines>) => void]>([
  ['a drag', ({ mouse }) => mouse.drag(ON_LINE, { x: ON_LINE.x + 30, y: ON_LINE.y + 20 })],
  ['an alignment', ({ manager }) => manager.alignSelected('left')],
  ['a deletion', ({ manager }) => manager.deleteSelected()],
])('of a selection, %s changes only what is shown and not locked', (_name, change) => {
  const opened = openWithLines()
  const { manager, lineRecord } = opened
  // The left end depends on y, so that an alignment has something to move: y 160 gives x 200, y
  // 200 gives x 220 and y 320 gives x 280. The line at y 200 still covers ON_LINE, where the drag
  // takes hold.
  const at = (id: string, y: number, more?: Partial<DrawingRecord>) =>
    lineRecord(id, { x: A.x + (y - 160) / 2, y }, { x: B.x, y }, more)
  // One record for each reason to be left alone. They are imported first, so the first
  // `held.length` exported records are these.
  const held = [
    at('hidden', 240, { visible: false }),
    at('hidden on this timeframe', 280, { style: { timeframeVisibility: { '*': false } } }),
    at('locked', 320, { locked: true }),
  ]
  manager.importDrawings([...held, at('other', 160), at('shown', ON_LINE.y)])
  // Selecting by call puts the hidden drawings into the selection too, which a press on the chart
  // is not relied on to do.
  for (const drawing of manager.getDrawings()) manager.selectDrawing(drawing, 'add')
  const before = structuredClone(manager.exportDrawings())
  change(opened)
  const after = manager.exportDrawings()
  expect(after.slice(0, held.length)).toEqual(before.slice(0, held.length))
  // Without this, a change that did nothing at all would pass.
  expect(after).not.toEqual(before)
})

test.each([
  { name: 'beside a shown one is not copied', selected: ['shown', 'hidden'], copied: 'shown' },
  { name: 'that is selected alone is copied', selected: ['hidden'], copied: 'hidden' },
])('a hidden drawing $name', ({ selected, copied }) => {
  const { manager } = openWithLines('shown', 'hidden')
  manager.updateTextById('shown', 'shown')
  manager.updateTextById('hidden', 'hidden')
  manager.setVisibleByIds(['hidden'], false)
  for (const id of selected) manager.selectDrawing(manager.getDrawingById(id)!, 'add')
  // The clipboard is filled before the duplication, so one copy comes from each of the two ways.
  // They follow the two originals in the list, and their text tells which one was copied. A copy
  // of a hidden drawing must itself be visible.
  manager.copySelected()
  manager.duplicateSelected()
  manager.pasteClipboard()
  expect(manager.exportDrawings().slice(2)).toMatchObject([copied, copied].map((text) => ({ text, visible: true })))
})

test('quick restyles are one step, and those of one gesture, but a pause or an undo ends the run', () => {
  const { manager, clock, steps } = openWithLines('a')
  const restyle = (lineWidth: number, afterMs: number) => {
    clock.advance(afterMs)
    manager.updateStyleById('a', { lineWidth })
    return steps.length
  }
  // Widths 3, 4 and 5 come 500 ms apart and merge into one step. The second 5 changes nothing and
  // adds none. The 6 follows without delay, but 700 ms after the last real change, so it opens
  // step 2.
  expect([restyle(3, 0), restyle(4, 500), restyle(5, 500), restyle(5, 700), restyle(6, 0)]).toEqual([1, 1, 1, 1, 2])
  manager.restoreGlobalHistorySnapshot(steps.at(-1)!)
  // No time has passed since the last restyle, so only the undo can be what makes this a step of
  // its own. Restoring does not shorten `steps`, hence 3.
  expect(restyle(7, 0)).toBe(3)
  manager.beginGesture()
  // Within a gesture even 5000 ms do not split the run: both restyles belong to step 4.
  expect([restyle(8, 0), restyle(9, 5000)]).toEqual([4, 4])
  manager.endGesture()
  expect(restyle(8, 5000)).toBe(5)
})

test('a step of one instrument is never restored on another', () => {
  const { manager, line, listed, steps } = openWithLines()
  manager.importDrawings([line('a')], { instrumentKey: 'A' })
  manager.deleteById('a')
  manager.importDrawings([line('b')], { instrumentKey: 'B' })
  // The restore runs before `listed()`, as the properties are evaluated in order. `steps[0]` is
  // the deletion of 'a', so a restore that went ahead would bring 'a' into the list of instrument
  // B.
  expect({ restored: manager.restoreGlobalHistorySnapshot(steps[0]!), ids: listed() }).toEqual({
    restored: false,
    ids: ['b'],
  })
})

test('records that cannot be shown keep their place and their fields, and the others work', () => {
  const { manager, line, inkAt, chart } = openWithLines()
  // On a logarithmic scale the price -1 below has no place at all, which makes the 'ancient'
  // record harder to handle.
  chart.setScaleType('log')
  // The cases are a type nobody knows, a type name that a lookup in a plain object would find on
  // its prototype, a time that is no number, missing points, and extreme times and prices. The
  // last record can be shown but has a width out of range and an unknown style field.
  const records = [
    line('newer', { type: 'hologram', beam: { watts: 3 } }),
    line('__proto__', { type: '__proto__' }),
    line('nan', { points: [{ time: NaN, price: 1 }] }),
    line('null', { points: null as never }),
    line('ancient', {
      points: [
        { time: -62_135_596_800_000, price: -1 },
        { time: 0, price: 1e-9 },
      ],
    }),
    line('good', { style: { lineWidth: 1e9, glow: true }, updatedAt: 5 }),
  ]
  manager.importDrawings(records)
  // Compares by identity, not by content: a record that has not been edited must go out as it came
  // in, not rebuilt from the parts that were understood.
  expect(manager.exportDrawings().every((record, i) => record === records[i])).toBe(true)
  const { x, y } = manager.getDrawingById('good')!.points[0]!
  // The line is fully opaque on its stroke but leaves no ink 20 px below, so the width of 1e9 is
  // not what gets painted.
  expect([inkAt({ x: x + 50, y }), inkAt({ x: x + 50, y: y + 20 })]).toEqual([255, 0])

  // Locking edits the records, so they can no longer be passed through untouched. Unknown fields
  // such as `beam`, and `updatedAt` too, must survive that. The style is compared apart, because
  // its width now goes out as 2 while `glow` stays.
  manager.setAllLocked(true)
  expect(manager.exportDrawings()).toMatchObject(
    records.map(({ style: _style, ...record }) => ({ ...record, locked: true })),
  )
  expect(manager.exportDrawings().at(-1)!.style).toMatchObject({ lineWidth: 2, glow: true })
})

test('a tool that throws while painting is reported once, and spoils no other', () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  // Registered at once, so the console is given back even when an expectation fails.
  onTestFinished(() => logged.mockRestore())
  const { manager, inkAt, listed } = openWithLines('bad', 'worse', 'good')
  // These two lie below 'good' and are painted before it, so whatever state they leave in the
  // context would reach it.
  for (const drawing of manager.getDrawings().slice(0, 2)) {
    drawing.render = (ctx) => {
      // Zero alpha and a `save` without its `restore` would make the next drawing invisible if
      // they were not undone after the throw. The full ink of 255 below shows that they were.
      ctx.globalAlpha = 0
      ctx.save()
      throw new Error('broken')
    }
  }
  expect({ ink: inkAt(ON_LINE), logs: logged.mock.calls.length, kept: listed().length }).toEqual({
    ink: 255,
    logs: 1,
    kept: 3,
  })
})

test('an edit repaints the drawings and no bar; a new theme repaints them too', () => {
  const { manager, context, chart, inkAt, settle } = openWithLines('a')
  settle()
  // The spy is set after the chart has settled, so the painting of bars on opening is not counted.
  const bars = vi.spyOn(context.renderers.candlestickRenderer, 'render')
  manager.setVisibleById('a', false)
  expect([inkAt(ON_LINE), bars.mock.calls.length]).toEqual([0, 0])
  manager.setVisibleById('a', true)
  // The repaint for showing the line again has to be over before `render` is watched, or it could
  // be counted along with that of the theme.
  settle()
  const painted = vi.spyOn(manager.getDrawings()[0]!, 'render')
  chart.setTheme(CLASSIC_LIGHT_THEME)
  settle()
  expect(painted).toHaveBeenCalledOnce()
})

test('among many drawings the topmost is hit, an extension too, and nothing beyond the plot', () => {
  const { manager, lineRecord, inkAt } = openWithLines()
  const rows = Array.from({ length: 60 }, (_, i) =>
    lineRecord(`row${i}`, { x: 20, y: 20 + 5 * i }, { x: 60, y: 20 + 5 * i }),
  )
  manager.importDrawings([...rows, lineRecord('long', A, B, { style: { extendRight: true } })])
  const hit = (x: number, y: number) => manager.hitTest(x, y)?.id
  // Rows are 5 px apart. At y 32 the nearest is row2 at y 30, 2 px away, but row3 at y 35 is also
  // within reach and lies above it, so it wins. The line 'long' ends at x 400 and is hit at 700
  // only through its extension, which stops before 780 for hits and ink alike.
  expect({
    row: hit(40, 32),
    extension: hit(700, 200),
    beyondPlot: hit(780, 200),
    inkThere: inkAt({ x: 780, y: 200 }),
  }).toEqual({ row: 'row3', extension: 'long', beyondPlot: undefined, inkThere: 0 })
})

test('a double click places one point of a line, wherever on a bar it is', () => {
  const { manager, draw } = openWithLines()
  const presses = [0, 1, 2, 3].map((offset) => ({ x: A.x + offset, y: A.y }))
  for (const press of presses) {
    // Two presses on one place leave the line unfinished, so no drawing is returned.
    // `cancelEditing` then drops the begun line, or the next press would complete it.
    expect(draw('trendLine', press, press)).toBeUndefined()
    manager.cancelEditing()
  }
  // The second press on A is passed over and B becomes the second point; the line has exactly the
  // times of A and B.
  expect(draw('trendLine', A, A, B).points.map(({ time }) => time)).toEqual(
    [A, B].map((p) => manager.scene.pointUnder(p).time),
  )
})

test('a drawing made for one timeframe is only faint on the others, and only on request', () => {
  const { manager, chart, draw, inkAt, settle } = openWithLines()
  manager.setDefaultTimeframeScope('current')
  const line = draw('trendLine', A, B)
  // Going back to the factory style must not widen the scope: the line still belongs only to the
  // timeframe on which it was drawn.
  manager.resetStyleToFactoryDefault(line.id)
  chart.setTimeframe('5m')
  chart.render()
  expect({ ink: inkAt(ON_LINE), hidden: manager.countHiddenOnCurrentTimeframe(), selected: line.selected }).toEqual({
    ink: 0,
    hidden: 1,
    selected: false,
  })
  chart.setDrawingPeekHiddenOnTimeframe(true)
  // A precision of -1 allows a difference below 5, so ink between 72 and 82 passes: about 30
  // percent of the full 255.
  expect(inkAt(ON_LINE)).toBeCloseTo(77, -1)
  chart.setChartType('renko')
  settle()
  // A Renko chart holds drawings back altogether, and the count covers only those that
  // `getDrawings` returns.
  expect(manager.countHiddenOnCurrentTimeframe()).toBe(0)
})

test('a drawing made for an own timeframe shows on all when that is deleted, but not where it was hidden by hand', () => {
  const { manager, chart, draw } = openWithLines()
  const timeframe = 'custom_90m'
  chart.setTimeframe(timeframe)
  manager.setOwnTimeframes([{ id: timeframe }])
  manager.setDefaultTimeframeScope('current')
  const line = draw('trendLine', A, B)
  chart.setTimeframe('5m')
  const countHidden = () => manager.countHiddenOnCurrentTimeframe()
  // The elements are evaluated from left to right: the count is taken, then the own timeframe is
  // deleted, then it is counted again.
  const [before, after] = [countHidden(), (manager.setOwnTimeframes([]), countHidden())]
  // An entry for '5m' itself is a choice for this timeframe, so the deletion of another one does
  // not override it.
  line.style = { ...line.style, timeframeVisibility: { ...line.style.timeframeVisibility, '5m': false } }
  const byHand = countHidden()
  line.style = { ...line.style, timeframeVisibility: { '*': false } }
  expect({ before, after, byHand, everywhere: countHidden() }).toEqual({
    before: 1,
    after: 0,
    byHand: 1,
    everywhere: 1,
  })
})

test('a replay hides an older drawing that reaches past its cursor, but not one made during it', () => {
  const { manager, chart, line, draw } = openWithLines('old')
  chart.setReplayMode(true)
  // The cursor stands at the first point of 'old', so its second point lies past it and the line
  // is held back.
  manager.setReplayCursorProvider(() => line('old').points[0]!.time)
  const made = draw('trendLine', A, B)
  // Both lines run through this place, so 'old' would be in the result if it could still be
  // reached.
  expect(manager.hitTestAll(ON_LINE.x, ON_LINE.y)).toEqual([made])
})

test.each(['a Renko chart', 'a replay'])('no command reaches a drawing that %s holds back', (view) => {
  const { manager, chart, line, settle, steps } = openWithLines('a', 'b')
  manager.selectDrawing(manager.getDrawingById('a')!)
  manager.copySelected()
  const before = structuredClone(manager.exportDrawings())
  chart.setReplayMode(view === 'a replay')
  manager.setReplayCursorProvider(() => line('a').points[0]!.time)
  if (view === 'a Renko chart') chart.setChartType('renko')
  settle()
  const ids = ['a', 'b']
  manager.setAllVisible(false)
  manager.setAllLocked(true)
  manager.setVisibleByIds(ids, false)
  manager.setLockedByIds(ids, true)
  manager.updateStyleById('a', { lineWidth: 4 })
  manager.bringToFront('a')
  manager.deleteSelected()
  manager.deleteByIds(ids)
  manager.clearAll()
  // Held back is not the same as gone: the lists are empty and no step is recorded, while the
  // export still holds both drawings unchanged.
  expect({ listed: manager.getDrawingRecords(), steps: steps.length, stored: manager.exportDrawings() }).toEqual({
    listed: [],
    steps: 0,
    stored: before,
  })
  // Restoring this list would remove 'b', which is out of reach at present, so it counts as a
  // change to something held back.
  const withoutB = { instrumentKey: '', drawings: before.slice(0, 1) }
  expect(manager.changesHeldBack(withoutB), 'an undo that would change one waits').toBe(true)
})

test('an older drawing that the user pulls past the cursor of a replay stays in sight', () => {
  const { manager, chart, mouse } = openWithLines('old')
  const { time } = manager.scene.pointUnder({ x: B.x + 50, y: B.y })
  manager.setReplayCursorProvider(() => time)
  chart.setReplayMode(true)
  mouse.move(B)
  mouse.down(B)
  // The cursor is 50 px right of B and the end is pulled 100 px, so the line, in sight until now,
  // comes to reach 50 px past it.
  mouse.move({ x: B.x + 100, y: B.y })
  mouse.up()
  expect(manager.getDrawings().map(({ points }) => points[1]!.time > time)).toEqual([true])
})

test('an older drawing tells nothing of what comes after another start that is chosen later', () => {
  const { manager, chart, line, draw } = openWithLines()
  let cursor = Infinity
  manager.setReplayCursorProvider(() => cursor)
  chart.setReplayMode(true)
  const made = draw('trendLine', A, B)
  // The provider reads this variable on each call, so the assignment alone moves the cursor.
  // `made` now reaches past it but stays, because it was drawn during this replay.
  cursor = line('any').points[0]!.time
  expect(manager.getDrawings()).toEqual([made])
  // Starting anew forgets which drawings were made in the replay, so `made` is now treated like
  // any older one.
  manager.setReplayMode(true)
  expect(manager.getDrawings()).toEqual([])
})

test('a copy from an instrument with other prices lies in the middle of the plot', () => {
  const { manager, line, viewport } = openWithLines('a')
  manager.selectDrawing(manager.getDrawingById('a')!)
  manager.copySelected()
  const far = line('far')
  // The import replaces the list. Prices are 10,000 times those in the plot, with the second point
  // 1 percent higher, so a copy pasted at its own prices would be far out of sight.
  manager.importDrawings([
    { ...far, points: far.points.map((point, index) => ({ ...point, price: 1e4 * point.price * (1 + index / 100) })) },
  ])
  manager.selectDrawing(manager.getDrawingById('far')!)
  manager.copySelected()
  manager.pasteClipboard()
  const { points } = manager.getSelectedDrawing()!
  const { height, padding } = viewport.getConfig()
  expect(points.every(({ y }) => y > padding.top && y < height - padding.bottom)).toBe(true)
})

test('a pasted position keeps its own lot, but takes that of another instrument', () => {
  const { manager } = openWithLines()
  manager.setLotSize(0.00001)
  const points = [A, B].map((place) => manager.scene.pointUnder(place))
  manager.addExternalDrawing({ id: 'p', type: 'longPosition', points })
  manager.updatePositionConfigById('p', { lotSize: 0.5 })
  manager.selectDrawing(manager.getDrawingById('p')!)
  manager.copySelected()
  const pastedLot = () => {
    manager.pasteClipboard()
    return manager.exportDrawings().at(-1)!['config']
  }
  // The lot of 0.5 is the position's own and stays, while the precision of 5 matches the five
  // decimals of the chart's 0.00001. Once the chart's lot is 100, a paste of the same clipboard
  // takes that and needs no decimals.
  expect(pastedLot()).toMatchObject({ lotSize: 0.5, quantityPrecision: 5 })
  manager.setLotSize(100)
  expect(pastedLot()).toMatchObject({ lotSize: 100, quantityPrecision: 0 })
})

test('undoing a change of a retracement’s levels also undoes the default that it has made', () => {
  const { manager, draw, steps } = openWithLines()
  const { id, fibLevels = [] } = draw('fibRetracement', A, B)
  manager.updateFibLevelsById(id, fibLevels.slice(1))
  const count = () => draw('fibRetracement', A, B).fibLevels!.length
  // Taken before `count()`, which draws another retracement and would put its own step at the end.
  const { settings } = steps.at(-1)!
  const changed = count()
  // Undoes only the default that was saved along with the edit. The number of levels in a newly
  // drawn retracement shows whether it took effect.
  settings!.undo()
  expect({ changed, undone: count() }).toEqual({ changed: fibLevels.length - 1, undone: fibLevels.length })
})

test('a saved default styles new drawings only, until it is reset', () => {
  const { manager, draw, line } = openWithLines('a')
  manager.updateStyleById('a', { lineColor: 'rgb(255, 0, 0)' })
  manager.saveStyleAsToolDefault('a')
  manager.importDrawings([line('stored')])
  const made = draw('trendLine', A, B)
  expect(manager.getDrawings().map(({ style }) => style.lineColor)).toEqual(['auto', 'rgb(255, 0, 0)'])
  // Despite its name, the method also has to read a colour given as `rgb()`.
  expect(made.hexToRgba(made.style.lineColor, 0.5)).toBe('rgba(255, 0, 0, 0.5)')
  // Resetting one drawing also drops the saved default of its tool, as the next line drawn shows.
  manager.resetStyleToFactoryDefault(made.id)
  expect(draw('trendLine', A, B).style.lineColor).toBe('auto')
})

test("a stored default of a tool that has none doesn't apply", () => {
  const stored = { 'drawing-style-defaults': { volumeProfileRegion: { extendRight: true } } }
  const { draw } = openDrawingChart({}, memorySettings(stored))
  expect(draw('volumeProfileRegion', A, B).style.extendRight).toBe(false)
})

test('a drawing and a look say which switches are off, whatever the user’s default has on', () => {
  const { manager, draw, line } = openWithLines()
  const { id, style: plain } = draw('trendLine', A, B)
  manager.updateStyleById(id, { extendRight: true, fibReverse: true, lineWidth: 4 })
  manager.saveStyleAsToolDefault(id)
  manager.addExternalDrawing(line('from a set'))
  const drawn = { extendRight: false, fibReverse: false }
  // The added line takes the width of 4 from the user's default, but not the two switches, which
  // its record doesn't mention.
  expect(manager.exportDrawings().at(-1)!.style).toMatchObject({ ...drawn, lineWidth: 4 })
  // `plain` can turn the switches off only if it says false for them; were they left out, the true
  // values would stay.
  manager.applyStyleTemplateById(id, plain)
  expect(manager.exportDrawings()[0]!.style).toMatchObject(drawn)
})

test.each([
  { name: 'with nothing for this timeframe shows whole', others: ['5m', '1d'], hidden: 0 },
  { name: 'with something for each timeframe stays as it is', others: ['1m', '1d'], hidden: 1 },
])('a set $name', ({ others, hidden }) => {
  const { manager, line } = openWithLines()
  // Each line shows only on its own timeframe. With '5m' and '1d' nothing would be seen on the
  // present one, so the set is shown whole. With '1m' and '1d' one line is seen and the other
  // stays hidden, hence a count of 1.
  const set = others.map((timeframe) =>
    line(timeframe, { style: { timeframeVisibility: { '*': false, [timeframe]: true } } }),
  )
  manager.addExternalDrawings(set, { regenerateIds: true, selectAdded: true })
  expect(manager.countHiddenOnCurrentTimeframe()).toBe(hidden)
})

test('a text that the user has emptied leaves no words of the AI', () => {
  const { manager, line } = openWithLines()
  const metadata = { source: 'ai-analysis', aiLabel: 'Support' }
  for (const type of ['trendLine', 'ray']) manager.addExternalDrawing(line(type, { type, text: 'Support', metadata }))
  // Emptying the text must not bring back `aiLabel` as the name, for either type.
  for (const type of ['trendLine', 'ray']) manager.updateTextById(type, '')
  expect(manager.getDrawings().map((drawing) => drawing.nameText())).toEqual(['', ''])
})

test('each pasted copy lies beside the last, unlocked and without its name', () => {
  const { manager, line } = openWithLines()
  manager.addExternalDrawings([line('a', { locked: true, metadata: { name: 'Mine' } })], { selectAdded: true })
  manager.copySelected()
  manager.pasteClipboard()
  manager.pasteClipboard()
  const [first, ...copies] = manager.getDrawings()
  const looks = copies.map(({ points, locked, metadata }) => [
    points[0]!.x - first!.points[0]!.x,
    Math.round(points[0]!.y),
    locked,
    metadata,
  ])
  // Each paste of the one clipboard goes 10 px further right and 12 px further up: from y 200 to
  // 188, then to 176.
  expect(looks).toEqual([
    [10, 188, false, undefined],
    [20, 176, false, undefined],
  ])
})

test('a line that was hidden with all others is not deleted unseen', () => {
  const { manager, listed } = openWithLines('a', 'b')
  manager.selectDrawing(manager.getDrawingById('a')!)
  manager.setAllVisible(false)
  // The deletion runs before `listed()`. 'a' was selected when it was hidden, and the refusal
  // keeps the user from losing a line that is out of sight.
  expect({ deleted: manager.deleteSelected(), ids: listed() }).toEqual({ deleted: false, ids: ['a', 'b'] })
})
