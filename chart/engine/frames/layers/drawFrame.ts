import type { PassContext } from '#chart/engine/context/PassContext.ts'
import type { DirtyRegion } from '#chart/engine/frames/DirtyRegionTracker.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { clipTo } from '#chart/engine/frames/Surface.ts'
import { MAIN_LAYERS, type Layer } from './layers.ts'

/** Background, grid and axes, onto a cleared surface. */
export function drawGround({ ctx, theme, pixelRatio, renderers }: PassContext): void {
  ctx.save()
  ctx.fillStyle = theme.colors.background
  ctx.fillRect(0, 0, ctx.canvas.width / pixelRatio, ctx.canvas.height / pixelRatio)
  renderers.gridRenderer.render()
  ctx.restore()
}

export function drawLayers(context: PassContext, layers: readonly Layer[]): void {
  const { ctx, viewport, renderers, pixelRatio } = context
  const config = viewport.getConfig()
  const plot = getPlotClipRect(config)
  const span = { top: plot.y, bottom: plot.y + plot.height }
  const clips = { plot: [plot], pane: [{ x: 0, y: 0, width: config.width, height: span.bottom }] }
  for (const layer of layers) {
    if (layer.when?.(context) === false) continue
    ctx.save()
    if (layer.clip) clipTo(ctx, clips[layer.clip], pixelRatio)
    layer.draw(renderers, context, span)
    ctx.restore()
  }
}

/** Whether drawing only these regions gives the picture of a full frame, given that the view has not moved. */
export function allowsPartialFrame(context: PassContext, regions: readonly DirtyRegion[]): boolean {
  const { width, height } = context.viewport.getConfig()
  return (
    regions.length > 0 &&
    regions.every((region) => region.source !== 'viewport' && region.width < width && region.height < height) &&
    !regions.some((region) => cutsIndicatorLines(context, region)) &&
    !MAIN_LAYERS.some((layer) => layer.when?.(context) !== false && layer.needsFullRedraw?.(context.renderers, context))
  )
}

/** The browser smooths a slanted line differently where a clip cuts it, so the live bar's column would leave a seam. */
function cutsIndicatorLines({ overlayIndicators, subIndicators }: PassContext, { source }: DirtyRegion): boolean {
  return source !== 'indicator' && overlayIndicators.length + subIndicators.length > 0
}
