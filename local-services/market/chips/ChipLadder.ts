import { clamp } from '#packages/core/math/clamp.ts'

/** The distance between two rungs, as a share of the price. */
const STEP = 0.005

interface TradedDay {
  high: number
  low: number
  close: number
  volume: number
  /** The shares that could be traded that day. */
  floatShares: number
}

/**
 * Knows at which prices the holders of a share bought it. Each day, the traded part of the shares moves to the day's
 * prices, taken evenly from all that were held before.
 */
export class ChipLadder {
  private readonly rungs: Float64Array
  private all = 0
  /** Weighs the next day. Rather than thin out every rung each day, later days count for more. */
  private weight = 1

  constructor(
    private readonly lowest: number,
    highest: number,
  ) {
    this.rungs = new Float64Array(Math.ceil(Math.log(highest / lowest) / STEP) + 2)
  }

  add({ high, low, close, volume, floatShares }: TradedDay): void {
    const traded = this.all === 0 ? 1 : clamp(volume / floatShares, 0, 0.95)
    this.weight /= this.all === 0 ? 1 : 1 - traded
    const [first, last] = [this.rungAt(low), this.rungAt(high)]
    const peak = this.rungAt((high + low + close) / 3)
    let shares = 0
    const shareOf = (rung: number) => 1 + (last - first) / 2 - Math.abs(rung - peak) / 2
    for (let rung = first; rung <= last; rung++) shares += shareOf(rung)
    const added = this.weight * traded
    for (let rung = first; rung <= last; rung++) this.rungs[rung]! += (added * shareOf(rung)) / shares
    this.all = this.weight
  }

  /** The price below which this part of the shares was bought. */
  priceBelow(part: number): number {
    let sum = 0
    const rung = this.rungs.findIndex((chips) => (sum += chips) >= part * this.all)
    return this.priceAt(rung < 0 ? this.rungs.length - 1 : rung)
  }

  /** The part of the shares that was bought below a price. */
  partBelow(price: number): number {
    let sum = 0
    for (let rung = 0; rung < this.rungAt(price); rung++) sum += this.rungs[rung]!
    return sum / this.all
  }

  average(): number {
    return this.rungs.reduce((sum, chips, rung) => sum + chips * this.priceAt(rung), 0) / this.all
  }

  /** Each price at which shares were bought, with its part of them. */
  levels(): { price: number; part: number }[] {
    return Array.from(this.rungs, (chips, rung) => ({ price: this.priceAt(rung), part: chips / this.all }))
  }

  private rungAt(price: number): number {
    return clamp(Math.round(Math.log(price / this.lowest) / STEP), 0, this.rungs.length - 1)
  }

  private priceAt(rung: number): number {
    return this.lowest * Math.exp(rung * STEP)
  }
}
