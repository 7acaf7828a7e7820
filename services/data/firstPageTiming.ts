// Measures how long a chart waits for its first bars, and where the time goes. The chart opens and closes the record;
// the layers in between find it by the instrument and add their phases. Slow and failed loads are always reported,
// the others by sample.
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { lowerText } from '#packages/core/records/trimmedText.ts'
import { trackEvent } from '#services/reporting/trackEvent.ts'

const ID_PATTERN = /^[\w.:/@()+&-]+$/
const SLOW_MS = 1500
const SAMPLING_RATE = 0.05
const MAX_DURATION_MS = 600_000
const MAX_SINCE_APP_START_MS = DAY_MS
const MAX_BARS = 100_000
const EVENT_WINDOW_MS = 60_000
const MAX_EVENTS_PER_WINDOW = 20

type Phase = 'resolveMs' | 'waitAuthMs' | 'localCacheMs' | 'networkMs' | 'commitMs' | 'mainThreadLagMs'

/** Times are those of `performance.now`. */
export interface FirstPageTiming {
  startedAt: number
  instrumentId: string
  market: string
  timeframe: string
  adjustment: string
  done: boolean
  sinceAppStartMs: number
  matchKeys: Set<string>
  phases: Partial<Record<Phase, number>>
  dataArrivedAt?: number
}

interface FirstPageOutcome {
  /** "error", or a word for how the load succeeded. */
  result: string
  source: string
  bars: number
  failureClass?: string
  mainThreadLagMs?: number
}

let active: FirstPageTiming | null = null
let eventWindow = { startedAt: -Infinity, sent: 0 }

onStartFresh(() => {
  active = null
  eventWindow = { startedAt: -Infinity, sent: 0 }
})

/** The new record replaces the active one. Returns null for a load that cannot be named in an event. */
export function startFirstPageTiming(stock: StockInfo, timeframe: string, adjustment?: string): FirstPageTiming | null {
  const qualifiedCode = toQualifiedCode(stock)
  const instrumentId = (stock.instrumentId || qualifiedCode).slice(0, 64)
  if (!ID_PATTERN.test(instrumentId) || !timeframe) return null
  const startedAt = performance.now()
  active = {
    startedAt,
    instrumentId,
    market: (stock.market || 'unknown').slice(0, 16),
    timeframe: timeframe.slice(0, 32),
    adjustment: adjustment === 'qfq' || adjustment === 'hfq' ? adjustment : 'none',
    done: false,
    sinceAppStartMs: Math.round(startedAt),
    matchKeys: new Set([stock.instrumentId, qualifiedCode, stock.code].map(lowerText).filter(Boolean)),
    phases: {},
  }
  return active
}

/** Returns the active record when one of the texts names its instrument. */
export function findFirstPageTiming(...names: (string | null | undefined)[]): FirstPageTiming | null {
  const timing = active
  return timing && names.some((name) => timing.matchKeys.has(lowerText(name))) ? timing : null
}

/** Adds the time until `work` settles to a phase of the record. */
export function timePhase<Result>(
  timing: FirstPageTiming | null,
  phase: Phase,
  work: Promise<Result>,
): Promise<Result> {
  if (!timing) return work
  const startedAt = performance.now()
  return work.finally(() => (timing.phases[phase] = (timing.phases[phase] ?? 0) + performance.now() - startedAt))
}

export function finishFirstPageTiming(timing: FirstPageTiming | null | undefined, outcome: FirstPageOutcome): void {
  if (!timing || timing.done) return
  const now = performance.now()
  if (timing.dataArrivedAt !== undefined) timing.phases.commitMs = now - timing.dataArrivedAt
  if (outcome.mainThreadLagMs !== undefined) timing.phases.mainThreadLagMs = outcome.mainThreadLagMs
  timing.done = true
  if (active === timing) active = null

  const durationMs = capped(now - timing.startedAt)
  const isNoteworthy = outcome.result === 'error' || durationMs >= SLOW_MS || Math.random() < SAMPLING_RATE
  if (isNoteworthy && admitEvent(now)) {
    void trackEvent('kline_first_page', 'performance', { durationMs, ...describe(timing, outcome) })
  }
}

function admitEvent(now: number): boolean {
  if (now - eventWindow.startedAt >= EVENT_WINDOW_MS) eventWindow = { startedAt: now, sent: 0 }
  return eventWindow.sent++ < MAX_EVENTS_PER_WINDOW
}

function describe(timing: FirstPageTiming, { result, source, bars, failureClass }: FirstPageOutcome) {
  const { instrumentId, market, timeframe, adjustment, sinceAppStartMs } = timing
  const phases = Object.entries(timing.phases).filter(([, ms]) => Number.isFinite(ms))
  return {
    instrumentId,
    market,
    timeframe,
    adjustment,
    source,
    result,
    bars: clamp(Math.round(bars) || 0, 0, MAX_BARS),
    ...(result === 'error' && { failureClass: (failureClass || 'unknown').replace(/[^\w.:-]/g, '_').slice(0, 64) }),
    ...(sinceAppStartMs > 0 && { sinceAppStartMs: Math.min(sinceAppStartMs, MAX_SINCE_APP_START_MS) }),
    ...Object.fromEntries(phases.map(([phase, ms]) => [phase, capped(ms)])),
  }
}

function capped(durationMs: number): number {
  return clamp(Math.round(durationMs), 0, MAX_DURATION_MS)
}
