import { isLightTheme } from '#chart/engine/color/themeColors.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import type { Rect } from '#chart/engine/frames/Surface.ts'
import { drawBox } from '#chart/engine/series/primitives/drawBox.ts'
import type { ThemeConfig } from '#packages/core/theme/ThemeConfig.ts'

const LEGEND_ALPHAS = {
  light: { ground: 0.68, outline: 0.18, separator: 0.28 },
  dark: { ground: 0.58, outline: 0.12, separator: 0.22 },
} as const

/** The space for one row of the legend, in CSS px. */
export interface LegendRow {
  top: number
  centerY: number
  /** The x at which the row's text begins, and the x by which it must end. */
  x0: number
  maxX: number
  padX: number
  itemGap: number
}

/** The legend's sizes in CSS px. */
export const LEGEND = {
  desktop: { padX: 6, maxWidth: 920, itemGap: 8 },
  phone: { padX: 4, maxWidth: 620, itemGap: 5 },
  /** The distance from the top of the plot to the first row's background. */
  top: 1,
  rowHeight: 22,
  rowGap: 3,
  radius: 6,
  /** The gap between the legend and the price axis. */
  axisGap: 12,
  labelGap: 3,
  separator: { before: 2, after: 10, height: 11 },
  comparison: { dot: 6, gap: 4, maxNameWidth: 84 },
} as const

export function legendRow({ viewport, mobile, legendRightInset }: PassContext, position: number): LegendRow {
  const { width, padding } = viewport.getConfig()
  const { padX, maxWidth, itemGap } = mobile ? LEGEND.phone : LEGEND.desktop
  const top = padding.top + LEGEND.top + position * (LEGEND.rowHeight + LEGEND.rowGap)
  const x0 = padding.left + padX
  const maxX = Math.min(width - Math.max(padding.right + LEGEND.axisGap, legendRightInset), x0 + maxWidth)
  return { top, centerY: top + LEGEND.rowHeight / 2, x0, maxX, padX, itemGap }
}

/** Returns the largest box that the legend's row of prices can take. Its real width changes with the pointer. */
export function legendBox(context: PassContext): Rect {
  const { top, x0, maxX } = legendRow(context, 0)
  return { x: x0, y: top, width: maxX - x0, height: LEGEND.rowHeight }
}

/** Returns the first y below the row of prices and what the page shows beneath it. */
export function legendBottom(context: PassContext): number {
  const { top } = legendRow(context, 0)
  return Math.max(top + LEGEND.rowHeight, context.viewport.getConfig().padding.top + context.legendTopInset)
}

export function legendAlphas(theme: ThemeConfig) {
  return isLightTheme(theme) ? LEGEND_ALPHAS.light : LEGEND_ALPHAS.dark
}

/** Draws the background that keeps a row readable over the bars. */
export function drawPill({ ctx, theme }: PassContext, { top, x0, maxX, padX }: LegendRow, textEnd: number): void {
  if (textEnd <= x0) return
  const x = x0 - padX
  const width = Math.floor(Math.min(textEnd + padX, maxX) - x)
  const { ground, outline } = legendAlphas(theme)
  const { background, textSecondary } = theme.colors
  const style = {
    radius: LEGEND.radius,
    fill: background,
    fillAlpha: ground,
    border: textSecondary,
    borderAlpha: outline,
  }
  drawBox(ctx, { x, y: top, width, height: LEGEND.rowHeight }, style)
}
