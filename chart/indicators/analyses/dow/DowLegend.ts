import { t } from '#app/i18n/i18n.ts'
import { wrapText } from '#chart/engine/annotations/annotationText.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import { contains, type Rect } from '#chart/engine/frames/Surface.ts'
import type { MovableLegend } from '#chart/engine/parts.ts'
import { drawShapes, rectAround, type Shape } from '#chart/indicators/analyses/shapes.ts'
import { cardShape, type TooltipLine } from '#chart/indicators/analyses/tooltip.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import { pickColorsByTheme } from './dowColors.ts'
import { buildDowLegendLines } from './dowTexts.ts'

/** CSS px. `inset` is the distance from the plot's top right corner, where the legend stands until it is moved. */
const LEGEND = { fontSize: 11, lineHeight: 16, padding: 10, inset: 12, maxWidth: 280, buttonsWidth: 72 }
const PILL = { minWidth: 112, height: 30 }
/** In a smaller plot the open legend would hide most of the bars, so it starts as a pill. */
const MIN_OPEN_PLOT = { width: 520, height: 260 }

/** The box that sums up Dow theory. It is drawn on the page, and can be dragged and folded into a pill. */
export class DowLegend implements MovableLegend {
  private isLegendCollapsed: boolean | undefined
  private legendDragPos: Point | undefined
  private dragOffset: Point | undefined
  private drawn: { box: Rect; isCollapsed: boolean; toggle: Rect; settings?: Rect } | undefined

  constructor(private readonly context: PassContext) {}

  draw(): void {
    const { ctx, dowTheoryResult, dowTheoryParams, theme, viewport } = this.context
    if (!dowTheoryResult) return
    const plot = getPlotClipRect(viewport.getConfig())
    const lines = buildDowLegendLines(dowTheoryResult, dowTheoryParams, pickColorsByTheme(theme))
    const isCollapsed =
      this.isLegendCollapsed ?? (plot.width < MIN_OPEN_PLOT.width || plot.height < MIN_OPEN_PLOT.height)
    drawShapes(ctx, isCollapsed ? this.drawDowLegendPill(plot, lines) : this.drawDowLegend(plot, lines))
  }

  holds(point: Point): boolean {
    return !!this.dragOffset || (!!this.drawn && contains(this.drawn.box, point))
  }

  handleLegendMouseDown(x: number, y: number) {
    const { drawn } = this
    if (!drawn || !contains(drawn.box, { x, y })) return false
    if (contains(drawn.toggle, { x, y })) {
      this.isLegendCollapsed = !drawn.isCollapsed
      return 'toggle'
    }
    if (drawn.settings && contains(drawn.settings, { x, y })) return 'settings'
    this.dragOffset = { x: x - drawn.box.x, y: y - drawn.box.y }
    return 'drag'
  }

  handleLegendMouseMove(x: number, y: number): boolean {
    if (this.dragOffset) this.legendDragPos = { x: x - this.dragOffset.x, y: y - this.dragOffset.y }
    return !!this.dragOffset
  }

  handleLegendMouseUp(): Point | undefined {
    this.dragOffset = undefined
    return this.legendDragPos
  }

  private drawDowLegend(plot: Rect, lines: readonly TooltipLine[]): Shape[] {
    const { ctx, theme } = this.context
    const { padding, lineHeight } = LEGEND
    const widest = Math.max(...lines.map(({ text }, i) => this.widthOf(text) + (i === 0 ? LEGEND.buttonsWidth : 0)))
    const width = Math.min(Math.ceil(widest) + 2 * padding, LEGEND.maxWidth, plot.width)
    const box = this.place(plot, width, lines.length * lineHeight + 2 * padding)
    const gear = { x: box.x + width - 18, y: box.y + padding + lineHeight / 2 }
    const hide = { x: gear.x - 34, y: gear.y }
    this.drawn = { box, isCollapsed: false, toggle: rectAround(hide, 42, 28), settings: rectAround(gear, 24) }

    const texts = lines.map(({ text, bold, color = theme.colors.text }, i): Shape => {
      const font = canvasFont(LEGEND.fontSize, bold ? 600 : 400)
      const at = { x: box.x + padding, y: box.y + padding + (i + 0.5) * lineHeight }
      const style = { font, color: i === lines.length - 1 ? theme.colors.textSecondary : color }
      return { kind: 'text', at, text: wrapText(ctx, font, text, width - 2 * padding, 1).lines[0] ?? '', style }
    })
    return [
      cardShape(this.context, box),
      ...texts,
      this.mutedText(t('chartUi.common.hide'), hide, 'center'),
      ...drawGearIcon(gear, 6, theme.colors.textSecondary),
    ]
  }

  private drawDowLegendPill(plot: Rect, [name, primaryTrend]: readonly TooltipLine[]): Shape[] {
    const { colors } = this.context.theme
    const show = t('chartUi.common.show')
    const width = Math.max(PILL.minWidth, Math.ceil(this.widthOf(name!.text) + this.widthOf(show)) + 44)
    const box = this.place(plot, width, PILL.height)
    const y = box.y + PILL.height / 2
    this.drawn = { box, isCollapsed: true, toggle: box }
    return [
      cardShape(this.context, box, PILL.height / 2),
      {
        kind: 'dot',
        at: { x: box.x + 14, y },
        radius: 3,
        paint: { fill: primaryTrend!.color ?? colors.textSecondary },
      },
      {
        kind: 'text',
        at: { x: box.x + 24, y },
        text: name!.text,
        style: { font: canvasFont(LEGEND.fontSize), color: colors.text },
      },
      this.mutedText(show, { x: box.x + width - 10, y }, 'right'),
    ]
  }

  /** The position may come from a larger chart, or from a drag beyond the edge. Only the drawn box is kept inside. */
  private place(plot: Rect, width: number, height: number): Rect {
    const { dowLegendPosition, legendTopInset } = this.context
    const right = plot.x + plot.width
    // A narrow plot has no room beside the chart's own legend.
    const top =
      plot.width < MIN_OPEN_PLOT.width ? Math.max(plot.y + PILL.height, legendTopInset) : plot.y + LEGEND.inset
    const { x, y } = this.legendDragPos ?? dowLegendPosition ?? { x: right - width - LEGEND.inset, y: top }
    return {
      x: Math.round(Math.max(plot.x, Math.min(x, right - width))),
      y: Math.round(Math.max(plot.y, Math.min(y, plot.y + plot.height - height))),
      width,
      height,
    }
  }

  private mutedText(text: string, at: Point, align: CanvasTextAlign): Shape {
    const style = { font: canvasFont(LEGEND.fontSize), color: this.context.theme.colors.textSecondary, align }
    return { kind: 'text', at, text, style }
  }

  private widthOf(text: string): number {
    return measureTextInFont(this.context.ctx, canvasFont(LEGEND.fontSize), text)
  }
}

function drawGearIcon(at: Point, radius: number, color: string): Shape[] {
  const paint = { stroke: color, width: 1.5 }
  const spokes = Array.from({ length: 6 }, (_, i): Shape => {
    const [dx, dy] = [radius * Math.cos((i * Math.PI) / 3), radius * Math.sin((i * Math.PI) / 3)]
    return { kind: 'path', points: [0.6, 1].map((share) => ({ x: at.x + share * dx, y: at.y + share * dy })), paint }
  })
  return [{ kind: 'dot', at, radius: 0.45 * radius, paint }, ...spokes]
}
