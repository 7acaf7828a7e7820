import { t } from '#app/i18n/i18n.ts'
import { wrapText } from '#chart/engine/annotations/annotationText.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import { contains, overlaps, type Rect } from '#chart/engine/frames/Surface.ts'
import type { MovableLegend } from '#chart/engine/parts.ts'
import { latestCandleBox } from '#chart/engine/series/primitives/latestCandleBox.ts'
import { drawShapes, rectAround, type Shape } from '#chart/indicators/analyses/shapes.ts'
import { cardShape, type TooltipLine } from '#chart/indicators/analyses/tooltip.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import { pickColorsByTheme } from './dowColors.ts'
import { buildDowLegendLines } from './dowTexts.ts'

/** CSS px. `inset` is the distance from the plot's corner in which the legend stands until it is moved. */
const LEGEND = { fontSize: 11, lineHeight: 16, padding: 10, inset: 12, lampGap: 4, maxWidth: 280, buttonsWidth: 72 }
const PILL = { minWidth: 112, height: 30, besideTexts: 44 }
/** In a smaller plot the open legend would hide most of the bars, so it starts as a pill. */
const MIN_OPEN_PLOT = { width: 520, height: 260 }

/**
 * The box that sums up Dow theory. It is drawn on the page, and can be dragged and folded into a pill. Its resting place
 * follows from the chart's state alone, so that a worker keeps its labels off the same box.
 */
export class DowLegend implements MovableLegend {
  private legendDragPos: Point | undefined
  private dragOffset: Point | undefined
  private drawn: { box: Rect; toggle: Rect; settings?: Rect } | undefined

  constructor(private readonly context: PassContext) {}

  get isCollapsed(): boolean {
    const { width, height } = this.plot
    return this.context.isDowLegendCollapsed ?? (width < MIN_OPEN_PLOT.width || height < MIN_OPEN_PLOT.height)
  }

  restingBox(): Rect {
    return this.place(this.lines(), this.context.dowLegendPosition)
  }

  draw(): void {
    const lines = this.lines()
    const box = this.place(lines, this.legendDragPos ?? this.context.dowLegendPosition)
    drawShapes(this.context.ctx, this.isCollapsed ? this.drawDowLegendPill(box, lines) : this.drawDowLegend(box, lines))
  }

  holds(point: Point): boolean {
    return !!this.dragOffset || (!!this.drawn && contains(this.drawn.box, point))
  }

  handleLegendMouseDown(x: number, y: number) {
    const { drawn } = this
    if (!drawn || !contains(drawn.box, { x, y })) return false
    if (contains(drawn.toggle, { x, y })) return 'toggle'
    if (drawn.settings && contains(drawn.settings, { x, y })) return 'settings'
    this.dragOffset = { x: x - drawn.box.x, y: y - drawn.box.y }
    return 'drag'
  }

  handleLegendMouseMove(x: number, y: number): boolean {
    if (this.dragOffset) this.legendDragPos = { x: x - this.dragOffset.x, y: y - this.dragOffset.y }
    return !!this.dragOffset
  }

  handleLegendMouseUp(): Point | undefined {
    const position = this.legendDragPos
    this.dragOffset = this.legendDragPos = undefined
    return position
  }

  private get plot(): Rect {
    return getPlotClipRect(this.context.viewport.getConfig())
  }

  /** The legend is handed out only while there is a result. */
  private lines(): TooltipLine[] {
    const { dowTheoryResult, dowTheoryParams, theme } = this.context
    return buildDowLegendLines(dowTheoryResult!, dowTheoryParams, pickColorsByTheme(theme))
  }

  private drawDowLegend(box: Rect, lines: readonly TooltipLine[]): Shape[] {
    const { ctx, theme } = this.context
    const { padding, lineHeight } = LEGEND
    const { width } = box
    const gear = { x: box.x + width - 18, y: box.y + padding + lineHeight / 2 }
    const hide = { x: gear.x - 34, y: gear.y }
    this.drawn = { box, toggle: rectAround(hide, 42, 28), settings: rectAround(gear, 24) }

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

  private drawDowLegendPill(box: Rect, [name, primaryTrend]: readonly TooltipLine[]): Shape[] {
    const { colors } = this.context.theme
    const y = box.y + PILL.height / 2
    this.drawn = { box, toggle: box }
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
      this.mutedText(t('chartUi.common.show'), { x: box.x + box.width - 10, y }, 'right'),
    ]
  }

  /** The position may come from a larger chart, or from a drag beyond the edge. Only the box is kept inside. */
  private place(lines: readonly TooltipLine[], position: Point | null): Rect {
    const { plot } = this
    const { width, height } = this.sizeOf(lines)
    const { x, y } = position ?? this.freeCorner(width, height)
    return {
      x: Math.round(Math.max(plot.x, Math.min(x, plot.x + plot.width - width))),
      y: Math.round(Math.max(plot.y, Math.min(y, plot.y + plot.height - height))),
      width,
      height,
    }
  }

  private sizeOf(lines: readonly TooltipLine[]): Pick<Rect, 'width' | 'height'> {
    if (this.isCollapsed) {
      const textWidth = Math.ceil(this.widthOf(lines[0]!.text) + this.widthOf(t('chartUi.common.show')))
      return { width: Math.max(PILL.minWidth, textWidth + PILL.besideTexts), height: PILL.height }
    }
    const { padding, lineHeight, buttonsWidth, maxWidth } = LEGEND
    const widest = Math.max(...lines.map(({ text }, i) => this.widthOf(text) + (i === 0 ? buttonsWidth : 0)))
    return {
      width: Math.min(Math.ceil(widest) + 2 * padding, maxWidth, this.plot.width),
      height: lines.length * lineHeight + 2 * padding,
    }
  }

  /** Returns the top right corner, or the bottom right one while the latest bar or a script's table stands there. */
  private freeCorner(width: number, height: number): Point {
    const { plot } = this
    const { viewport, legendTopInset, scriptTables, resonanceLampBox: lamp } = this.context
    const x = plot.x + plot.width - width - LEGEND.inset
    // A narrow plot has no room beside the chart's own legend.
    const highest =
      plot.width < MIN_OPEN_PLOT.width ? Math.max(plot.y + PILL.height, legendTopInset) : plot.y + LEGEND.inset
    const top =
      lamp && overlaps({ x, y: highest, width, height }, lamp) ? lamp.y + lamp.height + LEGEND.lampGap : highest
    const bottom = plot.y + plot.height - height - LEGEND.inset
    const bar = latestCandleBox(viewport)
    // Only the bar's height counts, so that the legend stays put while a pan moves the bar sideways.
    const isFree = (y: number) => !bar || !overlaps({ ...bar, y, height }, bar)
    const hasTable = scriptTables.some(({ position }) => position === 'top_right')
    const isTopTaken = !isFree(top) || hasTable
    return { x, y: isTopTaken && isFree(bottom) ? bottom : top }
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
