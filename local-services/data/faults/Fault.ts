import type { Prices } from '#local-services/market/readings/MarketBar.ts'
import type { BarInterval } from '#packages/core/wire/bars.ts'
import type { FreshnessState } from '#packages/core/wire/stream.ts'

/** The identifier as the client writes it. */
export interface SeriesName {
  instrumentId: string
  interval: BarInterval
}

export const SERIES_CONDITIONS = ['warming', 'partial', 'stale', 'adjustmentDegraded'] as const
export type SeriesCondition = (typeof SERIES_CONDITIONS)[number]

/** A fault that ends by itself after this many reads, requests, events or connections. */
interface Counted {
  times?: number
}

/** A fault that stays in force until it is lifted. */
export type LastingFault =
  | ({ kind: 'missingFromHttp'; startsMs: number[] } & SeriesName & Counted)
  | ({ kind: 'missingFromStream'; startsMs: number[] } & SeriesName)
  | ({ kind: 'series'; condition: SeriesCondition } & SeriesName & Counted)
  /** A closed bar. It is streamed at once; other intervals stay as they were. */
  | ({ kind: 'correctedBar'; startMs: number; prices: Partial<Prices> } & SeriesName)
  | ({ kind: 'sequences'; mode: 'repeated' | 'lowered' } & Counted)
  | ({ kind: 'noConnectedFrame' } & Counted)
  /** The stream sends nothing, not even heartbeats. The missed events follow when the fault is lifted. */
  | { kind: 'silence' }
  | { kind: 'streamLimit'; max: number }
  | { kind: 'instrumentLimit'; max: number }
  /** This state is reported on the stream and by the readiness probe. */
  | { kind: 'status'; state: Exclude<FreshnessState, 'live'> }
  /** Without a status, the route answers as usual after the delay. */
  | ({
      kind: 'route'
      path: string
      status?: number
      code?: string
      retryAfterSeconds?: number
      delayMs?: number
    } & Counted)

/** Happens once, to the streams that are open. */
type PassingFault =
  | ({ kind: 'invalidatedBar'; startMs: number } & SeriesName)
  | { kind: 'resync'; shards?: number[]; instrumentId?: string; restart?: boolean }
  | { kind: 'errorFrame'; code: string; retryAfterMs?: number; action?: 'resubscribe' }
  | { kind: 'cut' }

export type Fault = LastingFault | PassingFault

export function isOfSeries(series: SeriesName): (fault: SeriesName) => boolean {
  return ({ instrumentId, interval }) => instrumentId === series.instrumentId && interval === series.interval
}
