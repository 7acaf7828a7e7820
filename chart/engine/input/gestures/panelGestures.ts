import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import { mainPaneBottom } from '#chart/engine/frames/getPlotClipRect.ts'
import { mainPaneMinHeight, SUB_PANEL_MIN_HEIGHT } from '#chart/engine/frames/layout/panelSizes.ts'
import type { SubPanel, SubPanelDivider } from '#chart/engine/frames/layout/SubPanel.ts'
import { moveMouseCrosshair } from '#chart/engine/input/pointer/crosshair.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { Gesture } from './Gesture.ts'

/**
 * The drag of a divider: the panes on its two sides trade height, and all others keep theirs. Only a release hands
 * the ratios to the host; after a cancel they stay on the chart until the host sets its own again.
 */
export class SubPanelResizeController extends Gesture {
  readonly cursor = 'ns-resize'
  /** The expanded panels, and the price pane's height, as they were at the press. */
  private readonly panels: readonly SubPanel[]
  private readonly mainHeight: number

  constructor(
    context: ChartContext,
    private readonly divider: SubPanelDivider,
    private readonly start: Point,
  ) {
    super(context)
    this.panels = context.subPanels.filter((panel) => !panel.collapsed)
    this.mainHeight = mainPaneBottom(context.viewport.getConfig())
    context.subPanelResizing = { dividerIndex: divider.index }
    context.redraw()
    this.own(() => {
      context.subPanelResizing = null
      context.redraw()
    })
  }

  move({ y }: Point): void {
    const { context, panels } = this
    const { height: chartHeight } = context.viewport.getConfig()
    // The price pane has no ratio: it takes what the panels leave.
    const above: SubPanel | undefined = panels[this.divider.index]
    const below = panels[this.divider.index + 1]!
    const roomAbove = above
      ? above.height - SUB_PANEL_MIN_HEIGHT
      : this.mainHeight - Math.ceil(mainPaneMinHeight(chartHeight, context.mobile))
    const roomBelow = below.height - SUB_PANEL_MIN_HEIGHT
    const shiftPx = clamp(Math.round(y - this.start.y), -Math.max(0, roomAbove), Math.max(0, roomBelow))

    // Every panel gets a ratio: one left without would fall back to its default height at the first pixel.
    const ratios = panels.map((panel) => {
      const gainPx = panel === above ? shiftPx : panel === below ? -shiftPx : 0
      return [panel.type, (panel.height + gainPx) / chartHeight] as const
    })
    context.subPanelHeightRatios = { ...context.subPanelHeightRatios, ...Object.fromEntries(ratios) }
    moveMouseCrosshair(context, null)
    context.renderPipeline.updateLayout()
    context.redraw()
  }

  protected override onRelease(): void {
    this.context.host.onSubPanelHeightCommit?.({ ...this.context.subPanelHeightRatios })
  }
}

/** The drag of a panel by its title. The panel takes another's place once its centre has passed the other's. */
export class PanelReorderDrag extends Gesture {
  readonly cursor = 'grabbing'
  private readonly type: string
  private startY: number

  constructor(context: ChartContext, panel: SubPanel, start: Point) {
    super(context)
    this.type = panel.type
    this.startY = start.y
    this.markDragged(context.subPanels.indexOf(panel))
    this.own(() => {
      context.subPanelDragging = null
      context.redraw()
    })
  }

  move({ y }: Point): void {
    const { context } = this
    const panels = context.subPanels
    const types = panels.map((panel) => panel.type)
    const from = types.indexOf(this.type)
    if (from < 0) return this.cancel()

    const movedCentre = centreOf(panels[from]!) + y - this.startY
    const to = panels.filter((other, index) => index !== from && centreOf(other) < movedCentre).length
    moveMouseCrosshair(context, null)
    if (to === from) return
    context.subPanelOrder = types.toSpliced(from, 1).toSpliced(to, 0, this.type)
    this.startY = y
    this.markDragged(to)
    context.renderPipeline.updateLayout()
  }

  private markDragged(panelIndex: number): void {
    this.context.subPanelDragging = { panelIndex }
    this.context.redraw()
  }
}

function centreOf({ top, height }: SubPanel): number {
  return top + height / 2
}
