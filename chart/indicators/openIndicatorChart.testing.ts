/*
 * Opens a test chart with the indicator parts and adds two helpers to it. One computes an entry
 * from the chart's own candles; the other shows entries and settles the chart, so a test can look
 * at the outcome right after the call.
 */
import type { SubIndicatorEntry } from '#chart/engine/context/records.ts'
import { openTestChart, type TestChartOptions } from '#chart/engine/openTestChart.testing.ts'
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import { computeEntry, showEntries } from './computeEntry.testing.ts'
import { indicatorParts } from './indicatorParts.testing.ts'

/** A test chart that can show indicators. */
export function openIndicatorChart(options: TestChartOptions = {}) {
  // The options come last, so `parts` given there replace these.
  const opened = openTestChart({ parts: indicatorParts(), ...options })
  const compute = (type: string, overrides?: Partial<IndicatorConfig>) =>
    computeEntry(type, opened.viewport.getAllCandles(), overrides)
  return {
    ...opened,
    compute,
    /** Replaces the indicators, and draws. A type stands for its default instance. */
    show: (...indicators: (string | SubIndicatorEntry)[]) => {
      showEntries(
        opened.chart,
        indicators.map((each) => (typeof each === 'string' ? compute(each) : each)),
      )
      opened.settle()
    },
  }
}
