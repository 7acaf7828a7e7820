import type { PageText } from '#app/i18n/i18n.ts'
import type { PriceAdjustment } from '#market-data/bars/pages/CandleRequest.ts'
import type { BacktestSeriesMeta } from '#market-data/facade/fetchBacktestCandles.ts'
import { sliceBars, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { BacktestRange } from '#pine/backtest/BacktestConfig.ts'
import type { KlineAdjust } from '#state/preferences/useChartPreferencesStore.ts'

/** A line for the studio's console. */
export interface RunLogLine {
  level: 'info' | 'warn' | 'error' | 'success'
  message: PageText
}

/** Something that makes a report less trustworthy than it looks. */
export interface RunNotice {
  kind:
    | 'lookahead'
    | 'capitalLost'
    | 'engineWarning'
    | 'historyTruncated'
    | 'repairedBars'
    | 'chartFallback'
    | 'seriesQuality'
    | 'otherSymbols'
    | 'lowerTimeframe'
    | 'unsupportedParams'
  message: PageText
}

export const SERIES_STATUS_FIELDS = [
  'includesSessionData',
  'seriesRevision',
  'asOfMs',
  'seriesQuality',
  'completeThrough',
  'degradedReason',
  'backfillTriggered',
  'backfillState',
  'backfillScope',
  'backfillReason',
  'retryAfterMs',
] as const

/** Where the bars of a run came from. Dates are "YYYY-MM-DD" in the instrument's zone. */
export interface ScriptRunDataMeta extends Pick<BacktestSeriesMeta, (typeof SERIES_STATUS_FIELDS)[number]> {
  /** The data service's history, or the chart's own bars where that could not be had. */
  mode: 'chart_snapshot_extended' | 'fallback_chart'
  dataSourceLabel: PageText
  dataPlane?: 'backtest_closed'
  adjustment?: PriceAdjustment
  adjustDegraded?: boolean
  usedFallback: boolean
  usedChartSnapshotOnly: boolean
  historyExtended: boolean
  containsRealtimeTail: boolean
  realtimeTailRemoved: boolean
  historyTruncated?: boolean
  requestedCountBack?: number
  hasMoreHistory?: boolean
  loadedBarCount: number
  effectiveTimeframe?: string
  effectiveStartDate?: string
  effectiveEndDate?: string
  requestedRange?: BacktestRange
  requestedStartDate?: string
  requestedEndDate?: string
  /** In a replay, the date of the last revealed bar. */
  replayDate?: string
  /** "clamped": the bars cover less than the dates that were asked for. */
  rangeResolution?: 'exact' | 'clamped'
}

/** Closed and repaired bars, ready for any number of backtests. */
export interface RunBars {
  symbol: StockInfo
  timeframe: string
  /** Other symbols and lower timeframes are loaded on the same scale. */
  adjustment: KlineAdjust
  /** The warm-up, and then the window. */
  candles: BarColumns
  /** The script sees these first bars, but can't trade on them. */
  warmupCount: number
  dataMeta: ScriptRunDataMeta
  notices: RunNotice[]
}

/** The bars that are traded and reported. */
export function windowCandlesOf({ candles, warmupCount }: RunBars): BarColumns {
  return sliceBars(candles, warmupCount, candles.length)
}

/** A row without a message gives no notice. */
export function noticesOf(rows: [RunNotice['kind'], PageText | false | undefined][]): RunNotice[] {
  return rows.flatMap(([kind, message]) => (message ? { kind, message } : []))
}
