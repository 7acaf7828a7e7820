/*
 * Shows short status lines over a chart that has bars: recalculation, older history, a missed
 * link, a switching feed and outages. Each notice reads its own part of the chart's status, the
 * session or the connection, and renders nothing when it has nothing to say. `useHasLasted` gives
 * them their timing in two opposite ways: an outage appears only after it has lasted, while a
 * result disappears once it has. Without bars none of them is mounted, and `ChartLoadOverlay`
 * speaks instead.
 */
import { useEffect, useState, useSyncExternalStore, type ReactNode } from 'react'
import { useStore } from 'zustand'
import { formatDateInMarketZone } from '#app/i18n/time/zoneTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { UNREACHED_TEXTS } from '#chart/host/bars/loadBackTo.ts'
import { useChartSession, useHostedChart } from '#chart/host/HostedChart.ts'
import { isStreamFlagSet, onRealtimeTransportChange } from '#market-data/live/liveStatus.ts'
import { realtimeDataManager } from '#market-data/live/realtimeDataManager.ts'
import { marketTimeZone } from '#packages/core/markets/zones/marketTimeZone.ts'
import { useIsBlindChart } from '#state/workspace/replay/useTrainingBlindStore.ts'
import { chartInstrumentStatus, useIsExternalFeedChart } from '#state/workspace/externalFeeds.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { reloadChart } from './ChartLoadOverlay.tsx'
import { isOffline, onReachabilityChange } from '#services/http/reachability.ts'
import './ChartNotices.css'

/** Most outages and most waits for fresh bars are over sooner, and are not worth a notice. */
const OUTAGE_NOTICE_DELAY_MS = 2000
/**
 * How long a finished result stays in view before its notice goes away.
 */
const RESULT_NOTICE_MS = 4000

const OUTAGE_TEXTS = {
  offline: 'chartUi.chartShell.offline',
  reconnecting: 'chartUi.chartShell.reconnecting',
  stale: 'chartUi.chartShell.staleBars',
}

/** What a chart that has bars says about them. The notices stand at the bottom of the price pane. */
export function ChartNotices() {
  // Selects a boolean rather than the candles, so that new bars don't render the notices again.
  const hasBars = useChartSession((session) => session.candles.length > 0)
  if (!hasBars) return null
  return (
    <div className="chart-notices">
      <ChanLunRecalcNotice />
      <HistoryNotice />
      <LinkNotice />
      <FeedNotice />
      <OutageNotice />
    </div>
  )
}

function OutageNotice() {
  const { t } = useI18n()
  const chart = useHostedChart()
  const error = useChartSession((session) => session.error)
  const isStale = useChartSession((session) => session.freshness === 'stale')
  const isFed = useIsExternalFeedChart(chart.chartId)
  // The snapshot is a plain string or null, which React compares by value, so a listener call that
  // changes nothing causes no render.
  const connection = useSyncExternalStore(onConnectionChange, connectionOutage)
  // The bars of a question do not depend on the market's stream.
  const outage = isFed ? null : (connection ?? (isStale ? 'stale' : null))
  // Times whether there is an outage, not which one. If `reconnecting` turns into `stale` after
  // 1.5 s, the notice still appears at 2 s, with the text for stale bars.
  const isLasting = useHasLasted(outage !== null, OUTAGE_NOTICE_DELAY_MS)
  // An error is shown at once and with a reload. While offline it is held back, and the offline
  // text below takes its place after the delay.
  if (error && outage !== 'offline') {
    return (
      <Notice tone="warning" text={error}>
        <Button variant="ghost" size="xs" onClick={() => reloadChart(chart)}>
          {t('chartUi.chartShell.reload')}
        </Button>
      </Notice>
    )
  }
  return outage && isLasting && <Notice tone="warning" text={t(OUTAGE_TEXTS[outage])} />
}

function HistoryNotice() {
  const { t } = useI18n()
  const chart = useHostedChart()
  const history = useStore(chart.status, (status) => status.history)
  // The time runs for one `history` value, so each new value that the status holds gets its own 4
  // s.
  const isOld = useHasLasted(history, RESULT_NOTICE_MS)
  const isBlind = useIsBlindChart(chart.chartIndex)
  switch (history.phase) {
    case 'idle':
      return null
    case 'loading':
      return <Notice tone="busy" text={t('chartUi.chartShell.historyLoading')} />
    case 'retrying':
      return <Notice tone="warning" text={t('chartUi.chartShell.historyRetrying')} />
    case 'exhausted':
      // The phases in progress above stay for as long as they last. This one and `no-more` are
      // results, and are hidden when they are old.
      return !isOld && <Notice tone="warning" text={history.reason} />
    case 'no-more': {
      const { symbol } = chart.session
      // A question's date is none that anybody may read.
      const boundary = isBlind ? '' : formatDateInMarketZone(history.earliestTime, marketTimeZone(symbol), symbol)
      return !isOld && <Notice tone="neutral" text={t('chartUi.chartShell.historyEarliest', { boundary }).trim()} />
    }
  }
}

/** The other chart shows a time that this one doesn't have. */
function LinkNotice() {
  const { t } = useI18n()
  const missed = useStore(useHostedChart().status, (status) => status.missedLink)
  // A later miss brings a new value and starts the time again, even if the notice of the one
  // before has already gone.
  const isOld = useHasLasted(missed, RESULT_NOTICE_MS)
  return missed && !isOld && <Notice tone="neutral" text={t(UNREACHED_TEXTS[missed.reach])} />
}

/** The bars of a question's other timeframe are on their way. */
function FeedNotice() {
  const { t } = useI18n()
  const { chartId } = useHostedChart()
  // A chart that has no entry in `byChart` counts as not switching.
  const isSwitching = chartInstrumentStatus(({ byChart }) => byChart[chartId]?.switching === true)
  return isSwitching && <Notice tone="busy" text={t('common.loading')} />
}

function ChanLunRecalcNotice() {
  const { t } = useI18n()
  const report = useStore(useHostedChart().status, (status) => status.chanLunRecalc)
  const isOld = useHasLasted(report, RESULT_NOTICE_MS)
  if (!report) return null
  // Any phase before `applied` shows as busy without a time limit. Only the applied report, with
  // its count, goes away after 4 s.
  if (report.phase !== 'applied') return <Notice tone="busy" text={t('chartUi.chartShell.chanLunRecalculating')} />
  return !isOld && <Notice tone="neutral" text={t('chartUi.chartShell.chanLunExtended', { count: report.count })} />
}

function Notice({
  tone,
  text,
  children,
}: {
  tone: 'busy' | 'neutral' | 'warning'
  text: string
  children?: ReactNode
}) {
  return (
    <div className="chart-notice" role="status" data-tone={tone}>
      <span>{text}</span>
      {children}
    </div>
  )
}

/** Whether `value` has been the same for `durationMs`. */
function useHasLasted(value: unknown, durationMs: number): boolean {
  const [lasting, setLasting] = useState<{ value: unknown }>()
  // The cleanup also forgets the old result. Without that, a value that goes from true to false
  // and back to true within the duration would count as lasting at once, on the strength of its
  // first spell.
  useEffect(() => {
    const timer = setTimeout(() => setLasting({ value }), durationMs)
    return () => {
      clearTimeout(timer)
      setLasting(undefined)
    }
  }, [value, durationMs])
  // In the render where `value` changes, the effect has not run yet and the state still holds the
  // value before. The comparison makes the answer false already in that render.
  return !!lasting && lasting.value === value
}

function connectionOutage(): 'offline' | 'reconnecting' | null {
  // Offline comes first, since the stream can't be connected then either and would otherwise be
  // reported as reconnecting.
  if (isOffline()) return 'offline'
  // Every state but `connected` counts, so a first connection that takes long is told as well.
  // Without the stream flag, the manager's state is ignored.
  return isStreamFlagSet() && realtimeDataManager.state !== 'connected' ? 'reconnecting' : null
}

/**
 * Listens to the three sources that `connectionOutage` reads, as a change in one that is not
 * listened to would stay unseen until the next render. It stands outside the component to keep one
 * identity; a function made in each render would make React subscribe anew every time.
 */
function onConnectionChange(listener: () => void): Release {
  return releaseAll(
    onReachabilityChange(listener),
    onRealtimeTransportChange(listener),
    realtimeDataManager.addStateListener(listener),
  )
}
