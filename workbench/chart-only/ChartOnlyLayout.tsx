/*
 * Lays out a page around one chart and picks its surroundings by two questions: whether it is a
 * marketing embed and, if not, whether it is a chart window. A window gets the full bar, the left
 * docks and, once opened, the watchlist. An embed gets a strip of plain text, and a page that is
 * neither gets a short bar with the instrument and the timeframe. The chart cell stays the same in
 * the three cases, while modals and duties are mounted for all but the embed.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { ProductMark } from '#app/kit/ProductMark.tsx'
import { chartOnlyQuery } from '#app/platform/chartOnlyQuery.ts'
import { ChartTimeframeSelector } from '#chart/host/timeframe/ChartTimeframeSelector.tsx'
import { chartWindowUiStore, isChartWindow } from '#features/chart-windows/chartWindowView.ts'
import { NetworkBanner } from '#features/network-banner/NetworkBanner.tsx'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { ChartCell } from '#workbench/grid/ChartCell.tsx'
import { PLACES } from '#workbench/places/places.ts'
import { Docks } from '#workbench/shell/Docks.tsx'
import { Duties } from '#workbench/shell/Duties.tsx'
import { GlobalModals } from '#workbench/shell/GlobalModals.tsx'
import { InstrumentButton } from '#workbench/toolbar/InstrumentButton.tsx'
import { CHART_ONLY_ACTIONS, CHART_ONLY_MODALS } from './chartWindowPlaces.ts'
import { ChartWindowBar } from './ChartWindowBar.tsx'
import { DetachedWatchlist } from './DetachedWatchlist.tsx'
import '#workbench/grid/ChartGrid.css'
import '#workbench/shell/MainLayout.css'
import './ChartOnlyLayout.css'

/** A single chart: a detached window of the desktop, a chart in another site's page, or a tab of its own. */
export function ChartOnlyLayout() {
  const { t } = useI18n()
  const isEmbed = chartOnlyQuery.isMarketingEmbed
  // An embed wins over a window, so at most one of the two flags is true and the choice of bar
  // below has three outcomes.
  const isWindow = !isEmbed && isChartWindow()
  // The store hook stands before the `&&` because React needs the same hooks on every render.
  // Outside a chart window a `watchlistOpen` of true shows nothing.
  const hasWatchlist = chartWindowUiStore((state) => state.watchlistOpen) && isWindow
  return (
    <>
      <div className="workbench">
        <NetworkBanner />
        {isWindow ? <ChartWindowBar /> : isEmbed ? <EmbedStrip /> : <ChartTabBar />}
        <div className="workbench__body">
          {isWindow && <Docks rows={PLACES.docks} side="left" />}
          <main id="main-chart" className="workbench__charts" aria-label={t('shellUi.chartOnly.chartArea')}>
            <div className="chart-grid">
              <ChartCell chartIndex={0} chartCount={1} isActive />
            </div>
          </main>
          {hasWatchlist && <DetachedWatchlist />}
        </div>
      </div>
      {!isEmbed && <GlobalModals rows={CHART_ONLY_MODALS} />}
      {!isEmbed && <Duties actions={CHART_ONLY_ACTIONS} duties={[]} />}
    </>
  )
}

function ChartTabBar() {
  // The layout mounts its cell with `chartIndex` 0, so the selector takes the id of chart 0. The
  // two must stay in step.
  const timeframe = useAppStore((state) => state.timeframe)
  return (
    <header className="chart-only__bar">
      <InstrumentButton showsCode />
      <ChartTimeframeSelector chartId={chartIdOf(0)} currentTimeframe={timeframe} />
    </header>
  )
}

/** The page around it names the chart for those who can't see it. */
function EmbedStrip() {
  const { t } = useI18n()
  const { titleOf } = useInstrumentNames()
  const symbol = useAppStore((state) => state.currentSymbol)
  // Without a symbol both texts are empty but don't appear: the span below tests `symbol` again
  // and shows the preview text.
  const { title: name, subtitle: code } = symbol ? titleOf(symbol) : { title: '', subtitle: '' }
  return (
    <div className="chart-only__bar" aria-hidden>
      <ProductMark />
      <strong>{t('shellUi.chartOnly.brand')}</strong>
      <span>{symbol ? t('shellUi.chartOnly.symbolWatermark', { name, code }) : t('shellUi.chartOnly.preview')}</span>
    </div>
  )
}
