/*
 * Merges one of two palettes, in its variant for the dark or light theme, with the theme's bullish
 * and bearish colours into the set the ChanLun layers draw with.
 */
import type { ThemeConfig } from '#packages/core/theme/ThemeConfig.ts'

/**
 * Looked up by palette, then by the name of the theme, so both variants need the same keys.
 */
const PALETTES = {
  ink: {
    dark: { bi: '#8f97a6', xianDuan: '#5f7fae', biZhongShu: '#7d8ba3', xdZhongShu: '#a98c52', divergence: '#d6a245' },
    light: { bi: '#667085', xianDuan: '#7393c0', biZhongShu: '#7a889e', xdZhongShu: '#a8843c', divergence: '#855800' },
  },
  classic: {
    dark: { bi: '#d6a245', xianDuan: '#4590a5', biZhongShu: '#b98b3c', xdZhongShu: '#a86bb0', divergence: '#c57fce' },
    light: { bi: '#a86a00', xianDuan: '#3f8fa8', biZhongShu: '#b9852a', xdZhongShu: '#a45cb0', divergence: '#8f3a9c' },
  },
}

/** Structure is drawn in the palette's quiet colours. Only what has a direction takes those of the candles. */
export function chanLunColors(palette: string, { name, colors }: ThemeConfig) {
  // Any palette name other than 'classic' gets the ink colours.
  return {
    ...PALETTES[palette === 'classic' ? 'classic' : 'ink'][name],
    biZhongShuAlpha: 0.1,
    xdZhongShuAlpha: 0.07,
    topFenxing: colors.bearish,
    bottomFenxing: colors.bullish,
    buyPoint: colors.bullish,
    sellPoint: colors.bearish,
    unsure: name === 'dark' ? '#f59e0b' : '#a86a00',
    unsureLineDash: [5, 4],
  }
}
