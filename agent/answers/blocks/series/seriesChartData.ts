import type { Locale } from '#app/i18n/locale.ts'
import { formatDateInMarketZone, formatShortDateTimeInZone } from '#app/i18n/time/zoneTexts.ts'
import { agentDisplayTimeZone } from '#agent/asking/data/agentTimes.ts'
import { formatAnswerNumber } from '#agent/answers/blocks/answerNumbers.ts'
import type { AnswerChartData } from '#packages/core/agent/blocks/answerData.ts'

/** What the figure reads of a chart's data. */
export interface SeriesChartData {
  x: readonly (string | number)[]
  xKind: AnswerChartData['x']['kind']
  series: AnswerChartData['series']
  refLines?: AnswerChartData['refLines']
}

export function seriesChartData({ x, series, refLines }: AnswerChartData): SeriesChartData {
  return { x: x.values, xKind: x.kind, series, refLines }
}

/** A number on an axis of dates or times is a moment. */
export function xLabel(value: string | number, kind: SeriesChartData['xKind']): string {
  if (typeof value === 'string' || kind === 'category') return String(value)
  return (kind === 'date' ? formatDateInMarketZone : formatShortDateTimeInZone)(value, agentDisplayTimeZone())
}

/** The first series in a few numbers, for those who can't see it. */
export function seriesChartSummary({ x, xKind, series }: SeriesChartData, language: Locale) {
  const [first] = series
  if (!first || x.length === 0) return undefined
  const values = first.values.filter((value) => value !== null)
  const textOf = (value: number | undefined) => formatAnswerNumber(value, first.format, language)
  return {
    from: xLabel(x[0]!, xKind),
    to: xLabel(x.at(-1)!, xKind),
    first: textOf(values[0]),
    last: textOf(values.at(-1)),
    max: textOf(values.length > 0 ? Math.max(...values) : undefined),
    min: textOf(values.length > 0 ? Math.min(...values) : undefined),
  }
}
