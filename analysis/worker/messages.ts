// What the page and the analysis workers say to each other.
import type { ChanLunParams } from '#packages/core/analysis/chanlun/chanLunParams.ts'
import type {
  ChanLunFenxing,
  ChanLunMergedKline,
  ChanLunResult,
} from '#packages/core/analysis/chanlun/ChanLunResult.ts'
import type { DowTheoryParams } from '#packages/core/analysis/dowTheoryParams.ts'
import type { DowTheoryContext, DowTheoryResult } from '#packages/core/analysis/DowTheoryResult.ts'
import type { MainForceParams, MainForceResult } from '#packages/core/analysis/MainForceResult.ts'
import type { SmcParams } from '#packages/core/analysis/smcParams.ts'
import type { SmcResult } from '#packages/core/analysis/SmcResult.ts'

export const DEFAULT_SCOPE = 'default'

const NUMBERS_PER_KLINE = 7
const NUMBERS_PER_FENXING = 6

interface AnalysisResults {
  smc: SmcResult
  mainforce: MainForceResult
  chanlun: ChanLunResult
  dowtheory: DowTheoryResult
}

export type AnalysisType = keyof AnalysisResults
export type AnalysisResult = AnalysisResults[AnalysisType]

export type AnalysisTask = {
  /** Only this many bars, from the first on, are analysed. By default all are. */
  barCount?: number
} & (
  | { type: 'smc'; params: Partial<SmcParams> }
  | { type: 'mainforce'; params: Partial<MainForceParams> }
  | { type: 'chanlun'; params: Partial<ChanLunParams> }
  | { type: 'dowtheory'; params: Partial<DowTheoryParams>; context?: DowTheoryContext }
)

export type AdvancedIndicatorRequest = AnalysisTask & {
  requestId: string
  /** Names the chart. A worker keeps the bars and the ChanLun timeline of each. */
  scope?: string
  /** The packed bars that follow the first `keptBarCount` of those that the worker holds for the scope. */
  candles: Float64Array
  keptBarCount: number
  /** The worker need not hold the bars of this scope any longer. */
  forgetScope?: string
}

/** Each request gets one "result" or "error". A ChanLun result may be followed by one that is "refined". */
export type AdvancedIndicatorReply = { requestId: string; indicatorType: AnalysisType } & (
  | { type: 'result' | 'refined'; data: PackedResult }
  | { type: 'error'; message: string }
)

/** The two longest lists of ChanLun travel as numbers: copying them as records would stall the page. */
type PackedResult =
  | Exclude<AnalysisResult, ChanLunResult>
  | (Omit<ChanLunResult, 'mergedKlines' | 'fenxings'> & { mergedKlines: Float64Array; fenxings: Float64Array })

export function packResult(result: AnalysisResult): PackedResult {
  if (!('mergedKlines' in result)) return result
  const mergedKlines = new Float64Array(result.mergedKlines.length * NUMBERS_PER_KLINE)
  result.mergedKlines.forEach(({ startIndex, endIndex, high, highIndex, low, lowIndex, direction }, i) => {
    mergedKlines.set([startIndex, endIndex, high, highIndex, low, lowIndex, direction], i * NUMBERS_PER_KLINE)
  })
  const fenxings = new Float64Array(result.fenxings.length * NUMBERS_PER_FENXING)
  result.fenxings.forEach(({ type, mergedIndex, index, price, time, isSure }, i) => {
    fenxings.set([Number(type === 'top'), mergedIndex, index, price, time, Number(isSure)], i * NUMBERS_PER_FENXING)
  })
  return { ...result, mergedKlines, fenxings }
}

export function unpackResult(data: PackedResult): AnalysisResult {
  if (!('mergedKlines' in data)) return data
  return { ...data, mergedKlines: unpackKlines(data.mergedKlines), fenxings: unpackFenxings(data.fenxings) }
}

function unpackKlines(packed: Float64Array): ChanLunMergedKline[] {
  const lines: ChanLunMergedKline[] = []
  for (let at = 0; at < packed.length; at += NUMBERS_PER_KLINE) {
    lines.push({
      index: lines.length,
      startIndex: packed[at]!,
      endIndex: packed[at + 1]!,
      high: packed[at + 2]!,
      highIndex: packed[at + 3]!,
      low: packed[at + 4]!,
      lowIndex: packed[at + 5]!,
      direction: packed[at + 6] as ChanLunMergedKline['direction'],
      klineCount: packed[at + 1]! - packed[at]! + 1,
    })
  }
  return lines
}

function unpackFenxings(packed: Float64Array): ChanLunFenxing[] {
  const fenxings: ChanLunFenxing[] = []
  for (let at = 0; at < packed.length; at += NUMBERS_PER_FENXING) {
    fenxings.push({
      type: packed[at] ? 'top' : 'bottom',
      mergedIndex: packed[at + 1]!,
      index: packed[at + 2]!,
      price: packed[at + 3]!,
      time: packed[at + 4]!,
      isSure: packed[at + 5] === 1,
    })
  }
  return fenxings
}
