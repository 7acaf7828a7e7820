import type { PriceAdjustment } from '#market-data/bars/pages/CandleRequest.ts'
import { seriesOf } from '#market-data/bars/Series.ts'
import { backtestMetaOf } from '#market-data/facade/fetchBacktestCandles.ts'
import { sliceBars, toBarColumns, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { marketTimeZone } from '#packages/core/markets/zones/marketTimeZone.ts'
import { lastIndexWhere } from '#packages/core/math/lastIndexWhere.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'
import { awaitReturn, type AwaitedReturn } from '#services/http/reachability.ts'
import { assessSeriesQuality } from '#scripts/run/bars/assessSeriesQuality.ts'
import { fetchBacktestCandlesCached } from '#scripts/run/bars/backtestCandleCache.ts'
import { closeTimesOf, type SeriesOf } from '#scripts/run/bars/barDates.ts'
import { sanitizeBacktestCandles } from '#scripts/run/bars/sanitizeBacktestCandles.ts'

/**
 * A failure is kept as long as a success, or an active script would ask a failing service again on every tick. Only when
 * a service is back, what has failed is asked for anew.
 */
const PREFETCH_LIFETIME_MS = 60_000
const MAX_PREFETCHES = 160

/** The bars on which a script runs. Their columns must not change while its requests load. */
export interface RunSeries extends SeriesOf {
  adjustment: PriceAdjustment
  candles: BarColumns
}

interface WantedSeries extends SeriesOf {
  /** The series begins here, or with the oldest bar there is. */
  startTime: number
  /** It is the run's own instrument, whose later bars the run has itself. */
  isContinuedByRun?: boolean
}

interface Prefetch {
  startedAt: number
  pending: ReturnType<typeof prefetch>
  /** It has ended, and nothing speaks against its bars. */
  isSound: boolean
  hasFailed: boolean
  serviceReturn: AwaitedReturn
}

const prefetches = new LruMap<string, Prefetch>(MAX_PREFETCHES)
onStartFresh(() => prefetches.clear())

/**
 * The bars of another symbol or timeframe that go with a run's, none of which closes after the run's last. The many runs
 * of a sweep and the ticks of an active script share one fetch, even of bars that the backtest cache doesn't keep.
 */
export async function fetchRequestedSeries(wanted: WantedSeries, run: RunSeries) {
  const { startTime, isContinuedByRun } = wanted
  const lastTime = run.candles.time.at(-1)!
  const endTime = closeTimesOf(run)(lastTime)
  const closeTimeOf = closeTimesOf(wanted)
  const now = Date.now()
  const series = seriesOf(wanted.symbol, wanted.timeframe, { adjust: run.adjustment }).requestKey
  // A payout changes all adjusted prices before it, and with them the run's.
  const key = [series, startTime, isContinuedByRun && run.candles.open[0]].join('|')
  // A fetch from before the run's newest closed bar lacks the bars that closed with it.
  const oldestUsable = Math.max(now - PREFETCH_LIFETIME_MS, Math.min(endTime <= now ? endTime : lastTime, now))
  let entry = prefetches.get(key)
  const isOutdated = ({ startedAt, isSound }: Prefetch) => {
    if (!isContinuedByRun || !isSound) return startedAt < oldestUsable
    return wanted.timeframe !== run.timeframe && closeTimeOf(startedAt) <= now
  }
  if (!entry || isOutdated(entry) || (entry.hasFailed && entry.serviceReturn.hasCome())) {
    entry = startPrefetch(() => prefetch(wanted, run.adjustment), entry)
    prefetches.set(key, entry)
  }

  const { all, meta } = await entry.pending
  const start = lastIndexWhere(all.length, (index) => all.time[index]! < startTime) + 1
  const end = lastIndexWhere(all.length, (index) => closeTimeOf(all.time[index]!) <= endTime) + 1
  const bars = sliceBars(all, start, Math.max(start, end))
  return {
    bars,
    quality: assessSeriesQuality(meta, bars.time.at(-1), marketTimeZone(wanted.symbol)),
    /** The series has older bars that the run would need. */
    isCutShort: !!meta?.truncated && !meta.reachedOldestBar,
  }
}

function startPrefetch(read: () => Prefetch['pending'], before?: Prefetch): Prefetch {
  const serviceReturn = awaitReturn(before?.hasFailed ? before.serviceReturn : undefined)
  const started = { startedAt: Date.now(), pending: read(), isSound: false, hasFailed: false, serviceReturn }
  started.pending.then(
    ({ meta }) => (started.isSound = !assessSeriesQuality(meta).warning),
    () => (started.hasFailed = true),
  )
  return started
}

async function prefetch({ symbol, timeframe, startTime }: WantedSeries, adjust: PriceAdjustment) {
  // The start alone tells how much is read. Of minutes, the usual count would take a second page.
  const candles = await fetchBacktestCandlesCached({
    symbol,
    timeframe,
    adjust,
    // A start before 1970 means the oldest bar there is, and would be taken for none.
    targetStartTime: Math.max(1, startTime),
    countBack: 1,
  })
  return { all: toBarColumns(sanitizeBacktestCandles(candles).candles), meta: backtestMetaOf(candles) }
}
