/** CSS px. */
export const LEGEND = {
  desktop: { padX: 6, maxWidth: 920, itemGap: 8 },
  phone: { padX: 4, maxWidth: 620, itemGap: 5 },
  /** From the top of the plot to the first pill. */
  top: 1,
  rowHeight: 22,
  rowGap: 3,
  radius: 6,
  /** Kept free left of the price axis. */
  axisGap: 12,
  labelGap: 3,
  separator: { before: 2, after: 10, height: 11 },
  comparison: { dot: 6, gap: 4, maxNameWidth: 84 },
} as const

export const LEGEND_ALPHAS = {
  light: { ground: 0.68, outline: 0.18, separator: 0.28 },
  dark: { ground: 0.58, outline: 0.12, separator: 0.22 },
} as const
