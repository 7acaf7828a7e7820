/*
 * Lays out a page with a single chart: a network banner, a bar with the instrument and the
 * timeframes, and the chart itself. The bar and the chart don't pass anything to each other. The
 * bar reads symbol and timeframe from the workspace store, and both address the chart at index 0.
 */
import { useMemo } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { ChartContainer } from '#chart/host/ChartContainer.tsx'
import { IntradayChart, useIntradaySymbol } from '#chart/host/intraday/IntradayChart.tsx'
import { ChartTimeframeSelector } from '#chart/host/timeframe/ChartTimeframeSelector.tsx'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { unsupportedTimeframesOf } from '#market-data/instruments/isTimeframeSupported.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { NetworkBanner } from '#features/network-banner/NetworkBanner.tsx'
import './ChartOnlySurface.css'

/** The main chart, filling the page below one line that says what it shows. */
export function ChartOnlySurface() {
  const { t } = useI18n()
  // A symbol here means that chart 0 is to show the intraday view, which then takes the place of
  // the regular chart container.
  const intradaySymbol = useIntradaySymbol(0)
  return (
    <div className="chart-only">
      <NetworkBanner />
      <ChartOnlyBar />
      <main id="main-chart" aria-label={t('shellUi.chartOnly.chartArea')}>
        {intradaySymbol ? (
          <IntradayChart symbol={intradaySymbol} isActive />
        ) : (
          <ChartContainer isActive useWorker showsLegend={false} />
        )}
      </main>
    </div>
  )
}

function ChartOnlyBar() {
  const { nameOf } = useInstrumentNames()
  const symbol = useAppStore((state) => state.currentSymbol)
  const timeframe = useAppStore((state) => state.timeframe)
  // Kept until the symbol changes, so the selector gets the same list when only the timeframe
  // does.
  const unsupported = useMemo(() => unsupportedTimeframesOf(symbol), [symbol])
  const name = symbol && nameOf(symbol)
  // The display symbol wins over the plain code. The bar leaves the code out where it equals the
  // name, so an instrument without a name of its own isn't written twice.
  const code = symbol?.displaySymbol ?? symbol?.code
  return (
    <header className="chart-only__bar">
      {name && <h1>{name}</h1>}
      {code !== name && <span className="chart-only__code">{code}</span>}
      <ChartTimeframeSelector chartId={chartIdOf(0)} currentTimeframe={timeframe} unsupportedTimeframes={unsupported} />
    </header>
  )
}
