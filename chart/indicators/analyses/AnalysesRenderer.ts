import { localeStore } from '#app/i18n/i18n.ts'
import { isDerivedChartType } from '#chart/engine/context/ChartState.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { contains, type Rect } from '#chart/engine/frames/Surface.ts'
import { cardBoxes, LabelBoard } from '#chart/engine/marks/labels/LabelBoard.ts'
import type { AnalysesPainter } from '#chart/engine/parts.ts'
import { latestCandleBox } from '#chart/engine/series/primitives/latestCandleBox.ts'
import { lastKnownIndex } from '#chart/engine/viewport/ReadonlyViewport.ts'
import { valueTagBoxes } from '#chart/indicators/value-tags/valueTagRoom.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { MIN_PLOT_HEIGHT_FOR_NOTES, type AnalysisLayout, type HitArea } from './AnalysisLayout.ts'
import { ChanLunRenderer } from './chanlun/ChanLunRenderer.ts'
import { DowLegend } from './dow/DowLegend.ts'
import { DowTheoryRenderer } from './dow/DowTheoryRenderer.ts'
import { MainForceRenderer } from './mainforce/MainForceRenderer.ts'
import { drawShapes } from './shapes.ts'
import { SmcRenderer } from './smc/SmcRenderer.ts'
import { drawTooltip } from './tooltip.ts'

/** CSS px around the current price, at the plot's right edge, that labels leave to the badge and its countdown. */
const PRICE_BADGE_KEEP_OUT = { width: 24, halfHeight: 24 }
/** CSS px at the top left that labels leave to the chart's legend. A worker does not know its real width. */
const LEGEND_KEEP_OUT = { width: 480, minHeight: 30 }

/** Draws smart money, main force, ChanLun and Dow theory, in this order, and answers the pointer for them. */
export class AnalysesRenderer implements AnalysesPainter {
  private readonly dowLegend: DowLegend
  private layouts: AnalysisLayout<never>[] = []
  private layoutInputs: unknown[] = []

  constructor(private readonly context: PassContext) {
    this.dowLegend = new DowLegend(context)
  }

  /** This is the first call of a frame. It always lays out anew, since a font may have loaded meanwhile. */
  drawFills(): void {
    this.layoutInputs = []
    for (const { fills } of this.currentLayouts()) drawShapes(this.context.ctx, fills)
  }

  drawAnalyses(): void {
    const { ctx, labelBoxes } = this.context
    const layouts = this.currentLayouts()
    for (const { shapes } of layouts) drawShapes(ctx, shapes)
    for (const layout of layouts) {
      drawShapes(ctx, layout.labels)
      labelBoxes.push(...layout.labelBoxes)
    }
  }

  drawLegend(): void {
    this.getDowTheoryLegend()?.draw()
  }

  drawOverlay(): void {
    const { mousePosition, isSignalExplained } = this.context
    const area = this.hoveredArea()
    if (!area || !mousePosition || (area.signal && isSignalExplained)) return
    drawTooltip(this.context, mousePosition, area.tooltip())
  }

  hasTooltip(): boolean {
    return this.hoveredArea() !== undefined
  }

  chanLunSignalAt(point: Point) {
    return this.areaAt(point)?.signal
  }

  getDowTheoryLegend(): DowLegend | undefined {
    const { showDowTheory, dowTheoryResult, viewport, chartType } = this.context
    if (isDerivedChartType(chartType)) return undefined
    const hasRoom = getPlotClipRect(viewport.getConfig()).height >= MIN_PLOT_HEIGHT_FOR_NOTES
    return showDowTheory && dowTheoryResult && hasRoom ? this.dowLegend : undefined
  }

  private hoveredArea(): HitArea | undefined {
    const { mousePosition: pointer } = this.context
    return pointer && !pointer.isExternal ? this.areaAt(pointer) : undefined
  }

  /** The top-most analysis that has something there answers. */
  private areaAt(point: Point): HitArea | undefined {
    const { viewport, chartType } = this.context
    if (isDerivedChartType(chartType) || !contains(getPlotClipRect(viewport.getConfig()), point)) return undefined
    if (this.getDowTheoryLegend()?.holds(point)) return undefined
    return this.currentLayouts().reduceRight<HitArea | undefined>((hit, each) => hit ?? each.hitTest(point), undefined)
  }

  private currentLayouts(): AnalysisLayout<never>[] {
    const { context: c } = this
    const inputs = [
      [c.viewport.getVersion(), c.viewport.getDataVersion(), c.theme, c.legendTopInset, localeStore.getState()],
      [c.smcResult, c.smcParams, c.mainForceResult, c.chanlunResult, c.chanlunParams],
      [c.dowTheoryResult, c.dowTheoryParams, c.dowLegendPosition, c.isDowLegendCollapsed, c.resonanceLampBox],
      [c.showVolumeProfile, c.volumeProfileParams, c.scriptTables, c.overlayIndicators],
    ].flat()
    if (inputs.some((input, i) => input !== this.layoutInputs[i])) this.layouts = layoutAnalyses(c)
    this.layoutInputs = inputs
    return this.layouts
  }
}

/** Returns the layouts from the bottom up. The analyses with the fewest labels choose their places first. */
function layoutAnalyses(context: PassContext): AnalysisLayout<never>[] {
  const { showDowTheory, dowTheoryResult, showChanLun, chanlunResult } = context
  const { showMainForce, mainForceResult, showSMC, smcResult } = context
  const board = new LabelBoard(context)
  board.beginAmong(keepOutBoxes(context))
  const mainForce = showMainForce && mainForceResult && new MainForceRenderer(context, board).render(mainForceResult)
  const dow = showDowTheory && dowTheoryResult && new DowTheoryRenderer(context, board).render(dowTheoryResult)
  const chanLun = showChanLun && chanlunResult && new ChanLunRenderer(context, board).render(chanlunResult)
  const smc = showSMC && smcResult && new SmcRenderer(context, board).render(smcResult)
  return [smc, mainForce, chanLun, dow].filter((layout) => !!layout)
}

/** Both threads must find the same boxes, so they follow from the state alone and not from what a frame has drawn. */
function keepOutBoxes(context: PassContext): (Rect | undefined)[] {
  const { viewport, legendTopInset, showVolumeProfile, renderers } = context
  const plot = getPlotClipRect(viewport.getConfig())
  const { width, halfHeight } = PRICE_BADGE_KEEP_OUT
  const priceY = viewport.priceToY(viewport.getAllCandles().close[lastKnownIndex(viewport)] ?? NaN)
  return [
    { x: 0, y: 0, width: LEGEND_KEEP_OUT.width, height: Math.max(legendTopInset, LEGEND_KEEP_OUT.minHeight) },
    { x: plot.x + plot.width - width, y: priceY - halfHeight, width, height: 2 * halfHeight },
    latestCandleBox(viewport),
    ...cardBoxes(context),
    ...valueTagBoxes(context),
    ...(showVolumeProfile ? renderers.volumeProfileRenderer.pillBoxes() : []),
  ]
}
