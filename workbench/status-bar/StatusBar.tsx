/*
 * Lays out the bar at the foot of the page: the readout under the pointer, the registered items
 * and a hidden announcer of prices. The readout follows the pointer's chart, while the announcer
 * follows the active one. The items come in as rows and are drawn in two groups, so the bar itself
 * knows none of them. The announcer writes straight into its element and keeps its own record of
 * what it last said.
 */
import { useEffect, useMemo, useRef } from 'react'
import { formatInstrumentPrice } from '#app/i18n/numbers/formatInstrumentPrice.ts'
import { formatPercentLabel } from '#app/i18n/numbers/percent.ts'
import { describeBarTime } from '#app/i18n/time/describeBarTime.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { useShownQuote } from '#market-data/quotes/useShownQuote.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { useIsBlindChart } from '#state/workspace/replay/useTrainingBlindStore.ts'
import { chartCellSymbol, chartTimeframeOf, selectCurrentStock } from '#state/workspace/symbols/chartSlots.ts'
import { useMousePositionStore } from '#state/workspace/useMousePositionStore.ts'
import { PaneErrorBoundary } from '#workbench/controls/PaneErrorBoundary.tsx'
import { RetryButton } from '#workbench/controls/RetryButton.tsx'
import type { StatusItemRow } from '#workbench/places/rows.ts'
import { useShownRows } from '#workbench/places/useShownRows.ts'
import './StatusBar.css'

/** A price that is read out every few seconds would talk over all that the user reads meanwhile. */
const ANNOUNCE_INTERVAL_MS = 60_000

export function StatusBar({ items }: { items: readonly StatusItemRow[] }) {
  return (
    <footer className="status-bar" data-shortcut-scope="chart">
      <CrosshairReadout />
      <StatusItems items={items} />
      <PriceAnnouncer />
    </footer>
  )
}

/**
 * "status" comes before "actions" whatever the order of the rows, and within a group the rows keep
 * theirs. Each item has its own error boundary, so one that throws is replaced by a retry button
 * while the others stay.
 */
export function StatusItems({ items }: { items: readonly StatusItemRow[] }) {
  const rows = useShownRows(items)
  return (['status', 'actions'] as const).map((group) => (
    <div key={group} className="status-items">
      {rows.map(
        (row) =>
          row.group === group && (
            <PaneErrorBoundary key={row.id} pane={row.id} Failure={RetryButton}>
              <row.Item />
            </PaneErrorBoundary>
          ),
      )}
    </div>
  ))
}

/** Time and price are written as the chart under the pointer writes them, which need not be the active one. */
function CrosshairReadout() {
  const { t } = useI18n()
  const position = useMousePositionStore((state) => state.mousePosition)
  // Without a pointer position the active chart stands in, here and for the timeframe.
  const symbol = useAppStore((state) => chartCellSymbol(state, position?.chartIndex ?? state.activeChartIndex))
  const timeframe = useAppStore((state) => chartTimeframeOf(state, position?.chartIndex ?? state.activeChartIndex))
  // The bar's own label, such as T−3, stands on the chart.
  const isBlind = useIsBlindChart(position?.chartIndex ?? 0)
  // A blind chart withholds only the time. Its price is still shown.
  const time = isBlind ? undefined : position?.time
  // `t` stands for the language, which the description follows.
  const when = useMemo(
    () => (time && symbol ? { t, ...describeBarTime(time, symbol, timeframe) } : null),
    [time, symbol, timeframe, t],
  )
  // Compares with undefined so that a price of 0 still shows. Only an explicit false for
  // `inPricePane` hides the price; a position that leaves it out counts as inside.
  const showsPrice = position?.price !== undefined && position.inPricePane !== false
  return (
    <div className="status-bar__readout">
      {when && <span title={when.title}>{when.secondary ? `${when.primary} / ${when.secondary}` : when.primary}</span>}
      {showsPrice && <span>{formatInstrumentPrice(position.price, symbol?.market, symbol?.code)}</span>}
    </div>
  )
}

/** Tells a screen reader the price of each newly shown instrument, and later changes at a bearable pace. */
function PriceAnnouncer() {
  const { t } = useI18n()
  const symbol = useAppStore(selectCurrentStock)
  const { nameOf } = useInstrumentNames()
  const quote = useShownQuote(symbol)
  const region = useRef<HTMLSpanElement>(null)
  // NaN differs from every price and the time 0 lies far back, so the first quote is always due. A
  // ref holds the record because changing it must not cause a render.
  const last = useRef({ label: '', price: NaN, atMs: 0 })
  useEffect(() => {
    // Without a quote the old text goes, so that the price of the former instrument is not left to
    // be read.
    if (!quote) region.current!.textContent = ''
    if (!symbol || !quote) return
    const now = { label: nameOf(symbol) || symbol.code, price: quote.price, atMs: Date.now() }
    // Measured from the last announcement, not the last quote. After 100 is read out, a 101 that
    // comes 30 s later is passed over, and the first quote after 60 s that differs from 100 is
    // read. No timer runs, so a due change waits for the next run of this effect.
    const isDue = now.price !== last.current.price && now.atMs - last.current.atMs >= ANNOUNCE_INTERVAL_MS
    // A new label is announced at once, whatever the interval. That includes a name that arrives
    // after the code has been read out.
    if (now.label === last.current.label && !isDue) return
    last.current = now
    region.current!.textContent = t('toolbar.statusBar.priceAnnouncement', {
      label: now.label,
      price: formatInstrumentPrice(quote.price, symbol.market, symbol.code),
      change: formatPercentLabel(quote.changePercent),
    })
  }, [symbol, quote, nameOf, t])
  // React gives this element no children, so later renders leave the written text alone. It is
  // present from the start because screen readers announce changes to a live region they already
  // know.
  return <span ref={region} className="sr-only" aria-live="polite" aria-atomic />
}
