/*
 * Checks with the classic themes how script colours are darkened on a light ground and how a named
 * role replaces one.
 */
import { expect, test } from 'vitest'
import { withAlpha } from '#packages/core/theme/colorText.ts'
import { CLASSIC_DARK_THEME as DARK, CLASSIC_LIGHT_THEME as LIGHT } from '#packages/core/theme/themes.ts'
import { adaptiveScriptColor, resolveThemeRoleColor } from './themeColors.ts'

// White as a line keeps 58 % of each channel: 255 × 0.58 = 147.9, hence 148. The grey text goes
// from an alpha of 32 / 255 up to 0.82, and the blue line is only reformatted.
test.each([
  [DARK, '#ffffff', 'line', '#ffffff'],
  [LIGHT, '#ffffff', 'line', 'rgba(148,148,148,1)'],
  [LIGHT, 'rgba(255,255,255,0.02)', 'fill', 'rgba(140,140,140,0.06)'],
  [LIGHT, '#80808020', 'text', 'rgba(58,58,58,0.82)'],
  [LIGHT, '#2962ff', 'line', 'rgba(41,98,255,1)'],
] as const)('keeps a script colour readable, case %#', (theme, color, usage, expected) => {
  expect(adaptiveScriptColor(theme, color, usage)).toBe(expected)
})

// Objects inherit `constructor`, so the last case shows that only the theme's own keys count as
// roles.
test("a role takes the theme's colour and keeps the script's alpha", () => {
  expect(resolveThemeRoleColor(DARK, '#2962ff80', 'bullish')).toBe(withAlpha(DARK.colors.bullish, 128 / 255))
  expect(resolveThemeRoleColor(DARK, '#2962ff', 'bullish')).toBe(DARK.colors.bullish)
  expect(resolveThemeRoleColor(DARK, '#2962ff80', 'constructor')).toBe('#2962ff80')
})
