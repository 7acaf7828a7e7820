import { clamp } from '#packages/core/math/clamp.ts'
import { snapToWhole } from '#packages/core/math/snapToWhole.ts'

/** How far a first bar without range is widened on either side: a share of its price, or an amount at a price of 0. */
const PADDING_SHARE = 0.005
const PADDING_AT_ZERO = 0.01
const MIN_TRIANGLE_HEIGHT = 0.01
/** Bins on either side of the fullest that make up the cost centre. */
const COST_CENTER_REACH = 2

/** The volume still held at each price, in a fixed number of equal bins over all prices so far. */
export class ChipGrid {
  private weights: Float64Array
  private low: number
  private high: number

  constructor(binCount: number, low: number, high: number) {
    const padding = high > low ? 0 : Math.abs(low) * PADDING_SHARE || PADDING_AT_ZERO
    this.weights = new Float64Array(binCount)
    this.low = low - padding
    this.high = high + padding
  }

  /** Each bin's weight moves whole to the new bin that holds its middle. */
  growTo(low: number, high: number): void {
    if (!(low < this.low || high > this.high)) return
    const { weights } = this
    const centers = weights.map((_, bin) => this.priceAt(bin))
    this.low = Math.min(this.low, low)
    this.high = Math.max(this.high, high)
    this.weights = new Float64Array(weights.length)
    for (let bin = 0; bin < weights.length; bin++) this.weights[this.binOf(centers[bin]!)]! += weights[bin]!
  }

  decay(rate: number): void {
    const { weights } = this
    for (let bin = 0; bin < weights.length; bin++) weights[bin]! *= 1 - rate
  }

  /** Spreads `volume` from `low` to `high` as a triangle with its top at `peakPrice`. */
  add(low: number, high: number, peakPrice: number, volume: number): void {
    const first = this.binOf(low)
    const last = this.binOf(high)
    const peak = clamp(this.binOf(peakPrice), first, last)
    const span = last - first + 1
    let totalHeight = 0
    for (let bin = first; bin <= last; bin++) totalHeight += triangleHeight(bin - peak, span)
    for (let bin = first; bin <= last; bin++)
      this.weights[bin]! += (volume * triangleHeight(bin - peak, span)) / totalHeight
  }

  /** Nothing while the grid holds no weight. */
  read(): { poc: number; costCenter: number; avgCost: number } | undefined {
    const { weights } = this
    let fullest = 0
    let most = 0
    let total = 0
    let moment = 0
    for (let bin = 0; bin < weights.length; bin++) {
      const weight = weights[bin]!
      total += weight
      moment += weight * bin
      if (!(weight > most)) continue
      most = weight
      fullest = bin
    }
    if (most === 0) return undefined
    return {
      poc: this.priceAt(fullest),
      costCenter: this.meanPrice(fullest - COST_CENTER_REACH, fullest + COST_CENTER_REACH),
      avgCost: this.priceAt(moment / total),
    }
  }

  private meanPrice(firstBin: number, lastBin: number): number {
    const { weights } = this
    const end = Math.min(lastBin + 1, weights.length)
    let total = 0
    let moment = 0
    for (let bin = Math.max(0, firstBin); bin < end; bin++) {
      total += weights[bin]!
      moment += weights[bin]! * bin
    }
    return this.priceAt(moment / total)
  }

  private get binWidth(): number {
    return (this.high - this.low) / this.weights.length
  }

  private priceAt(bin: number): number {
    return this.low + (bin + 0.5) * this.binWidth
  }

  private binOf(price: number): number {
    return clamp(Math.floor(snapToWhole((price - this.low) / this.binWidth)), 0, this.weights.length - 1)
  }
}

function triangleHeight(binsFromPeak: number, span: number): number {
  return Math.max(MIN_TRIANGLE_HEIGHT, 1 - Math.abs(binsFromPeak) / span)
}
