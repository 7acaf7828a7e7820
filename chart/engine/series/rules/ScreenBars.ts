import { withinReach } from '#chart/engine/series/primitives/barGeometry.ts'
import type { ReadonlyViewport } from '#chart/engine/viewport/ReadonlyViewport.ts'
import type { Column } from '#packages/core/bars/BarColumns.ts'

const COLUMNS = ['x', 'openY', 'highY', 'lowY', 'closeY'] as const

type Prices = Partial<Record<'open' | 'high' | 'low' | 'close', Column>>

/** The screen positions of a frame's bars, in CSS px. The columns are reused and may be longer than needed. */
export class ScreenBars {
  x = new Float64Array(0)
  openY = this.x
  highY = this.x
  lowY = this.x
  closeY = this.x

  reserve(count: number): this {
    if (count > this.x.length) for (const name of COLUMNS) this[name] = new Float64Array(2 * count)
    return this
  }

  /** Puts the visible bars into their slots. */
  place(viewport: ReadonlyViewport, { first, length }: { first: number; length: number }, prices: Prices): this {
    const { x } = this.reserve(length)
    const firstX = viewport.indexToX(first)
    const step = (viewport.indexToX(first + length) - firstX) / length
    for (let k = 0; k < length; k++) x[k] = firstX + k * step
    return this.project(viewport, length, prices)
  }

  /** Fills the columns of the given prices, which may be those columns themselves. */
  project(viewport: ReadonlyViewport, count: number, { open, high, low, close }: Prices): this {
    if (open) projectColumn(viewport, open, count, this.openY)
    if (high) projectColumn(viewport, high, count, this.highY)
    if (low) projectColumn(viewport, low, count, this.lowY)
    if (close) projectColumn(viewport, close, count, this.closeY)
    return this
  }
}

/** On a linear scale two prices determine the whole mapping, which saves a call for each price. */
function projectColumn(viewport: ReadonlyViewport, prices: Column, count: number, into: Column): void {
  const { minPrice, maxPrice } = viewport.getRange()
  if (viewport.getScaleType() === 'log' || !(maxPrice > minPrice)) {
    for (let k = 0; k < count; k++) into[k] = withinReach(viewport.priceToY(prices[k]!))
    return
  }
  const minY = viewport.priceToY(minPrice)
  const slope = (viewport.priceToY(maxPrice) - minY) / (maxPrice - minPrice)
  for (let k = 0; k < count; k++) into[k] = withinReach(minY + (prices[k]! - minPrice) * slope)
}
