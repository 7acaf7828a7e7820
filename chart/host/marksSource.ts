import type { ChartControllerOptions } from '#chart/engine/ChartControllerOptions.ts'

/** Marks that a feature has for the bars of a chart, and how the chart hears that there are others. */
export type MarksSource = Pick<
  ChartControllerOptions,
  'extraMarksProviders' | 'getMarksStateFingerprint' | 'subscribeMarksStateChange'
>

let create: ((chartId: string) => MarksSource) | undefined

/** Call it once, before the first chart is mounted. */
export function provideMarksSource(createSource: (chartId: string) => MarksSource): void {
  create = createSource
}

export function createMarksSource(chartId: string): MarksSource | undefined {
  return create?.(chartId)
}
