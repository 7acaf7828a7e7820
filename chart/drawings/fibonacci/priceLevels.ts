// The Fibonacci tools whose levels are prices. A ratio is one of prices on every scale, also on a logarithmic one.
import type { Anchors } from '#chart/drawings/figure/Figure.ts'
import type { Pen } from '#chart/drawings/figure/Pen.ts'
import type { Probe } from '#chart/drawings/figure/Probe.ts'
import {
  boundsBetween,
  boundsOfPoints,
  UNBOUNDED_DRAWING_BOUNDS,
  type DrawingBounds,
} from '#chart/drawings/model/geometry.ts'
import { formatDrawingPrice, formatShare } from '#chart/drawings/model/labels/drawingTexts.ts'
import { FibonacciDrawing, type ShownLevel } from './FibonacciDrawing.ts'

/** Leaves room for the handle that may sit at the end of the line. */
const LABEL_INSET_PX = 12
/** There is a label at every level, and the candles below must stay visible. */
const LABEL_GROUND_OPACITY = 0.6

interface PriceLevel extends ShownLevel {
  price: number
  y: number
}

abstract class PriceLevelsDrawing extends FibonacciDrawing {
  protected abstract priceOfLevel(value: number, anchors: Anchors): number

  protected priceLevels(anchors: Anchors): PriceLevel[] {
    return this.visibleLevels().map(({ value, color }) => {
      const price = this.priceOfLevel(value, anchors)
      return { value, color, price, y: this.scene.priceToY(price) }
    })
  }

  protected paintLevels(pen: Pen, levels: PriceLevel[], left: number, right: number, bandOpacity = 0): void {
    const { scene } = this
    for (let i = 1; bandOpacity > 0 && i < levels.length; i++) {
      const { y, color } = levels[i - 1]!
      pen.fillBox(boundsBetween({ x: left, y }, { x: right, y: levels[i]!.y }), { color, opacity: bandOpacity })
    }
    const x = Math.min(right, this.plotRight) - LABEL_INSET_PX
    const labels = (left < this.plotRight ? levels : []).flatMap(({ value, price, y, color }) => {
      const text = `${formatDrawingPrice(scene, price)} (${formatShare(value)})`
      return pen.placeLabel(text, { x, y }, { color, align: 'right', groundOpacity: LABEL_GROUND_OPACITY }) ?? []
    })
    for (const { y, color } of levels) {
      // A line would show through the label on it, and strike its figures out.
      const label = labels.find(({ box }) => box.y < y && y < box.y + box.height)
      pen.useLineStyle(color).horizontal(y, left, label ? Math.max(left, label.box.x) : right)
      if (label) pen.horizontal(y, Math.min(right, label.box.x + label.box.width), right)
    }
    for (const label of labels) label.paint()
  }

  protected get plotRight(): number {
    return this.scene.plot.x + this.scene.plot.width
  }
}

/** Level 0 lies at the second anchor and level 1 at the first, or the other way round with `fibReverse`. */
export class FibRetracementDrawing extends PriceLevelsDrawing {
  constructor() {
    super('fibRetracement')
  }

  override defaultLevelColor(): string {
    return this.style.lineColor
  }

  protected priceOfLevel(value: number, [from, to]: Anchors): number {
    return from.price + (to.price - from.price) * (this.style.fibReverse ? value : 1 - value)
  }

  protected paint(pen: Pen, anchors: Anchors): void {
    this.paintLevels(pen, this.priceLevels(anchors), ...this.extentOf(anchors), this.style.fibFillOpacity)
  }

  protected isHit(probe: Probe, anchors: Anchors): boolean {
    return probe.betweenX(...this.extentOf(anchors)) && this.priceLevels(anchors).some(({ y }) => probe.atY(y))
  }

  protected override boundsOf(anchors: Anchors): DrawingBounds | null {
    if (this.style.extendLeft || this.style.extendRight) return UNBOUNDED_DRAWING_BOUNDS
    return boundsOfPoints([...this.points, ...this.priceLevels(anchors).map(({ y }) => ({ x: anchors[0].x, y }))])
  }

  private extentOf([a, b]: Anchors): [left: number, right: number] {
    const { extendLeft, extendRight } = this.style
    const { minX, maxX } = boundsBetween(a, b)
    return [extendLeft ? Math.min(minX, this.scene.plot.x) : minX, extendRight ? Math.max(maxX, this.plotRight) : maxX]
  }
}

/** Lays the move between the first two anchors off from the third. */
export class FibExtensionDrawing extends PriceLevelsDrawing {
  protected override readonly isEndless = true

  constructor() {
    super('fibExtension', 3)
  }

  protected priceOfLevel(value: number, [from, to, origin = to]: Anchors): number {
    return origin.price + (to.price - from.price) * (this.style.fibReverse ? -value : value)
  }

  protected paint(pen: Pen, anchors: Anchors): void {
    const [from, to, origin] = anchors
    const left = (origin ?? to).x
    const bandOpacity = origin && this.style.fibFillOpacity
    pen.useLineStyle().segment(from, to)
    if (origin) this.paintConnector(pen, to, origin)
    this.paintLevels(pen, this.priceLevels(anchors), left, Math.max(left, this.plotRight), bandOpacity)
  }

  protected isHit(probe: Probe, anchors: Anchors): boolean {
    return probe.onPolyline(this.points) || this.priceLevels(anchors).some(({ y }) => probe.atY(y))
  }
}
