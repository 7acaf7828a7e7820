/*
 * Pins down how colour text is read, how an alpha is set or multiplied, and how script colours are
 * adapted to a theme. The table rows hold exact output text, so a change in rounding or format
 * fails here. In these rows, text that cannot be parsed comes back as it was.
 */
import { expect, test } from 'vitest'
import { CLASSIC_DARK_THEME as DARK, CLASSIC_LIGHT_THEME as LIGHT } from '#packages/core/theme/themes.ts'
import { colorWithAlpha, normalizeCanvasColor, parseRgba, withAlpha } from './colorText.ts'
import { adaptiveScriptColor, resolveThemeRoleColor } from './themeColors.ts'

// Hex with an alpha is rewritten for the canvas. In `#0f08` each digit is doubled, so the alpha is
// 0x88 / 255. The `RGBA` row is clamped only when parsed; its canvas text keeps the numbers that
// are out of range.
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

// The alpha argument is limited to 1 before it multiplies, so 0.4 by 2 stays 0.4, and NaN counts
// as 1.
test.each([
  ['#ff000080', 0.5, 'rgba(255,0,0,0.5)', 'rgba(255,0,0,0.25098039215686274)'],
  ['rgba(1,2,3,0.4)', 2, 'rgba(1,2,3,1)', 'rgba(1,2,3,0.4)'],
  ['#f00', NaN, 'rgba(255,0,0,1)', 'rgba(255,0,0,1)'],
  ['teal', 0.5, 'teal', 'teal'],
])('sets and multiplies the alpha of %s by %d', (color, alpha, set, multiplied) => {
  expect([withAlpha(color, alpha), colorWithAlpha(color, alpha)]).toEqual([set, multiplied])
})

test.each([
  [DARK, '#ffffff', 'line', '#ffffff'],
  [LIGHT, '#ffffff', 'line', 'rgba(148,148,148,1)'],
  [LIGHT, 'rgba(255,255,255,0.02)', 'fill', 'rgba(140,140,140,0.06)'],
  [LIGHT, '#80808020', 'text', 'rgba(58,58,58,0.82)'],
  [LIGHT, '#2962ff', 'line', 'rgba(41,98,255,1)'],
] as const)('keeps a script colour readable, case %#', (theme, color, usage, expected) => {
  expect(adaptiveScriptColor(theme, color, usage)).toBe(expected)
})

test("a role takes the theme's colour and keeps the script's alpha", () => {
  expect(resolveThemeRoleColor(DARK, '#2962ff80', 'bullish')).toBe(withAlpha(DARK.colors.bullish, 128 / 255))
  expect(resolveThemeRoleColor(DARK, '#2962ff', 'bullish')).toBe(DARK.colors.bullish)
  expect(resolveThemeRoleColor(DARK, '#2962ff80', 'constructor')).toBe('#2962ff80')
})
