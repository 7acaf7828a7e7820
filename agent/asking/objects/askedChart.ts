import type { ChartController } from '#chart/engine/ChartController.ts'
import { chartSyncManager } from '#chart/host/linking/ChartSyncManager.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { chartSeriesOf } from '#state/agent/chartSeries.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { followedStock } from '#state/workspace/symbols/chartSlots.ts'

interface AskedChart {
  /** With the identifier by which the service knows it. */
  stock: StockInfo
  timeframe: string
  controller: ChartController
}

/** What a question about a chart is about. Undefined while another instrument's bars still stand there. */
export function askedChartOf(chartIndex: number): AskedChart | undefined {
  const workspace = useAppStore.getState()
  const chartId = chartIdOf(chartIndex)
  const { seriesSymbolKey, seriesTimeframe } = workspace.chartSessions[chartId] ?? {}
  const stock = followedStock(workspace, chartIndex)
  const controller = chartSyncManager.controllerOf(chartId)
  if (!stock || !seriesTimeframe || !controller || seriesSymbolKey !== canonicalSymbolKey(stock)) return undefined
  const instrumentId = stock.instrumentId || chartSeriesOf(workspace, chartIndex)?.instrumentId
  return { stock: instrumentId ? { ...stock, instrumentId } : stock, timeframe: seriesTimeframe, controller }
}

/** Renders the component again when `askedChartOf` may have another answer. */
export function useAskedChart(chartIndex: number): void {
  const chartId = chartIdOf(chartIndex)
  useAppStore((state) => followedStock(state, chartIndex))
  useAppStore((state) => state.chartSessions[chartId]?.seriesSymbolKey)
  useAppStore((state) => state.chartSessions[chartId]?.seriesTimeframe)
}
