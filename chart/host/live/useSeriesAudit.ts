// Looks for holes among a chart's newest bars and asks for them to be read again. All charts share one memory, so that
// a hole which the service really has is asked for a few times and then left alone.
import { useChartFeed, type HostedChart } from '#chart/host/HostedChart.ts'
import { announceBarGap, type ChartDataItem } from '#market-data/charts/chartEvents.ts'
import { isReplayChart, loadedSessionOf, seriesKeyOf, watchWorkspace } from '#market-data/charts/chartItems.ts'
import { chartSnapshotStore } from '#market-data/charts/chartSnapshotStore.ts'
import { realtimeDataManager } from '#market-data/live/realtimeDataManager.ts'
import { startVisibilityAwarePoll } from '#market-data/quotes/startVisibilityAwarePoll.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'
import { forEachLiveSeries } from './liveQuote.ts'
import { findSeriesGaps, type GapFinding } from './seriesGaps.ts'

/**
 * The first audit comes 3 seconds after the candle list was replaced, later ones once a minute. A
 * series may be asked for three times, at least 30 seconds apart.
 */
const AUDIT = {
  afterLoadMs: 3000,
  periodMs: MINUTE_MS,
  retryMs: 2000,
  maxFindings: 3,
  attemptsPerSeries: 3,
  cooldownMs: 30_000,
  /** This limit applies to all series together. */
  attemptsPerMinute: 6,
  rememberedSeries: 200,
}

/**
 * The two skipped outcomes change nothing in the series' entry, so a later audit may still ask.
 * After the exhausted budget was reported, the series stays quiet until it is found whole or its
 * entry is gone.
 */
type AuditOutcome =
  | 'clean'
  | 'already-reported'
  | 'cooldown-skipped'
  | 'budget-exhausted-reported'
  | 'global-budget-skipped'
  | 'dispatched'

interface GapReport extends ChartDataItem {
  findings: GapFinding[]
  now: number
}

const log = createLogger('SeriesAudit')

/**
 * A series that drops out of this bounded map loses its count and starts again with a full budget.
 */
const attemptsBySeries = new LruMap<string, { count: number; lastAt: number; isReported?: true }>(
  AUDIT.rememberedSeries,
)
/**
 * When the latest requests were made, across all series; times a minute old or older are filtered
 * out before the limit is checked.
 */
let recentAttemptTimes: number[] = []

onStartFresh(() => {
  attemptsBySeries.clear()
  recentAttemptTimes = []
})

export function useSeriesAudit(chart: HostedChart): void {
  useChartFeed(chart, startSeriesAudit)
}

const startSeriesAudit = (chart: HostedChart) => forEachLiveSeries(chart, (series) => scheduleAudits(chart, series))

/**
 * The answer "ran" also covers cases with nothing to audit, such as a replay or fewer than two
 * candles. The answer "blocked" means that the chart is loading or settling, and asks the caller
 * to come back.
 */
export function auditChartSeries(series: ChartDataItem): 'ran' | 'blocked' {
  const { chartId, symbol, timeframe } = series
  if (isReplayChart(chartId)) return 'ran'
  if (chartSnapshotStore.isLoading(chartId) || chartSnapshotStore.isSettling(chartId)) return 'blocked'
  const candles = loadedSessionOf(series)?.candles ?? []
  if (candles.length < 2) return 'ran'
  const findings = findSeriesGaps(symbol, timeframe, candles, AUDIT.maxFindings)
  // Empty findings are passed on too, since they are what clears the memory of a series that has
  // become whole.
  const outcome = reportSeriesGaps({ ...series, findings, now: Date.now() })
  if (outcome === 'dispatched' || outcome === 'budget-exhausted-reported') log.info(symbol.code, timeframe, outcome)
  return 'ran'
}

/**
 * The order of the checks matters: wholeness comes first so that it can reset the series, then the
 * pause, then the series' own budget, and last the shared one. An attempt is counted just before
 * it is announced, so a skipped report uses up no budget.
 */
export function reportSeriesGaps({ findings, now, ...series }: GapReport): AuditOutcome {
  const key = seriesKeyOf(series)
  const [first] = findings
  if (!first) {
    attemptsBySeries.delete(key)
    return 'clean'
  }
  // The infinite past lets a first report through the pause check.
  const attempts = attemptsBySeries.get(key) ?? { count: 0, lastAt: -Infinity }
  if (attempts.isReported) return 'already-reported'
  if (now - attempts.lastAt < AUDIT.cooldownMs) return 'cooldown-skipped'
  const details = { chartId: series.chartId, key, timeframe: series.timeframe, findings }
  if (attempts.count >= AUDIT.attemptsPerSeries) {
    // Marks the stored entry in place, which is what the next report reads.
    attempts.isReported = true
    log.warn('[序列巡检] 定点补拉次数用尽仍存在缺口，停止重拉并记录持久缺口', details)
    return 'budget-exhausted-reported'
  }
  recentAttemptTimes = recentAttemptTimes.filter((time) => now - time < MINUTE_MS)
  // With six requests in the last minute, a seventh waits for a later audit, whichever series it
  // is for.
  if (recentAttemptTimes.length >= AUDIT.attemptsPerMinute) return 'global-budget-skipped'

  recentAttemptTimes.push(now)
  attemptsBySeries.set(key, { count: attempts.count + 1, lastAt: now })
  // Announces the first finding, which is the oldest hole; the others appear in the log and get
  // their turn once this one is filled.
  announceBarGap(series, { ...first, reason: 'series-audit', streamId: 'series-audit', detectedAt: now })
  log.warn('[序列巡检] 发现加载序列缺口，派发定点恢复', { ...details, attempt: attempts.count + 1 })
  return 'dispatched'
}

function scheduleAudits(chart: HostedChart, series: ChartDataItem): Release {
  const timer = new Timer()
  const audit = () => {
    // The retry calls the audit directly, so a chart that is still blocked after 2 seconds is not
    // retried again but waits for the next period or load.
    if (auditChartSeries(series) === 'blocked') timer.start(AUDIT.retryMs, () => auditChartSeries(series))
  }
  // The connection is checked for the periodic audit alone; the one after a load runs without the
  // stream.
  const auditWhileConnected = () => {
    if (realtimeDataManager.state === 'connected') audit()
    else log.debug('The audit waits for the stream', series.chartId)
  }
  return releaseAll(
    () => timer.clear(),
    // Ticks change the list in place, so this is no more often than a load or a page.
    watchWorkspace(
      () => [chart.session.candles],
      () => timer.start(AUDIT.afterLoadMs, audit),
    ),
    startVisibilityAwarePoll(auditWhileConnected, AUDIT.periodMs),
  )
}
