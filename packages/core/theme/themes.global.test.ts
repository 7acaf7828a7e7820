/*
 * Checks the swap of price colours, which holds only when the edition is global. The eye theme
 * shows that its own shades trade places, not the defaults.
 */
import { expect, test } from 'vitest'
import { CLASSIC_DARK_THEME, EDITION_UP_COLOR, EYE_DARK_THEME } from './themes.ts'

test('the global edition draws rising prices green and leaves the other colours alone', () => {
  expect(EDITION_UP_COLOR).toBe('#089981')
  expect(CLASSIC_DARK_THEME.colors).toMatchObject({
    bullish: '#089981',
    bearish: '#f23645',
    volumeBullish: 'rgba(8, 153, 129, 0.5)',
    grid: '#262626',
  })
  expect(EYE_DARK_THEME.colors).toMatchObject({ bullishFill: '#149b7f', bearishFill: '#ca4b56' })
})
