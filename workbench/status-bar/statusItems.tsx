/*
 * Holds small items for the status bar: a tag for the age of the bars, a sign-in button and the
 * zoom level. Each reads the stores it needs and takes no props. The tag and the zoom look at the
 * active chart, and return null where they have nothing to say about it.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Button } from '#app/kit/button/Button.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { chartSyncManager } from '#chart/host/linking/ChartSyncManager.ts'
import { requestLogin } from '#features/account/requestLogin.ts'
import { useMarketDataStatus } from '#market-data/freshness/useMarketDataStatus.ts'
import { timeframeClassOf } from '#market-data/bars/options.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { useIsExternalFeedChart } from '#state/workspace/externalFeeds.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { selectActiveTimeframe } from '#state/workspace/symbols/chartSlots.ts'

/** Says how current a chart of minutes or hours is, unless it is live. */
export function FreshnessItem() {
  // "intraday" is both a timeframe of its own and a class of timeframes. The tag is for the class
  // without that one timeframe.
  const timeframe = useAppStore(selectActiveTimeframe)
  const isFed = useIsExternalFeedChart(useAppStore((state) => chartIdOf(state.activeChartIndex)))
  // The minutes of the intraday view, a question and a review come past the bar service, which cannot tell their age.
  const enabled = timeframe !== 'intraday' && timeframeClassOf(timeframe) === 'intraday' && !isFed
  // A hook must run at each render, so `enabled` is passed in rather than guarding the call.
  const { freshnessTag: tag } = useMarketDataStatus({ enabled })
  if (!enabled || !tag || tag.level === 'realtime') return null
  return (
    <Tooltip content={tag.detail}>
      <Badge className="freshness-tag">{tag.text}</Badge>
    </Tooltip>
  )
}

/**
 * The arrow function keeps the click event from reaching `requestLogin` as an argument.
 */
export function SignInForLivePrices() {
  const { t } = useI18n()
  return (
    <Button variant="ghost" size="xs" className="bar-button" onClick={() => requestLogin()}>
      {t('toolbar.statusBar.signInForLive')}
    </Button>
  )
}

export function ZoomItem() {
  const { t } = useI18n()
  const percent = useAppStore((state) => state.zoomPercent)
  const isIntraday = useAppStore((state) => selectActiveTimeframe(state) === 'intraday')
  // Reads the active chart at the click, not at the last render. If that chart has no controller,
  // the click does nothing.
  const resetView = () => chartSyncManager.controllerOf(chartIdOf(useAppStore.getState().activeChartIndex))?.resetView()
  // That view always shows the whole day.
  if (isIntraday) return null
  return (
    <Tooltip content={t('toolbar.statusBar.resetZoom')}>
      <Button
        variant="ghost"
        size="xs"
        className="bar-button zoom-item"
        aria-label={t('toolbar.statusBar.zoomAria', { percent })}
        onClick={resetView}
      >
        {percent}%
      </Button>
    </Tooltip>
  )
}
