import { useCallback } from 'react'
import { chartSyncManager } from '#chart/host/linking/ChartSyncManager.ts'
import type { DivergenceRecord } from '#packages/core/analysis/divergence.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { followedStock } from '#state/workspace/symbols/chartSlots.ts'
import type { DivergenceDetail } from './divergenceAsk.ts'

const CHART_INDEX = 0

/** Returns what turns a divergence of the first chart, whose records count that chart's bars, into something to ask about. */
export function useDivergenceAsk(): (
  indicator: string,
  record: DivergenceRecord | undefined,
) => DivergenceDetail | undefined {
  const chartId = chartIdOf(CHART_INDEX)
  const stock = useAppStore((state) => followedStock(state, CHART_INDEX))
  const timeframe = useAppStore((state) => state.chartSessions[chartId]?.seriesTimeframe)
  const seriesKey = useAppStore((state) => state.chartSessions[chartId]?.seriesSymbolKey)
  return useCallback(
    (indicator, record) => {
      const { time } = chartSyncManager.controllerOf(chartId)?.getViewport().getAllCandles() ?? {}
      const endTime = record && time?.[record.endIndex]
      // While another instrument loads, the chart still holds the bars of the last one.
      if (!stock || !timeframe || !endTime || seriesKey !== canonicalSymbolKey(stock)) return undefined
      const { kind, direction, confirmation, startIndex, startPrice, endPrice } = record
      return withoutUndefined({
        stock,
        timeframe,
        chartIndex: CHART_INDEX,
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
    [chartId, stock, timeframe, seriesKey],
  )
}
