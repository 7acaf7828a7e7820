import type { DrawingObject } from '#chart/drawings/model/DrawingObject.ts'
import {
  angleOf,
  canvasReach,
  cornersOf,
  isNear,
  pointAlong,
  strokePolyline,
  strokeSegment,
  type DrawingBounds,
} from '#chart/drawings/model/geometry.ts'
import { drawingFont } from '#chart/drawings/model/labels/drawingTexts.ts'
import { fillBox, keepInside, placeValueLabel } from '#chart/drawings/model/labels/labelBoxes.ts'
import type { LabelAlign, LabelBaseline } from '#chart/drawings/model/labels/labelBoxes.ts'
import { asZeros, measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import { contains, overlaps, type Rect, type Surface } from '#chart/engine/frames/Surface.ts'
import { distance, type Point } from '#packages/core/math/Point.ts'
import { withAlpha } from '#packages/core/theme/colorText.ts'

const FULL_TURN = 2 * Math.PI
const SOLID: readonly number[] = []
/** The chart's legend lies over this much of the plot's top. A label that is free to move keeps below it. */
export const LEGEND_ROW_PX = 28
const LABEL_FONT = { size: 11, weight: 400 }
/** Lengths are CSS px. */
const VALUE_BOX = { lineHeight: 15, insetX: 8, insetY: 3, radius: 4, tintOpacity: 0.15, outlineWidth: 0.5 }

/** A colour as it is stored. Without one, the drawing's line colour is meant. */
interface Ink {
  color?: string | undefined
  opacity?: number
}

export interface Stroke extends Ink {
  width?: number
  dash?: readonly number[]
}

export interface LabelLook extends Ink {
  align?: LabelAlign
  baseline?: LabelBaseline
  size?: number
  weight?: number
  /** The opacity of the ground. Without one, the theme's own is used, which hides nearly all of what lies below. */
  groundOpacity?: number
}

interface PlacedLabel {
  box: Rect
  paint: () => void
}

/**
 * Paints one drawing in one frame. It hands the canvas only what is near the plot, so a figure may be of any size. It
 * puts level and upright lines on whole device pixels, adapts colours to the theme, and leaves out a label that would
 * cover an earlier one of the same drawing.
 */
export class Pen {
  private readonly area: Rect
  private readonly labelBoxes: Rect[] = []
  private width = 1

  constructor(
    readonly ctx: Surface,
    private readonly drawing: DrawingObject,
  ) {
    this.area = drawing.crossesPanels ? drawing.scene.plotWithPanels : drawing.scene.plot
  }

  /** Takes up the drawing's own line style, in another colour if one is given. */
  useLineStyle(color?: string): this {
    this.drawing.applyLineStyle(this.ctx, color)
    this.width = this.drawing.style.lineWidth
    return this
  }

  /** Takes up a stroke that the user does not choose: solid and 1 px wide, unless it says otherwise. */
  use(stroke: Stroke): this {
    const { ctx } = this
    ctx.strokeStyle = this.resolve(stroke)
    ctx.lineWidth = this.width = stroke.width ?? 1
    ctx.lineCap = stroke.dash?.length ? 'butt' : 'round'
    ctx.lineJoin = 'round'
    ctx.setLineDash((stroke.dash ?? SOLID) as number[])
    return this
  }

  segment(from: Point, to: Point): this {
    if (from.y === to.y) return this.horizontal(from.y, from.x, to.x)
    if (from.x === to.x) return this.vertical(from.x, from.y, to.y)
    strokeSegment(this.ctx, from, to, this.area)
    return this
  }

  horizontal(y: number, fromX = this.area.x, toX = this.area.x + this.area.width): this {
    const crispY = this.align(y)
    strokeSegment(this.ctx, { x: fromX, y: crispY }, { x: toX, y: crispY }, this.area)
    return this
  }

  vertical(x: number, fromY = this.area.y, toY = this.area.y + this.area.height): this {
    const crispX = this.align(x)
    strokeSegment(this.ctx, { x: crispX, y: fromY }, { x: crispX, y: toY }, this.area)
    return this
  }

  /** Two points in one place give no direction, and no line. */
  ray(from: Point, through: Point): this {
    const length = distance(from, through)
    return length > 0 ? this.segment(from, pointAlong(from, through, this.reachFrom(from) / length)) : this
  }

  /** It is two rays from `a`, so that its dashes move with that anchor. */
  line(a: Point, b: Point): this {
    return this.ray(a, b).ray(a, pointAlong(a, b, -1))
  }

  polyline(points: readonly Point[], dashOffset = 0): this {
    strokePolyline(this.ctx, points, this.area, dashOffset)
    return this
  }

  outline(corners: readonly Point[]): this {
    return this.polyline(corners.length > 2 ? [...corners, corners[0]!] : corners)
  }

  box(bounds: DrawingBounds): this {
    return this.outline(cornersOf(bounds).map(({ x, y }) => ({ x: this.align(x), y: this.align(y) })))
  }

  /** Strokes clockwise from `from`. Of a large circle only the part that faces the plot is stroked. */
  arc(centre: Point, radius: number, from = 0, sweep = FULL_TURN): this {
    const { ctx, area } = this
    const middle = { x: area.x + area.width / 2, y: area.y + area.height / 2 }
    const areaRadius = Math.hypot(area.width, area.height) / 2 + this.width
    const awayPx = distance(centre, middle)
    if (!(radius > 0 && Math.abs(awayPx - radius) <= areaRadius)) return this

    const halfView = awayPx > areaRadius ? Math.asin(areaRadius / awayPx) : Math.PI
    const viewStart = halfView < Math.PI ? withinTurn(angleOf(centre, middle) - halfView - from) : 0
    // The part in view may straddle the arc's start.
    for (const turned of [viewStart - FULL_TURN, viewStart]) {
      const [start, end] = [Math.max(0, turned), Math.min(sweep, turned + 2 * halfView)]
      if (start >= end) continue
      ctx.lineDashOffset = start * radius
      ctx.beginPath()
      ctx.arc(centre.x, centre.y, radius, from + start, from + end)
      ctx.stroke()
    }
    ctx.lineDashOffset = 0
    return this
  }

  /** A length by which a line from any of the points passes every edge of the plot. */
  reachFrom(...points: Point[]): number {
    return canvasReach(this.area, ...points)
  }

  fill(corners: readonly Point[], ink: Ink | null = {}): this {
    if (!ink) return this
    const { ctx } = this
    ctx.fillStyle = this.resolve(ink)
    ctx.beginPath()
    for (const { x, y } of corners) ctx.lineTo(x, y)
    ctx.fill()
    return this
  }

  fillBox({ minX, maxX, minY, maxY }: DrawingBounds, ink: Ink | null): this {
    if (!ink) return this
    this.ctx.fillStyle = this.resolve(ink)
    this.ctx.fillRect(minX, minY, maxX - minX, maxY - minY)
    return this
  }

  disc({ x, y }: Point, radius: number, ink: Ink | null = {}): this {
    if (!ink) return this
    const { ctx } = this
    ctx.fillStyle = this.resolve(ink)
    ctx.beginPath()
    ctx.arc(x, y, radius, 0, FULL_TURN)
    ctx.fill()
    return this
  }

  /** The fill that the user chose, or null for none. */
  ownFill(share = 1): Ink | null {
    const { fillColor, fillOpacity } = this.drawing.style
    return fillColor && fillOpacity ? { color: fillColor, opacity: fillOpacity * share } : null
  }

  /**
   * Writes a short text on a ground of its own, and moves it off the plot's edge. Returns false when it is left out,
   * because its point is out of view or another label is in the way.
   */
  renderLabelWithBg(text: string, at: Point, look: LabelLook = {}): boolean {
    const label = this.placeLabel(text, at, look)
    label?.paint()
    return label !== undefined
  }

  /** How wide a label in the usual size is, with its ground. */
  labelWidth(text: string): number {
    const look = { align: 'left', baseline: 'top', fontSize: LABEL_FONT.size } as const
    return placeValueLabel(this.ctx, {
      text,
      x: 0,
      y: 0,
      ...look,
      font: drawingFont(LABEL_FONT.size, LABEL_FONT.weight),
    }).width
  }

  /** Does the same in two steps, for a drawing whose lines leave the label's place free. */
  placeLabel(text: string, at: Point, look: LabelLook = {}): PlacedLabel | undefined {
    if (!isNear(at, this.area)) return undefined
    const {
      align = 'center',
      baseline = 'middle',
      size: fontSize = LABEL_FONT.size,
      weight = LABEL_FONT.weight,
      groundOpacity,
    } = look
    const font = drawingFont(fontSize, weight)
    const wanted = placeValueLabel(this.ctx, { text, x: at.x, y: at.y, align, baseline, fontSize, font })
    const box = this.drawing.scene.besideFigures(keepInside(wanted, this.area), this.area)
    if (!overlaps(wanted, this.area) || this.labelBoxes.some((other) => overlaps(box, other))) return undefined
    this.labelBoxes.push(box)
    const { tooltipBg } = this.drawing.scene.colors
    const ground = groundOpacity === undefined ? tooltipBg : withAlpha(tooltipBg, groundOpacity)
    const paint = () => {
      this.endGlow()
      fillBox(this.ctx, box, ground)
      this.write(text, { x: box.x + box.width / 2, y: box.y + box.height / 2 + 0.5 }, font, this.resolve(look))
    }
    return { box, paint }
  }

  /** Writes centred lines in a box, which a tint colours and outlines. */
  valueBox(centre: Point, lines: readonly (Ink & { text: string })[], { size = 11, tint = '' } = {}): void {
    if (!contains(this.area, centre)) return
    const { ctx } = this
    const { lineHeight, insetX, insetY, radius } = VALUE_BOX
    const font = drawingFont(size)
    const width = Math.max(...lines.map(({ text }) => measureTextInFont(ctx, font, asZeros(text)))) + 2 * insetX
    const height = lines.length * lineHeight + 2 * insetY
    const { x, width: areaWidth, y: top, height: areaHeight } = this.area
    const belowLegend = { x, width: areaWidth, y: top + LEGEND_ROW_PX, height: areaHeight - LEGEND_ROW_PX }
    const wanted = { x: centre.x - width / 2, y: centre.y - height / 2, width, height }
    const box = this.drawing.scene.besideFigures(keepInside(wanted, belowLegend), belowLegend)
    this.labelBoxes.push(box)
    this.endGlow()
    fillBox(ctx, box, this.drawing.scene.colors.tooltipBg, radius)
    if (tint) {
      fillBox(ctx, box, this.resolve({ color: tint, opacity: VALUE_BOX.tintOpacity }), radius)
      this.use({ color: tint, width: VALUE_BOX.outlineWidth }).ctx.stroke()
    }
    lines.forEach((line, row) =>
      this.write(
        line.text,
        { x: box.x + width / 2, y: box.y + insetY + (row + 0.5) * lineHeight + 0.5 },
        font,
        this.resolve(line),
      ),
    )
  }

  /** Writes one line, centred on a point. The colour is not adapted to the theme. */
  write(text: string, { x, y }: Point, font: string, color: string): void {
    const { ctx } = this
    ctx.font = font
    ctx.fillStyle = color
    ctx.textAlign = 'center'
    ctx.textBaseline = 'middle'
    ctx.fillText(text, x, y)
  }

  /** Labels come after the lines. The glow of a hovered drawing ends here, since it would blur their texts. */
  private endGlow(): void {
    if (this.drawing.hovered) this.ctx.shadowBlur = 0
  }

  private resolve({ color = this.drawing.style.lineColor, opacity }: Ink): string {
    return opacity === undefined ? this.drawing.resolveColor(color) : this.drawing.hexToRgba(color, opacity)
  }

  private align(position: number): number {
    return this.drawing.alignToPixel(position, this.width)
  }
}

function withinTurn(angle: number): number {
  return angle - FULL_TURN * Math.floor(angle / FULL_TURN)
}
