import type { Candle } from '#packages/core/bars/Candle.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { Adjustment, MarketState } from '#packages/core/wire/bars.ts'

const CHART_ID_PREFIX = 'chart-'

export const DEFAULT_TIMEFRAME = '1d'

/** "switching" waits for the first bars of another series; "refreshing" shows its bars while they are read again. */
export type ChartFreshness = 'empty' | 'switching' | 'fresh' | 'stale' | 'refreshing'
export type KlineStatus = 'ready' | 'stale_visible' | 'warming'
export type RealtimeTailUpdateKind = 'new_bar' | 'update_bar'

/** Which revision of which series the data service sent. */
export interface MarketAuthority {
  instrumentId: string
  interval: string
  requestedAdjustment: Adjustment
  effectiveAdjustment: Adjustment
  seriesRevision: number
  asOfMs: number
}

export interface ChartSessionMutation {
  mode: 'replace' | 'append' | 'patchTail' | 'prepend'
  /** Rises by one with each mutation. */
  version: number
  dataVersion: number
  requestId: number | null
  at: number
  realtimeTailUpdateKind: RealtimeTailUpdateKind | null
}

/** The series that one chart shows. */
export interface ChartSession {
  chartId: string
  symbol: StockInfo | null
  timeframe: string
  /** The canonical key and the timeframe of the loaded bars. Both are null until the first bars have been stored. */
  seriesSymbolKey: string | null
  seriesTimeframe: string | null
  /**
   * Oldest first. So that a new price costs the same however long the series is, the list is changed in place when only
   * its last bar changes or bars are added behind it; every other change makes a new list. Watch `dataVersion` to see
   * all changes, and copy the list to keep it. A bar itself is never changed.
   */
  candles: readonly Candle[]
  loading: boolean
  error: string | null
  emptyMessage: string | null
  /** The newest request. Answers to older ones are refused. */
  requestId: number
  /** Rises by one whenever the bars change. */
  dataVersion: number
  marketAuthority: MarketAuthority | null
  /** The state from the service's last response. Only the service knows of a suspension. */
  marketState: MarketState | null
  noMoreHistory: boolean
  freshness: ChartFreshness
  klineStatus: KlineStatus
  lastMutation: ChartSessionMutation | null
}

export function chartIdOf(chartIndex: number): string {
  return CHART_ID_PREFIX + chartIndex
}

export function chartIndexOf(chartId: string): number {
  return Number(chartId.slice(CHART_ID_PREFIX.length))
}

export function createEmptyChartSession(chartId: string): ChartSession {
  return {
    chartId,
    symbol: null,
    timeframe: DEFAULT_TIMEFRAME,
    seriesSymbolKey: null,
    seriesTimeframe: null,
    candles: [],
    loading: false,
    error: null,
    emptyMessage: null,
    requestId: 0,
    dataVersion: 0,
    marketAuthority: null,
    marketState: null,
    noMoreHistory: false,
    freshness: 'empty',
    klineStatus: 'warming',
    lastMutation: null,
  }
}

/** Whether the session's bars are settled enough to be described or analysed. */
export function isChartSessionReady(session: ChartSession | undefined): session is ChartSession {
  return !!session && !session.loading && session.candles.length > 0
}
