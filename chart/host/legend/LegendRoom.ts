import { useLayoutEffect } from 'react'
import { compareUnsupportedReason } from '#chart/host/comparison/compareRules.ts'
import { compareSymbolsOf } from '#chart/host/comparison/compareSymbolsStore.ts'
import { useHostedChart, type HostedChart } from '#chart/host/HostedChart.ts'
import { indicatorsOnChart, isOverlayIndicator } from '#chart/host/indicators/indicatorsOnChart.ts'
import { isSameInstrument } from '#packages/core/instruments/isSameInstrument.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

/** CSS px, as in `legend.css`. */
const LEGEND_TOP_PX = 32
const ROW_PX = 20
/** CSS px. In a smaller chart the list would cover the bars, so it is collapsed until the user opens it. */
const ROOMY_CHART = { width: 520, height: 320 }

export function isSmallChart({ width, height }: { width: number; height: number }): boolean {
  return width < ROOMY_CHART.width || height < ROOMY_CHART.height
}

/**
 * Keeps the room that the legend of the comparisons and indicators will take while its code loads, so that the first
 * bars do not move when it shows. It belongs before the legend, whose own inset then takes over.
 */
export function LegendRoom() {
  const chart = useHostedChart()
  useLayoutEffect(() => {
    const { controller } = chart
    const { padding } = controller.getViewport().getConfig()
    const heightPx = comparisonRowCount(chart) * ROW_PX + indicatorListHeightPx(chart)
    controller.setLegendTopInset(LEGEND_TOP_PX + heightPx - padding.top)
  }, [chart])
  return null
}

/** On a phone the engine draws the comparisons, in as many rows as they need. */
function comparisonRowCount({ controller, chartIndex, session }: HostedChart): number {
  const isUnsupported = compareUnsupportedReason(useAppStore.getState(), session.timeframe, chartIndex)
  if (controller.getContext().mobile || isUnsupported) return 0
  return compareSymbolsOf(chartIndex).filter(({ symbol }) => !isSameInstrument(symbol, session.symbol)).length
}

function indicatorListHeightPx(chart: HostedChart): number {
  const { container } = chart
  const rows = indicatorsOnChart(chart).filter(
    (indicator) => indicator.type !== 'VOL' && (isOverlayIndicator(indicator) || indicator.visible === false),
  )
  const isCollapsed = isSmallChart({ width: container.clientWidth, height: container.clientHeight })
  if (rows.length > 0 && !isCollapsed) return rows.length * ROW_PX
  // An empty list has a header only where no pointer can call it.
  const hasHeader = rows.length > 0 || matchMedia('(hover: none)').matches
  return hasHeader ? parseFloat(getComputedStyle(container).getPropertyValue('--ks-ds-c-control-height-xs')) || 0 : 0
}
