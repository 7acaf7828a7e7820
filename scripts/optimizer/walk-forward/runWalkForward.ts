// Walk-forward analysis asks whether good parameters are more than a fit to the past. In each window the grid is
// searched on the in-sample bars, and the winner is backtested once on the bars that follow, which the search never
// saw. Those out-of-sample parts make one track record. Every failure is thrown with a message for the user.
import { t } from '#app/i18n/i18n.ts'
import { sliceBars, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import type { ParamValues } from '#scripts/optimizer/inputs/paramRows.ts'
import {
  combine,
  countValues,
  listValues,
  MAX_COMBINATIONS,
  MAX_SWEPT_INPUTS,
} from '#scripts/optimizer/sweep/paramGrid.ts'
import { isBetterRun, mayWin } from '#scripts/optimizer/sweep/sweepRows.ts'
import type {
  BacktestSlice,
  ParamCombination,
  ParamRange,
  SliceResult,
  WalkForwardOptions,
  WalkForwardResult,
  WalkForwardWindowResult,
} from './WalkForwardResult.ts'
import {
  computeAggregatedMetrics,
  computeAverageSharpeDecay,
  computeConsistencyScore,
  computeDecay,
  computeEfficiency,
  computeParamStability,
} from './walkForwardScores.ts'
import {
  inSampleBarCount,
  normalizeWindowOptions,
  outOfSampleBarCount,
  splitWalkForwardWindows,
  type WalkForwardWindow,
} from './walkForwardWindows.ts'

export async function runWalkForward(
  backtest: BacktestSlice,
  candles: BarColumns,
  options: Partial<WalkForwardOptions> = {},
): Promise<WalkForwardResult> {
  const config = normalizeWalkForwardOptions(options)
  const { paramRanges, onProgress, signal } = config
  const plan = splitWalkForwardWindows(candles.length, config)
  const windows: WalkForwardWindowResult[] = []
  const parts: SliceResult[] = []
  onProgress?.(0, 0, plan.length)
  for (const window of plan) {
    const { windowResult, outOfSampleResult } = await runWalkForwardWindow(
      candles,
      window,
      paramRanges,
      backtest,
      signal,
    )
    windows.push(windowResult)
    parts.push(outOfSampleResult)
    onProgress?.(Math.round((windows.length / plan.length) * 100), windows.length, plan.length)
  }

  const aggregatedEquity = joinEquity(parts)
  const trades = parts.flatMap((part) => part.trades)
  const unseenCandles = sliceBars(candles, plan[0]!.outOfSampleStart, candles.length)
  return {
    windows,
    aggregatedOOSMetrics: computeAggregatedMetrics(trades, aggregatedEquity, unseenCandles, parts[0]!.config),
    aggregatedEquity,
    avgSharpeDecay: computeAverageSharpeDecay(windows),
    consistencyScore: computeConsistencyScore(windows),
    paramStability: computeParamStability(windows),
    efficiencyRatio: computeEfficiency(windows),
    config,
  }
}

export function normalizeWalkForwardOptions(options: Partial<WalkForwardOptions>): WalkForwardOptions {
  return {
    optimizeTarget: 'sharpe',
    paramRanges: [],
    ...options,
    ...normalizeWindowOptions(options),
  }
}

/** A range without a positive step, or whose maximum is below its minimum, is not varied. */
export function buildParamGrid(ranges: readonly ParamRange[]): ParamCombination[] {
  if (ranges.length > MAX_SWEPT_INPUTS)
    throw new Error(t('sweepUi.backtest.wfParamCountLimit', { max: MAX_SWEPT_INPUTS }))
  const endless = ranges.find(({ min, max, step }) => ![min, max, step].every(Number.isFinite))
  if (endless) throw new Error(t('sweepUi.backtest.wfParamFiniteRequired', { name: endless.name }))
  const varied = ranges.filter(({ min, max, step }) => step > 0 && max >= min)
  if (varied.reduce((product, range) => product * countValues(range), 1) > MAX_COMBINATIONS) {
    throw new Error(t('sweepUi.backtest.wfCombinationLimit', { max: MAX_COMBINATIONS }))
  }
  return combine(varied.map((range) => [range.name, listValues(range)])).map((params) => ({ params }))
}

export async function runWalkForwardWindow(
  candles: BarColumns,
  window: WalkForwardWindow,
  ranges: readonly ParamRange[],
  backtest: BacktestSlice,
  signal?: AbortSignal,
) {
  const { bestParams, inSampleResult } = await searchInSample(candles, window, ranges, backtest, signal)
  const unseenCandles = sliceBars(candles, window.outOfSampleStart, window.outOfSampleEnd + 1)
  signal?.throwIfAborted()
  const outOfSampleResult = bestParams
    ? await backtest(unseenCandles, bestParams).catch((error: unknown) => {
        signal?.throwIfAborted()
        throw new Error(
          t('sweepUi.backtest.wfWindowOosFailed', { index: window.windowIndex + 1, message: messageOf(error) }),
        )
      })
    : resultAtRest(unseenCandles, inSampleResult.config)
  const inSampleMetrics = inSampleResult.metrics
  const outOfSampleMetrics = outOfSampleResult.metrics
  const windowResult: WalkForwardWindowResult = {
    window,
    bestParams,
    inSampleMetrics,
    outOfSampleMetrics,
    inSampleTrades: inSampleResult.trades.length,
    outOfSampleTrades: outOfSampleResult.trades.length,
    sharpDecay: computeDecay(inSampleMetrics.sharpeRatio, outOfSampleMetrics.sharpeRatio),
    // For each bar, since the in-sample part is the longer one and would earn more at the same pace.
    returnDecay: computeDecay(
      inSampleMetrics.totalReturnPct / inSampleBarCount(window),
      outOfSampleMetrics.totalReturnPct / outOfSampleBarCount(window),
    ),
  }
  return { outOfSampleResult, windowResult }
}

/** Failed runs are tolerated as long as one succeeds. If none of the others may win, nothing is traded. */
async function searchInSample(
  candles: BarColumns,
  window: WalkForwardWindow,
  ranges: readonly ParamRange[],
  backtest: BacktestSlice,
  signal?: AbortSignal,
) {
  const seenCandles = sliceBars(candles, window.inSampleStart, window.inSampleEnd + 1)
  const grid = buildParamGrid(ranges)
  let best: { bestParams: ParamValues; inSampleResult: SliceResult } | undefined
  let config: SliceResult['config'] | undefined
  let message = ''
  for (const { params } of grid) {
    signal?.throwIfAborted()
    try {
      const inSampleResult = await backtest(seenCandles, params)
      const { metrics } = inSampleResult
      config = inSampleResult.config
      if (mayWin(metrics) && (!best || isBetterRun(metrics, best.inSampleResult.metrics))) {
        best = { bestParams: params, inSampleResult }
      }
    } catch (error) {
      signal?.throwIfAborted()
      message = messageOf(error)
    }
  }
  if (best) return best
  if (config) return { bestParams: undefined, inSampleResult: resultAtRest(seenCandles, config) }
  const lastError = message && t('sweepUi.backtest.wfLastError', { message })
  const total = grid.length
  throw new Error(
    t('sweepUi.backtest.wfWindowScanFailed', { index: window.windowIndex + 1, failed: total, total, lastError }),
  )
}

/** What an account has that trades nothing on these bars. */
function resultAtRest(candles: BarColumns, config: SliceResult['config']): SliceResult {
  const equity = new Float64Array(candles.length).fill(config.initialCapital)
  return { config, trades: [], equity, metrics: computeAggregatedMetrics([], equity, candles, config) }
}

/** Every part was run from the initial capital, so each is shifted by the profit of the parts before it. */
function joinEquity(parts: readonly SliceResult[]): number[] {
  let profit = 0
  return parts.flatMap(({ equity, metrics }) => {
    const shifted = Array.from(equity, (value) => value + profit)
    profit += metrics.totalReturn
    return shifted
  })
}
