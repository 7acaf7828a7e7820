import type { Rect } from '#chart/engine/frames/Surface.ts'
import { barDeviceWidths, snapBodyRect } from '#chart/engine/series/primitives/barGeometry.ts'
import { fillRectBatch } from '#chart/engine/series/primitives/batches.ts'
import { crispLineMetrics, type CrispLineMetrics } from '#chart/engine/series/primitives/crispLineMetrics.ts'
import { ShapeList } from '#chart/engine/series/primitives/ShapeList.ts'
import type { PricePane } from '#chart/indicators/overlays/PricePane.ts'

/** Gathers upright bars of one width, snapped as the candles' bodies are, and fills them as one path. */
export class BarBatch {
  private readonly bars = new ShapeList()
  private readonly scratch: Rect = { x: 0, y: 0, width: 0, height: 0 }
  private readonly metrics: CrispLineMetrics
  private readonly widthDevicePx: number

  /** No bar is thinner than a wick, so a `widthPx` of 0 gives wicks. */
  constructor(
    private readonly pane: PricePane,
    widthPx: number,
  ) {
    this.metrics = crispLineMetrics(pane.ctx)
    this.widthDevicePx = barDeviceWidths(this.metrics, widthPx, pane.viewport.getCandleWidth()).bodyDev
  }

  /** The two prices may come in either order. */
  add(index: number, fromPrice: number, toPrice: number): void {
    const { pane, metrics, widthDevicePx, scratch } = this
    const fromY = pane.yOf(fromPrice)
    const toY = pane.yOf(toPrice)
    this.bars.addRect(
      snapBodyRect(metrics, pane.xOf(index), Math.min(fromY, toY), Math.abs(toY - fromY), widthDevicePx, scratch),
    )
  }

  fill(color: string): void {
    fillRectBatch(this.pane.ctx, this.bars, color)
  }
}
