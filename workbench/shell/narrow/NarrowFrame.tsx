// The parts of the frame that a narrow window has in place of title bar, toolbar, right panel and status bar.
import { ChartCandlestick, Ellipsis } from 'lucide-react'
import { useState, type ComponentProps, type ReactNode } from 'react'
import { formatInstrumentPrice } from '#app/i18n/numbers/formatInstrumentPrice.ts'
import { formatChartPercent, percentSign } from '#app/i18n/numbers/percent.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon, type Glyph } from '#app/kit/button/Icon.tsx'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectShownStock } from '#state/workspace/symbols/chartSlots.ts'
import { RowControl } from '#workbench/controls/RowControl.tsx'
import type { Places } from '#workbench/places/places.ts'
import type { ControlRow, PaneRow, RailRow } from '#workbench/places/rows.ts'
import { useShownRows } from '#workbench/places/useShownRows.ts'
import { Pane } from '#workbench/right-panel/RightPanel.tsx'
import {
  isPaneRow,
  openRow,
  showChart,
  useActivePane,
  useCoversChart,
} from '#workbench/right-panel/rightPanelCommands.ts'
import { MoreSheet, useControlRows } from './MoreSheet.tsx'
import { useHeadlineFigures } from './useHeadlineFigures.ts'
import './NarrowFrame.css'

interface NarrowHeaderProps {
  places: Places
  /** Makes a button of the price. */
  onPricePress?: () => void
  /** They end the line of the tools. */
  children?: ReactNode
}

/**
 * Two lines of controls, picked by each row's `narrow` value. Rows marked `more`, and those with
 * no value, match neither line and are left to `MoreSheet`.
 */
export function NarrowHeader({ places, onPricePress, children }: NarrowHeaderProps) {
  const rows = useControlRows(places)
  const controlsAt = (place: ControlRow['narrow']) =>
    rows.map((row) => row.narrow === place && <RowControl key={row.id} row={row} />)
  return (
    <header className="narrow-header" data-shortcut-scope="chart">
      <div className="narrow-header__headline">
        {controlsAt('headline')}
        <HeadlinePrice onPress={onPricePress} />
      </div>
      <div className="narrow-header__tools">
        {controlsAt('top')}
        {children}
      </div>
    </header>
  )
}

/**
 * Renders nothing while the chart is uncovered. The key is the row's id, so going from one pane to
 * another mounts a new `Pane` and carries no state over.
 */
export function NarrowPane({ rows }: { rows: readonly RailRow[] }) {
  const row = useCoveringPane(rows)
  return row && <Pane key={row.id} row={row} className="narrow-pane" />
}

/**
 * The tabs switch between the chart and the panes. A pane's tab calls `openRow`, not
 * `handleTabClick`, so pressing the current tab again does not collapse the panel; the way back is
 * the chart tab, which calls `showChart`.
 */
export function BottomBar({ places }: { places: Places }) {
  const { t } = useI18n()
  // Undefined means that the chart is in view, which makes the chart tab the current one. The pane
  // tabs are compared with this row by identity, so both must hold the same row objects from
  // `places.rail`.
  const covering = useCoveringPane(places.rail)
  const panes = useShownRows(places.rail).filter(isPaneRow)
  // Local to the bar: the sheet starts closed whenever the bar is mounted anew.
  const [showsMore, setShowsMore] = useState(false)
  return (
    <nav className="bottom-bar" data-shortcut-scope="chart" aria-label={t('chrome.globalNav')}>
      <BarTab icon={ChartCandlestick} label={t('chrome.chartTab')} aria-current={!covering} onClick={showChart} />
      {panes.map((row) => (
        <BarTab
          key={row.id}
          icon={row.icon}
          label={t(row.labelKey)}
          data-row={row.id}
          data-guide-target={row.guideTarget}
          aria-current={row === covering}
          onClick={() => openRow(row)}
        />
      ))}
      <BarTab
        icon={Ellipsis}
        label={t('chrome.more')}
        aria-haspopup="dialog"
        data-guide-target="more-btn"
        aria-expanded={showsMore}
        onClick={() => setShowsMore(true)}
      />
      <MoreSheet places={places} open={showsMore} onClose={() => setShowsMore(false)} />
    </nav>
  )
}

/**
 * Shows the price and the day's change of the shown instrument. Either figure can be missing, and
 * then goes to its formatter as undefined, or as null for the change.
 */
function HeadlinePrice({ onPress }: { onPress: (() => void) | undefined }) {
  const { t } = useI18n()
  const symbol = useAppStore(selectShownStock)
  const { price, changePercent } = useHeadlineFigures(symbol)
  const texts = (
    <>
      <strong>{formatInstrumentPrice(price, symbol?.market, symbol?.code)}</strong>
      <span>{formatChartPercent(changePercent)}</span>
    </>
  )
  // Shared by both forms below, so the price looks the same and carries the same sign whether or
  // not it can be pressed.
  const look = { className: 'headline-price', 'data-sign': percentSign(changePercent) }
  // Without a handler this is plain text, which keeps a button that does nothing out of the tab
  // order.
  if (!onPress) return <div {...look}>{texts}</div>
  return (
    <button
      type="button"
      {...look}
      title={t('rightPanel.market.title')}
      aria-haspopup="dialog"
      data-row="market"
      data-guide-target="market-tab"
      onClick={onPress}
    >
      {texts}
    </button>
  )
}

/**
 * `rest` is spread last, so a caller's `className` or `type` replaces the one set here instead of
 * adding to it.
 */
export function BarTab({ icon, label, ...rest }: ComponentProps<'button'> & { icon: Glyph; label: string }) {
  return (
    <button type="button" className="bottom-bar__tab" {...rest}>
      <Icon icon={icon} size="lg" aria-hidden />
      <span>{label}</span>
    </button>
  )
}

/**
 * The pane that hides the chart, if one does. It asks `useActivePane` rather than `useOpenPane`,
 * because here `coversChart` decides and the collapsed state of the wide panel has no say. With a
 * stored tab and `coversChart` false the result is undefined; once `openRow` shows an ordinary
 * pane, it is that pane's row.
 */
function useCoveringPane(rows: readonly RailRow[]): PaneRow | undefined {
  const active = useActivePane(useShownRows(rows))
  return useCoversChart() ? active : undefined
}
