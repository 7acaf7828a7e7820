/*
 * Pins down how colour texts are read and given a new alpha: short hex digits are doubled, so
 * `#abc` gives 170, 187, 204, alpha is clamped to 0..1, and unreadable text comes back unchanged
 * or as null.
 */
import { expect, test } from 'vitest'
import { hexToRgba, parseColorRgb } from './colorText.ts'

test.each([
  ['#abc', 0.5, 'rgba(170, 187, 204, 0.5)'],
  [' #ff6d00aa ', 2, 'rgba(255, 109, 0, 1)'],
  ['RGBA(1.5,2, 3, 0.9)', -1, 'rgba(1.5, 2, 3, 0)'],
  ['#12345', 0.5, '#12345'],
  ['teal', 0.5, 'teal'],
])('hexToRgba(%j, %d) is %s', (color, alpha, expected) => {
  expect(hexToRgba(color, alpha)).toBe(expected)
})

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
