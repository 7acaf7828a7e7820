import { ChartBars } from '#chart/engine/bars/ChartBars.ts'
import { SYSTEM_CLOCK } from '#chart/engine/context/ChartClock.ts'
import { AnalysesState } from '#packages/core/analysis/AnalysesState.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'

/** The least that a scheduler needs. `pendingReports` is what the host has been told of ChanLun. */
export function createAnalyzedChart(candles: readonly Candle[]) {
  const bars = new ChartBars(candles)
  const pendingReports: boolean[] = []
  const chart = Object.assign(new AnalysesState(), {
    currentTimeframe: '5m',
    viewport: { getAllCandles: () => bars },
    clock: SYSTEM_CLOCK,
    host: { onChanLunRecalcPendingChange: (isPending: boolean) => pendingReports.push(isPending) },
    redraw: () => {},
  })
  return { chart, bars, pendingReports }
}
