import type { Surface } from '#chart/engine/frames/Surface.ts'
import type { ToolMagnetProfile } from '#chart/engine/input/snap/magnet.ts'
import { isAiDrawing, newDrawingId, type DrawingMetadata } from '#packages/core/drawings/DrawingRecord.ts'
import { LINE_DASH_PATTERNS } from '#packages/core/indicators/lineDashPatterns.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { hexToRgba, parseRgba } from '#packages/core/theme/colorText.ts'
import { adaptDrawingColor, DARK_INK, isAutoColor, readableTextColor } from './drawingColors.ts'
import { NO_SCENE, type DrawingPriceAxis, type Shift } from './DrawingScene.ts'
import { FACTORY_STYLE, mergeDrawingStyle, type DrawingStyle, type FibLevel } from './DrawingStyle.ts'
import { boundsOfPoints, type DrawingBounds, type DrawingPoint } from './geometry.ts'
import { renderFloatingLabel, type LabelAlign, type LabelSide } from './labels/labelBoxes.ts'

/** How near the mouse must come to a drawing and to one of its handles, in CSS px. */
export const HIT_TOLERANCE_PX = 5
export const HANDLE_TOLERANCE_PX = 8

const HANDLE = { radiusPx: 4.5, borderPx: 1.8, shadowColor: 'rgba(0, 0, 0, 0.3)', shadowBlurPx: 4 }
const AI_LABEL_OFFSET_PX = 6

/** A drawing as it is handed to `deserialize`. The fields of its type stand in `data`, beside the common ones. */
export interface SerializedDrawing {
  version: number
  type: string
  data: {
    id: string
    points: DrawingPoint[]
    style: Record<string, unknown>
    visible: boolean
    locked: boolean
    metadata?: DrawingMetadata
    [extra: string]: unknown
  }
}

/**
 * The base class of everything drawn on a chart. A tool defines `hitTest` and `render`, and overrides what else it
 * does differently; `README.md` has the recipe.
 *
 * Only the drawing manager changes a drawing that is on a chart, since it records the undo step and saves the result.
 * Painting and projecting must leave everything that is serialised as it is.
 */
export abstract class DrawingObject {
  id = newDrawingId()
  points: DrawingPoint[] = []
  style: DrawingStyle = { ...FACTORY_STYLE }
  visible = true
  locked = false
  selected = false
  hovered = false
  metadata: DrawingMetadata | undefined
  /** The inline editor shows the text, so it is not painted. */
  isEditing = false
  isDrawing = false
  /** The tool's code has thrown. The drawing is kept, but no longer painted or hit. */
  hasFailed = false
  scene = NO_SCENE

  /** A tool has these only if it declares them; the manager then edits them. */
  declare text?: string
  declare fibLevels?: FibLevel[]
  /** The points of a stroke, beside the anchors. They are projected and moved with them. */
  declare pathPoints?: DrawingPoint[]

  /** What ends the placement besides the last anchor: the release of the first press, or that press itself. */
  readonly completesOn: 'lastPoint' | 'release' | 'press'
  /** The drawing is computed from the bars, and is projected again when one changes. */
  readonly dependsOnBars: boolean = false
  /** The drawing is also painted and hit over the panels below the plot. */
  readonly crossesPanels: boolean = false
  /** The price at which the anchor stands, for a tool that computes it. The stored one then plays no part. */
  computedPrice: number | null = null
  readonly magnetProfile: ToolMagnetProfile | null = null

  /** The anchors that presses have fixed. It is present only during placement. */
  protected confirmedPointCount: number | undefined
  /** For each anchor its time and that time's bar, since looking a bar up costs more than all else in a pan. */
  private readonly slots: number[] = []
  private slotsVersion = -1

  constructor(
    readonly type: string,
    public requiredPoints = 2,
  ) {
    this.completesOn = requiredPoints === 1 ? 'release' : 'lastPoint'
  }

  abstract hitTest(x: number, y: number, tolerance?: number): boolean

  /** Paints the drawing, and its handles when it is selected. The surface is clipped, and restored afterwards. */
  abstract render(ctx: Surface): void

  /** Paints on the price or time axis, after all drawings and without a clip, while `hasAxisLabels` holds. */
  renderAxisLabels?(ctx: Surface): void

  /** Strokes the outline. The halo's colour and width are already set. */
  renderSelectionHighlight?(ctx: Surface): void

  /** Follows the drag of a handle that is no anchor. The deltas and shifts count from the previous call. */
  moveControlPoint?(index: number, dx: number, dy: number, pointer: DrawingPoint, mapTime: Shift, mapPrice: Shift): void

  finishControlPointDrag?(index: number): void

  /** Runs after the anchors were projected. With `skipHeavy` a pan is under way, and a full pass will follow it. */
  onProjected?(options: { skipHeavy: boolean }): void

  /** Runs after an edit of its text, or of how that is set. */
  makeRoomForText?(): void

  /** Takes the usable fields of a change of its settings. */
  updateConfig?(patch: Record<string, unknown>): void

  get priceAxis(): DrawingPriceAxis | null {
    return this.scene.viewport && this.scene
  }

  /** The bars between the first two anchors. */
  get barCount(): number | null {
    const [first, second] = this.points
    return first && second ? Math.abs(Math.round(this.scene.barsBetween(first.time, second.time))) : null
  }

  getId(): string {
    return this.id
  }

  /** True when `render` will set nothing on the surface but what `applyLineStyle` sets. Such a drawing paints faster. */
  isPlainStroke(): boolean {
    return false
  }

  hasAxisLabels(): boolean {
    return false
  }

  startDrawing(point: DrawingPoint): void {
    this.isDrawing = true
    this.points = [point]
    this.confirmedPointCount = 1
  }

  /** Fixes the next anchor, and returns whether that was the last one. */
  addPoint(point: DrawingPoint): boolean {
    const count = this.confirmedPointCount
    this.points[Math.min(count ?? Infinity, this.points.length)] = point
    this.confirmedPointCount = (count ?? 0) + 1
    return this.confirmedPointCount >= this.requiredPoints
  }

  /** Moves the anchor that follows the pointer. */
  updateLastPoint(point: DrawingPoint): void {
    const { length } = this.points
    if (length === 0) return
    const count = this.getConfirmedPointCount()
    this.points[count < this.requiredPoints && length <= count ? length : length - 1] = point
  }

  getRequiredPoints(): number {
    return this.requiredPoints
  }

  getConfirmedPointCount(): number {
    return this.confirmedPointCount ?? this.points.length
  }

  finishDrawing(): void {
    this.isDrawing = false
    this.confirmedPointCount = undefined
  }

  cancelDrawing(): void {
    this.isDrawing = false
    this.confirmedPointCount = undefined
    this.points = []
  }

  getIsDrawing(): boolean {
    return this.isDrawing
  }

  /** The handles: the anchors, then any that are not anchors. */
  getControlPoints(): DrawingPoint[] {
    return this.points
  }

  hitTestControlPoint(x: number, y: number, tolerance = HANDLE_TOLERANCE_PX): number {
    return this.getControlPoints().findIndex((point) => Math.hypot(point.x - x, point.y - y) <= tolerance)
  }

  resolveHitControlPoint(index: number): DrawingPoint | null {
    return this.getControlPoints()[index] ?? this.points[index] ?? null
  }

  getVisualBounds(): DrawingBounds | null {
    const handles = this.getControlPoints()
    return boundsOfPoints(this.pathPoints ? handles.concat(this.pathPoints) : handles)
  }

  /** They must hold everything that can be hit. What lies far outside the plot by them is not painted. */
  getSpatialBounds(): DrawingBounds | null {
    return this.getVisualBounds()
  }

  /** Puts one anchor at a point. The shifts lead there from where it was, for a tool whose other anchors follow. */
  moveAnchor(index: number, point: DrawingPoint, _mapTime: Shift, _mapPrice: Shift): void {
    this.points[index] = point
  }

  moveBy(dx: number, dy: number, mapTime: Shift, mapPrice: Shift): void {
    const move = ({ time, price, x, y }: DrawingPoint) => ({
      time: mapTime(time),
      price: mapPrice(price),
      x: x + dx,
      y: y + dy,
    })
    this.points = this.points.map(move)
    if (this.pathPoints) this.pathPoints = this.pathPoints.map(move)
  }

  /** Sets `x` and `y` of every point from its time and price. */
  project(): void {
    const { points, slots, scene } = this
    const { viewport } = scene
    if (!viewport) return
    const isStale = this.slotsVersion !== scene.slotsVersion
    this.slotsVersion = scene.slotsVersion
    for (let i = 0; i < points.length; i++) {
      const point = points[i]!
      if (isStale || slots[2 * i] !== point.time) {
        slots[2 * i] = point.time
        slots[2 * i + 1] = viewport.timeToIndex(point.time)
      }
      point.x = viewport.indexToX(slots[2 * i + 1]!)
      point.y = viewport.priceToY(point.price)
    }
    if (!this.pathPoints) return
    for (const point of this.pathPoints) {
      if (Number.isFinite(point.time + point.price)) Object.assign(point, scene.pointAt(point))
    }
  }

  /** The colour to paint with: the theme's ink for "auto", and any other so that it shows on the theme's ground. */
  resolveColor(color: string | undefined): string {
    return isAutoColor(color) ? this.scene.colors.text : adaptDrawingColor(this.scene.chart.theme, color)
  }

  /** The colour at another opacity. One that cannot be read counts as the theme's ink. */
  hexToRgba(color: string | undefined, alpha: number): string {
    const resolved = this.resolveColor(color)
    return hexToRgba(parseRgba(resolved) ? resolved : this.scene.colors.text, alpha)
  }

  applyLineStyle(ctx: Surface, color = this.style.lineColor): void {
    const { lineWidth, lineStyle } = this.style
    ctx.strokeStyle = this.resolveColor(color)
    ctx.lineWidth = lineWidth
    // A round cap reaches half the width into the gap, and would close the gaps of a dotted line.
    ctx.lineCap = lineStyle === 'solid' ? 'round' : 'butt'
    ctx.lineJoin = 'round'
    ctx.setLineDash(LINE_DASH_PATTERNS[lineStyle] as number[])
  }

  /** Returns the nearby position at which a horizontal or vertical stroke of this width covers whole device pixels. */
  alignToPixel(position: number, lineWidth = 1): number {
    const { pixelRatio } = this.scene.chart
    const half = (Math.round(lineWidth * pixelRatio) % 2) / 2
    return (Math.round(position * pixelRatio - half) + half) / pixelRatio
  }

  renderControlPoints(ctx: Surface, handles: readonly Point[] = this.points): void {
    if (!this.selected) return
    const { colors } = this.scene
    const lineColor = this.resolveColor(this.style.lineColor)
    ctx.save()
    ctx.setLineDash([])
    ctx.lineWidth = HANDLE.borderPx
    ctx.fillStyle = colors.controlPointFill
    ctx.strokeStyle = readableTextColor(lineColor) === DARK_INK ? colors.controlPointBorder : lineColor
    ctx.shadowBlur = HANDLE.shadowBlurPx
    ctx.shadowOffsetY = 1
    for (const { x, y } of handles) {
      ctx.beginPath()
      ctx.arc(x, y, HANDLE.radiusPx, 0, 2 * Math.PI)
      ctx.shadowColor = HANDLE.shadowColor
      ctx.fill()
      ctx.shadowColor = 'transparent'
      ctx.stroke()
    }
    ctx.restore()
  }

  /** The drawing's own text, else the label that the AI gave it. */
  nameText(): string {
    return this.text?.trim() ? this.text : this.aiLabel()
  }

  renderNameLabel(ctx: Surface, x: number, y: number, align: LabelAlign = 'left', vertical: LabelSide = 'above'): void {
    const text = this.nameText()
    if (!text || this.isEditing) return
    const { fontColor, fontSize } = this.style
    const textColor = fontColor && this.resolveColor(fontColor)
    renderFloatingLabel(ctx, {
      ...this.labelLook(),
      text,
      x,
      y,
      align,
      vertical,
      fontSize,
      textColor: textColor || undefined,
    })
  }

  /** A tool with a text shows the AI's label itself, through `renderNameLabel`. */
  renderAiLabel(ctx: Surface): void {
    const text = this.text === undefined && this.aiLabel()
    const anchor = this.points[0]
    if (!text || !anchor) return
    const place = { x: anchor.x + AI_LABEL_OFFSET_PX, y: anchor.y - AI_LABEL_OFFSET_PX }
    renderFloatingLabel(ctx, { ...this.labelLook(), ...place, text, align: 'left', vertical: 'above' })
  }

  serialize(): SerializedDrawing {
    const { type, id, points, style, visible, locked, metadata } = this
    const common = { id, points: points.map((point) => ({ ...point })), style: { ...style }, visible, locked }
    return {
      version: 1,
      type,
      data: { ...common, ...this.serializeExtra(), ...(metadata && { metadata: { ...metadata } }) },
    }
  }

  deserialize({ version, type, data }: SerializedDrawing): void {
    if (version !== 1) throw new Error(`Unsupported serialization version: ${version}`)
    if (type !== this.type) throw new Error(`Type mismatch: expected ${this.type}, got ${type}`)
    this.id = data.id
    this.points = data.points.map((point) => ({ ...point }))
    this.style = mergeDrawingStyle(this.style, data.style)
    this.visible = data.visible
    this.locked = data.locked
    this.selected = false
    this.metadata = data.metadata && { ...data.metadata }
    this.deserializeExtra(data)
  }

  /** The fields of the tool's own, as copies: they go into records, which are never changed. */
  serializeExtra(): Record<string, unknown> {
    return this.text ? { text: this.text } : {}
  }

  /** `data` is outside data: check each field, and copy what will be changed. */
  deserializeExtra({ text }: Record<string, unknown>): void {
    if (this.text !== undefined && typeof text === 'string') this.text = text
  }

  /** The bar of an anchor, as of the last projection. */
  protected barOfAnchor(index: number): number {
    return this.slots[2 * index + 1] ?? NaN
  }

  /** Whether bars of the drawing's range are still to be loaded. The figures of the others would be those of another range. */
  protected get lacksBars(): boolean {
    const { chart, viewport } = this.scene
    const firstMs = viewport?.getAllCandles().time[0] ?? -Infinity
    return !chart._noMoreHistory && this.points.some(({ time }) => time < firstMs)
  }

  private aiLabel(): string {
    const label = this.metadata?.aiLabel
    return isAiDrawing(this) && typeof label === 'string' ? label : ''
  }

  private labelLook() {
    return { color: this.resolveColor(this.style.lineColor), bounds: this.scene.plot, colors: this.scene.colors }
  }
}
