import { isDerivedChartType, type ChartState } from '#chart/engine/context/ChartState.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { clipTo } from '#chart/engine/frames/Surface.ts'
import { drawFlashArrow } from '#chart/engine/highlights/arrows.ts'
import { drawPanelDragHighlight } from '#chart/engine/panels/dragFeedback.ts'
import type { VerticalSpan } from '#chart/engine/parts.ts'
import { tickChangesWholeSeries } from '#chart/engine/series/rules/drawRules.ts'
import { showsAnalyses } from '#packages/core/analysis/AnalysesState.ts'
import type { ChartRenderers, FrameContext } from './createChartRenderers.ts'

/** One step of drawing a frame. The surface's state is saved and restored around each layer. */
export interface Layer {
  /** "pane" is the price pane with its axis; "plot" is without the axis and the insets. */
  clip?: 'plot' | 'pane'
  /**
   * Returns whether the layer has anything to draw. Skipping an empty layer saves a save and a clip, which cost as much
   * as several texts.
   */
  when?(state: Readonly<ChartState>, renderers: ChartRenderers): boolean
  draw(renderers: ChartRenderers, context: PassContext, plot: VerticalSpan): void
  /**
   * Called before a partial frame. Returns true if more has changed than was marked, or if a slanted line shows: the
   * browser smooths those differently under a clip, which would leave a seam.
   */
  needsFullRedraw?(renderers: ChartRenderers, context: PassContext): boolean | undefined
}

const hasBarSlots = (state: Readonly<ChartState>) => !isDerivedChartType(state.chartType)
const hasAnalyses = (state: Readonly<ChartState>) => showsAnalyses(state) && hasBarSlots(state)
const hasOverlays = (state: Readonly<ChartState>) => state.overlayIndicators.length > 0 && hasBarSlots(state)
const hasScriptPlots = (state: Readonly<ChartState>) => state.hasScriptOutput && hasBarSlots(state)
const hasMarks = (state: Readonly<ChartState>, r: ChartRenderers) =>
  !!r.marksRenderer?.needsFullRedraw() && hasBarSlots(state)
const isLive = (state: Readonly<ChartState>) => !state.isReplay

export const PRICE_SERIES_LAYER: Layer = {
  clip: 'plot',
  draw: (_, context) => drawPriceSeries(context),
  needsFullRedraw: (_, { chartType }) => tickChangesWholeSeries(chartType),
}

/** The main canvas above background and grid, bottom to top. A partial frame draws them all, clipped. */
export const MAIN_LAYERS: readonly Layer[] = [
  { draw: (_, context) => void (context.labelBoxes = []) },
  { clip: 'plot', when: hasScriptPlots, draw: (r) => r.scriptRenderer?.drawScriptBgcolors() },
  { clip: 'plot', when: hasOverlays, draw: (r) => r.indicatorRenderer?.renderOverlayFills() },
  { clip: 'plot', when: hasAnalyses, draw: (r) => r.analysesRenderer?.drawFills() },
  PRICE_SERIES_LAYER,
  {
    clip: 'plot',
    when: (state) => state.showVolumeProfile && hasBarSlots(state),
    draw: (r) => r.volumeProfileRenderer.render(),
    needsFullRedraw: () => true,
  },
  {
    clip: 'plot',
    when: (state) => state.comparisonSeries.length > 0 && hasBarSlots(state),
    draw: (r) => r.overlayPass.drawComparisonSeries(),
    needsFullRedraw: () => true,
  },
  {
    clip: 'plot',
    when: hasOverlays,
    draw: (r) => r.indicatorRenderer?.renderOverlays(),
    needsFullRedraw: () => true,
  },
  { clip: 'plot', when: hasScriptPlots, draw: (r) => r.scriptRenderer?.drawPlots() },
  {
    clip: 'plot',
    when: hasAnalyses,
    draw: (r) => r.analysesRenderer?.drawAnalyses(),
    needsFullRedraw: (_, state) => showsAnalyses(state),
  },
  { draw: (r) => r.subPanelPass.drawSubPanels(), needsFullRedraw: (r) => r.subPanelPass.needsFullRedraw() },
  {
    clip: 'pane',
    draw: (r, _, plot) => r.highLowPass?.drawHighLowMarks(plot.bottom),
    needsFullRedraw: (r) => r.highLowPass?.needsFullRedraw(),
  },
  {
    clip: 'pane',
    when: (state) => state.showCurrentPriceLine,
    draw: (r) => r.priceLinePass.drawCurrentPriceLine(),
    needsFullRedraw: (r) => r.priceLinePass.needsFullRedraw(),
  },
  {
    clip: 'pane',
    when: hasOverlays,
    draw(r, { showCurrentPriceLine }, plot) {
      const badge = showCurrentPriceLine && r.priceLinePass.getPlotIntrusion()
      r.indicatorRenderer?.flushOverlayValueTags(plot, badge ? [badge] : [])
    },
  },
  {
    clip: 'plot',
    when: (_, r) => r.highlightPass.needsFullRedraw(),
    draw: (r) => r.highlightPass.draw(),
    needsFullRedraw: () => true,
  },
  {
    clip: 'plot',
    when: (state) => state.hasScriptOutput,
    draw: (r) => r.scriptRenderer?.drawDrawings(),
    needsFullRedraw: () => true,
  },
  {
    clip: 'plot',
    when: (state) => state.supportResistanceLines.length > 0,
    draw: (r) => r.priceLinePass.drawSupportResistanceLines(),
    // Levels near the current price pulse along their whole length.
    needsFullRedraw: (_, state) => state.supportResistanceLines.some((level) => level.nearCurrent),
  },
  { when: (state) => state.subPanelDragging !== null, draw: (_, context) => drawPanelDragHighlight(context) },
]

/**
 * The layers above the main ones. The pointer needs their hit areas, so the page draws them even when a worker draws
 * the rest.
 */
export const PAGE_LAYERS: readonly Layer[] = [
  { draw: (r) => r.marksRenderer?.beginFrame(), needsFullRedraw: (r) => r.marksRenderer?.needsFullRedraw() },
  {
    clip: 'plot',
    when: (state, r) => isLive(state) && hasMarks(state, r),
    draw: (r) => r.marksRenderer?.drawAnalysisAnnotations(),
  },
  { clip: 'plot', when: hasMarks, draw: (r) => r.marksRenderer?.drawPlotMarks() },
  { when: hasMarks, draw: (r) => r.marksRenderer?.drawTimeAxisMarks() },
  { when: hasMarks, draw: (r) => r.marksRenderer?.drawPanelMarks() },
  { clip: 'plot', when: hasAnalyses, draw: (r) => r.analysesRenderer?.drawLegend() },
]

/** The layers of the overlay canvas, which holds everything that follows the pointer. */
export const OVERLAY_LAYERS: readonly Layer[] = [
  { clip: 'plot', when: (state) => state.flashArrow !== null, draw: (_, context) => drawFlashArrow(context) },
  { draw: (r) => r.legendPass.drawLegend() },
  { draw: (r) => r.subPanelPass.drawOverlay() },
  { when: (state) => state.showCrosshair && state.mousePosition !== null, draw: (r) => r.crosshairRenderer.render() },
  {
    when: (state) => isLive(state) && state.hoveredAnnotation !== null,
    draw: (r) => r.marksRenderer?.drawAnnotationTooltip(),
  },
  { when: hasMarks, draw: (r) => r.marksRenderer?.drawTooltip() },
  { when: hasScriptPlots, draw: (r) => r.scriptRenderer?.drawOverlay() },
  { when: hasBarSlots, draw: (r) => r.analysesRenderer?.drawOverlay() },
]

/** Draws background, grid and axes onto a cleared surface. */
export function drawGround({ ctx, theme, viewport, renderers }: FrameContext): void {
  const { width, height } = viewport.getConfig()
  ctx.save()
  ctx.fillStyle = theme.colors.background
  // At a fractional pixel ratio the canvas can be a little larger than the chart.
  ctx.fillRect(0, 0, width + 1, height + 1)
  renderers.gridRenderer.render()
  ctx.restore()
}

export function drawLayers(context: FrameContext, layers: readonly Layer[]): void {
  const { ctx, viewport, renderers, pixelRatio } = context
  const config = viewport.getConfig()
  const plot = getPlotClipRect(config)
  const span = { top: plot.y, bottom: plot.y + plot.height }
  const clips = { plot: [plot], pane: [{ x: 0, y: 0, width: config.width, height: span.bottom }] }
  for (const layer of layers) {
    if (layer.when?.(context, renderers) === false) continue
    ctx.save()
    if (layer.clip) clipTo(ctx, clips[layer.clip], pixelRatio)
    layer.draw(renderers, context, span)
    ctx.restore()
  }
}

function drawPriceSeries({ chartType, renderers }: PassContext): void {
  if (chartType !== 'point_figure') return renderers.candlestickRenderer.render(chartType)
  // The live bar's glide ends only when it is drawn. Point and figure does not draw it, so it would ask for frames for ever.
  renderers.candlestickRenderer.resetTailMotion()
  renderers.pointFigureRenderer.render()
}
