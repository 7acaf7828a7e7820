import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import { contains, type Rect } from '#chart/engine/frames/Surface.ts'
import type { LabelBoard } from '#chart/engine/marks/labels/LabelBoard.ts'
import type { ChanLunDivergence, ChanLunSignal } from '#packages/core/analysis/chanlun/ChanLunSignal.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { distance, type Point } from '#packages/core/math/Point.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import { findVisibleRange, type BarSpan } from './findVisibleRange.ts'
import { centerOf, type Paint, type Shape } from './shapes.ts'
import type { TooltipLine } from './tooltip.ts'

/** CSS px. A mark whose bar lies this far outside the plot may still reach into it. */
const VIEW_MARGIN_PX = 8
const PILL = { fontSize: 10, height: 15, padding: 5 }

/** CSS px. In a lower plot, as in a grid of nine charts, legends and notes would hide the bars, and are left out. */
export const MIN_PLOT_HEIGHT_FOR_NOTES = 140

export interface HitArea {
  /** Infinity for a pointer that misses. Of the areas of one analysis, the lowest cost wins. */
  costAt(pointer: Point): number
  tooltip(): TooltipLine[]
  signal?: ChanLunSignal | ChanLunDivergence
}

/** −1 is up the screen, 1 is down. */
export type Side = -1 | 1

/**
 * One analysis, laid out for one view: its shapes, and the areas that answer the pointer. Laying out draws nothing, so
 * the page can do it for the pointer while a worker draws. An instance is used for one layout and then only read.
 */
export abstract class AnalysisLayout<Result> {
  /** The fills are drawn under the candles. */
  readonly fills: Shape[] = []
  readonly shapes: Shape[] = []
  /** Go over the shapes of all analyses. */
  readonly labels: Shape[] = []
  readonly labelBoxes: Rect[] = []
  readonly hitAreas: HitArea[] = []
  protected readonly plot: Rect
  protected readonly plotRight: number
  protected readonly view: BarSpan

  constructor(
    protected readonly context: PassContext,
    protected readonly board: LabelBoard,
  ) {
    const { viewport } = context
    this.plot = board.plot
    this.plotRight = this.plot.x + this.plot.width
    this.view = [viewport.xToIndex(this.plot.x - VIEW_MARGIN_PX), viewport.xToIndex(this.plotRight + VIEW_MARGIN_PX)]
  }

  abstract render(result: Result): this

  hitTest(pointer: Point): HitArea | undefined {
    let best: HitArea | undefined
    let lowest = Infinity
    for (const area of this.hitAreas) {
      const cost = area.costAt(pointer)
      if (cost < lowest) [best, lowest] = [area, cost]
    }
    return best
  }

  protected visible<Item>(items: readonly Item[], spanOf: (item: Item) => BarSpan): Item[] {
    return findVisibleRange(items, spanOf, this.view)
  }

  protected at(index: number, price: number): Point {
    const { viewport } = this.context
    return { x: viewport.indexToX(index), y: viewport.priceToY(price) }
  }

  /** Returns the side of a high or a low that faces away from the bars. */
  protected outward(isHigh: boolean): Side {
    return isHigh === this.context.viewport.getInvertScale() ? 1 : -1
  }

  protected path(points: readonly Point[], paint: Paint, list = this.shapes): void {
    list.push({ kind: 'path', points, paint })
  }

  protected level(fromX: number, toX: number, y: number, paint: Paint): void {
    this.path(
      [fromX, toX].map((x) => ({ x, y })),
      paint,
    )
  }

  protected box(rect: Rect, radius: number, paint: Paint, list = this.shapes): void {
    list.push({ kind: 'box', rect, radius: Math.min(radius, rect.width / 2, rect.height / 2), paint })
  }

  protected dot(at: Point, radius: number, paint: Paint, list = this.shapes): void {
    list.push({ kind: 'dot', at, radius, paint })
  }

  protected widthOf(text: string, font: string): number {
    return Math.ceil(measureTextInFont(this.context.ctx, font, text))
  }

  protected pillSize(text: string): { width: number; height: number } {
    return { width: this.widthOf(text, canvasFont(PILL.fontSize, 600)) + 2 * PILL.padding, height: PILL.height }
  }

  /** Takes the nearest free place on one side of the anchor. A label whose anchor is out of view gets none. */
  protected placeBeside(anchor: Point, side: Side, gap: number, size: Pick<Rect, 'width' | 'height'>) {
    if (!contains(this.plot, anchor)) return undefined
    return this.board.takeBeside({ anchor, side: side < 0 ? 'above' : 'below', gap, ...size })
  }

  /** Writes the text into the middle of a box that the board has given. */
  protected write(box: Rect, text: string, style: Extract<Shape, { kind: 'text' }>['style']): void {
    const { x, y } = centerOf(box)
    this.labelBoxes.push(box)
    this.labels.push({ kind: 'text', at: { x, y: y + 0.5 }, text, style: { align: 'center', ...style } })
  }

  protected pill(box: Rect | undefined, text: string, ground: Paint, color: string, weight: 500 | 600 = 500): void {
    if (!box) return
    this.box(box, box.height / 2, ground, this.labels)
    this.write(box, text, { font: canvasFont(PILL.fontSize, weight), color })
  }

  /** Writes a text without a ground, with a halo that keeps it readable over bars and lines. */
  protected caption(anchor: Point, side: Side, gap: number, text: string, look: CaptionLook): Rect | undefined {
    const { size = 11, weight = 600, color, alpha = 1 } = look
    const font = canvasFont(size, weight)
    const box = this.placeBeside(anchor, side, gap, { width: this.widthOf(text, font) + 2, height: size + 2 })
    if (box) this.write(box, text, { font, color, alpha, halo: this.context.theme.colors.background })
    return box
  }
}

interface CaptionLook {
  color: string
  size?: number
  weight?: 400 | 600
  alpha?: number
}

/** Returns the distance to the nearest point between the two ends. */
export function distanceToSegment(point: Point, from: Point, to: Point): number {
  const [dx, dy] = [to.x - from.x, to.y - from.y]
  const share = clamp(((point.x - from.x) * dx + (point.y - from.y) * dy) / (dx * dx + dy * dy) || 0, 0, 1)
  return distance(point, { x: from.x + share * dx, y: from.y + share * dy })
}
