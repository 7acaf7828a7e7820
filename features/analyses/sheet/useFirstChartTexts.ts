import { barTimeText } from '#chart/engine/axes/time/barTimeText.ts'
import { formatPrice } from '#chart/engine/context/priceFormat.ts'
import { useHostedChart } from '#chart/host/HostedChart.ts'
import { chartSyncManager } from '#chart/host/linking/ChartSyncManager.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'

const MISSING = '--'

/** Writes prices and times as the axes of the first chart do, whose results the cards show. Zero stands for none. */
export function useFirstChartTexts() {
  const { controller } = useHostedChart()
  const context = (chartSyncManager.controllerOf(chartIdOf(0)) ?? controller).getContext()
  return {
    priceText: (price: number) => (price ? formatPrice(context, price) : MISSING),
    timeText: (time: number | undefined) => (time ? barTimeText(context, time) : MISSING),
  }
}
