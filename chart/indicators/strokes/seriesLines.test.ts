/*
 * Checks which segments the two line painters draw, and in what style. A fake surface turns the
 * canvas calls into short strings, so a gap, a colour or a dash can be compared as text.
 */
import { expect, test } from 'vitest'
import type { Surface } from '#chart/engine/frames/Surface.ts'
import { strokeColoredSeriesPolyline, strokeSeriesPolyline } from './seriesLines.ts'

/** Writes each stroke as its colour, its dash and its path, with the index for x and the value for y. */
function recordStrokes(draw: (ctx: Surface) => void) {
  const strokes: string[] = []
  let path = ''
  let dash: number[] = []
  const ctx = {
    strokeStyle: '',
    beginPath: () => (path = ''),
    moveTo: (x: number) => (path += ` ${x}`),
    lineTo: (x: number) => (path += `-${x}`),
    setLineDash: (pattern: number[]) => (dash = pattern),
    stroke: () => strokes.push(`${ctx.strokeStyle} [${dash.join()}]${path}`),
  }
  draw(ctx as unknown as Surface)
  // This is the dash left after drawing; an empty one shows that it does not leak into later
  // strokes.
  return { strokes, dash }
}

/**
 * The range reaches past both ends of the values, where nothing may be drawn.
 */
const projection = { startIndex: -2, endIndex: 9, xOf: (index: number) => index, yOf: (value: number) => value }

// `constructor` is a name that plain objects inherit, so a careless lookup by style would find
// something.
test.each([
  { style: 'dashed', dash: '6,3' },
  { style: 'constructor', dash: '' },
])('a $style line breaks at empty values, in one stroke', ({ style, dash }) => {
  const values = [1, 2, null, 4, 5, Infinity, 7]
  expect(recordStrokes((ctx) => strokeSeriesPolyline(ctx, values, { color: '#f000', style }, projection))).toEqual({
    strokes: [`rgba(255,0,0,0) [${dash}] 0-1 3-4 6`],
    dash: [],
  })
})

// No segment ends at bar 0, so red goes unused; bar 6 has no colour and falls back to grey.
test('a segment takes the colour of the bar at which it ends, and none hides it', () => {
  const { strokes } = recordStrokes((ctx) =>
    strokeColoredSeriesPolyline(
      ctx,
      [1, 2, 3, 4, NaN, 6, 7],
      ['red', 'green', null, 'blue'],
      { color: 'grey' },
      projection,
    ),
  )
  expect(strokes).toEqual(['green [] 0-1', 'blue [] 2-3', 'grey [] 5-6'])
})
