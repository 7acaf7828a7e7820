import type { ChanLunParams } from '#packages/core/analysis/chanlun/chanLunParams.ts'
import type {
  ChanLunBi,
  ChanLunFenxing,
  ChanLunMergedKline,
  ChanLunXianDuan,
  ChanLunZhongShu,
} from '#packages/core/analysis/chanlun/ChanLunResult.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'

/** With fewer bars nothing is calculated. */
export const MIN_CHANLUN_BARS = 10

/** The working state of a calculation. Each stage reads the lists before its own. */
export interface ChanLunContext {
  candles: BarColumns
  /** The stages see only this many of `candles`, so that a replay can uncover them one by one. */
  barCount: number
  readonly params: ChanLunParams
  readonly mergedKlines: ChanLunMergedKline[]
  readonly fenxings: ChanLunFenxing[]
  readonly bis: ChanLunBi[]
  xianDuans: ChanLunXianDuan[]
  zhongShus: ChanLunZhongShu[]
}

export function createChanLunContext(candles: BarColumns, params: ChanLunParams): ChanLunContext {
  return { candles, barCount: 0, params, mergedKlines: [], fenxings: [], bis: [], xianDuans: [], zhongShus: [] }
}

/** Whether the bars from `start` to before `end` have finite prices, a high at or above the low, and rising times. */
export function areValidBars({ time, open, high, low, close }: BarColumns, start: number, end: number): boolean {
  for (let i = start; i < end; i++) {
    // One NaN or infinity among the five makes the sum so too.
    if (!Number.isFinite(time[i]! + open[i]! + high[i]! + low[i]! + close[i]!)) return false
    if (high[i]! < low[i]! || (i > 0 && time[i]! <= time[i - 1]!)) return false
  }
  return true
}
