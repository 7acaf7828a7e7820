/*
 * Shows how trade returns spread over buckets, as one bar for each bucket that holds a trade. The
 * bar's length gives the share of all trades, and its two parts give the ratio of wins to losses.
 */
import { useMemo } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import type { BacktestTrade } from '#pine/backtest/BacktestResult.ts'
import { formatFigure, formatPercent } from '#scripts/report/reportFormat.ts'
import { bucketTradeReturns } from './bucketTradeReturns.ts'
import './curves.css'

/** Of the track. A thinner stack could not show its two parts. */
const THINNEST_STACK_PERCENT = 8

export function TradeReturnDistribution({ trades }: { trades: readonly BacktestTrade[] }) {
  const { t } = useI18n()
  const buckets = useMemo(() => bucketTradeReturns(trades), [trades])
  // Also reached when there are trades but none has a finite return, since the bucketing skips
  // those.
  if (buckets.length === 0) return <p className="report-note">{t('scriptStudio.charts.distributionEmpty')}</p>
  // The minimum width changes only the bar: a share of 3 is drawn 8% wide but still labelled with
  // its own figure. Three wins and one loss split the bar 3 to 1 through `flexGrow`.
  return (
    <div className="report-distribution">
      <div className="report-distribution__legend">
        <span data-outcome="win" />
        {t('scriptStudio.charts.profit')}
        <span data-outcome="loss" />
        {t('scriptStudio.charts.loss')}
      </div>
      {buckets.map(({ label, wins, losses, share }) => (
        <div key={label} className="report-distribution__row">
          <span>{label}</span>
          <div
            className="report-distribution__track"
            title={t('scriptStudio.charts.shareTooltip', { pct: formatFigure(share, 1) })}
          >
            <div style={{ width: `${Math.max(THINNEST_STACK_PERCENT, share)}%` }}>
              {wins > 0 && <span data-outcome="win" style={{ flexGrow: wins }} />}
              {losses > 0 && <span data-outcome="loss" style={{ flexGrow: losses }} />}
            </div>
          </div>
          <b>{formatPercent(share, 0)}</b>
          <span>{wins + losses}</span>
        </div>
      ))}
    </div>
  )
}
