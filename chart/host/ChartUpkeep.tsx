/*
 * Runs the feeds that keep a mounted chart's prices, bars and analyses current, and renders two
 * small elements over it. The hooks share the one HostedChart taken from context, so this must be
 * mounted under a ChartContainer.
 */
import { useChartFeed, useHostedChart } from './HostedChart.ts'
import { switchAnalyses } from './indicators/switchAnalyses.ts'
import { useDailyBasicSeries } from './live/useDailyBasicSeries.ts'
import { useQuotePriceLine } from './live/useQuotePriceLine.ts'
import { useQuoteTailBars } from './live/useQuoteTailBars.ts'
import { useSeriesAudit } from './live/useSeriesAudit.ts'
import { useStreamBars } from './live/useStreamBars.ts'
import { ChartNotices } from './notices/ChartNotices.tsx'
import { PriceScaleCorner } from './scale-corner/PriceScaleCorner.tsx'

/** What every chart needs only once it has bars: live prices, analyses, its switches and notices. */
export function ChartUpkeep() {
  const chart = useHostedChart()
  useQuotePriceLine(chart)
  useStreamBars(chart)
  useQuoteTailBars(chart)
  useSeriesAudit(chart)
  useDailyBasicSeries(chart)
  // switchAnalyses keeps one identity; an inline function here would restart the feed on every
  // render.
  useChartFeed(chart, switchAnalyses)
  return (
    <>
      <PriceScaleCorner />
      <ChartNotices />
    </>
  )
}
