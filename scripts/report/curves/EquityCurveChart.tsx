/*
 * Shows the equity curve with a heading, and a tooltip for the point under the pointer. The
 * component gathers its props into one memoized curve object, which the canvas hook draws and
 * searches on pointer events. The hook gives back the tooltip's position and texts, and this code
 * places them as HTML over the canvas. The identity of the curve object matters: a new one causes
 * a redraw and drops the tooltip on show.
 */
import { ChartLine } from 'lucide-react'
import { useMemo, type ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { classNames } from '#app/kit/classNames.ts'
import type { BacktestTrade } from '#pine/backtest/BacktestResult.ts'
import { formatSignedPercent, type ReportFormat } from '#scripts/report/reportFormat.ts'
import { useEquityCanvas, type EquityCurve, type EquityTooltip } from './useEquityCanvas.ts'
import './curves.css'

/**
 * The canvas hook needs these fields, but a caller may omit them; the component then fills in
 * defaults.
 */
type OptionalFields = 'trades' | 'barOffset' | 'barTimes'

interface EquityCurveChartProps extends Omit<EquityCurve, OptionalFields>, Partial<Pick<EquityCurve, OptionalFields>> {
  /** The run's trades, where `trades` are only some of them, so that a trade has the number that it has in the list. */
  allTrades?: readonly BacktestTrade[]
}

/**
 * One shared array, since a fresh `[]` as default would differ on each render and defeat the memo
 * below.
 */
const NONE: never[] = []

/** Fills the height of its parent. */
export function EquityCurveChart({
  equity,
  initialCapital,
  displayMode,
  format,
  trades = NONE,
  barOffset = 0,
  barTimes = NONE,
  allTrades = trades,
}: EquityCurveChartProps) {
  const { t } = useI18n()
  const curve = useMemo(
    () => ({ equity, initialCapital, displayMode, format, trades, barOffset, barTimes }),
    [equity, initialCapital, displayMode, format, trades, barOffset, barTimes],
  )
  // What remains after the ref and the tooltip are the pointer handlers, which are spread onto the
  // canvas.
  const { canvasRef, tooltip, ...pointerHandlers } = useEquityCanvas(curve)
  // The x scale divides by the number of points minus one, so a curve needs at least two.
  if (equity.length < 2) return null
  return (
    <div className="report-curve">
      <div className="report-curve__head">
        <Icon icon={ChartLine} size="sm" aria-hidden />
        {t('scriptStudio.charts.equityCurve')}
        <span className="report-curve__pill">
          {t(displayMode === 'percent' ? 'scriptStudio.charts.percentView' : 'scriptStudio.charts.amountView')}
        </span>
        <span className="report-curve__pill">
          {t('scriptStudio.charts.tradesCountShort', { count: trades.length })}
        </span>
      </div>
      <div className="report-curve__plot">
        <canvas ref={canvasRef} role="img" aria-label={t('scriptStudio.charts.equityCurve')} {...pointerHandlers} />
        {tooltip && <PointTooltip tooltip={tooltip} allTrades={allTrades} format={format} />}
      </div>
    </div>
  )
}

interface PointTooltipProps {
  tooltip: EquityTooltip
  /**
   * Must hold the same objects as the drawn trades, because the number comes from `indexOf`, which
   * compares by identity. The trade at index 2 is shown as number 3.
   */
  allTrades: readonly BacktestTrade[]
  format: ReportFormat
}

function PointTooltip({ tooltip, allTrades, format }: PointTooltipProps) {
  const { t } = useI18n()
  const { x, y, trade, valueStr, dateStr } = tooltip
  // A trade that breaks even counts as a win, as it does in the colour of its dot. Without a trade
  // this is undefined, and the sign that follows from it is not used.
  const isWin = trade && trade.netPnl >= 0
  const sign = isWin ? 1 : -1
  // Without `valueSign` the `data-sign` attribute is left out, so the value carries no gain or
  // loss mark.
  const row = (labelKey: string, value: ReactNode, valueSign?: 1 | -1) => (
    <div className="report-tip__row">
      <span>{t(labelKey)}</span>
      <b data-sign={valueSign}>{value}</b>
    </div>
  )
  // All three parts are placed by the canvas's own CSS px. In the right half the box gets a class
  // of its own for the left side.
  return (
    <>
      <span className="report-curve__hair" style={{ left: x }} />
      <span className="report-curve__dot" style={{ left: x, top: y }} />
      <div
        role="tooltip"
        className={classNames('report-tip', tooltip.isInRightHalf && 'report-tip--left')}
        style={{ left: x }}
      >
        {trade ? (
          <>
            <div className="report-tip__row">
              <b>{t('scriptStudio.charts.tradeNum', { num: allTrades.indexOf(trade) + 1 })}</b>
              <b data-sign={sign}>{t(isWin ? 'scriptStudio.charts.profit' : 'scriptStudio.charts.loss')}</b>
            </div>
            {row('scriptStudio.charts.cumulativeReturn', valueStr)}
            {row('scriptStudio.charts.tradeNetPnl', format.signedMoney(trade.netPnl), sign)}
            {row('scriptStudio.common.returnPct', formatSignedPercent(trade.returnPct), sign)}
            {row('scriptStudio.charts.position', t('scriptStudio.charts.holdingBars', { count: trade.holdingBars }))}
          </>
        ) : (
          row('scriptStudio.charts.returnLabel', valueStr)
        )}
        {dateStr && <div>{dateStr}</div>}
      </div>
    </>
  )
}
