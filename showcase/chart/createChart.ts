import { AnalysisScheduler } from '#analysis/scheduling/AnalysisScheduler.ts'
import { ChartController } from '#chart/engine/ChartController.ts'
import type { ChartCallbacks } from '#chart/engine/ChartControllerOptions.ts'
import { MarksRenderer } from '#chart/engine/marks/MarksRenderer.ts'
import { marksParts } from '#chart/engine/marks/marksParts.ts'
import { indicatorParts } from '#chart/indicators/indicatorParts.testing.ts'
import { INDICATOR_TOOLS } from '#chart/indicators/lateIndicatorParts.ts'
import { workerParts } from '#chart/worker/ChartWorkerBridge.ts'
import { createChartWorker } from '#chart/worker/createChartWorker.ts'
import { CLASSIC_DARK_THEME } from '#packages/core/theme/themes.ts'
import { readSetting } from './controls/useSetting.ts'

/** The thread that draws a chart's main canvas. */
export const THREADS = ['page', 'worker'] as const
export type Thread = (typeof THREADS)[number]

const workers = new WeakMap<HTMLElement, Worker>()

/** What is fixed when a chart is built: its parts, its callbacks, its thread, and the settings that need a reload. */
export function createChart(container: HTMLElement, thread: Thread, callbacks: ChartCallbacks = {}): ChartController {
  const createWorker = () => workers.set(container, createChartWorker()).get(container)!
  return new ChartController({
    ...callbacks,
    container,
    theme: CLASSIC_DARK_THEME,
    parts: {
      ...indicatorParts(),
      ...marksParts(INDICATOR_TOOLS, MarksRenderer),
      ...workerParts(createWorker),
      analyses: (context) => new AnalysisScheduler(context),
    },
    useWorker: thread === 'worker',
    mobile: readSetting('mobile') === 'on',
  })
}

/** Sends the chart's worker a message that makes it throw. */
export function breakWorker(chart: ChartController): void {
  workers.get(chart.getContext().container)?.postMessage({ type: 'INIT', payload: { canvas: null } })
}
