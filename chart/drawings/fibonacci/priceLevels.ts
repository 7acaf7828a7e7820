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
import { clamp } from '#packages/core/math/clamp.ts'
import { FibonacciDrawing, type ShownLevel } from './FibonacciDrawing.ts'

/** Leaves room for the handle that may sit at the end of the line. */
const LABEL_INSET_PX = 12
/** How much of a line must stay in sight beside a label that stands on it. */
const LEAST_LINE_PX = 40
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
    const textOf = ({ value, price }: PriceLevel) => `${formatDrawingPrice(scene, price)} (${formatShare(value)})`
    const labelled = left < this.plotRight ? levels : []
    const place = this.labelPlace(left, right, Math.max(...labelled.map((level) => pen.labelWidth(textOf(level)))))
    const labels = labelled.flatMap((level) => {
      const look = { color: level.color, align: place.align, groundOpacity: LABEL_GROUND_OPACITY }
      return pen.placeLabel(textOf(level), { x: place.x, y: level.y }, look) ?? []
    })
    for (const { y, color } of levels) {
      // A line would show through the label on it, and strike its figures out. One that has made way for the chart's own
      // prices may stand beyond either end of the line.
      const label = labels.find(({ box }) => box.y < y && y < box.y + box.height)
      pen.useLineStyle(color)
      const pieces = label ? [left, label.box.x, label.box.x + label.box.width, right] : [left, right]
      for (let i = 0; i < pieces.length; i += 2) {
        const [from, to] = [clamp(pieces[i]!, left, right), clamp(pieces[i + 1]!, left, right)]
        if (from < to) pen.horizontal(y, from, to)
      }
    }
    for (const label of labels) label.paint()
  }

  /** On the lines' right end. Where that would hide them, the labels stand behind it, or before the left end. */
  private labelPlace(left: number, right: number, width: number): { x: number; align: 'left' | 'right' } {
    const [shownLeft, shownRight] = [Math.max(left, this.scene.plot.x), Math.min(right, this.plotRight)]
    if (shownRight - shownLeft >= width + LEAST_LINE_PX) return { x: shownRight - LABEL_INSET_PX, align: 'right' }
    if (shownRight + LABEL_INSET_PX + width <= this.plotRight) return { x: shownRight + LABEL_INSET_PX, align: 'left' }
    return { x: shownLeft - LABEL_INSET_PX, align: 'right' }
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
