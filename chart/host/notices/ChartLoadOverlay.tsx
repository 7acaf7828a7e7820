/*
 * Covers a chart that has nothing to draw, or whose drawing failed, with a skeleton, an empty
 * state, an error or a sign-in. The session is first reduced to one of four states by
 * `areaStateOf`, and the overlay returns nothing for `drawn` unless the renderer reports an error.
 * For a chart left without bars, the catalogue is asked as well, and its answer replaces the
 * failure or the empty state once it arrives. The reload goes through the app store by the
 * symbol's qualified code.
 */
import { ChartCandlestick, CircleOff } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { useChartSession, useHostedChart, type HostedChart } from '#chart/host/HostedChart.ts'
import { marketDataErrorMessage } from '#market-data/facade/MarketDataError.ts'
import { lookupCatalogStatus } from '#market-data/instruments/currentSymbolUpkeep.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import type { ChartSession } from '#state/workspace/sessions/ChartSession.ts'
import { ChartSkeleton } from './ChartSkeleton.tsx'
import { SignInState } from './SignInState.tsx'
import './ChartLoadOverlay.css'

/** Takes the chart's place while it has nothing to draw: it is loading, has failed, or its series is empty. */
export function ChartLoadOverlay() {
  const { t } = useI18n()
  const chart = useHostedChart()
  const state = useChartSession(areaStateOf)
  const message = useChartSession((session) => session.error ?? session.emptyMessage)
  const renderError = useStore(chart.status, (status) => status.renderError)
  // A render error alone starts no lookup, because the chart may well have its bars.
  const isRetired = useIsRetired(state === 'failed' || state === 'empty')
  const isGuest = useAuthStore((auth) => !auth.isLoggedIn)
  if (state === 'drawn' && !renderError) return null

  const reload = { label: t('chartUi.chartShell.reload'), onClick: () => reloadChart(chart) }
  // The order of the cases matters. A delisted instrument comes before every failure and a guest's
  // missing account before the general error, so neither is offered a reload.
  return (
    <div className="chart-load-overlay">
      {isRetired ? (
        <EmptyState
          icon={<Icon icon={CircleOff} size="lg" />}
          title={t('chartUi.chartShell.delisted')}
          description={t('chartUi.chartShell.delistedHint')}
        />
      ) : isGuest && message === marketDataErrorMessage('AUTH_REQUIRED') ? (
        <SignInState title={message} />
      ) : renderError || state === 'failed' ? (
        <ErrorState
          message={t('chartUi.chartShell.loadFailed')}
          detail={renderError ?? message}
          onRetry={reload.onClick}
        />
      ) : state === 'empty' ? (
        <EmptyState
          icon={<Icon icon={ChartCandlestick} size="lg" />}
          title={message ?? t('chartUi.chartShell.noBars')}
          action={reload}
        />
      ) : (
        <ChartSkeleton />
      )}
    </div>
  )
}

export function reloadChart({ session: { symbol } }: HostedChart): void {
  if (symbol) useAppStore.getState().triggerForceRefresh(toQualifiedCode(symbol))
}

/** Asks the catalogue whether the instrument is still traded, once the chart has ended up without bars. */
function useIsRetired(hasNoBars: boolean): boolean {
  const symbol = useChartSession((session) => session.symbol)
  // Holds the symbol that was found inactive, not a plain yes, so that the answer stays tied to
  // its instrument.
  const [retired, setRetired] = useState<ChartSession['symbol']>()
  useEffect(() => {
    if (!hasNoBars || !symbol) return undefined
    const lookup = new AbortController()
    lookupCatalogStatus(symbol, lookup.signal).then(
      (status) => status === 'inactive' && setRetired(symbol),
      // The chart goes on showing its own failure.
      () => {},
    )
    // A change of symbol, or the arrival of bars, cancels the question that is still open.
    return () => lookup.abort()
  }, [hasNoBars, symbol])
  // Compares with the present symbol: after a switch from a delisted instrument to another empty
  // one, the old answer no longer counts.
  return hasNoBars && retired === symbol
}

/**
 * Bars win over everything else, so a failed refresh leaves the old bars in view, and the error is
 * then told by the notices.
 */
function areaStateOf({ candles, symbol, loading, freshness, error, timeframe }: ChartSession) {
  // The grid fills a chart that has no instrument with its own invitation.
  if (candles.length > 0 || !symbol) return 'drawn'
  // Comes before the loading check: a session with both an error and `loading` set counts as
  // failed.
  if (error) return 'failed'
  if (loading || freshness === 'switching' || freshness === 'refreshing') return 'loading'
  // A chart of seconds begins empty, and fills from the stream.
  return timeframe === '1s' ? 'drawn' : 'empty'
}
