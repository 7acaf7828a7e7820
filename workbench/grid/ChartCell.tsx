/*
 * Builds one cell: an optional header above either an intraday chart or the ordinary chart
 * container. The header appears only beside other charts and with a symbol, and its code loads
 * once the first bars are past. The chart has its own error boundary, so its failure leaves the
 * header standing.
 */
import { Search } from 'lucide-react'
import { memo, useEffect } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { ChartContainer } from '#chart/host/ChartContainer.tsx'
import { loadFirstInLine, useIsPastFirstBars } from '#chart/host/firstBars.ts'
import { IntradayChart, useIntradaySymbol } from '#chart/host/intraday/IntradayChart.tsx'
import { LEGEND } from '#chart/host/layers/hostLayers.ts'
import { BrandWatermark, ChartCellWatermark } from '#chart/host/watermark/watermarks.tsx'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { chartCellSymbol } from '#state/workspace/symbols/chartSlots.ts'
import { PaneErrorBoundary } from '#workbench/controls/PaneErrorBoundary.tsx'
import { requestStockPicker } from './requestStockPicker.ts'

const CellHeader = lazyWithRetry(
  () => import('./CellHeader.tsx'),
  'CellHeader',
  { displayKey: 'miscUi.appShell.workspace' },
  { texts: 'frame' },
)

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
  const mayLoad = useIsPastFirstBars()
  // Reduced to a boolean, so that a change from one symbol to another does not render the cell
  // through this selector.
  const hasSymbol = useAppStore((state) => chartCellSymbol(state, chartIndex) !== null)
  // A value here selects the intraday chart and also skips the early loading of the legend below.
  const intradaySymbol = useIntradaySymbol(chartIndex)
  // The chart itself would ask too late: on a busy page, the wait for the first bars may be over before it is built.
  useEffect(() => (intradaySymbol ? undefined : loadFirstInLine(LEGEND.preload)), [intradaySymbol])
  // The brand mark goes on the last cell: of four charts, index 3 passes 3 >= 3. The test is not
  // an equality because a chart shown alone keeps its index: index 2 with a count of 1 passes 2 >=
  // 0.
  const watermarks = (
    <>
      <ChartCellWatermark chartIndex={chartIndex} />
      {chartIndex >= chartCount - 1 && <BrandWatermark chartIndex={chartIndex} chartCount={chartCount} />}
    </>
  )
  // Applied only when there are several charts. Just the active cell has `tabIndex` 0; the others
  // can take focus from code but are skipped by Tab.
  const choice = {
    role: 'group',
    'aria-label': t('shellUi.chartGrid.cellLabel', { index: chartIndex + 1 }),
    'aria-current': isActive,
    tabIndex: isActive ? 0 : -1,
    // The capture phase makes the cell active before the chart inside it handles the same press.
    onPointerDownCapture: () => useAppStore.getState().setActiveChartIndex(chartIndex),
  }
  return (
    <div className="chart-cell" {...(isOneOfSeveral && choice)}>
      {isOneOfSeveral && hasSymbol && (
        <div className="chart-cell__header" data-shortcut-scope="chart">
          <LateBoundary screen={CellHeader} mayLoad={mayLoad}>
            <CellHeader chartIndex={chartIndex} />
          </LateBoundary>
        </div>
      )}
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

/**
 * Rendered inside the chart container, so a cell without a symbol still has its chart beneath this
 * prompt. The action asks for the picker on behalf of this cell's index.
 */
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
