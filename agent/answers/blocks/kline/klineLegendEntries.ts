/*
 * Builds the legend of a candle block as one flat list: the series first, then the overlay's
 * lines, then one entry for each distinct mark label. Three passes append to the same `entries`
 * array, so their order is the order of the legend. Dates and prices go through two small helpers
 * that hold the period, the instrument and the language.
 */
import type { Locale } from '#app/i18n/locale.ts'
import type { Translate } from '#app/i18n/i18n.ts'
import { barTimeText } from '#agent/answers/answerInstrument.ts'
import { formatAnswerNumber, PRICE_FORMAT } from '#agent/answers/blocks/answerNumbers.ts'
import type { AnswerKlineData } from '#packages/core/agent/blocks/answerData.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { paletteIndexOf, type KlineTone } from './klineColors.ts'

export interface KlineLegendEntry {
  key: string
  name: string
  tone: KlineTone
  kind: 'series' | 'line' | 'mark'
  /** The place in the palette, for a series whose tone doesn't tell its colour. */
  palette?: number
  value?: string
  provenance?: string | undefined
  dates?: string
}

const MOST_DATES = 3
/** The year and its hyphen. */
const YEAR_LENGTH = 5

/** What a candle block shows, with the newest values and the dates of its marks, for where the chart has no labels. */
export function klineLegendEntries(
  data: AnswerKlineData,
  language: Locale,
  t: Translate,
  sourceLabel: (evidenceId: string) => string | undefined,
): KlineLegendEntry[] {
  const { bars, series, overlay, period, instrumentId } = data
  const textOf = (time: number) => barTimeText(time, period, instrumentId)
  const priceText = (price: number) => formatAnswerNumber(price, PRICE_FORMAT, language)

  const entries = series.map(({ name, tone, values }, index): KlineLegendEntry => {
    const entry = { key: `series:${index}`, name, tone, kind: 'series', palette: paletteIndexOf(index) } as const
    // Nulls at the end are skipped: of [5, 7, null] it is index 1, and the date is that of bar 1,
    // because values and bars share their positions. Without a single value it is -1, and the
    // entry stays without a value.
    const latest = values.findLastIndex((value) => value !== null)
    if (latest < 0) return entry
    const where = {
      period: t(`chartAgent.answerBlocks.kline.period.${period}`),
      date: textOf(bars[latest]!.time),
      name,
    }
    const provenance = t('chartAgent.answerBlocks.kline.seriesProv', where)
    return { ...entry, value: priceText(values[latest]!), provenance }
  })
  const names = new Set(series.map(({ name }) => name))
  for (const [index, { label, tone, price }] of overlay.lines.entries()) {
    // A line named like a series would show the same name twice, so the series wins.
    if (names.has(label)) continue
    const provenance = sourceLabel(price.evidenceId)
    // Without a finite price the line keeps its name but gets neither value nor provenance.
    const value = isFiniteNumber(price.value) ? { value: priceText(price.value), provenance } : {}
    entries.push({ key: `line:${index}`, name: label, tone, kind: 'line', ...value })
  }
  const marksByLabel = new Map<string, AnswerKlineData['overlay']['marks']>()
  for (const mark of overlay.marks) {
    if (!mark.label) continue
    const marks = marksByLabel.get(mark.label)
    if (marks) marks.push(mark)
    else marksByLabel.set(mark.label, [mark])
  }
  for (const [label, marks] of marksByLabel) {
    // Marks at the same time give one date. The comparison is numeric because a plain `sort`
    // compares numbers as text.
    const times = [...new Set(marks.map(({ time }) => time))].sort((one, other) => one - other)
    // Of five different times the newest three are shown, oldest of them first, while `count`
    // below says 5.
    const shown = times.slice(-MOST_DATES).map((time) => textOf(time).slice(YEAR_LENGTH))
    const dates = shown.join(t('chartAgent.answerBlocks.kline.separator'))
    entries.push({
      key: `mark:${label}`,
      name: label,
      tone: marks[0]!.tone,
      kind: 'mark',
      dates:
        times.length > MOST_DATES
          ? t('chartAgent.answerBlocks.kline.marksMore', { dates, count: times.length })
          : dates,
    })
  }
  return entries
}
