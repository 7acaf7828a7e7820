/*
 * Shows the fills of a backtest window as a scrolling table of trades, and takes the chart to a
 * fill when its row is activated. TradesView turns the run and its window into rows, and
 * TradeTable holds the scroll position, the expanded rows and the focused row. From these,
 * layOutRows works out which slice to mount. A TradeRow reports back through `onToggle` and
 * `onFocus`, and draws its fills while expanded. Both kinds of row take their handlers from
 * leadingTo, which brings the run onto the chart before it emits the scroll event.
 */
import { ChevronDown, ChevronRight } from 'lucide-react'
import { memo, useCallback, useMemo, useState, type KeyboardEvent } from 'react'
import { AskAiButton } from '#agent/asking/entry/AskAiButton.tsx'
import { instrumentMentionFor } from '#agent/asking/entry/askedObjects.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { readChartTheme } from '#app/kit/theme/useChartTheme.ts'
import { useBoxFact } from '#chart/host/useBoxFact.ts'
import { isSameInstrument } from '#packages/core/instruments/isSameInstrument.ts'
import { lastIndexWhere } from '#packages/core/math/lastIndexWhere.ts'
import type { BacktestExitReason } from '#pine/backtest/BacktestResult.ts'
import { askAboutTrade } from '#scripts/ask/askAboutTrade.ts'
import { tradeMarkerEventsOf, type TradeMarkerEvent } from '#scripts/backtest/tradeMarkers.ts'
import {
  formatQuantity,
  formatSignedPercent,
  type DisplayMode,
  type ReportFormat,
} from '#scripts/report/reportFormat.ts'
import type { BacktestReport } from '#scripts/run/BacktestReport.ts'
import { captureChart, STUDIO_CHART_INDEX } from '#scripts/studio/run/RunRequest.ts'
import { waitForChartBars } from '#scripts/studio/run/studioChart.ts'
import { useIsBacktestOutdated } from '#scripts/studio/run/studioRunStore.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { chartCellSymbol, chartTimeframeOf } from '#state/workspace/symbols/chartSlots.ts'
import { selectChartSymbol } from '#state/workspace/symbols/openSymbol.ts'
import { groupTradeMarkerRows, type TradeMarkerRow, type TradeMarkerRows } from './groupTradeMarkerRows.ts'
import './trades.css'

/** Of a trade's line and of a fill's, as in the style sheet. */
const LINE_HEIGHT_PX = 24
const OVERSCAN_ROWS = 6

const EXIT_REASON_KEYS: Record<BacktestExitReason, string> = {
  signal: 'scriptStudio.summary.trades.signal',
  stop_loss: 'scriptStudio.summary.trades.stopLoss',
  take_profit: 'scriptStudio.summary.trades.takeProfit',
  close_all: 'scriptStudio.summary.trades.closeAll',
}

interface RowContext {
  result: BacktestReport
  displayMode: DisplayMode
  format: ReportFormat
  /** Absent for an instrument that the agent does not know. */
  asking: 'ready' | 'outdated' | undefined
}

interface TradesViewProps extends Omit<RowContext, 'asking'> {
  viewStartIndex: number
  viewEndIndex: number
}

/** The list is unmounted whenever another tab opens, so its rows are kept with the result. */
const lastRows = new WeakMap<BacktestReport, { start: number; end: number; rows: TradeMarkerRows }>()

export function TradesView({ viewStartIndex, viewEndIndex, ...context }: TradesViewProps) {
  const { t } = useI18n()
  const { result } = context
  const isOutdated = useIsBacktestOutdated()
  const rows = useMemo(() => rowsOf(result, viewStartIndex, viewEndIndex), [result, viewStartIndex, viewEndIndex])
  // TradeTable relies on this return, since an empty list has no row to take the tab stop. It
  // stands below the hooks, which React needs in the same order on each render.
  if (rows.length === 0) return <p className="report-note">{t('scriptStudio.summary.trades.empty')}</p>
  const asking = instrumentMentionFor(result.symbol) && (isOutdated ? 'outdated' : 'ready')
  return <TradeTable rows={rows} asking={asking} {...context} />
}

function rowsOf(result: BacktestReport, start: number, end: number): TradeMarkerRows {
  const known = lastRows.get(result)
  if (known?.start === start && known.end === end) return known.rows
  const events = tradeMarkerEventsOf(result)
  // The number of events up to and including a bar, for events in the order of their bars. With
  // events on bars 2, 5, 5 and 9 and a window from bar 3 to 5, the counts are 1 and 3, so the
  // events at index 1 and 2 are grouped.
  const countUpTo = (bar: number) => lastIndexWhere(events.length, (index) => events[index]!.barIndex <= bar) + 1
  const rows = groupTradeMarkerRows(events, result.trades, countUpTo(start - 1), countUpTo(end))
  // One window is remembered per result, so another window replaces it. A copy of the result
  // counts as a different one.
  lastRows.set(result, { start, end, rows })
  return rows
}

/** Only the rows in view are mounted. Two empty bodies take the height of the others. */
function TradeTable({ rows, ...context }: RowContext & { rows: TradeMarkerRows }) {
  const { t } = useI18n()
  // State and not a ref object, because the render it causes is what hands the mounted element to
  // useBoxFact.
  const [scroller, setScroller] = useState<HTMLElement | null>(null)
  const [firstLine, setFirstLine] = useState(0)
  const lineCount = useBoxFact(scroller, ({ height }) => Math.ceil(height / LINE_HEIGHT_PX))
  // A new run or window brings new rows, which start collapsed.
  const [expanded, setExpanded] = useState<readonly TradeMarkerRow[]>([])
  // Without dependencies the function keeps its identity, which the memo of TradeRow needs. It
  // makes a new array each time, so that `layout` is computed again.
  const toggle = useCallback((row: TradeMarkerRow) => {
    setExpanded((open) => (open.includes(row) ? open.filter((other) => other !== row) : [...open, row]))
  }, [])
  const layout = useMemo(() => layOutRows(rows, expanded), [rows, expanded])
  // With nothing expanded, `firstLine` at 100 and 13 lines in view, this mounts rows 94 up to but
  // not including 119.
  const start = Math.max(0, layout.rowAt(firstLine) - OVERSCAN_ROWS)
  const end = Math.min(rows.length, layout.rowAt(firstLine + lineCount) + OVERSCAN_ROWS)
  const mounted = Array.from({ length: end - start }, (_, index) => rows.at(start + index))
  // The list is one stop of the Tab key, which would otherwise walk through every trade. The arrows move within it.
  const [focusedRow, setFocusedRow] = useState<TradeMarkerRow>()
  // Scrolling can unmount the focused row. The tab stop then falls to the row at the top of the
  // view, so the Tab key can still reach the list.
  const tabStop = focusedRow && mounted.includes(focusedRow) ? focusedRow : rows.at(layout.rowAt(firstLine))
  return (
    <div
      ref={setScroller}
      onKeyDown={moveBetweenRows}
      className="report-trades"
      onScroll={(event) => setFirstLine(Math.floor(event.currentTarget.scrollTop / LINE_HEIGHT_PX))}
    >
      <table className="report-table" aria-label={t('scriptStudio.report.colTrades')}>
        <thead>
          <tr>
            <th style={{ width: `calc(${String(context.result.trades.length).length}ch + var(--ks-ds-c-gutter))` }}>
              #
            </th>
            <th className="report-trades__side">{t('scriptStudio.report.thSide')}</th>
            <th>{t('scriptStudio.report.thEntry')}</th>
            <th>{t('scriptStudio.report.thExit')}</th>
            <th className="report-table__figure">{t('scriptStudio.summary.trades.thPnl')}</th>
            <th className="report-trades__actions" aria-label={t('scriptStudio.report.thActions')} />
          </tr>
        </thead>
        <Spacer lines={layout.lineOf(start)} />
        {mounted.map((row) => (
          <TradeRow
            key={row.key}
            row={row}
            isExpanded={expanded.includes(row)}
            isTabStop={row === tabStop}
            onToggle={toggle}
            onFocus={setFocusedRow}
            {...context}
          />
        ))}
        <Spacer lines={layout.lineOf(rows.length) - layout.lineOf(end)} />
      </table>
    </div>
  )
}

/**
 * A row is one line high, and one more for each fill while it is expanded. Only the expanded rows are visited, so a long
 * list opens as fast as a short one; a general virtual list measures every row, which took twice as long for 10,000.
 */
function layOutRows(rows: TradeMarkerRows, expanded: readonly TradeMarkerRow[]) {
  // Rows of an earlier list may linger in `expanded`. They are told apart by identity, which works
  // because a list returns the same object for the same index. The length is checked first, as
  // `at` cannot make a row past the end.
  const open = expanded
    .filter((row) => row.index < rows.length && rows.at(row.index) === row)
    .map(({ index, events }) => ({ index, fills: events.length }))
    .toSorted((a, b) => a.index - b.index)
  return {
    lineOf: (rowIndex: number) =>
      open.reduce((line, { index, fills }) => line + (index < rowIndex ? fills : 0), rowIndex),
    rowAt(line: number): number {
      let rowIndex = line
      for (const { index, fills } of open) if (index < rowIndex) rowIndex = Math.max(index, rowIndex - fills)
      return Math.min(rowIndex, rows.length - 1)
    },
  }
}

function moveBetweenRows(press: KeyboardEvent<HTMLElement>): void {
  if (press.key !== 'ArrowDown' && press.key !== 'ArrowUp') return
  press.preventDefault()
  // Trades and the fills of expanded rows both carry a tabindex, so the arrows visit both in page
  // order.
  const lines = [...press.currentTarget.querySelectorAll<HTMLElement>('tr[tabindex]')]
  // A button inside a row counts as that row.
  const at = lines.findIndex((line) => line.contains(document.activeElement))
  // Past either end of the mounted rows there is no element, and the focus stays. Focusing a row
  // scrolls it into view, which mounts the next ones.
  lines[at + (press.key === 'ArrowDown' ? 1 : -1)]?.focus()
}

function Spacer({ lines }: { lines: number }) {
  return (
    <tbody aria-hidden>
      <tr style={{ height: lines * LINE_HEIGHT_PX }} />
    </tbody>
  )
}

interface TradeRowProps extends RowContext {
  row: TradeMarkerRow
  isExpanded: boolean
  isTabStop: boolean
  onToggle: (row: TradeMarkerRow) => void
  onFocus: (row: TradeMarkerRow) => void
}

/**
 * Spares the mounted rows while the list scrolls: the row objects and both callbacks keep their
 * identity, so a row is drawn again when it is expanded, collapsed or gains or loses the tab stop.
 */
const TradeRow = memo(function TradeRow(props: TradeRowProps) {
  const { row, isExpanded, isTabStop, onToggle, onFocus, ...context } = props
  const tabIndex = isTabStop ? 0 : -1
  const { t } = useI18n()
  const { result, displayMode, format, asking } = context
  const { trade, tradeIndex, events } = row
  // A row has at least one event. When the window begins between a trade's entry and its exit,
  // this is the exit, while `trade` still supplies the entry time and the profit.
  const first = events[0]!
  const isOpen = !trade && isStillOpen(first, result)
  const label = tradeIndex
    ? t('scriptStudio.summary.trades.tradeIndex', { index: tradeIndex })
    : t(isOpen ? 'scriptStudio.summary.trades.unclosed' : 'scriptStudio.summary.trades.addition')
  const pnl =
    trade && (displayMode === 'percent' ? formatSignedPercent(trade.returnPct) : format.signedMoney(trade.netPnl))
  const side = t(row.direction === 'long' ? 'scriptStudio.report.sideLong' : 'scriptStudio.report.sideShort')
  return (
    <tbody onFocus={() => onFocus(row)}>
      <tr
        aria-label={t('scriptStudio.report.rowAria', { label })}
        title={t('scriptStudio.summary.trades.rowTitle')}
        {...leadingTo(first, result)}
        tabIndex={tabIndex}
      >
        <td className="report-dim">{tradeIndex ?? '·'}</td>
        <td>{side}</td>
        <td>{format.time(trade?.entryTime ?? timeOf(first, result))}</td>
        <td className={trade ? undefined : 'report-dim'}>
          {trade ? format.time(trade.exitTime) : isOpen ? t('scriptStudio.report.notClosed') : '--'}
        </td>
        <td className="report-table__figure" data-sign={Math.sign(trade?.netPnl ?? 0)}>
          {pnl ?? '—'}
        </td>
        <td className="report-trades__actions">
          {tradeIndex && asking && (
            <AskAiButton
              mark
              scene="backtest.trade"
              target={asking === 'ready' ? `${label} ${side}` : t('askAi.prompt.rerunBacktest')}
              disabled={asking === 'outdated'}
              tabIndex={tabIndex}
              onAsk={() => askAboutTrade(result, tradeIndex, format)}
            />
          )}
          <IconButton
            size="xs"
            icon={<Icon icon={isExpanded ? ChevronDown : ChevronRight} size="sm" />}
            aria-label={t(isExpanded ? 'scriptStudio.report.collapseAria' : 'scriptStudio.report.expandAria', {
              label,
            })}
            aria-expanded={isExpanded}
            tabIndex={tabIndex}
            onClick={(event) => {
              // The click would otherwise reach the row and move the chart.
              event.stopPropagation()
              onToggle(row)
            }}
          />
        </td>
      </tr>
      {isExpanded && events.map((event) => <FillRow key={event.id} event={event} {...context} />)}
    </tbody>
  )
})

function FillRow({ event, result, format }: RowContext & { event: TradeMarkerEvent }) {
  const { t } = useI18n()
  const { type, marker, qty } = event
  const time = format.time(timeOf(event, result))
  const fill = ` @${format.price(event.price)}${qty === undefined ? '' : ` × ${formatQuantity(qty)}`}`
  const unmatchedKey = isStillOpen(event, result)
    ? 'scriptStudio.summary.trades.notComplete'
    : 'scriptStudio.summary.trades.addition'
  const reasonKey = event.role === 'unmatched' ? unmatchedKey : EXIT_REASON_KEYS[event.exitReason ?? 'signal']
  return (
    <tr
      className="report-trades__fill"
      aria-label={t('scriptStudio.summary.trades.rowAria', { index: event.tradeIndex ?? 0, marker })}
      title={t('scriptStudio.summary.trades.rowTitle')}
      {...leadingTo(event, result)}
    >
      <td />
      <td data-sign={type === 'buy' ? 1 : -1}>
        {t(type === 'buy' ? 'scriptStudio.summary.trades.buy' : 'scriptStudio.summary.trades.sell')} {marker}
      </td>
      <td colSpan={4}>
        <div>
          <span>
            {time}
            <span className="report-dim">{fill}</span>
          </span>
          <span className="report-dim">{t(reasonKey)}</span>
        </div>
      </td>
    </tr>
  )
}

/** The attributes of a row that takes the chart to a fill. The chart goes by the time, since its bars are not the run's. */
function leadingTo(event: TradeMarkerEvent, result: BacktestReport) {
  async function scrollChart(): Promise<void> {
    if (!(await showRunOnChart(result))) return
    const { up, down } = readChartTheme()
    const isBuy = event.type === 'buy'
    eventBus.emit('chart:scrollToBar', {
      chartIndex: STUDIO_CHART_INDEX,
      time: timeOf(event, result),
      flashDirection: isBuy ? 'bullish' : 'bearish',
      flashColor: isBuy ? up : down,
    })
  }
  function onKeyDown(press: KeyboardEvent): void {
    // Enter or Space on a button inside the row belongs to that button. Arrow keys pass on to
    // moveBetweenRows.
    if (press.target !== press.currentTarget || (press.key !== 'Enter' && press.key !== ' ')) return
    press.preventDefault()
    void scrollChart()
  }
  // A fill can be focused by the arrows but is left out of the Tab order. TradeRow sets its own
  // `tabIndex` after spreading these attributes, and must keep doing so for the list to have a tab
  // stop.
  return { tabIndex: -1, onClick: () => void scrollChart(), onKeyDown }
}

/** The chart may show another instrument by now, or the intraday view, which has no such bars. */
async function showRunOnChart({ symbol, timeframe }: BacktestReport): Promise<boolean> {
  const isOther = !isSameInstrument(chartCellSymbol(useAppStore.getState(), STUDIO_CHART_INDEX), symbol)
  if (isOther && (await selectChartSymbol(symbol, { chartIndex: STUDIO_CHART_INDEX })) !== 'opened') return false
  const workspace = useAppStore.getState()
  const isIntraday = chartTimeframeOf(workspace, STUDIO_CHART_INDEX) === 'intraday'
  if (isIntraday) workspace.setChartSessionTimeframe(chartIdOf(STUDIO_CHART_INDEX), timeframe)
  // A chart that was switched has to get its bars first, while one that already fits answers at
  // once. If no bars come, the answer is false and scrollChart emits nothing.
  return (!isOther && !isIntraday) || (await waitForChartBars(captureChart())) !== undefined
}

/** Whether the fill belongs to the position that is open at the end of the run. */
function isStillOpen({ barIndex }: TradeMarkerEvent, { positionState }: BacktestReport): boolean {
  const lastState = positionState.at(-1)
  // The open position began after the last bar with another state. For the states 0, 1, 1, 0, -1,
  // -1 that is bar 3, so fills on bars 4 and 5 belong to it. If the state never changed, the
  // search gives -1 and no bar is excluded.
  return lastState !== 0 && barIndex > positionState.findLastIndex((state) => state !== lastState)
}

function timeOf({ time, barIndex }: TradeMarkerEvent, { candles }: BacktestReport): number {
  // A missing or zero time falls back to that of the bar, so `barIndex` has to count in the run's
  // own candles.
  return time || candles.time[barIndex]!
}
