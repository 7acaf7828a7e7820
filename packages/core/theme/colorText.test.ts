/*
 * Checks the reading of colour texts and the functions that rewrite them. They agree that a text
 * which cannot be read comes back unchanged, or as null where channels are asked for.
 */
import { expect, test } from 'vitest'
import { colorWithAlpha, hexToRgba, normalizeCanvasColor, parseColorRgb, parseRgba, withAlpha } from './colorText.ts'

// Short hex digits are doubled, so the alpha 8 becomes 88, which is 136 of 255. Only hex with an
// alpha is respelled for the canvas.
test.each([
  ['#2962FF80', { r: 41, g: 98, b: 255, a: 128 / 255 }, 'rgba(41,98,255,0.5019607843137255)'],
  ['#0f08', { r: 0, g: 255, b: 0, a: 136 / 255 }, 'rgba(0,255,0,0.5333333333333333)'],
  [' #2962ff ', { r: 41, g: 98, b: 255, a: 1 }, '#2962ff'],
  ['RGBA(300, -5, 0, 2)', { r: 255, g: 0, b: 0, a: 1 }, 'RGBA(300, -5, 0, 2)'],
  ['#12345', null, '#12345'],
  ['rgb(1,,3)', null, 'rgb(1,,3)'],
  ['teal', null, 'teal'],
  ['  ', null, '  '],
])('reads %j', (text, rgba, canvasText) => {
  expect(parseRgba(text)).toEqual(rgba)
  expect(normalizeCanvasColor(text)).toBe(canvasText)
})

// Half of 128/255 is 0.25098. An alpha of 2 is clamped to 1, and NaN counts as 1.
test.each([
  ['#ff000080', 0.5, 'rgba(255,0,0,0.5)', 'rgba(255,0,0,0.25098039215686274)'],
  ['rgba(1,2,3,0.4)', 2, 'rgba(1,2,3,1)', 'rgba(1,2,3,0.4)'],
  ['#f00', NaN, 'rgba(255,0,0,1)', 'rgba(255,0,0,1)'],
  ['teal', 0.5, 'teal', 'teal'],
])('sets and multiplies the alpha of %s by %d', (color, alpha, set, multiplied) => {
  expect([withAlpha(color, alpha), colorWithAlpha(color, alpha)]).toEqual([set, multiplied])
})

// The colour's own alpha is dropped, not multiplied: 0.9 with -1 gives 0.
test.each([
  ['#abc', 0.5, 'rgba(170, 187, 204, 0.5)'],
  [' #ff6d00aa ', 2, 'rgba(255, 109, 0, 1)'],
  ['RGBA(1.5,2, 3, 0.9)', -1, 'rgba(1.5, 2, 3, 0)'],
  ['#12345', 0.5, '#12345'],
  ['teal', 0.5, 'teal'],
])('hexToRgba(%j, %d) is %s', (color, alpha, expected) => {
  expect(hexToRgba(color, alpha)).toBe(expected)
})

// An rgb() text must start the string, and each channel must be one number.
test.each([
  ['#ABCDEF', [171, 205, 239]],
  ['#abcd', [170, 187, 204]],
  ['rgb(1, 2, 3)', [1, 2, 3]],
  ['x rgb(1, 2, 3)', null],
  ['rgb(1.2.3, 2, 3)', null],
  ['#ggg', null],
  ['hsl(1, 2%, 3%)', null],
])('parseColorRgb(%j) is %j', (color, expected) => {
  expect(parseColorRgb(color)).toEqual(expected)
})
