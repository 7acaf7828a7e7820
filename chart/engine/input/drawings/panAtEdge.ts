import type { ChartContext } from '#chart/engine/context/ChartContext.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import type { ViewportConfig } from '#chart/engine/viewport/ReadonlyViewport.ts'
import { clamp } from '#packages/core/math/clamp.ts'

/** The speed grows from nothing at the zone's inner side to the most at the plot's edge. */
const EDGE_ZONE = { widthPx: 32, maxShareOfPlot: 0.1, maxPxPerFrame: 12 }

/** One frame's scrolling while a drawing is dragged or created near the plot's left or right edge. False elsewhere. */
export function panAtEdge({ drawingManager: drawings, viewport, interaction }: ChartContext, x: number): boolean {
  if (!drawings?.isDragging() && !drawings?.getActiveDrawing()) return false
  const speed = edgeSpeed(x, viewport.getConfig())
  if (speed === 0) return false
  viewport.pan(speed)
  interaction.showViewChange()
  return true
}

function edgeSpeed(x: number, config: ViewportConfig): number {
  const { x: left, width } = getPlotClipRect(config)
  const zonePx = Math.min(EDGE_ZONE.widthPx, width * EDGE_ZONE.maxShareOfPlot)
  if (zonePx === 0) return 0
  const depth = (insidePx: number) => clamp(1 - insidePx / zonePx, 0, 1)
  return (depth(x - left) - depth(left + width - x)) * EDGE_ZONE.maxPxPerFrame
}
