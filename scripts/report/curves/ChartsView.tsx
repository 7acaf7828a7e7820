/*
 * Turns one window of a backtest report into a set of chart tabs, or into a notice when the window
 * holds no trade. The diagnosis is built first, and any result other than undefined replaces the
 * tabs. Each tab gets its data from the window on show, but the equity tab also takes the trades
 * and bar times of the whole run, so that it can number trades and date points by their place in
 * the run.
 */
import { AskAiButton } from '#agent/asking/entry/AskAiButton.tsx'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useBacktestAsk } from '#scripts/ask/useBacktestAsk.ts'
import { ReportTabs, type ReportPage } from '#scripts/report/ReportColumns.tsx'
import { formatFigure } from '#scripts/report/reportFormat.ts'
import type { WindowViewProps } from '#scripts/report/SummaryView.tsx'
import { buildZeroTradeDiagnosis, type ZeroTradeDiagnosis } from './buildZeroTradeDiagnosis.ts'
import { DrawdownChart } from './DrawdownChart.tsx'
import { EquityCurveChart } from './EquityCurveChart.tsx'
import { MonthlyReturnsHeatmap } from './MonthlyReturnsHeatmap.tsx'
import { TradeReturnDistribution } from './TradeReturnDistribution.tsx'

/** A window has at least one bar, so with a trade in it every tab has something to show. */
export function ChartsView({ result, view, viewSliceActive, displayMode, format }: WindowViewProps) {
  const { t } = useI18n()
  const { trades, monthlyReturns, metrics } = view
  // Counts the window's trades, not the run's: a run with 40 trades still gets a diagnosis if the
  // window on show holds none.
  const zeroTrade = buildZeroTradeDiagnosis(result, metrics.totalTrades, viewSliceActive, t)
  // A component of its own, so that the notice's hooks run only when there is a diagnosis. Calling
  // them here behind this condition would break React's rule of a fixed hook order.
  if (zeroTrade) return <ZeroTradeNotice result={result} view={view} zeroTrade={zeroTrade} />

  // The equity tab's `barOffset` is one less than `startIndex`, because the curve's first point
  // stands for the bar before the window. With a `startIndex` of 10, point 0 belongs to bar 9 and
  // point 1 to bar 10.
  const pages: ReportPage[] = [
    {
      key: 'equity',
      title: t('scriptStudio.report.tabEquity'),
      content: (
        <EquityCurveChart
          equity={view.equity}
          initialCapital={view.initialEquity}
          displayMode={displayMode}
          format={format}
          trades={trades}
          allTrades={result.trades}
          barOffset={view.startIndex - 1}
          barTimes={result.candles.time}
        />
      ),
    },
    {
      key: 'drawdown',
      title: t('scriptStudio.report.tabDrawdown'),
      meta: t('scriptStudio.charts.deepest', { value: formatFigure(-metrics.maxDrawdownPct, 2) }),
      content: <DrawdownChart drawdown={view.drawdownSeries} />,
    },
    {
      key: 'heatmap',
      title: t('scriptStudio.report.tabMonthly'),
      meta: t('scriptStudio.charts.monthsCount', { count: monthlyReturns.length }),
      content: <MonthlyReturnsHeatmap monthlyReturns={monthlyReturns} />,
    },
    {
      key: 'distribution',
      title: t('scriptStudio.report.tabDistribution'),
      meta: t('scriptStudio.charts.tradesCount', { count: trades.length }),
      content: <TradeReturnDistribution trades={trades} />,
    },
  ]
  return <ReportTabs label={t('scriptStudio.charts.ariaTabs')} pages={pages} />
}

function ZeroTradeNotice({
  result,
  view,
  zeroTrade,
}: Pick<WindowViewProps, 'result' | 'view'> & { zeroTrade: ZeroTradeDiagnosis }) {
  const { t } = useI18n()
  // `available` decides whether the button appears at all. `current` decides whether it can be
  // pressed; when it is false, the button is disabled and its target text asks for a new run.
  const { available, current, ask } = useBacktestAsk(result, view, zeroTrade)
  const { summary, details } = zeroTrade
  return (
    <div role="alert">
      <h3 className="report-head">{t('scriptStudio.summary.zeroTradeTitle')}</h3>
      <div className="report-prose">
        <p>{summary}</p>
        {details.length > 0 && (
          <ul className="report-lines">
            {details.map((detail) => (
              <li key={detail}>{detail}</li>
            ))}
          </ul>
        )}
        <p className="report-dim">{t('scriptStudio.summary.zeroTradeHint')}</p>
        {available && (
          <AskAiButton
            showLabel
            scene="backtest.zeroTrades"
            target={current ? undefined : t('askAi.prompt.rerunBacktest')}
            disabled={!current}
            onAsk={() => ask('backtest.zeroTrades')}
          />
        )}
      </div>
    </div>
  )
}
