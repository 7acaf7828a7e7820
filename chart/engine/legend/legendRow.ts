import { isLightTheme } from '#chart/engine/color/themeColors.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { drawBox } from '#chart/engine/series/primitives/drawBox.ts'
import type { ThemeConfig } from '#packages/core/theme/ThemeConfig.ts'
import { LEGEND, LEGEND_ALPHAS } from './options.ts'

/** The room of one row of the legend, in CSS px. */
export interface LegendRow {
  top: number
  centerY: number
  /** Where its text begins, and where it must end. */
  x0: number
  maxX: number
  padX: number
  itemGap: number
}

export function legendRow({ viewport, mobile, legendRightInset }: PassContext, position: number): LegendRow {
  const { width, padding } = viewport.getConfig()
  const { padX, maxWidth, itemGap } = mobile ? LEGEND.phone : LEGEND.desktop
  const top = padding.top + LEGEND.top + position * (LEGEND.rowHeight + LEGEND.rowGap)
  const x0 = padding.left + padX
  const maxX = Math.min(width - Math.max(padding.right + LEGEND.axisGap, legendRightInset), x0 + maxWidth)
  return { top, centerY: top + LEGEND.rowHeight / 2, x0, maxX, padX, itemGap }
}

export function legendAlphas(theme: ThemeConfig) {
  return isLightTheme(theme) ? LEGEND_ALPHAS.light : LEGEND_ALPHAS.dark
}

/** The ground that keeps a row readable over the bars. */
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
