import type { ChartType } from '#packages/core/chart/ChartSettings.ts'

/** Most types are called alike in the texts. */
const OTHER_WORDS: Partial<Record<ChartType, string>> = { volume_candle: 'volumeCandles', markers: 'withMarkers' }

/** The last word of the message keys of a chart type, such as "toolbar.chartTypes.pointFigure". */
export function chartTypeWord(type: ChartType): string {
  return OTHER_WORDS[type] ?? type.replaceAll(/_(\w)/g, (_, letter: string) => letter.toUpperCase())
}
