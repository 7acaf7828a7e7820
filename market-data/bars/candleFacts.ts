// The rules over a candle's fact fields: whether it may be used, which of two facts about one bar wins, and how bars
// from any source become one clean series.
import type { Candle } from '#packages/core/bars/Candle.ts'
import { validateOhlcBar } from '#packages/core/markets/validateOhlcBar.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'

const PLAIN_FIELDS = ['time', 'open', 'high', 'low', 'close', 'volume'] as const
const OPTIONAL_NUMBERS = [
  'turnover',
  'oi',
  'settle',
  'prevClose',
  'prevSettle',
  'adjustmentFactor',
  '_quoteTimestamp',
  '_factRevision',
  '_factUpdatedAt',
] as const
const OPTIONAL_TEXTS = ['_factState', '_factOrigin', '_factPlane', '_factLineageId'] as const

type SanitizeOptions = NonNullable<Parameters<typeof validateOhlcBar>[1]> & { enabled: boolean }

interface SanitizedBars {
  bars: Candle[]
  stats: { total: number; dropped: number; corrected: 0 }
}

interface PreservedTail {
  candles: Candle[]
  preserved: boolean
  reason: 'newer_time' | 'newer_quote' | null
}

/** A live bar must also say which span it covers and where it comes from, or it could not be matched with its updates. */
export function isUsableCandleFact(candle: Candle | null | undefined): candle is Candle {
  if (!hasFigures(candle) || candle._factState === 'rejected') return false
  if (candle._factPlane !== 'hot') return true
  const { time, startTime = NaN, endTime = NaN, timeLabel } = candle
  const hasSpan = startTime > 0 && endTime > startTime && Number.isFinite(endTime)
  const isLabelled = timeLabel === 'open' ? time === startTime : timeLabel !== 'close' || time === endTime
  return hasSpan && isLabelled && Boolean(candle._factState) && trimmedText(candle._factOrigin) !== ''
}

/** The higher revision wins, then the later quote time, then the later update. A tie goes to `incoming`. */
export function mergeCandleFact(stored: Candle, incoming: Candle): Candle {
  const lead =
    (incoming._factRevision ?? 0) - (stored._factRevision ?? 0) ||
    (incoming._quoteTimestamp ?? 0) - (stored._quoteTimestamp ?? 0) ||
    (incoming._factUpdatedAt ?? 0) - (stored._factUpdatedAt ?? 0)
  return lead < 0 ? stored : incoming
}

/** Collects facts about the bars of one series, and keeps the winning fact of each bar. */
export class CandleFactStore {
  private readonly byTime = new Map<number, Candle>()

  constructor(candles: readonly Candle[] = []) {
    this.upsert(candles)
  }

  upsert(candles: readonly Candle[]): this {
    for (const candle of candles) {
      if (!hasFigures(candle)) continue
      const stored = this.byTime.get(candle.time)
      this.byTime.set(candle.time, stored ? mergeCandleFact(stored, candle) : candle)
    }
    return this
  }

  /** Removes the bars from `fromMs` up to, not including, `toMs`. */
  invalidate(fromMs: number, toMs: number): this {
    for (const time of this.byTime.keys()) if (time >= fromMs && time < toMs) this.byTime.delete(time)
    return this
  }

  /** Returns the bars, oldest first. */
  materialize(): Candle[] {
    return [...this.byTime.values()].sort((a, b) => a.time - b.time)
  }
}

export function isSameCandle(a: Candle | null | undefined, b: Candle | null | undefined): boolean {
  if (!a || !b) return false
  return (
    PLAIN_FIELDS.every((field) => a[field] === b[field]) &&
    OPTIONAL_NUMBERS.every((field) => (a[field] ?? 0) === (b[field] ?? 0)) &&
    OPTIONAL_TEXTS.every((field) => (a[field] ?? null) === (b[field] ?? null)) &&
    Boolean(a._degradedOhlc) === Boolean(b._degradedOhlc)
  )
}

/** Drops the bars that `validateOhlcBar` refuses. Nothing is repaired. */
export function sanitizeBars(
  bars: Candle[],
  { enabled, kind = 'history', ...context }: SanitizeOptions,
): SanitizedBars {
  const options = { ...context, kind }
  const kept = enabled ? bars.filter((bar) => validateOhlcBar(bar, options).bar) : bars
  return { bars: kept, stats: { total: bars.length, dropped: bars.length - kept.length, corrected: 0 } }
}

/**
 * Returns the usable bars, oldest first and each time once; of two bars with one time the later in the input stays.
 * A series that is clean already is returned as it is, so `result !== bars` tells that something was changed.
 */
export function normalizeCandleSeries(bars: Candle[], context: { symbol: string; timeframe: string }): Candle[] {
  if (!Array.isArray(bars)) return []
  const { symbol, timeframe } = context
  const usable = sanitizeBars(bars.filter(isUsableCandleFact), { enabled: true, symbol, timeframe }).bars
  if (usable.every((bar, i) => i === 0 || bar.time > usable[i - 1]!.time)) {
    return usable.length === bars.length ? bars : usable
  }
  usable.sort((a, b) => a.time - b.time)
  return usable.filter((bar, i) => bar.time !== usable[i + 1]?.time)
}

/** Keeps what a chart has learned from live updates when a fetched series turns out to be older than that. */
export function preserveNewerTail(current: readonly Candle[], fetched: Candle[]): PreservedTail {
  const [shown, last] = [current.at(-1), fetched.at(-1)]
  const untouched = { candles: fetched, preserved: false, reason: null }
  if (!shown || !last || shown.time < last.time) return untouched
  if (shown.time > last.time) {
    const candles = fetched.concat(current.slice(countBefore(current, last.time + 1)))
    return { candles, preserved: true, reason: 'newer_time' }
  }
  const hasFacts = [shown, last].some((bar) => bar._factRevision !== undefined || bar._factState !== undefined)
  if (!hasFacts && PLAIN_FIELDS.every((field) => shown[field] === last[field])) return untouched
  if (mergeCandleFact(shown, last) !== shown || isSameCandle(shown, last)) return untouched
  return { candles: fetched.with(-1, shown), preserved: true, reason: 'newer_quote' }
}

/** How many bars of a sorted series start before the time. That is also the index of the first one that does not. */
export function countBefore(series: readonly Candle[], timeMs: number): number {
  let [low, high] = [0, series.length]
  while (low < high) {
    const middle = (low + high) >> 1
    if (series[middle]!.time < timeMs) low = middle + 1
    else high = middle
  }
  return low
}

function hasFigures(candle: Candle | null | undefined): candle is Candle {
  const { isFinite } = Number
  if (!candle || !isFinite(candle.time) || candle.time <= 0) return false
  return isFinite(candle.open) && isFinite(candle.high) && isFinite(candle.low) && isFinite(candle.close)
}
