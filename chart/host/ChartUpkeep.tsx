import { useRef } from 'react'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { useHostedChart } from './HostedChart.ts'
import { useBuiltinIndicatorResults } from './indicators/useBuiltinIndicatorResults.ts'
import type { LayerProps } from './layers/ChartLayer.ts'
import { useDailyBasicSeries } from './live/useDailyBasicSeries.ts'
import { useQuotePriceLine } from './live/useQuotePriceLine.ts'
import { useQuoteTailBars } from './live/useQuoteTailBars.ts'
import { useSeriesAudit } from './live/useSeriesAudit.ts'
import { useStreamBars } from './live/useStreamBars.ts'
import { ChartNotices } from './notices/ChartNotices.tsx'
import { QuickSymbolSearch } from './quick-search/QuickSymbolSearch.tsx'
import { PriceScaleCorner } from './scale-corner/PriceScaleCorner.tsx'

/**
 * What every chart needs only once it has bars: live prices, indicators, the search by typing, its switches and notices.
 */
export function ChartUpkeep({ isActive }: LayerProps) {
  const chart = useHostedChart()
  const rootRef = useRef(chart.container.parentElement)
  const isPickerOpen = useAppStore((state) => state.stockPickerOpen)
  useQuotePriceLine(chart)
  useStreamBars(chart)
  useQuoteTailBars(chart)
  useSeriesAudit(chart)
  useDailyBasicSeries(chart)
  useBuiltinIndicatorResults(chart)
  return (
    <>
      <PriceScaleCorner />
      <ChartNotices />
      {isActive && !isPickerOpen && <QuickSymbolSearch chartIndex={chart.chartIndex} rootRef={rootRef} />}
    </>
  )
}
