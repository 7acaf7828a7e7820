import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { overlaps, type Rect } from '#chart/engine/frames/Surface.ts'
import { legendBox } from '#chart/engine/legend/legendRow.ts'
import { latestCandleBox } from '#chart/engine/series/primitives/latestCandleBox.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { Point } from '#packages/core/math/Point.ts'

/** The distances in CSS px that a label keeps from the plot's edges, and from other labels. */
const EDGE_INSET_PX = 2
const MARGIN_PX = 1
/** Taken boxes are indexed by columns of this width, so that a collision test checks only nearby boxes. */
const COLUMN_PX = 64
/** A label that had to move further than this many of its own heights no longer seems to belong to its bar. */
const MAX_STEPS = 4

export type LabelSide = 'above' | 'below'

interface LabelRequest {
  anchor: Point
  side: LabelSide
  /** The distance in CSS px between the anchor and the label's near edge. */
  gap: number
  width: number
  height: number
}

/** Returns the boxes of the cards that lie over the plot, and would cover a label. */
export function cardBoxes({ renderers, resonanceLampBox }: PassContext): Rect[] {
  return [renderers.analysesRenderer?.getDowTheoryLegend()?.restingBox(), resonanceLampBox].filter((box) => !!box)
}

/**
 * Places the labels of all layers on the price pane so that they do not overlap. Space goes to whoever asks first, and
 * a label that finds none is left out. All labels are drawn at the end, so that no layer's lines cross another's text.
 */
export class LabelBoard {
  plot: Rect = { x: 0, y: 0, width: 0, height: 0 }
  private columns: Rect[][] = []
  private queued: (() => void)[] = []
  private onTop: (() => void)[] = []
  private legend: Rect | undefined
  private avoidsBars = false

  constructor(private readonly context: PassContext) {}

  /**
   * Starts a frame in which only the legend, the latest bar, the cards, the labels of the main canvas and the countdown,
   * which may reach into the plot, are taken. `takeBeside` then also keeps off the older bars where it can.
   */
  begin(): void {
    const { context } = this
    const legend = legendBox(context)
    this.legend = { ...legend, height: Math.max(legend.height, context.legendTopInset - legend.y) }
    this.beginAmong([
      this.legend,
      latestCandleBox(context.viewport),
      ...cardBoxes(context),
      ...context.labelBoxes,
      ...context.renderers.priceLinePass.shownBoxes(),
    ])
    this.avoidsBars = true
  }

  /** Starts a frame in which only these boxes are taken. */
  beginAmong(taken: readonly (Rect | undefined)[]): void {
    this.plot = getPlotClipRect(this.context.viewport.getConfig())
    this.columns = Array.from({ length: Math.ceil((this.plot.x + this.plot.width) / COLUMN_PX) + 1 }, () => [])
    this.avoidsBars = false
    this.queued = []
    this.onTop = []
    for (const box of taken) if (box) this.occupy(box)
  }

  /** Returns the first y below the legend. */
  get top(): number {
    return this.legend ? this.legend.y + this.legend.height + MARGIN_PX : this.plot.y
  }

  occupy(box: Rect): void {
    const last = this.columnOf(box.x + box.width + MARGIN_PX)
    for (let column = this.columnOf(box.x - MARGIN_PX); column <= last; column++) this.columns[column]!.push(box)
  }

  /** Whether the box lies between the plot's top and bottom, and touches nothing that is taken. */
  isFree(box: Rect): boolean {
    const { y, height } = this.plot
    if (!(box.y >= y + EDGE_INSET_PX && box.y + box.height <= y + height - EDGE_INSET_PX)) return false
    const last = this.columnOf(box.x + box.width)
    for (let column = this.columnOf(box.x); column <= last; column++) {
      for (const taken of this.columns[column]!) if (overlaps(box, taken, MARGIN_PX)) return false
    }
    return true
  }

  /** Takes the box if it is free. */
  take(box: Rect): Rect | undefined {
    if (!this.isFree(box)) return undefined
    this.occupy(box)
    return box
  }

  /** Takes the nearest free place straight above or below the box. */
  takeNear(box: Rect): Rect | undefined {
    const x = this.keepInside(box.x, box.width)
    for (let step = 0; step <= MAX_STEPS; step++) {
      const distance = step * (box.height + 2 * MARGIN_PX)
      const taken = this.take({ ...box, x, y: box.y + distance }) ?? this.take({ ...box, x, y: box.y - distance })
      if (taken) return taken
    }
    return undefined
  }

  /** Takes a place centred on the anchor: as near as possible on the wanted side, and failing that on the other. */
  takeBeside({ anchor, side, gap, width, height }: LabelRequest): Rect | undefined {
    const x = this.keepInside(anchor.x - width / 2, width)
    for (const isAbove of [side === 'above', side !== 'above']) {
      let nearestOverBars: Rect | undefined
      for (let step = 0; step <= MAX_STEPS; step++) {
        const distance = gap + step * (height + 2 * MARGIN_PX)
        const box = { x, y: isAbove ? anchor.y - distance - height : anchor.y + distance, width, height }
        if (!this.isFree(box)) continue
        if (!this.avoidsBars || !this.coversBar(box)) return this.take(box)
        nearestOverBars ??= box
      }
      if (nearestOverBars) return this.take(nearestOverBars)
    }
    return undefined
  }

  /**
   * Returns a left edge at which this width fits in the plot. The label slides rather than flips, so it does not jump
   * during a pan.
   */
  keepInside(x: number, width: number): number {
    const { plot } = this
    return Math.max(plot.x + EDGE_INSET_PX, Math.min(x, plot.x + plot.width - EDGE_INSET_PX - width))
  }

  /** Whether x lies between the plot's edges, or at most `reach` px outside. */
  holdsX(x: number, reach = 0): boolean {
    return x >= this.plot.x - reach && x <= this.plot.x + this.plot.width + reach
  }

  /** Queues a label's drawing. The callback must set every style that it relies on, except that the dash is solid. */
  drawLater(draw: () => void): void {
    this.queued.push(draw)
  }

  /** Queues a label above all others. It is for labels that have no place of their own and show only on hover. */
  drawOnTop(draw: () => void): void {
    this.onTop.push(draw)
  }

  drawQueued(): void {
    this.context.ctx.setLineDash([])
    for (const draw of [...this.queued.splice(0), ...this.onTop.splice(0)]) draw()
  }

  private coversBar({ x, y, width, height }: Rect): boolean {
    const { viewport } = this.context
    const { candles, start, end } = viewport.getVisibleRange()
    const edges = [viewport.yToPrice(y), viewport.yToPrice(y + height)]
    const [lowest, highest] = [Math.min(...edges), Math.max(...edges)]
    const last = Math.min(end, viewport.xToIndex(x + width))
    for (let i = Math.max(start, viewport.xToIndex(x)); i <= last; i++) {
      if (candles.high[i]! > lowest && candles.low[i]! < highest) return true
    }
    return false
  }

  private columnOf(x: number): number {
    return clamp(Math.floor(x / COLUMN_PX) || 0, 0, this.columns.length - 1)
  }
}
