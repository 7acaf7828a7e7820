import { useMemo, useState, type ReactNode } from 'react'
import { readText } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { InlineNotice } from '#app/kit/status/InlineNotice.tsx'
import type { BacktestReport } from '#scripts/run/BacktestReport.ts'
import type { RunNotice } from '#scripts/run/RunBars.ts'
import { BacktestReportBar } from './bar/BacktestReportBar.tsx'
import { ChartsView } from './curves/ChartsView.tsx'
import { LookaheadWarning } from './LookaheadWarning.tsx'
import { ReportColumns, ReportTabs, type ReportColumn, type ReportPage } from './ReportColumns.tsx'
import { reportFormatFor, type DisplayMode } from './reportFormat.ts'
import { SummaryView } from './SummaryView.tsx'
import { DetailedStatsView } from './trades/DetailedStatsView.tsx'
import { TradesView } from './trades/TradesView.tsx'
import { useBacktestViewRange } from './window/useBacktestViewRange.ts'

/** These can make the figures meaningless, so the first of them stands above the report and not only behind its button. */
const GRAVE_NOTICES: RunNotice['kind'][] = ['capitalLost', 'otherSymbols', 'engineWarning']

interface BacktestReportViewProps {
  result: BacktestReport
  /** The next run is under way. This report stays until it is done. */
  isRunning: boolean
  /** Code, instrument, timeframe or settings have changed since the run. */
  isOutdated: boolean
  /** The studio's console, which is the last tab beside the trades. */
  console: ReactNode
  logCount: number
}

/** The report of a backtest, read through the chosen date window. It fills its parent, which is a flex column. */
export function BacktestReportView({ result, isRunning, isOutdated, console, logCount }: BacktestReportViewProps) {
  const { t } = useI18n()
  const [displayMode, setDisplayMode] = useState<DisplayMode>('percent')
  const format = useMemo(() => reportFormatFor(result.symbol, result.timeframe), [result])
  const slice = useBacktestViewRange(result)
  const { view, viewSlice } = slice
  const graveNotice = result.notices.find(({ kind }) => GRAVE_NOTICES.includes(kind))
  const shown = { result, view, viewSliceActive: viewSlice.active, displayMode, format }

  const sidePages: ReportPage[] = [
    {
      key: 'trades',
      title: t('scriptStudio.report.tabTrades'),
      count: view.metrics.totalTrades,
      content: (
        <TradesView
          result={result}
          viewStartIndex={viewSlice.start}
          viewEndIndex={viewSlice.end}
          displayMode={displayMode}
          format={format}
        />
      ),
    },
    {
      key: 'stats',
      title: t('scriptStudio.report.tabStats'),
      content: <DetailedStatsView trades={view.trades} displayMode={displayMode} currency={format.currency} />,
    },
    { key: 'console', title: t('scriptStudio.panels.console'), count: logCount || undefined, content: console },
  ]
  const columns: ReportColumn[] = [
    { key: 'result', title: t('scriptStudio.report.colResult'), content: <SummaryView {...shown} /> },
    { key: 'curves', title: t('scriptStudio.report.colCurves'), hasOwnHead: true, content: <ChartsView {...shown} /> },
    {
      key: 'side',
      title: t('scriptStudio.report.colTrades'),
      hasOwnHead: true,
      content: <ReportTabs label={t('scriptStudio.report.sideTabsAria')} pages={sidePages} />,
    },
  ]
  return (
    <div className="report" data-testid="backtest-report">
      <BacktestReportBar
        result={result}
        slice={slice}
        isRunning={isRunning}
        isOutdated={isOutdated}
        moneyPrefix={format.moneyPrefix}
        displayMode={displayMode}
        onDisplayModeChange={setDisplayMode}
      />
      {result.hasUnsafeLookahead && <LookaheadWarning className="report__warning" />}
      {graveNotice && <InlineNotice className="report__warning">{readText(graveNotice.message)}</InlineNotice>}
      <ReportColumns label={t('scriptStudio.report.narrowTabsAria')} columns={columns} />
    </div>
  )
}
