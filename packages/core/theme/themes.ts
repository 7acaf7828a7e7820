/*
 * Holds the four colour themes and the price colours of the current edition. Each theme is written
 * with red for rising prices and passes through `forEdition` once, while the module loads;
 * `THEMES` then offers the results by id. Code that reads a theme therefore gets colours that
 * already suit the edition and must not convert them again.
 */
import { byEdition, EDITION } from '#packages/core/markets/edition.ts'
import type { ThemeConfig, ThemeId } from './ThemeConfig.ts'

/**
 * These constants must stay above the themes, which read them while the module loads. The names
 * follow the mainland's reading: in the global edition this red marks falling prices.
 */
export const DEFAULT_BULLISH_COLOR = '#f23645'
export const DEFAULT_BEARISH_COLOR = '#089981'
/** What the colours of prices are usually switched between. */
export const PRICE_COLOR_PRESETS = {
  red_up: { up: DEFAULT_BULLISH_COLOR, down: DEFAULT_BEARISH_COLOR },
  green_up: { up: DEFAULT_BEARISH_COLOR, down: DEFAULT_BULLISH_COLOR },
} as const
export const BRAND_INDIGO_DARK = '#777af7'
export const BRAND_INDIGO_LIGHT = '#4546dc'

/**
 * The same choice that `forEdition` makes for the classic themes, for code that needs a price
 * colour without a theme. The eye themes have softer shades of their own, which these two do not
 * match.
 */
export const EDITION_UP_COLOR = byEdition({ cn: DEFAULT_BULLISH_COLOR, global: DEFAULT_BEARISH_COLOR })
export const EDITION_DOWN_COLOR = byEdition({ cn: DEFAULT_BEARISH_COLOR, global: DEFAULT_BULLISH_COLOR })

/**
 * `forEdition` is a function declaration, so it can be called here although it stands further
 * down. The volume colours repeat the default red and green at half opacity: #f23645 is 242, 54,
 * 69. Whoever changes a default must change them by hand.
 */
export const CLASSIC_DARK_THEME = forEdition({
  name: 'dark',
  colors: {
    background: '#0f0f0f',
    backgroundSecondary: '#0f0f0f',
    backgroundTertiary: '#2e2e2e',
    backgroundElevated: '#1f1f1f',
    text: '#dbdbdb',
    textSecondary: '#8c8c8c',
    textTertiary: '#8c8c8c',
    border: '#3d3d3d',
    borderLight: '#4a4a4a',
    bullish: DEFAULT_BULLISH_COLOR,
    bearish: DEFAULT_BEARISH_COLOR,
    bullishFill: DEFAULT_BULLISH_COLOR,
    bearishFill: DEFAULT_BEARISH_COLOR,
    grid: '#262626',
    crosshair: '#8c8c8c',
    crosshairLabel: '#2e2e2e',
    highlight: BRAND_INDIGO_DARK,
    volumeBullish: 'rgba(242, 54, 69, 0.5)',
    volumeBearish: 'rgba(8, 153, 129, 0.5)',
  },
})

/**
 * Shares the price and volume colours of the classic dark theme; the grounds, texts, lines and
 * accent differ.
 */
export const CLASSIC_LIGHT_THEME = forEdition({
  name: 'light',
  colors: {
    background: '#ffffff',
    backgroundSecondary: '#ffffff',
    backgroundTertiary: '#f2f2f2',
    backgroundElevated: '#ffffff',
    text: '#0f0f0f',
    textSecondary: '#707070',
    textTertiary: '#707070',
    border: '#ebebeb',
    borderLight: '#dbdbdb',
    bullish: DEFAULT_BULLISH_COLOR,
    bearish: DEFAULT_BEARISH_COLOR,
    bullishFill: DEFAULT_BULLISH_COLOR,
    bearishFill: DEFAULT_BEARISH_COLOR,
    grid: '#eaeaea',
    crosshair: '#707070',
    crosshairLabel: '#ffffff',
    highlight: BRAND_INDIGO_LIGHT,
    volumeBullish: 'rgba(242, 54, 69, 0.5)',
    volumeBearish: 'rgba(8, 153, 129, 0.5)',
  },
})

/**
 * The borders are the text colour #e4e2de at low opacity, and the volumes are the two fills at
 * 0.3. Here the fills are darker than the outlines, so both pairs have to be swapped for the other
 * edition.
 */
export const EYE_DARK_THEME = forEdition({
  name: 'dark',
  colors: {
    background: '#1c1b19',
    backgroundSecondary: '#242321',
    backgroundTertiary: '#2e2c29',
    backgroundElevated: '#383530',
    text: '#e4e2de',
    textSecondary: '#b0aaa4',
    textTertiary: '#a19d97',
    border: 'rgba(228, 226, 222, 0.1)',
    borderLight: 'rgba(228, 226, 222, 0.15)',
    bullish: '#ee6570',
    bearish: '#2bc8a0',
    bullishFill: '#ca4b56',
    bearishFill: '#149b7f',
    grid: '#33312e',
    crosshair: '#9c9892',
    crosshairLabel: '#242321',
    highlight: '#9098e6',
    volumeBullish: 'rgba(202, 75, 86, 0.3)',
    volumeBearish: 'rgba(20, 155, 127, 0.3)',
  },
})

/**
 * Built like the dark eye theme, with borders from the text colour and volumes from the fills, but
 * outline and fill are the same shade.
 */
export const EYE_LIGHT_THEME = forEdition({
  name: 'light',
  colors: {
    background: '#f5f1e9',
    backgroundSecondary: '#ebe4d8',
    backgroundTertiary: '#ddd4c4',
    backgroundElevated: '#f5f1e9',
    text: '#292621',
    textSecondary: '#564f45',
    textTertiary: '#6a6357',
    border: 'rgba(41, 38, 33, 0.095)',
    borderLight: 'rgba(41, 38, 33, 0.145)',
    bullish: '#b04a52',
    bearish: '#2e7264',
    bullishFill: '#b04a52',
    bearishFill: '#2e7264',
    grid: '#d6cec0',
    crosshair: '#858d89',
    crosshairLabel: '#f5f1e9',
    highlight: '#5c5fad',
    volumeBullish: 'rgba(176, 74, 82, 0.2)',
    volumeBearish: 'rgba(46, 114, 100, 0.2)',
  },
})

/**
 * The record type demands an entry for each id in `THEME_IDS`, so a new id does not compile until
 * it has a theme.
 */
export const THEMES: Record<ThemeId, ThemeConfig> = {
  'classic-dark': CLASSIC_DARK_THEME,
  'classic-light': CLASSIC_LIGHT_THEME,
  'eye-dark': EYE_DARK_THEME,
  'eye-light': EYE_LIGHT_THEME,
}

/** Themes are written with red for rising prices, as on the mainland; the global edition draws them green. */
export function forEdition(theme: ThemeConfig): ThemeConfig {
  // The mainland edition gets the very object that was passed in, not a copy.
  if (EDITION === 'cn') return theme
  const { colors } = theme
  // The swap reads from the untouched `colors`, so no value is overwritten before its partner is
  // read. The spread has to come first, or it would undo the swap. A second call would turn the
  // colours back, so pass only themes written with red for rising. `limitUp`, `limitDown` and
  // `line` are carried over as they are; the four themes here set none of them.
  return {
    name: theme.name,
    colors: {
      ...colors,
      bullish: colors.bearish,
      bearish: colors.bullish,
      bullishFill: colors.bearishFill,
      bearishFill: colors.bullishFill,
      volumeBullish: colors.volumeBearish,
      volumeBearish: colors.volumeBullish,
    },
  }
}
