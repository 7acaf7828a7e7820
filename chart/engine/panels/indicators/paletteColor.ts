const DEFAULT_SERIES_PALETTE = ['#5b5ef4', '#ff6d00', '#00acc1', '#ab47bc', '#e91e63', '#7cb342']

/** For a series that has no colour of its own. */
export function paletteColor(position: number): string {
  return DEFAULT_SERIES_PALETTE[position % DEFAULT_SERIES_PALETTE.length]!
}
