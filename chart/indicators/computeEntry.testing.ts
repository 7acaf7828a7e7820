import type { ChartController } from '#chart/engine/ChartController.ts'
import type { SubIndicatorEntry } from '#chart/engine/context/records.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import { createIndicatorInstance } from './catalogue/createIndicatorInstance.ts'
import { indicatorEngine } from './engine/IndicatorEngine.ts'

/** A new instance with its result, fit for either of a chart's two lists. */
export function computeEntry(type: string, bars: BarColumns, overrides?: Partial<IndicatorConfig>): SubIndicatorEntry {
  const config = createIndicatorInstance(type, overrides)
  const result = indicatorEngine.calculate(type, bars, config.params)
  return { type, title: type, config, colors: config.style.colors, result, firstBarTime: bars.time[0] }
}

/** Each goes where its instance says; one without an instance, on the price pane. */
export function showEntries(chart: ChartController, entries: readonly SubIndicatorEntry[]): void {
  const isPanel = ({ config }: SubIndicatorEntry) => config?.panelId === 'sub'
  chart.setAllIndicators(
    entries.filter((entry) => !isPanel(entry)),
    entries.filter(isPanel),
  )
}
