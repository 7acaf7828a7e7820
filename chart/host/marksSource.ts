import type { ChartControllerOptions } from '#chart/engine/ChartControllerOptions.ts'

/** Marks that a feature has for the bars of a chart, and how the chart hears that there are others. */
export type MarksStateSource = Pick<
  ChartControllerOptions,
  'extraMarksProviders' | 'getMarksStateFingerprint' | 'subscribeMarksStateChange'
>

let create: ((chartId: string) => MarksStateSource) | undefined

/** Call it once, before the first chart is mounted. */
export function provideMarksSource(createSource: (chartId: string) => MarksStateSource): void {
  create = createSource
}

export function createMarksSource(chartId: string): MarksStateSource | undefined {
  return create?.(chartId)
}
