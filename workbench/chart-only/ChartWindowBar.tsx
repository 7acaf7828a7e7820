/*
 * Builds the header of a chart window from rows declared elsewhere, and folds it when the window
 * is narrow. One media query decides whether the instrument's code shows and whether the
 * timeframes are pinned or share a menu. The bar also runs the hooks for the window's view and for
 * chart linking, which therefore last only as long as it is mounted.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { chartWindowUiStore, useChartWindowView } from '#features/chart-windows/chartWindowView.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectActiveTimeframe } from '#state/workspace/symbols/chartSlots.ts'
import { RowControl } from '#workbench/controls/RowControl.tsx'
import { useMediaQueryMatch } from '#app/platform/device/useMediaQueryMatch.ts'
import type { ControlRow, MenuButtonRow } from '#workbench/places/rows.ts'
import { useChartLinking } from '#workbench/grid/ChartGrid.tsx'
import { WindowControls } from '#workbench/title-bar/WindowControls.tsx'
import { InstrumentButton } from '#workbench/toolbar/InstrumentButton.tsx'
import { PinnedTimeframes, shortLabelOf, TIMEFRAME_MENU_ROW } from '#workbench/toolbar/timeframes/PinnedTimeframes.tsx'
import { CHART_TOOLS, WINDOW_TOOLS } from './chartWindowPlaces.ts'
import './ChartWindowBar.css'

/** Below this width the labels fold into their icons, and the timeframes into one menu. */
const COMPACT = '(width < 800px)'

/**
 * The spread comes first so that the fields after it win over those of the shared row, which
 * itself stays unchanged. `useFace` receives the hook itself, not its result, since a hook can't
 * run while the module loads.
 */
const COMPACT_TIMEFRAMES: MenuButtonRow = {
  ...TIMEFRAME_MENU_ROW,
  showsLabel: true,
  showsChevron: true,
  useFace: useTimeframeFace,
}

/** Title bar and toolbar of a chart window in one. Account, notices and settings belong to the main window. */
export function ChartWindowBar() {
  useChartWindowView()
  useChartLinking()
  const { t } = useI18n()
  const slot = chartWindowUiStore((state) => state.slot)
  // At 799px this is true, at 800px false. False becomes undefined for `data-compact`, so that
  // React leaves the attribute out instead of writing "false".
  const isCompact = useMediaQueryMatch(COMPACT)
  // It decides the side of the window controls: first in the header on macOS, last elsewhere,
  // never both.
  const isMac = document.documentElement.getAttribute('data-ui-os') === 'macos'
  return (
    <header
      role="toolbar"
      data-shortcut-scope="chart"
      className="title-bar chart-window-bar"
      aria-label={t('shellUi.chartWindow.barAria')}
      data-compact={isCompact || undefined}
    >
      {isMac && <WindowControls isMac />}
      <InstrumentButton showsCode={!isCompact} />
      <div className="chart-window-bar__group">
        {isCompact ? <RowControl row={COMPACT_TIMEFRAMES} /> : <PinnedTimeframes />}
      </div>
      <Controls rows={CHART_TOOLS} />
      <div className="title-bar__drag" />
      {slot && slot.limit > 0 && (
        <span className="chart-window-bar__slot">{t('shellUi.chartWindow.slot', { ...slot })}</span>
      )}
      <Controls rows={WINDOW_TOOLS} />
      {!isMac && <WindowControls isMac={false} />}
    </header>
  )
}

function Controls({ rows }: { rows: readonly ControlRow[] }) {
  return (
    <div className="chart-window-bar__group">
      {rows.map((row) => (
        <RowControl key={row.id} row={row} />
      ))}
    </div>
  )
}

function useTimeframeFace() {
  const { t } = useI18n()
  // Reading through the selector renders the label again when the active timeframe changes.
  return { label: shortLabelOf(useAppStore(selectActiveTimeframe), t), icon: false }
}
