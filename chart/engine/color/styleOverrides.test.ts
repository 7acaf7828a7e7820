/*
 * Checks that colours survive the way from a theme to overrides and onto another theme, and which
 * overrides have no effect.
 */
import { expect, test } from 'vitest'
import { CLASSIC_DARK_THEME, EYE_LIGHT_THEME } from '#packages/core/theme/themes.ts'
import { applyStyleOverrides, themeToStyleOverrides } from './styleOverrides.ts'

// The 15 keys are the 13 applied ones and the two for wicks. `highlight` has no key, so it stays
// that of the dark theme.
test("one theme's overrides carry its chart colours to another, and leave the rest", () => {
  const overrides = themeToStyleOverrides(EYE_LIGHT_THEME)
  const mixed = applyStyleOverrides(CLASSIC_DARK_THEME, overrides)
  expect(Object.keys(overrides)).toHaveLength(15)
  expect(themeToStyleOverrides(mixed)).toEqual(overrides)
  expect(mixed).toMatchObject({ name: 'dark', colors: { highlight: CLASSIC_DARK_THEME.colors.highlight } })
})

test('no overrides give the theme itself; wick colours and empty ones are not applied', () => {
  expect(applyStyleOverrides(CLASSIC_DARK_THEME, {})).toBe(CLASSIC_DARK_THEME)
  const ignored = { 'candle.up.wickColor': '#123456', 'pane.background': '' }
  expect(applyStyleOverrides(CLASSIC_DARK_THEME, ignored)).toEqual(CLASSIC_DARK_THEME)
})
