/*
 * Checks that a colour scheme is recognised only while its colours are intact, and that choosing
 * one and going back to the theme's own candles works through `patchOfPreset` and `activePreset`.
 */
import { expect, test } from 'vitest'
import { THEMES } from '#packages/core/theme/themes.ts'
import { activePreset, COLOR_PRESETS, patchOfPreset } from './chartColors.ts'

test.each(['bullish', 'bearishFill', 'volumeBullish', 'limitUp', 'limitDown', 'line'] as const)(
  'with an own colour for "%s" no scheme is chosen',
  (key) => {
    const own = { [key]: '#123456' }
    expect(activePreset({ ...THEMES['classic-dark'].colors, ...own }, own)).toBeUndefined()
  },
)

test('each theme follows a scheme until a colour is changed', () => {
  const schemes = Object.values(THEMES).map(({ colors }) => activePreset(colors, {})?.id)
  expect(schemes).toEqual(['ashare', 'ashare', 'ashare', 'ashare'])

  const colors = THEMES['eye-dark'].colors
  const [ashare, international] = COLOR_PRESETS
  const chosen = patchOfPreset(international, colors)
  // The patch for the scheme that the theme already follows holds nulls only, so filtering them
  // out leaves an empty list.
  expect({
    chosen: activePreset({ ...colors, ...chosen } as typeof colors, chosen)?.id,
    own: activePreset({ ...colors, bullish: '#123456' }, { bullish: '#123456' }),
    back: Object.values(patchOfPreset(ashare, colors)).filter((color) => color !== null),
  }).toEqual({ chosen: 'international', own: undefined, back: [] })
})
