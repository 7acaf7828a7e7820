import type { PassContext } from '#chart/engine/context/PassContext.ts'
import type { Surface } from '#chart/engine/frames/Surface.ts'
import type { SubIndicatorPlot } from '#chart/engine/panels/indicators/SubIndicatorPainter.ts'
import { crispLineMetrics, type CrispLineMetrics } from '#chart/engine/series/primitives/crispLineMetrics.ts'
import {
  panelScale,
  type PanelBand,
  type ValueSpan,
  type ValueToY,
} from '#chart/indicators/strokes/scales/panelScales.ts'
import type { IndexRange } from '#chart/indicators/strokes/seriesValues.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import type { ThemeConfig } from '#packages/core/theme/ThemeConfig.ts'
import { subPanelPalette, type PanelStyle, type SubPanelPalette } from './PanelStyle.ts'

const BAND_MARGIN = 2

/** All that one panel is drawn from, for one frame. Lengths are CSS px. */
export interface Panel extends PanelBand {
  readonly ctx: Surface
  readonly metrics: CrispLineMetrics
  readonly left: number
  readonly right: number
  readonly inverted: boolean
  /** The bars in view; in a replay, none after its present one. */
  readonly range: IndexRange
  readonly xOf: (index: number) => number
  readonly candleWidth: number
  readonly values: IndicatorResult['values']
  readonly style: PanelStyle
  readonly theme: ThemeConfig
  readonly palette: SubPanelPalette
  /** The theme's colours for rising and falling. */
  readonly up: string
  readonly down: string
}

export function toPanel(
  { ctx, viewport, theme }: PassContext,
  { bars, result, top, height, up, down }: SubIndicatorPlot,
  style: PanelStyle,
): Panel {
  const { width, padding } = viewport.getConfig()
  return {
    ctx,
    metrics: crispLineMetrics(ctx),
    top,
    height,
    left: padding.left,
    right: width - padding.right,
    inverted: viewport.getInvertScale(),
    range: { startIndex: bars.start, endIndex: bars.end },
    xOf: bars.xOf,
    candleWidth: bars.bodyPx,
    values: result.values,
    style,
    theme,
    palette: subPanelPalette(theme),
    up,
    down,
  }
}

/**
 * Lays the span over the plot, or over a band of it that is given as on an upright scale. An inverted scale is followed
 * here and not by mirroring the surface, which would lose the grid of device pixels and turn texts over.
 */
export function scaleOn(panel: Panel, span: ValueSpan, band: PanelBand = panel): ValueToY {
  if (!panel.inverted) return panelScale(span, band)
  return panelScale(span, { top: 2 * panel.top + panel.height - band.top, height: -band.height })
}

/** The plot less a margin at both ends, and less `headroom` at the end where the values are highest. */
export function innerBand({ top, height }: Panel, headroom = 0): PanelBand {
  return { top: top + BAND_MARGIN + headroom, height: Math.max(1, height - 2 * BAND_MARGIN - headroom) }
}
