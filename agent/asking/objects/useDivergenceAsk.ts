/*
 * Turns the bar numbers of a divergence into times, using the candles of the chart around the
 * component. The hook takes the stock, the timeframe and the loaded series from the app's store,
 * and the function that it returns combines them with a record. The result is undefined unless the
 * stock and the loaded series match and the divergence ends on a bar with a time.
 */
import { useCallback } from 'react'
import { useHostedChart } from '#chart/host/HostedChart.ts'
import type { DivergenceRecord } from '#packages/core/analysis/divergence.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { followedStock } from '#state/workspace/symbols/chartSlots.ts'
import type { DivergenceDetail } from './divergenceAsk.ts'

/** Returns what turns a divergence of the surrounding chart, whose bars its record counts, into something to ask about. */
export function useDivergenceAsk(): (
  indicator: string,
  record: DivergenceRecord | undefined,
) => DivergenceDetail | undefined {
  const { chartId, chartIndex, controller } = useHostedChart()
  const stock = useAppStore((state) => followedStock(state, chartIndex))
  const timeframe = useAppStore((state) => state.chartSessions[chartId]?.seriesTimeframe)
  const seriesKey = useAppStore((state) => state.chartSessions[chartId]?.seriesSymbolKey)
  return useCallback(
    (indicator, record) => {
      // Read at the time of the call, so the indices are looked up in the bars that the chart
      // holds then.
      const { time } = controller.getViewport().getAllCandles()
      const endTime = record && time[record.endIndex]
      // While another instrument loads, the chart still holds the bars of the last one.
      if (!stock || !timeframe || !endTime || seriesKey !== canonicalSymbolKey(stock)) return undefined
      // Only the end must have a time. If the start has none, `fromTime` is left out and the rest
      // remains.
      const { kind, direction, confirmation, startIndex, startPrice, endPrice } = record
      return withoutUndefined({
        stock,
        timeframe,
        chartIndex,
        indicator,
        kind,
        direction,
        confirmation,
        time: endTime,
        fromTime: time[startIndex],
        fromPrice: startPrice,
        toPrice: endPrice,
      })
    },
    [chartIndex, controller, stock, timeframe, seriesKey],
  )
}
