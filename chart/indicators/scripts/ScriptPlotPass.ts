/*
 * Paints the script outputs held by the chart context, using ordered lists of draw functions that
 * each get a `Pane`. The main pane is painted in separate calls for backgrounds, plots and
 * drawings, and these do nothing while the context has no script output. On derived chart types it
 * leaves out backgrounds, lines, boxes, fills, shapes and labels. A sub-panel is painted in one
 * call, clipped to its plot, with its axis last.
 */
import { isDerivedChartType } from '#chart/engine/context/ChartState.ts'
import { RenderPass } from '#chart/engine/frames/RenderPass.ts'
import type { Rect } from '#chart/engine/frames/Surface.ts'
import type { ScriptPainter } from '#chart/engine/parts.ts'
import { drawScriptBoxes, drawScriptLinefills, drawScriptLines } from './drawings/linesAndBoxes.ts'
import { drawScriptShapes } from './drawings/shapes.ts'
import { drawScriptBgcolors, drawScriptFills, drawScriptHlines } from './extras/bands.ts'
import { drawLabelTooltip, drawScriptLabels } from './extras/labels.ts'
import { drawScriptTables } from './extras/tables.ts'
import { mainPane, subPane, type Pane } from './Pane.ts'
import { drawScriptPlotCandles } from './plots/candlePlots.ts'
import { drawSubPanelYAxis } from './plots/panelAxis.ts'
import { drawScriptOverlayResults, drawScriptPlots } from './plots/plots.ts'

type Draw = (pane: Pane) => void

/**
 * Later entries paint over earlier ones, so a linefill lies under its two lines.
 */
const ON_BARS: readonly Draw[] = [drawScriptLinefills, drawScriptLines, drawScriptBoxes, drawScriptFills]
const ON_TOP: readonly Draw[] = [drawScriptShapes, drawScriptLabels]

/** Draws the script layers of a chart, on the page and in the render worker. Each kind of output draws on a `Pane`. */
export class ScriptPlotPass extends RenderPass implements ScriptPainter {
  drawScriptBgcolors(): void {
    if (this.hasBarSlots() && this.context.scriptBgcolors.length > 0) this.drawOnMainPane([drawScriptBgcolors])
  }

  drawPlots(): void {
    this.drawOnMainPane([drawScriptPlots, drawScriptOverlayResults, drawScriptPlotCandles])
  }

  drawDrawings(): void {
    this.drawOnMainPane(
      this.hasBarSlots()
        ? [...ON_BARS, drawScriptHlines, ...ON_TOP, drawScriptTables]
        : [drawScriptHlines, drawScriptTables],
    )
  }

  drawSubPanel(panelKey: string, plot: Rect): void {
    const pane = subPane(this.context, panelKey, plot)
    const { ctx } = pane
    ctx.save()
    ctx.beginPath()
    ctx.rect(plot.x, plot.y, plot.width, plot.height)
    ctx.clip()
    drawAll(pane, [drawScriptBgcolors])
    // Without a scale values have no height to be drawn at, which leaves the backgrounds and the
    // axis call.
    if (pane.scale) drawAll(pane, [...ON_BARS, drawScriptHlines, drawScriptPlots, drawScriptPlotCandles, ...ON_TOP])
    ctx.restore()
    // This follows `restore` because the clip would cut off whatever lies beside the plot.
    drawSubPanelYAxis(pane)
  }

  /** The page lays the labels out once more, since with a worker it has not drawn them itself. */
  drawOverlay(): void {
    const { context } = this
    const pointer = context.mousePosition
    if (!pointer || pointer.isExternal || !context.scriptLabels.some(({ tooltip }) => tooltip)) return
    const main = mainPane(context)
    // The lower bound is excluded, so a pointer on the border of two panels belongs to the lower
    // one. Outside the sub-panels the main pane is used.
    const panel = context.subPanels.find(
      ({ plotTop, plotHeight }) => pointer.y >= plotTop && pointer.y < plotTop + plotHeight,
    )
    if (panel?.collapsed) return
    const pane = panel
      ? subPane(context, panel.type, { ...main.plot, y: panel.plotTop, height: panel.plotHeight })
      : main
    drawLabelTooltip(pane, pointer)
  }

  private hasBarSlots(): boolean {
    return !isDerivedChartType(this.context.chartType)
  }

  private drawOnMainPane(draws: readonly Draw[]): void {
    if (this.context.hasScriptOutput) drawAll(mainPane(this.context), draws)
  }
}

function drawAll(pane: Pane, draws: readonly Draw[]): void {
  for (const draw of draws) {
    // `drawScriptLines` leaves its last dash pattern set, for example, which would otherwise dash
    // the box borders drawn next.
    pane.ctx.save()
    draw(pane)
    pane.ctx.restore()
  }
}
