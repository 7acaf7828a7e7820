import { useLayoutEffect } from 'react'
import { useHostedChart, type HostedChart } from '#chart/host/HostedChart.ts'
import { indicatorsOnChart, isOverlayIndicator } from '#chart/host/indicators/indicatorsOnChart.ts'

/** CSS px, as in `legend.css`. */
const LEGEND_TOP_PX = 32
const ROW_PX = 20
/** CSS px. In a smaller chart the list would cover the bars, so it is collapsed until the user opens it. */
const ROOMY_CHART = { width: 520, height: 320 }

export function isSmallChart({ width, height }: { width: number; height: number }): boolean {
  return width < ROOMY_CHART.width || height < ROOMY_CHART.height
}

/**
 * Keeps the room that the legend of the indicators will take while its code loads, so that the first bars do not move
 * when it shows. It belongs before the legend, whose own inset then takes over.
 */
export function LegendRoom() {
  const chart = useHostedChart()
  useLayoutEffect(() => {
    const { controller } = chart
    const { padding } = controller.getViewport().getConfig()
    controller.setLegendTopInset(LEGEND_TOP_PX + legendHeightPx(chart) - padding.top)
  }, [chart])
  return null
}

function legendHeightPx(chart: HostedChart): number {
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
