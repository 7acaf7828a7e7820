// The window events by which a chart tells the data runtime about its bars. Each names the instrument by its qualified
// code, because a bare code is ambiguous: 000001 is both a stock and an index.
import { dispatchWindowEvent } from '#market-data/live/liveEvents.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'

/** Its detail is a `KlineGapEvent`. */
export const BAR_GAP_EVENT = 'kestrune:kline-gap'
/** Its detail is an `AuthoritativeKlineRefreshEvent`. */
export const AUTHORITATIVE_REFRESH_EVENT = 'kestrune:authoritative-kline-refresh'
/** Its detail is a `StreamBarEvent`. */
export const STREAM_BAR_EVENT = 'kestrune:stream-bar'

export const AUTHORITATIVE_REFRESH_REASONS = [
  'server-derived-period',
  'provider-correction',
  'outlier-frame-rejected',
  'adjustment-reconcile',
  'calendar-reconcile',
] as const

/** One chart and the series that it shows. */
export interface ChartDataItem {
  chartId: string
  symbol: StockInfo
  timeframe: string
}

export interface ChartEventTarget {
  chartId: string
  /** The `toQualifiedCode` of the instrument. */
  symbol: string
  timeframe: string
}

/** The times of the two bars between which others are missing. */
export interface BarGap {
  previousBarTime: number
  receivedBarTime: number
}

type GapFinding = BarGap &
  ({ reason: 'bar-time' } | { reason: 'series-audit'; streamId: 'series-audit'; gapBars: number; detectedAt: number })

interface RefreshRequest {
  reason: (typeof AUTHORITATIVE_REFRESH_REASONS)[number]
  /** The start of the bar in doubt, where it is known. The refresh then reaches back to it. */
  barTime?: number | undefined
}

/** Bars are missing. Only bar times can tell that: the stream's sequence numbers are shared by many instruments. */
export type KlineGapEvent = ChartEventTarget & GapFinding
/** The chart's newest bars must be read again from the service. */
export type AuthoritativeKlineRefreshEvent = ChartEventTarget & RefreshRequest
/** A bar from the stream has reached the chart. While these keep coming, the chart is not refreshed by the timer. */
export type StreamBarEvent = ChartEventTarget

export function announceBarGap(chart: ChartDataItem, finding: GapFinding): void {
  dispatchWindowEvent<KlineGapEvent>(BAR_GAP_EVENT, { ...targetOf(chart), ...finding })
}

export function requestAuthoritativeRefresh(chart: ChartDataItem, request: RefreshRequest): void {
  dispatchWindowEvent<AuthoritativeKlineRefreshEvent>(AUTHORITATIVE_REFRESH_EVENT, { ...targetOf(chart), ...request })
}

export function announceStreamBar(chart: ChartDataItem): void {
  dispatchWindowEvent<StreamBarEvent>(STREAM_BAR_EVENT, targetOf(chart))
}

function targetOf({ chartId, symbol, timeframe }: ChartDataItem): ChartEventTarget {
  return { chartId, symbol: toQualifiedCode(symbol), timeframe }
}
