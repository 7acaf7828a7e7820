import { Probe } from '#chart/drawings/figure/Probe.ts'
import { DrawingObject, HIT_TOLERANCE_PX } from '#chart/drawings/model/DrawingObject.ts'
import {
  boundsOfPoints,
  boundsOfRect,
  cornersOf,
  isNear,
  type DrawingBounds,
  type DrawingPoint,
} from '#chart/drawings/model/geometry.ts'
import { drawingFont } from '#chart/drawings/model/labels/drawingTexts.ts'
import { layoutAnchoredLabel } from '#chart/drawings/model/labels/labelBoxes.ts'
import { wrapTextLines } from '#chart/drawings/model/labels/wrapTextLines.ts'
import type { Rect, Surface } from '#chart/engine/frames/Surface.ts'
import { isAiDrawing } from '#packages/core/drawings/DrawingRecord.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import type { Point } from '#packages/core/math/Point.ts'

const RESIZE_HANDLE_PX = 8
/** This limit is larger than any screen. */
const MAX_SIZE_PX = 10_000

/** The measurements of a text box, in CSS px. */
interface BoxMetrics {
  width: number
  height: number
  minWidth: number
  minHeight: number
}

/** How a box sets its text. Lengths are CSS px. */
export interface TextLook {
  fontSize: number
  weight: number
  padding: number
  lineHeightFactor: number
  /** Lines may run on past the right edge. */
  isUnwrapped?: boolean
  /** What is kept free below the last line. It is the padding when absent. */
  bottomMargin?: number
  /** The widest that the box of an AI's text may become. */
  maxWidth?: number
}

/**
 * A box of a size in pixels that hangs on an anchor, with a square handle at its bottom right corner. The box of an
 * AI's text is fitted to that text while painting. Like `x` and `y`, that fit is a projection and is never stored.
 */
export abstract class TextBoxFigure extends DrawingObject {
  #width: number
  #height: number
  /** The box counts from the first anchor, so that it follows a pan before it is painted again. */
  private fitted: { box: Rect; lines: string[] } | null = null

  constructor(
    type: string,
    protected readonly metrics: BoxMetrics,
  ) {
    super(type, 1)
    this.#width = metrics.width
    this.#height = metrics.height
  }

  get width(): number {
    return this.#width
  }

  set width(px: number) {
    this.#width = clamp(px, this.metrics.minWidth, MAX_SIZE_PX)
  }

  get height(): number {
    return this.#height
  }

  set height(px: number) {
    this.#height = clamp(px, this.metrics.minHeight, MAX_SIZE_PX)
  }

  protected abstract get look(): TextLook

  protected abstract paint(ctx: Surface, anchor: DrawingPoint): void

  render(ctx: Surface): void {
    const anchor = this.points[0]
    if (!anchor || !Number.isFinite(anchor.x + anchor.y)) return
    // The AI's box keeps inside the plot, and would stay at its edge when its anchor has been scrolled away.
    if (isAiDrawing(this) && !isNear(anchor, this.scene.plot)) return
    this.paint(ctx, anchor)
    if (this.selected) this.renderHandles(ctx)
  }

  hitTest(x: number, y: number, tolerance = HIT_TOLERANCE_PX): boolean {
    return this.points.length > 0 && new Probe(x, y, tolerance).inBox(boundsOfRect(this.box))
  }

  /** The corner comes last. A fitted box has none, since its size is not the user's. */
  override getControlPoints(): DrawingPoint[] {
    const anchor = this.points[0]
    if (!anchor || this.fitted) return this.points
    const { x, y, width, height } = this.box
    return [...this.points, { ...anchor, x: x + width, y: y + height }]
  }

  override moveControlPoint(_index: number, dx: number, dy: number): void {
    this.width += dx
    this.height += dy
  }

  /** The box grows until it holds the whole text. It never shrinks, since the user may have left room. */
  override makeRoomForText(): void {
    if (isAiDrawing(this)) return
    const { fontSize, weight, padding, lineHeightFactor } = this.look
    const ctx = new OffscreenCanvas(1, 1).getContext('2d')!
    ctx.font = drawingFont(fontSize, weight)
    const textHeight = this.wrapText(ctx).length * fontSize * lineHeightFactor
    this.height = Math.max(this.height, Math.ceil(textHeight) + 2 * padding)
  }

  override getVisualBounds(): DrawingBounds | null {
    return this.points[0] ? boundsOfPoints([this.points[0], ...cornersOf(boundsOfRect(this.box))]) : null
  }

  override serializeExtra(): Record<string, unknown> {
    return { text: this.text, width: this.width, height: this.height }
  }

  override deserializeExtra(data: Record<string, unknown>): void {
    super.deserializeExtra(data)
    if (isFiniteNumber(data['width'])) this.width = data['width']
    if (isFiniteNumber(data['height'])) this.height = data['height']
  }

  protected get box(): Rect {
    const { x, y } = this.points[0]!
    const fit = this.fitted?.box
    return fit ? { ...fit, x: x + fit.x, y: y + fit.y } : { ...this.origin(), width: this.width, height: this.height }
  }

  /** The top left corner of the user's own box. */
  protected origin(): Point {
    const { x, y } = this.points[0]!
    return { x, y }
  }

  /** Fits the box of an AI's text beside a point. Call it before reading `box` in a frame. */
  protected fitAiText(ctx: Surface, beside: Point): void {
    if (!isAiDrawing(this)) return
    const { look } = this
    const { x, y } = this.points[0]!
    const { minWidth, minHeight } = this.metrics
    const font = drawingFont(look.fontSize, look.weight)
    const label = { ...look, font, minWidth, minHeight, text: this.text ?? '', anchor: beside, pane: this.scene.plot }
    const { fit, origin } = layoutAnchoredLabel(ctx, label)
    this.fitted = { box: { x: origin.x - x, y: origin.y - y, width: fit.width, height: fit.height }, lines: fit.lines }
  }

  /** Writes the whole lines that fit above the bottom margin, unless the editor shows the text. */
  protected writeText(ctx: Surface, color: string): void {
    if (this.isEditing) return
    const { x, y, height } = this.box
    const { fontSize, weight, padding, lineHeightFactor, bottomMargin = padding } = this.look
    const lineHeight = fontSize * lineHeightFactor
    ctx.font = drawingFont(fontSize, weight)
    ctx.fillStyle = color
    ctx.textAlign = 'left'
    ctx.textBaseline = 'middle'
    // A box lower than one line still shows the first, or it would look as if the text were lost.
    const fitting = Math.max(1, Math.floor((height - padding - bottomMargin) / lineHeight))
    const lines = this.fitted?.lines ?? this.wrapText(ctx).slice(0, fitting)
    lines.forEach((line, row) => ctx.fillText(line, x + padding, y + padding + (row + 0.5) * lineHeight))
  }

  /** Wraps in the surface's current font. */
  private wrapText(ctx: Surface): string[] {
    const { isUnwrapped, padding } = this.look
    return wrapTextLines(ctx, this.text ?? '', isUnwrapped ? Infinity : this.width - 2 * padding)
  }

  private renderHandles(ctx: Surface): void {
    this.renderControlPoints(ctx)
    const corner = this.getControlPoints()[this.points.length]
    if (!corner) return
    ctx.setLineDash([])
    ctx.lineWidth = 1
    ctx.fillStyle = this.resolveColor(this.style.lineColor)
    ctx.strokeStyle = this.scene.colors.controlPointFill
    ctx.beginPath()
    ctx.rect(corner.x - RESIZE_HANDLE_PX / 2, corner.y - RESIZE_HANDLE_PX / 2, RESIZE_HANDLE_PX, RESIZE_HANDLE_PX)
    ctx.fill()
    ctx.stroke()
  }
}
