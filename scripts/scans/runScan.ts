// Backtests each strategy on each stock, for both scans. Nothing stops it but the signal: whatever gets no row is
// named among the omissions. The backtest is the studio's own, so a row that is opened there shows the same figures.
import { instrumentDisplayName } from '#market-data/instruments/instrumentNames.ts'
import { sliceBars, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { lastIndexWhere } from '#packages/core/math/lastIndexWhere.ts'
import { normalizeBacktestWindow, rangeStartBefore } from '#pine/backtest/backtestRanges.ts'
import { adjustBacktestRequestForMarket } from '#scripts/backtest/marketRules.ts'
import type { BacktestReport, BacktestSettings } from '#scripts/run/BacktestReport.ts'
import { closeTimesOf, dateOfBar } from '#scripts/run/bars/barDates.ts'
import { loadRunBars } from '#scripts/run/loadRunBars.ts'
import { runBacktest } from '#scripts/run/runBacktest.ts'
import type { RunBars } from '#scripts/run/RunBars.ts'
import { clipCandlesToBacktestRange } from '#scripts/runtime/output/clipCandlesToBacktestRange.ts'
import { runBacktestBatch } from '#scripts/runtime/runBacktestBatch.ts'
import type { KlineAdjust } from '#state/preferences/useChartPreferencesStore.ts'
import type { ScanStrategy, ScanWindow } from './scanChoices.ts'
import {
  fingerprintStrategyCode,
  type RankedNotice,
  type ScanAccount,
  type ScanFigures,
  type ScannedSpan,
  type ScanOmission,
} from './scanResults.ts'

const MIN_SCAN_BARS = 50
const PROFIT_FACTOR_WITHOUT_LOSS = 99
/** The other refusals of a load are told in the data service's own words. */
const NOTICE_BY_REFUSAL = new Map<string, RankedNotice>([
  ['blocked', 'seriesQuality'],
  ['truncated', 'historyTruncated'],
])

interface ScanBars {
  ok: true
  bars: RunBars
  span: ScannedSpan
}

export type ScanBarsOutcome =
  | ScanBars
  | { ok: false; reason: 'fetchFailed'; message?: string; notice?: RankedNotice }
  | { ok: false; reason: 'tooFewBars'; isRangeTooShort: boolean }

export interface ScanRow {
  stock: StockInfo
  strategy: ScanStrategy
  figures: ScanFigures
  scanned: ScanBars
}

interface ScanRequest {
  stocks: readonly StockInfo[]
  strategies: readonly ScanStrategy[]
  settings: BacktestSettings
  /** Is called once for each stock, when its turn comes. */
  loadBars: (stock: StockInfo) => Promise<ScanBarsOutcome>
  signal: AbortSignal
  /** 0 to 100. */
  onProgress: (percent: number) => void
}

/** Rows and omissions stand in the order of the request, however the workers finished. */
export async function runScan(request: ScanRequest): Promise<ScanAccount & { rows: ScanRow[] }> {
  const { stocks, strategies, settings, signal } = request
  const loads = new Map<StockInfo, Promise<ScanBarsOutcome>>()
  const items = stocks.flatMap((stock) => strategies.map((strategy) => ({ stock, strategy })))
  const rows: ScanRow[] = []
  const omissions: ScanOmission[] = []
  const omittedStocks = new Set<StockInfo>()
  let done = 0

  async function run({ stock, strategy }: (typeof items)[number]): Promise<ScanRow | ScanOmission> {
    if (!loads.has(stock)) loads.set(stock, request.loadBars(stock))
    const scanned = await loads.get(stock)!
    if (!scanned.ok) {
      const { reason } = scanned
      return reason === 'fetchFailed' ? { reason, message: scanned.message, notice: scanned.notice } : { reason }
    }

    const outcome = await runBacktest({ code: strategy.code, bars: scanned.bars, settings, signal })
    if (!outcome.ok) return { reason: 'scriptError', strategyTitle: strategy.title, message: outcome.message }
    if (outcome.report.metrics.totalTrades === 0)
      return { reason: 'noSignal', strategyTitle: strategy.title, refusal: mainRefusalOf(outcome.report) }
    return { stock, strategy, scanned, figures: figuresOf(outcome.report, strategy, scanned.bars, settings) }
  }

  await runBacktestBatch({
    items,
    run,
    signal,
    onResult(outcome, { stock, strategy }, index) {
      request.onProgress(Math.round((++done / items.length) * 100))
      const result: ScanRow | ScanOmission = outcome.ok
        ? outcome.value
        : { reason: 'scriptError', strategyTitle: strategy.title, message: outcome.message }
      if ('figures' in result) rows[index] = result
      else if (!omittedStocks.has(stock)) {
        const { id: strategyId } = strategy
        const named = result.strategyTitle === undefined ? result : { ...result, strategyId }
        omissions[index] = { ...named, stock, stockName: instrumentDisplayName(stock) }
        if (result.strategyTitle === undefined) omittedStocks.add(stock)
      }
    },
  })
  return {
    rows: rows.filter(Boolean),
    omissions: omissions.filter(Boolean),
    stoppedEarly: done < items.length ? { done, total: items.length } : undefined,
    explicitFields: settings.explicitFields ?? [],
  }
}

interface ScanBarsOptions {
  replayCutoff: number | undefined
  /** Without it, the workspace's. A scan of several stocks gives all the same, or a change would part them. */
  adjustment?: KlineAdjust
  signal: AbortSignal
}

/** Fresh bars of the window alone: a scan starts without warm-up. In a replay, none of them closes after `replayCutoff`. */
export async function loadScanBars(
  symbol: StockInfo,
  window: ScanWindow,
  { replayCutoff, adjustment, signal }: ScanBarsOptions,
): Promise<ScanBarsOutcome> {
  const request = { symbol, timeframe: window.timeFrame, tradeDirection: 'both', backtestConfig: {} } as const
  const { timeframe } = adjustBacktestRequestForMarket(request)
  const dates = normalizeBacktestWindow(timeframe, window.range, window.customStartDate, window.customEndDate, symbol)
  const loaded = await loadRunBars({
    symbol,
    timeframe,
    window: dates,
    lastBarTime: replayCutoff,
    adjustment,
    forceRefresh: true,
    signal,
  })
  if (!loaded.ok && loaded.reason === 'noBars') return { ok: false, reason: 'tooFewBars', isRangeTooShort: false }
  if (!loaded.ok) {
    const notice = NOTICE_BY_REFUSAL.get(loaded.reason)
    return { ok: false, reason: 'fetchFailed', ...(notice ? { notice } : { message: loaded.message }) }
  }

  const closed = candlesClosedBy(loaded.bars, replayCutoff ?? Infinity)
  const candles = sliceCandlesToRange(closed, window, symbol)
  if (candles.length < MIN_SCAN_BARS)
    return { ok: false, reason: 'tooFewBars', isRangeTooShort: closed.length >= MIN_SCAN_BARS }

  const [actualStartMS, actualEndMS] = [candles.time[0]!, candles.time.at(-1)!]
  const dateOf = (time: number) => dateOfBar(loaded.bars, time)
  const span = {
    actualStartMS,
    actualEndMS,
    actualStartDate: dateOf(actualStartMS),
    actualEndDate: dateOf(actualEndMS),
  }
  return { ok: true, bars: { ...loaded.bars, candles, warmupCount: 0 }, span }
}

/** A bar of a longer timeframe, or of another market, may have begun before the replay's moment and end after it. */
function candlesClosedBy(bars: RunBars, time: number): BarColumns {
  const { candles } = bars
  const closeTimeOf = closeTimesOf(bars)
  return sliceBars(candles, 0, lastIndexWhere(candles.length, (index) => closeTimeOf(candles.time[index]!) <= time) + 1)
}

/** A preset counts back from the last bar. Custom dates are the instrument's, and only daily bars offer them. */
export function sliceCandlesToRange(candles: BarColumns, window: ScanWindow, symbol: StockInfo): BarColumns {
  const { range, customStartDate: startDate, customEndDate: endDate, timeFrame: timeframe } = window
  if (range === 'all' || candles.length === 0) return candles
  if (range === 'custom') {
    const { btCandles, clamped } = clipCandlesToBacktestRange({ candles, startDate, endDate, symbol, timeframe })
    return clamped ? sliceBars(candles, 0, 0) : btCandles
  }
  const startMs = rangeStartBefore(range, candles.time.at(-1)!, symbol)
  return sliceBars(
    candles,
    candles.time.findIndex((time) => time >= startMs),
    candles.length,
  )
}

/** A strategy without trades may have had signals all along, and too little money for one lot. */
function mainRefusalOf({ interactionStats: { entryRejectReasons: counts } }: BacktestReport): ScanOmission['refusal'] {
  const reasons = Object.keys(counts) as (keyof typeof counts)[]
  const main = reasons.reduce((most, reason) => (counts[reason] > counts[most] ? reason : most))
  return counts[main] > 0 ? main : undefined
}

function figuresOf(
  report: BacktestReport,
  strategy: ScanStrategy,
  bars: RunBars,
  settings: BacktestSettings,
): ScanFigures {
  const { totalReturn, totalReturnPct, winRate, totalTrades, maxDrawdownPct, sharpeRatio, profitFactor } =
    report.metrics
  const { positionSizePct, lotSize, marketSimMode } = report.config
  return {
    totalReturn,
    totalReturnPct,
    winRate,
    trades: totalTrades,
    maxDrawdownPct,
    sharpeRatio,
    profitFactor: Number.isFinite(profitFactor) ? profitFactor : PROFIT_FACTOR_WITHOUT_LOSS,
    // The rest of the report's settings came from the script or the instrument, and must not stick to the user's.
    backtestConfig: { ...settings.backtestConfig, positionSizePct, lotSize, marketSimMode },
    adjustment: bars.adjustment,
    strategyCodeFingerprint: fingerprintStrategyCode(strategy),
    hasUnsafeLookahead: report.hasUnsafeLookahead,
    notices: [...new Set(report.notices.map(({ kind }) => kind))].filter((kind) => kind !== 'lookahead'),
  }
}
