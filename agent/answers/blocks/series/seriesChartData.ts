import type { Locale } from '#app/i18n/locale.ts'
import { formatDateInMarketZone, formatDateTimeInZone } from '#app/i18n/time/zoneTexts.ts'
import { barTimeText } from '#agent/answers/answerInstrument.ts'
import { agentDisplayTimeZone } from '#agent/asking/data/agentTimes.ts'
import { formatAnswerNumber } from '#agent/answers/blocks/answerNumbers.ts'
import type { AnswerChartData } from '#packages/core/agent/blocks/answerData.ts'

/** What the figure reads of a chart's data. */
export interface SeriesChartData {
  /** With whole dates. */
  x: readonly string[]
  xKind: AnswerChartData['x']['kind']
  series: AnswerChartData['series']
  refLines?: AnswerChartData['refLines']
}

export function seriesChartData({ x, series, refLines }: AnswerChartData): SeriesChartData {
  return { x: xTextsOf(x), xKind: x.kind, series, refLines }
}

/** A number on an axis of dates or times is a moment, or the start of a bar. */
export function xTextsOf({ kind, values, instrumentId, period }: AnswerChartData['x']): string[] {
  return values.map((value) => {
    if (typeof value === 'string' || kind === 'category') return String(value)
    if (instrumentId && period) return barTimeText(value, period, instrumentId)
    return (kind === 'date' ? formatDateInMarketZone : formatDateTimeInZone)(value, agentDisplayTimeZone())
  })
}

/** The first series in a few numbers, for those who can't see it. */
export function seriesChartSummary({ x, series }: SeriesChartData, language: Locale) {
  const [first] = series
  if (!first || x.length === 0) return undefined
  const values = first.values.filter((value) => value !== null)
  const textOf = (value: number | undefined) => formatAnswerNumber(value, first.format, language)
  return {
    from: x[0]!,
    to: x.at(-1)!,
    first: textOf(values[0]),
    last: textOf(values.at(-1)),
    max: textOf(values.length > 0 ? Math.max(...values) : undefined),
    min: textOf(values.length > 0 ? Math.min(...values) : undefined),
  }
}
