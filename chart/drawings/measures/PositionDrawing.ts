import { t } from '#app/i18n/i18n.ts'
import { Figure, type Anchors } from '#chart/drawings/figure/Figure.ts'
import { Pen } from '#chart/drawings/figure/Pen.ts'
import type { Probe } from '#chart/drawings/figure/Probe.ts'
import { HANDLE_TOLERANCE_PX } from '#chart/drawings/model/DrawingObject.ts'
import type { Shift } from '#chart/drawings/model/DrawingScene.ts'
import { boundsBetween, type DrawingBounds, type DrawingPoint } from '#chart/drawings/model/geometry.ts'
import { formatDecimal, formatDrawingPrice, percentChange } from '#chart/drawings/model/labels/drawingTexts.ts'
import type { Surface } from '#chart/engine/frames/Surface.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { distance, type Point } from '#packages/core/math/Point.ts'
import {
  computePositionQuantity,
  DEFAULT_POSITION_CONFIG,
  normalizePositionConfig,
  priceEpsilon,
} from './positionSizing.ts'

/** Lengths are CSS px. One press lays out a box that holds its labels, or a share of a smaller plot. */
const FIRST_SIZE = { width: 230, targetHeight: 136, shareOfWidth: 0.55, shareOfHeight: 0.3 }
const FALLBACK_WIDTH = 60
const ZONE_OPACITY = 0.14
const LABEL = { inset: 10, rowHeight: 17 }
const RATIO_HANDLE = { index: 3, radius: 7, marginPx: 2 }

/**
 * A planned trade. Its anchors are the entry, the target at the box's far edge, and the stop on the entry's bar. Every
 * change puts target and stop on their sides by price, so an inverted scale changes nothing, and updates the ratio.
 */
export abstract class PositionDrawing extends Figure {
  config = { ...DEFAULT_POSITION_CONFIG }
  override readonly completesOn = 'press'

  /** `direction` is 1 when a higher price is the profit, and −1 when a lower one is. */
  constructor(
    type: string,
    private readonly direction: 1 | -1,
  ) {
    super(type)
  }

  override startDrawing(point: DrawingPoint): void {
    const { scene } = this
    const entry = scene.pointAt(point)
    const widthPx = Math.min(FIRST_SIZE.width, scene.plot.width * FIRST_SIZE.shareOfWidth)
    const heightPx = Math.min(FIRST_SIZE.targetHeight, scene.plot.height * FIRST_SIZE.shareOfHeight)
    const upward = scene.viewport?.getInvertScale() ? 1 : -1
    super.startDrawing(entry)
    this.addPoint(scene.pointUnder({ x: entry.x + widthPx, y: entry.y + upward * this.direction * heightPx }))
    this.normalizeOrientation()
  }

  override moveAnchor(index: number, point: DrawingPoint, mapTime: Shift, mapPrice: Shift): void {
    if (index === 0) this.moveBy(0, 0, mapTime, mapPrice)
    this.points[index] = point
    this.normalizeOrientation()
  }

  override getControlPoints(): DrawingPoint[] {
    const handle = this.getRatioHandlePosition()
    return handle ? [...this.points, handle] : this.points
  }

  /** The nearest handle wins, since all four are close together in a small box. */
  override hitTestControlPoint(x: number, y: number, tolerance = HANDLE_TOLERANCE_PX): number {
    const distances = this.getControlPoints().map((handle, index) => {
      const reach = index === RATIO_HANDLE.index ? Math.max(tolerance, RATIO_HANDLE.radius + 3) : tolerance
      return distance(handle, { x, y }) <= reach ? distance(handle, { x, y }) : Infinity
    })
    const nearest = Math.min(...distances)
    return nearest === Infinity ? -1 : distances.indexOf(nearest)
  }

  /** The ratio handle slides the entry between target and stop. */
  override moveControlPoint(_index: number, _dx: number, _dy: number, pointer: DrawingPoint): void {
    const [entry, target, stop] = this.points
    if (!entry || !target || !stop) return
    const { minY, maxY } = boundsBetween(target, stop)
    const { marginPx } = RATIO_HANDLE
    if (!(maxY - minY > 2 * marginPx)) return
    this.points[0] = { ...entry, price: this.scene.yToPrice(clamp(pointer.y, minY + marginPx, maxY - marginPx)) }
    this.normalizeOrientation()
  }

  override updateConfig(patch: Record<string, unknown>): void {
    const ratio = this.config.riskRewardRatio
    this.config = normalizePositionConfig(patch, this.config)
    if (this.config.riskRewardRatio !== ratio) this.setRiskRewardRatio(this.config.riskRewardRatio)
  }

  override serializeExtra(): Record<string, unknown> {
    return { config: { ...this.config } }
  }

  override deserializeExtra({ config }: Record<string, unknown>): void {
    // A new position has the instrument's lot by now, and a stored one the defaults.
    this.config = normalizePositionConfig(config, this.config)
    this.normalizeOrientation()
  }

  override renderControlPoints(ctx: Surface): void {
    super.renderControlPoints(ctx, this.points)
    const handle = this.getRatioHandlePosition()
    if (!handle) return
    const { colors } = this.scene
    const pen = new Pen(ctx, this)
    ctx.fillStyle = colors.controlPointFill
    pen.use({ color: colors.text, width: 2 }).arc(handle, RATIO_HANDLE.radius).ctx.fill()
    pen.use({ color: colors.text })
    for (const dy of [-3, 0, 3]) pen.horizontal(handle.y + dy, handle.x - 3, handle.x + 3)
  }

  protected paint(pen: Pen, anchors: Anchors): void {
    const [entry, target, stop = entry] = anchors
    const { bullish, bearish } = this.scene.chart.theme.colors
    const box = this.boundsOf(anchors)
    for (const [{ y }, color] of [
      [target, bullish],
      [stop, bearish],
    ] as const) {
      const zone = { ...box, minY: Math.min(entry.y, y), maxY: Math.max(entry.y, y) }
      pen.fillBox(zone, { color, opacity: ZONE_OPACITY }).use({ color }).box(zone)
    }
    pen.use({ color: this.scene.colors.secondaryText, width: 2 }).horizontal(entry.y, box.minX, box.maxX)
    this.paintLabels(pen, anchors, box)
  }

  protected isHit(probe: Probe, anchors: Anchors): boolean {
    return probe.inBox(this.boundsOf(anchors))
  }

  protected override boundsOf([entry, target, stop = entry]: Anchors): DrawingBounds {
    const far = { x: target.x === entry.x ? entry.x + FALLBACK_WIDTH : target.x, y: target.y }
    return boundsBetween(far, { x: entry.x, y: stop.y })
  }

  private getRatioHandlePosition(): DrawingPoint | null {
    const [entry, target, stop] = this.points
    return entry && target && stop ? { ...entry, x: (entry.x + target.x) / 2 } : null
  }

  private setRiskRewardRatio(ratio: number): void {
    const [entry, target] = this.points
    if (entry && target) this.points[2] = { ...entry, price: entry.price - (target.price - entry.price) / ratio }
  }

  /** Mirrors a target or a stop that lies on the wrong side, and adds a missing stop from the ratio. */
  private normalizeOrientation(): void {
    const [entry, target, stop] = this.points
    if (!entry || !target) return
    const onSide = (price: number, side: number) =>
      (price - entry.price) * side > 0
        ? price
        : entry.price + side * Math.max(Math.abs(price - entry.price), priceEpsilon(entry.price))
    const targetPrice = onSide(target.price, this.direction)
    this.points = [entry, { ...target, price: targetPrice }]
    if (!stop) return this.setRiskRewardRatio(this.config.riskRewardRatio)
    const stopPrice = onSide(stop.price, -this.direction)
    this.points.push({ ...entry, price: stopPrice })
    const ratio = (targetPrice - entry.price) / (entry.price - stopPrice)
    this.config = { ...this.config, riskRewardRatio: Number(ratio.toPrecision(6)) }
  }

  /** A label that finds no room inside the box stands outside it. */
  private paintLabels(pen: Pen, [entry, target, stop = entry]: Anchors, box: DrawingBounds): void {
    const { scene, direction } = this
    const { bullish, bearish } = scene.chart.theme.colors
    const { inset, rowHeight } = LABEL
    const plotRight = scene.plot.x + scene.plot.width
    if (box.minX > plotRight) return
    const left = box.minX + inset
    // A position is usually planned at the last bar, where the plot's edge cuts its box off.
    const right = Math.min(box.maxX, plotRight)
    const priceOf = ({ price }: DrawingPoint) => formatDrawingPrice(scene, price)
    const percentTo = ({ price }: DrawingPoint, sign = 1) => formatDecimal(sign * percentChange(entry.price, price), 2)
    const labelEdge = (text: string, { y }: Point, color: string) => {
      const inward = Math.sign(entry.y - y) * (rowHeight - 3)
      const look = { color, align: 'left' } as const
      if (!pen.renderLabelWithBg(text, { x: left, y: y + inward }, look))
        pen.renderLabelWithBg(text, { x: left, y: y - inward }, look)
    }
    const labelRight = (text: string, row: number) => {
      const y = entry.y + row * rowHeight
      const color = scene.colors.text
      const place = (x: number, align: 'left' | 'right', atY = y) =>
        pen.renderLabelWithBg(text, { x, y: atY }, { color, align })
      // The entry's label may fill its row, on a phone or beside value tags. The same row above the entry line is free.
      const placeInEitherRow = (x: number) => [y, 2 * entry.y - y].some((atY) => place(x, 'right', atY))
      const isWide = right - box.minX >= FIRST_SIZE.width / 2
      if (isWide && placeInEitherRow(right - inset)) return
      if (right + FIRST_SIZE.width / 2 <= plotRight) place(right + inset, 'left')
      else placeInEitherRow(box.minX - inset)
    }

    const entryText = t('renderUi.position.entry', { price: priceOf(entry) })
    pen.renderLabelWithBg(entryText, { x: left, y: entry.y + rowHeight }, { color: scene.colors.text, align: 'left' })
    labelEdge(
      t('renderUi.position.takeProfit', { price: priceOf(target), pct: percentTo(target, direction) }),
      target,
      bullish,
    )
    const stopKey = direction > 0 ? 'renderUi.position.stopLoss' : 'renderUi.position.stopLossProfit'
    labelEdge(t(stopKey, { price: priceOf(stop), pct: percentTo(stop) }), stop, bearish)
    labelRight(t('renderUi.position.riskReward', { ratio: formatDecimal(this.config.riskRewardRatio, 1) }), 1)
    const quantity = computePositionQuantity(this.config, entry.price, stop.price)
    if (quantity !== null)
      labelRight(
        t('renderUi.position.quantity', { quantity: formatDecimal(quantity, this.config.quantityPrecision) }),
        2,
      )
  }
}

export class LongPositionDrawing extends PositionDrawing {
  constructor() {
    super('longPosition', 1)
  }
}

export class ShortPositionDrawing extends PositionDrawing {
  constructor() {
    super('shortPosition', -1)
  }
}
