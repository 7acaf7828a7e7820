/*
 * Draws the volume panel in two steps: the renderer paints the bars clipped to the plot, then the
 * axis gets up to two labels. Both take the scale from the same renderer, so the labels match the
 * bars.
 */
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { asZeros, measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import { clipTo, type Rect } from '#chart/engine/frames/Surface.ts'
import { beginAxisLabels, LABEL_EDGE_MARGIN, panelAxisFont } from '#chart/engine/panels/drawSubPanelYAxis.ts'
import { formatVolumeMetric } from './formatVolumeMetric.ts'

/** CSS px. */
const LABELS_MIN_HEIGHT = 32
/**
 * The least distance between two labels. A closer second one is left out.
 */
const LABEL_PITCH = 14

/** The bars, and on the axis their maximum and half of it. */
export function renderVolumePanel(context: PassContext, plot: Rect): void {
  const { ctx, renderers, pixelRatio } = context
  ctx.save()
  clipTo(ctx, [plot], pixelRatio)
  renderers.volumeRenderer.render()
  // Lifts the clip, which would cut off labels beside the plot.
  ctx.restore()
  if (plot.height >= LABELS_MIN_HEIGHT) drawLabels(context, plot)
}

function drawLabels(context: PassContext, plot: Rect): void {
  const { ctx, viewport } = context
  const { volumeRenderer } = context.renderers
  const max = volumeRenderer.scaleMax()
  const x = beginAxisLabels(context)
  let previousY = -Infinity
  for (const value of [max, max / 2]) {
    const barY = volumeRenderer.volumeToY(value)
    // Without a scale the panel shows the hint and gets no labels.
    if (barY === undefined) return
    const y = Math.max(barY, plot.y + LABEL_EDGE_MARGIN)
    if (y > plot.y + plot.height - LABEL_EDGE_MARGIN || y - previousY < LABEL_PITCH) continue
    // "123.45M shares" is wider than the axis; the title has the unit too.
    const text = formatVolumeMetric(context, value).replace(/ .*/, '')
    // A figure wider than this loses its decimals, as 123.45M becomes 123M. Each label is decided
    // by itself.
    const room = viewport.getConfig().width - x
    ctx.fillText(measureTextInFont(ctx, panelAxisFont(), asZeros(text)) > room ? text.replace(/\.\d+/, '') : text, x, y)
    previousY = y
  }
}
