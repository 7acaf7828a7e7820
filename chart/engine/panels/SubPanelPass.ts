/*
 * Draws the panel stack in two layers, so that pointer moves can be answered on the overlay
 * without repainting the panels. A main frame paints the ground, then each panel's clipped content
 * and its header, and remembers the volume scale it used. The overlay adds the values at the
 * pointer and the divider states. Before a partial redraw, needsFullRedraw compares the remembered
 * scale with the current one. Both layers walk the panels through forEachPanel, which pairs each
 * with its entry.
 */
import type { SubIndicatorEntry } from '#chart/engine/context/records.ts'
import { getSortedSubIndicators } from '#chart/engine/frames/layout/getSortedSubIndicators.ts'
import { SUB_PANEL_GAP, timeAxisHeight } from '#chart/engine/frames/layout/panelSizes.ts'
import { VOLUME_PANEL_TYPE, type SubPanel } from '#chart/engine/frames/layout/SubPanel.ts'
import { RenderPass } from '#chart/engine/frames/RenderPass.ts'
import { clipTo, type Rect } from '#chart/engine/frames/Surface.ts'
import { getReadoutIndex } from '#chart/engine/legend/readouts/barReadouts.ts'
import { crispLineMetrics } from '#chart/engine/series/primitives/crispLineMetrics.ts'
import { drawDividerInteractionStates } from './dragFeedback.ts'
import { getOpaqueSubPanelBackground } from './drawSubPanelYAxis.ts'
import { drawSubPanelHeader, drawSubPanelTitleLegend } from './header/drawSubPanelHeader.ts'
import { drawGenericValueBox } from './indicators/genericSubIndicator.ts'
import { renderSubIndicator } from './indicators/renderSubIndicator.ts'
import { subIndicatorCallOf } from './indicators/subIndicatorTable.ts'
import { isScriptSubPanelKey } from './scriptPanelKey.ts'
import { renderVolumePanel } from './volume/volumePanel.ts'

/** Paints the stack of panels below the price pane: their content on the main canvas, their values on the overlay. */
export class SubPanelPass extends RenderPass {
  /**
   * The volume scale of the last main frame, or undefined if the volume panel had no height then.
   */
  private drawnVolumeScale: number | undefined

  drawSubPanels(): void {
    const { context } = this
    // Stored before the early return, so that a frame without panels also clears an old scale.
    this.drawnVolumeScale = this.volumeScale()
    if (context.subPanels.length === 0) return
    this.drawGround()
    this.forEachPanel((panel, entry) => {
      // The header follows the content and lies outside its clip, so it is drawn even for a
      // collapsed panel.
      if (!panel.collapsed && panel.plotHeight > 0) this.drawContent(panel, entry)
      drawSubPanelHeader(context, panel)
    })
  }

  /** Draws the panels' values at the pointer, and the dividers' hover state. */
  drawOverlay(): void {
    const { context } = this
    const index = getReadoutIndex(context)
    // Without bars the page covers the panels with its own notice, and what is on the overlay would show through it.
    if (index < 0) return
    this.forEachPanel((panel, entry) => {
      if (panel.collapsed) return
      if (!context.subPanelTitlesInDom) drawSubPanelTitleLegend(context, panel, entry, index)
      this.drawValueAtPointer(panel, entry)
    })
    drawDividerInteractionStates(context)
  }

  /** Only volume bars at an unchanged scale can be redrawn in part: every other panel has lines. */
  needsFullRedraw(): boolean {
    const { subIndicators, scriptSubPanels, volumeMaPeriod } = this.context
    const volumeScale = this.volumeScale()
    // The volume's moving average counts as a line only while the volume panel has height.
    const hasLines =
      subIndicators.length + scriptSubPanels.length > 0 || (volumeScale !== undefined && volumeMaPeriod > 0)
    // Bars already drawn have heights for the old scale, so a new maximum makes all of them wrong.
    // Without a volume panel both sides are undefined and count as equal.
    return hasLines || volumeScale !== this.drawnVolumeScale
  }

  private volumeScale(): number | undefined {
    const { volumeRenderer } = this.context.renderers
    return volumeRenderer.getPanelRect().height > 0 ? volumeRenderer.scaleMax() : undefined
  }

  private forEachPanel(draw: (panel: SubPanel, entry: SubIndicatorEntry) => void): void {
    const entries = getSortedSubIndicators(this.context)
    // Panels and entries are matched by position, so subPanels must keep the order of
    // getSortedSubIndicators. A panel without an entry is skipped.
    this.context.subPanels.forEach((panel, k) => entries[k] && draw(panel, entries[k]))
  }

  /**
   * Needs at least one panel, which drawSubPanels checks first.
   */
  private drawGround(): void {
    const { ctx, theme, viewport, subPanels, mobile } = this.context
    const { width, height } = viewport.getConfig()
    const metrics = crispLineMetrics(ctx)
    const top = metrics.edgeY(subPanels[0]!.top - SUB_PANEL_GAP)
    ctx.fillStyle = getOpaqueSubPanelBackground(theme)
    // Both edges are aligned before they are subtracted, so the ground ends on an aligned edge too
    // and not at a rounded height.
    ctx.fillRect(0, top, width, metrics.edgeY(height - timeAxisHeight(mobile)) - top)

    const { cssWidth, deviceWidth } = metrics.lineWidth(1)
    ctx.fillStyle = theme.colors.border
    for (const panel of subPanels)
      ctx.fillRect(0, metrics.lineY(panel.top - SUB_PANEL_GAP / 2, deviceWidth) - cssWidth / 2, width, cssWidth)
  }

  private drawContent(panel: SubPanel, entry: SubIndicatorEntry): void {
    const { context } = this
    const { ctx, viewport, pixelRatio } = context
    const plot = this.plotOf(panel)
    ctx.save()
    // The clip limits the height to the plot but spans the full chart width, because axis labels
    // have their x in the right padding, outside the plot.
    clipTo(ctx, [{ ...plot, x: 0, width: viewport.getConfig().width }], pixelRatio)
    if (entry.type === VOLUME_PANEL_TYPE) renderVolumePanel(context, plot)
    else if (isScriptSubPanelKey(entry.type)) context.renderers.scriptRenderer?.drawSubPanel(entry.type, plot)
    else renderSubIndicator(context, entry, plot)
    ctx.restore()
  }

  private drawValueAtPointer(panel: SubPanel, entry: SubIndicatorEntry): void {
    const { context } = this
    // Without a pointer y is NaN, both comparisons fail and no box is drawn.
    const y = context.mousePosition?.y ?? NaN
    const isInside = y >= panel.plotTop && y < panel.plotTop + panel.plotHeight
    // Only indicators without a call of their own in the table get the generic box. Volume and
    // script panels are ruled out because their entries are not in subIndicators.
    if (isInside && context.subIndicators.includes(entry) && !subIndicatorCallOf(entry, context.theme))
      drawGenericValueBox(context, entry.result, this.plotOf(panel), y)
  }

  private plotOf({ plotTop, plotHeight }: SubPanel): Rect {
    const { width, padding } = this.context.viewport.getConfig()
    // On a chart narrower than its paddings the width stops at 0: 40 px less 60 px of padding
    // would give −20.
    return { x: padding.left, y: plotTop, width: Math.max(0, width - padding.left - padding.right), height: plotHeight }
  }
}
