import { useEffect } from 'react'
import { createRoot } from 'react-dom/client'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import { chartSnapshotStore } from '#market-data/charts/chartSnapshotStore.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { ChartContainer, type ChartContainerProps } from './ChartContainer.tsx'
import { useHostedChart, type HostedChart } from './HostedChart.ts'
// Loaded ahead, so that no wait of a test includes the time that a busy machine takes to serve their code.
import './drawings/ChartDrawings.tsx'
import './legend/ChartOverlayTop.tsx'
import './replay/ReplayTrainingHost.tsx'

export const COIN: StockInfo = { code: 'BTC/USDT', name: 'Coin', market: 'FX', type: 'crypto' }

const unmounts: (() => void)[] = []

onStartFresh(unmountCharts)

export function unmountCharts(): void {
  for (const unmount of unmounts.splice(0)) unmount()
}

/** Shows an active chart of 900 by 600 px, in English, with these daily bars. The main chart shows `COIN`. */
export async function mountChart(bars: Candle[], props: ChartContainerProps = {}): Promise<HostedChart> {
  await speak('en')
  useAppStore.getState().setCurrentSymbol(COIN)
  loadBars(bars, props.chartIndex)
  const box = document.body.appendChild(document.createElement('div'))
  box.style.cssText = 'position: fixed; top: 0; left: 0; width: 900px; height: 600px'
  const root = createRoot(box)
  unmounts.push(() => {
    root.unmount()
    box.remove()
  })
  return new Promise((resolve) => {
    root.render(
      <ChartContainer isActive {...props}>
        <Probe onChart={resolve} />
      </ChartContainer>,
    )
  })
}

export function loadBars(bars: Candle[], chartIndex = 0): void {
  const { chartId, symbol, timeframe } = useAppStore.getState().getChartSession(chartIdOf(chartIndex))
  const requestId = chartSnapshotStore.beginRequest(chartId, symbol, timeframe)
  chartSnapshotStore.commitSnapshot(chartId, bars, { requestId, symbol, timeframe, freshness: 'fresh' })
}

/** Puts the crosshair on a bar, as the pointer does. */
export function hoverBar(chart: HostedChart, time: number): void {
  chart.controller.setExternalCrosshairByTime(time)
  chart.legend.refresh({ force: true })
}

function Probe({ onChart }: { onChart: (chart: HostedChart) => void }) {
  const chart = useHostedChart()
  useEffect(() => onChart(chart), [chart, onChart])
  return null
}
