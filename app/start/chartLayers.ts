// What the features lay over every chart. This file is part of the first script, so a row names its code only in a loader.
import { provideChartLayers, type ChartLayer } from '#chart/host/layers/ChartLayer.ts'
import { provideLegendParts, type LegendParts } from '#chart/host/legend/legendParts.ts'

const CHART_LAYERS: readonly ChartLayer[] = []

const LEGEND_PARTS: LegendParts = {}

export function startChartLayers(): void {
  provideChartLayers(CHART_LAYERS)
  provideLegendParts(LEGEND_PARTS)
}
