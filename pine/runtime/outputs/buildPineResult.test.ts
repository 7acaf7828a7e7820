/*
 * Checks how drawings held by a run come out in its final result. Each test starts a fresh run
 * over three bars, registers drawings directly instead of through script functions, and then
 * builds the result. The result may be built several times in one test, since later changes to the
 * same records must show in the next one.
 */
import { expect, test } from 'vitest'
import { testEngine } from '#pine/samples/runScript.testing.ts'
import { barsOf } from '#pine/samples/sampleCharts.testing.ts'
import { deleteDrawing, type PineLine, type PineLinefill } from './drawingObjects.ts'

/** The bars open at the times 100, 200 and 300. */
function startRun(declaration = 'indicator("A")') {
  const interpreter = testEngine.createInterpreter(declaration, barsOf([1, 2, 3], [100, 200, 300]))
  interpreter.initForBarByBar()
  const { drawings } = interpreter.run
  const addLine = (fields: Partial<PineLine>) => {
    const looks = { color: '#000000', style: 'line.style_solid', extend: '', width: 1, xloc: '', forceOverlay: false }
    const line: PineLine = { tag: '__line__', x1: 0, y1: 0, x2: 0, y2: 0, ...looks, ...fields }
    drawings.registerLine(line)
    return line
  }
  return { drawings, addLine, result: () => interpreter.buildFinalResult() }
}

// The bars are 100 apart, so 149 is nearer to bar 0, and the midpoint 150 goes to the later bar.
// Time 600 lies three steps past the last bar, which gives 2 + 3 = 5, while a time before the
// first bar stays at 0.
test.each([
  { time: 0, index: 0 },
  { time: 149, index: 0 },
  { time: 150, index: 1 },
  { time: 600, index: 5 },
])('the time $time is drawn on bar $index', ({ time, index }) => {
  const { addLine, result } = startRun()
  addLine({ x1: time, xloc: 'xloc.bar_time', style: 'line.style_dashed' })
  expect(result().lines).toMatchObject([{ x1: index, xloc: 'bar_time', lineStyle: 'dashed', extend: 'none' }])
})

test('beyond the declared limit the oldest live line goes, and a line with na is not drawn', () => {
  const { addLine, result } = startRun('indicator("A", max_lines_count = 3.7)')
  const [first, second] = [addLine({ y1: 1 }), addLine({ y1: 2 }), addLine({ y1: 3 })]
  deleteDrawing(second)
  // The line with na still counts as live: with 1 and 3 it fills the limit of 3, so adding 5
  // pushes out 1.
  addLine({ y1: null })
  expect(result().lines.map(({ y1 }) => y1)).toEqual([1, 3])
  addLine({ y1: 5 })
  expect(result().lines.map(({ y1 }) => y1)).toEqual([3, 5])
  expect(first.tag).toBe('__line_deleted__')
})

test('two lines have one linefill, which goes with either of them', () => {
  const { drawings, addLine, result } = startRun()
  const [a, b] = [addLine({}), addLine({})]
  const linefill = (line1: PineLine, line2: PineLine, color: string): PineLinefill => ({
    tag: '__linefill__',
    line1,
    line2,
    color,
  })
  drawings.registerLinefill(linefill(a, b, 'older'))
  // The same pair in reverse order replaces the older fill.
  drawings.registerLinefill(linefill(b, a, 'newer'))
  expect(result().linefills).toMatchObject([{ color: 'newer' }])
  deleteDrawing(a)
  // Without a fill the key itself is absent, not an empty list.
  expect(result()).not.toHaveProperty('linefills')
})

test.each([
  { closed: false, segments: ['0>1', '1>2'] },
  { closed: true, segments: ['0>1', '1>2', '2>0'] },
])('a polyline of three points, closed: $closed', ({ closed, segments }) => {
  const { drawings, result } = startRun()
  drawings.registerPolyline({
    points: [0, 1, 2].map((index) => ({ index, price: 1 })),
    lineColor: '',
    lineWidth: 1,
    closed,
  })
  expect(result().lines.map(({ x1, x2 }) => `${x1}>${x2}`)).toEqual(segments)
})
