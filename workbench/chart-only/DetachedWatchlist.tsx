/*
 * Shows the rail's watchlist pane in a labelled aside, with the error boundary outermost so that
 * it also covers a failure while the pane loads.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { PaneErrorBoundary } from '#workbench/controls/PaneErrorBoundary.tsx'
import { RAIL } from '#workbench/places/rail.ts'
import type { PaneRow } from '#workbench/places/rows.ts'

/**
 * Looked up once, as the module loads. The rail must keep a row with this id, or the import itself
 * throws.
 */
const { pane } = RAIL.find(({ id }) => id === 'watchlist') as PaneRow

/** The workbench's watchlist beside a detached chart. The main window carries out what is changed here. */
export function DetachedWatchlist() {
  const { t } = useI18n()
  return (
    <aside className="chart-window-watchlist" aria-label={t('shellUi.chartWindow.watchlistAria')}>
      <section className="pane" aria-label={t('chrome.watchlistList')}>
        <PaneErrorBoundary pane="watchlist">
          <LateBoundary screen={pane}>
            <pane.Component />
          </LateBoundary>
        </PaneErrorBoundary>
      </section>
    </aside>
  )
}
