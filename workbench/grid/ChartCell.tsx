import { Search } from 'lucide-react'
import { memo, useMemo } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { ChartContainer } from '#chart/host/ChartContainer.tsx'
import { IntradayChart, useIntradaySymbol } from '#chart/host/intraday/IntradayChart.tsx'
import { ChartTimeframeSelector } from '#chart/host/timeframe/ChartTimeframeSelector.tsx'
import { BrandWatermark, ChartCellWatermark } from '#chart/host/watermark/watermarks.tsx'
import { unsupportedTimeframesOf } from '#market-data/instruments/isTimeframeSupported.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { useChartInstrumentTitle } from '#state/workspace/replay/useTrainingBlindStore.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { chartCellSymbol, chartTimeframeOf } from '#state/workspace/symbols/chartSlots.ts'
import { PaneErrorBoundary } from '#workbench/controls/PaneErrorBoundary.tsx'
import { isTimeframeAvailable } from '#workbench/toolbar/timeframes/timeframeCommands.ts'
import { requestStockPicker } from './requestStockPicker.ts'

interface ChartCellProps {
  chartIndex: number
  /** The number of charts that are shown. */
  chartCount: number
  isActive: boolean
  /** False while the chart waits for its turn to be built. The cell then has its frame and its header only. */
  isBuilt?: boolean
}

/** One chart of the grid. It is memoised because the grid renders at every step of a divider's drag. */
export const ChartCell = memo(function ChartCell({ chartIndex, chartCount, isActive, isBuilt = true }: ChartCellProps) {
  const { t } = useI18n()
  const isOneOfSeveral = chartCount > 1
  const hasSymbol = useAppStore((state) => chartCellSymbol(state, chartIndex) !== null)
  const intradaySymbol = useIntradaySymbol(chartIndex)
  const watermarks = (
    <>
      <ChartCellWatermark chartIndex={chartIndex} />
      {chartIndex >= chartCount - 1 && <BrandWatermark chartIndex={chartIndex} chartCount={chartCount} />}
    </>
  )
  const choice = {
    role: 'group',
    'aria-label': t('shellUi.chartGrid.cellLabel', { index: chartIndex + 1 }),
    'aria-current': isActive,
    tabIndex: isActive ? 0 : -1,
    onPointerDownCapture: () => useAppStore.getState().setActiveChartIndex(chartIndex),
  }
  return (
    <div className="chart-cell" {...(isOneOfSeveral && choice)}>
      {isOneOfSeveral && hasSymbol && <IdentityHeader chartIndex={chartIndex} />}
      <div className="chart-cell__chart">
        <PaneErrorBoundary pane={chartIdOf(chartIndex)}>
          {!isBuilt ? null : intradaySymbol ? (
            <IntradayChart symbol={intradaySymbol} chartIndex={chartIndex} isActive={isActive}>
              {watermarks}
            </IntradayChart>
          ) : (
            <ChartContainer chartIndex={chartIndex} isActive={isActive} useWorker={chartIndex === 0}>
              {watermarks}
              {!hasSymbol && <EmptyCell chartIndex={chartIndex} />}
            </ChartContainer>
          )}
        </PaneErrorBoundary>
      </div>
    </div>
  )
})

function IdentityHeader({ chartIndex }: { chartIndex: number }) {
  const { t } = useI18n()
  const titleOf = useChartInstrumentTitle(chartIndex)
  const symbol = useAppStore((state) => chartCellSymbol(state, chartIndex))
  const timeframe = useAppStore((state) => chartTimeframeOf(state, chartIndex))
  const hasIntraday = useAppStore(() => isTimeframeAvailable(symbol, 'intraday'))
  const unsupported = useMemo(
    () => new Set([...unsupportedTimeframesOf(symbol), ...(hasIntraday ? [] : ['intraday'])]),
    [symbol, hasIntraday],
  )
  if (!symbol) return null
  const { title, subtitle } = titleOf(symbol)
  return (
    <div className="chart-cell__header">
      <Button
        variant="ghost"
        className="chart-cell__instrument"
        aria-label={t('shellUi.chartGrid.instrumentAria', { name: subtitle ? `${title} ${subtitle}` : title })}
        onClick={() => requestStockPicker(chartIndex)}
      >
        <strong>{title}</strong> {subtitle && <span>{subtitle}</span>}
      </Button>
      <ChartTimeframeSelector
        chartId={chartIdOf(chartIndex)}
        currentTimeframe={timeframe}
        unsupportedTimeframes={unsupported}
      />
    </div>
  )
}

function EmptyCell({ chartIndex }: { chartIndex: number }) {
  const { t } = useI18n()
  return (
    <div className="chart-load-overlay">
      <EmptyState
        icon={<Icon icon={Search} size="lg" />}
        title={t('shellUi.chartGrid.emptyTitle')}
        action={{ label: t('shellUi.chartGrid.chooseInstrument'), onClick: () => requestStockPicker(chartIndex) }}
      />
    </div>
  )
}
