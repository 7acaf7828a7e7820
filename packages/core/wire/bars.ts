import type { CandleFactState } from '#packages/core/bars/Candle.ts'

export const BAR_INTERVALS = [
  '1m',
  '5m',
  '15m',
  '30m',
  '1h',
  '2h',
  '4h',
  '6h',
  '8h',
  '12h',
  '1d',
  '1w',
  '1mo',
  '1q',
  '1y',
] as const
export type BarInterval = (typeof BAR_INTERVALS)[number]

/** What a viewer without a token may read. */
export const ANONYMOUS_INTERVALS: readonly BarInterval[] = ['1d', '1w']

/** The limit includes the forming bar. */
export const MAX_BARS_PER_PAGE = 5000

export const ADJUSTMENTS = ['qfq', 'hfq', 'raw'] as const
export const BAR_STATES = [
  'forming',
  'provisional',
  'final',
  'corrected',
  'rejected',
] as const satisfies CandleFactState[]
export const READINESS_VALUES = ['ready', 'warming', 'stale', 'unavailable'] as const
export const QUALITIES = ['complete', 'partial', 'unspecified', 'warming', 'stale', 'rejected'] as const
export const TAIL_STATES = ['current', 'lagging'] as const
export const AUTHORITY_STATES = ['authoritative', 'provisional'] as const
export const MARKET_STATES = ['open', 'closed', 'suspended'] as const
/** "shallow" and "empty" say that history is still loading; a young listing is "complete". */
export const HISTORY_STATES = ['complete', 'shallow', 'empty'] as const
export const BACKFILL_SCOPES = ['none', 'tail', 'history_prefix'] as const
export const BACKFILL_STATES = [
  'not_needed',
  'queued',
  'in_progress',
  'rate_limited',
  'upstream_incomplete',
  'failed',
  'unavailable',
  'unsupported',
  'completed',
] as const

export type Adjustment = (typeof ADJUSTMENTS)[number]
export type Readiness = (typeof READINESS_VALUES)[number]
export type Quality = (typeof QUALITIES)[number]
export type MarketState = (typeof MARKET_STATES)[number]

export interface BarV3 {
  instrument_id: string
  interval_code: BarInterval
  start_ms: number
  /** Exclusive. For a day or longer, the close of its last session. */
  end_ms: number
  open: number
  high: number
  low: number
  close: number
  volume: number
  turnover: number
  open_interest: number | null
  settle: number | null
  /** Of an unadjusted bar that begins an ex-dividend day: the last close, lowered by what was paid out. */
  previous_close?: number
  /** Of the first daily bar after a main contract has changed: the settlement before it of the new contract. */
  previous_settlement?: number
  /** What the traded prices were multiplied by. Only back-adjusted bars have it; without it, the factor is 1. */
  adjustment_factor?: number
  state: CandleFactState
  /** The revision is at least 1, and is the same over HTTP and the stream. */
  revision: number
  origin: string
  quality: Quality
  updated_at: number
  lineage_id?: string
}

export interface SeriesV3 {
  instrument_id: string
  interval_code: BarInterval
  prepost: boolean
  adjustment: Adjustment
  /** Raw prices were sent in place of the adjusted ones asked for. */
  adjustment_degraded: boolean
  /** Rises when a closed bar changes, not when one is added. */
  revision: number
  quality: Quality
  complete_through_ms: number
  expected_complete_through_ms: number
  /** 0 while no bar is forming. */
  expected_forming_start_ms: number
  tail_lag_bars: number
  tail_state: (typeof TAIL_STATES)[number]
  authority_state?: (typeof AUTHORITY_STATES)[number]
  market_state: MarketState
  tail_reason: string
  history_state: (typeof HISTORY_STATES)[number]
  has_more: boolean
  /** The `before_ms` of the next older page; null when there is none. */
  next_before_ms: number | null
}

export interface BackfillV3 {
  state: (typeof BACKFILL_STATES)[number]
  scope: (typeof BACKFILL_SCOPES)[number]
  reason?: string
  retry_after_ms?: number
}

export interface BarsResponseV3 {
  api_version: 'v3'
  as_of_ms: number
  readiness: Readiness
  series: SeriesV3
  /** Oldest first. Only the last can be forming. */
  bars: BarV3[]
  backfill?: BackfillV3
}

export function isBarInterval(value: unknown): value is BarInterval {
  return (BAR_INTERVALS as readonly unknown[]).includes(value)
}
