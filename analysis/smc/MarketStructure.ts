import type { SmcParams } from '#packages/core/analysis/smcParams.ts'
import type { SmcBias, SmcOrderBlock, SmcPivot, SmcStructure } from '#packages/core/analysis/SmcResult.ts'
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import { labelOf } from './labels.ts'

/** A bar whose range is this many average ranges is too wild to be an order block. */
const HIGH_VOLATILITY_RANGES = 2

/**
 * One level of market structure: its alternating pivots, the closes that break them, and the order blocks that those
 * breaks leave behind. Call `step` for every bar in order. The internal level is given the swing level, which must
 * step first, so that it does not report the same break again.
 */
export class MarketStructure {
  trend: SmcBias | 0 = 0
  readonly pivots: SmcPivot[] = []
  readonly events: SmcStructure[] = []
  /** Those that are not mitigated, oldest first. */
  readonly orderBlocks: SmcOrderBlock[] = []
  lastHigh: SmcPivot | undefined
  lastLow: SmcPivot | undefined
  private readonly brokenPivots = new Set<SmcPivot>()
  private readonly isInternal: boolean
  private readonly length: number

  constructor(
    private readonly bars: BarColumns,
    private readonly params: SmcParams,
    private readonly longAverageRange: Column,
    private readonly swingLevel?: MarketStructure,
  ) {
    this.isInternal = swingLevel !== undefined
    this.length = this.isInternal ? params.internalLength : params.swingLength
  }

  step(index: number): void {
    this.dropMitigatedBlocks(index)
    this.findPivot(index)
    this.testBreak(this.lastHigh, this.swingLevel?.lastHigh, 1, index)
    this.testBreak(this.lastLow, this.swingLevel?.lastLow, -1, index)
  }

  private dropMitigatedBlocks(index: number): void {
    const { bars, orderBlocks } = this
    const byWick = this.params.orderBlockMitigationMode === 'wick'
    const lowest = (byWick ? bars.low : bars.close)[index]!
    const highest = (byWick ? bars.high : bars.close)[index]!
    let kept = 0
    for (const block of orderBlocks) {
      if (block.bias === 1 ? lowest >= block.low : highest <= block.high) orderBlocks[kept++] = block
    }
    if (kept < orderBlocks.length) orderBlocks.length = kept
  }

  private findPivot(confirmedIndex: number): void {
    const { high, low, time } = this.bars
    const index = confirmedIndex - this.length
    if (index < 0) return
    const isHigh = leadsAllAfter(high, index, confirmedIndex, 1)
    if (!isHigh && !leadsAllAfter(low, index, confirmedIndex, -1)) return
    const bias = isHigh ? -1 : 1
    if (bias === this.pivots.at(-1)?.bias) return

    const price = (isHigh ? high : low)[index]!
    const highType = price > (this.lastHigh?.price ?? -Infinity) ? 'HH' : 'LH'
    const lowType = price < (this.lastLow?.price ?? Infinity) ? 'LL' : 'HL'
    const type = isHigh ? highType : lowType
    const { isInternal } = this
    const label = labelOf(type, this.params)
    const pivot: SmcPivot = { index, confirmedIndex, time: time[index]!, price, bias, isInternal, type, label }
    this.pivots.push(pivot)
    if (isHigh) this.lastHigh = pivot
    else this.lastLow = pivot
  }

  private testBreak(pivot: SmcPivot | undefined, swingPivot: SmcPivot | undefined, bias: SmcBias, index: number): void {
    if (!pivot || index <= pivot.confirmedIndex || pivot.price === swingPivot?.price) return
    const { close, time } = this.bars
    const isCrossed = bias * (close[index]! - pivot.price) > 0 && bias * (close[index - 1]! - pivot.price) <= 0
    if (!isCrossed || this.brokenPivots.has(pivot)) return

    const type = this.trend === -bias ? 'CHoCH' : 'BOS'
    this.brokenPivots.add(pivot)
    this.trend = bias
    const event: SmcStructure = {
      type,
      bias,
      level: pivot.price,
      startIndex: pivot.index,
      endIndex: index,
      time: time[index]!,
      isInternal: this.isInternal,
      label: labelOf(type, this.params),
    }
    this.events.push(event)
    if (this.params.showOrderBlocks) this.addOrderBlock(event)
  }

  /** The block is the bar from which the breaking move set out. */
  private addOrderBlock({ bias, startIndex, endIndex, type, isInternal }: SmcStructure): void {
    let origin = startIndex
    for (let i = startIndex + 1; i < endIndex; i++) {
      if (bias * this.searchPrice(i, bias) < bias * this.searchPrice(origin, bias)) origin = i
    }
    const high = this.bars.high[origin]!
    const low = this.bars.low[origin]!
    if (high <= low) return
    const time = this.bars.time[origin]!
    const bounds = { high, low, startIndex: origin, endIndex }
    this.orderBlocks.push({ bias, ...bounds, time, mitigated: false, isInternal, structureType: type })
  }

  /** A wild bar competes with its other end, so that it is rarely chosen. */
  private searchPrice(index: number, bias: SmcBias): number {
    const high = this.bars.high[index]!
    const low = this.bars.low[index]!
    const average = this.longAverageRange[index]!
    const isWild = average > 0 && high - low >= HIGH_VOLATILITY_RANGES * average
    return (bias === 1) === isWild ? high : low
  }
}

function leadsAllAfter(prices: Column, index: number, last: number, sign: number): boolean {
  for (let i = index + 1; i <= last; i++) if (sign * prices[i]! >= sign * prices[index]!) return false
  return true
}
