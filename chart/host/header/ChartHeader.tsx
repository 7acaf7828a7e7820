import { useMemo, useRef } from 'react'
import { useChartSession, useHostedChart } from '#chart/host/HostedChart.ts'
import { useLegendTopInset } from '#chart/host/legend/legendInsets.ts'
import { ChartTimeframeSelector } from '#chart/host/timeframe/ChartTimeframeSelector.tsx'
import { unsupportedTimeframesOf } from '#market-data/instruments/isTimeframeSupported.ts'
import './ChartHeader.css'

/** The instrument and the timeframe of a chart that has no toolbar. The engine's legend moves below it. */
export function ChartHeader() {
  const chart = useHostedChart()
  const symbol = useChartSession((session) => session.symbol)
  const timeframe = useChartSession((session) => session.timeframe)
  // The intraday line is a view of its own, which a chart of bars cannot show.
  const unsupported = useMemo(() => new Set(['intraday', ...unsupportedTimeframesOf(symbol)]), [symbol])
  const ref = useRef<HTMLDivElement>(null)
  useLegendTopInset(chart, ref)

  const code = symbol?.displaySymbol ?? symbol?.code
  return (
    <div ref={ref} className="chart-header">
      {symbol && <h1 className="chart-header__name">{symbol.name}</h1>}
      {code !== symbol?.name && <span className="chart-header__code">{code}</span>}
      <ChartTimeframeSelector chartId={chart.chartId} currentTimeframe={timeframe} unsupportedTimeframes={unsupported} />
    </div>
  )
}
