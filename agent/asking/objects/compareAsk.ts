// Asking how two instruments on one chart compare.
import { disambiguateMentionNames } from '#agent/composer/mentions/mentionRanges.ts'
import { instrumentMentionFor } from '#agent/asking/entry/askedObjects.ts'
import { formatAskBarDate } from '#agent/asking/entry/askTexts.ts'
import { comparedObjectKey } from '#agent/asking/entry/entryKeys.ts'
import { findComparisonAnchor } from '#chart/engine/bars/comparisons.ts'
import { normalizeEntryTimeMs } from '#packages/core/agent/entryChecks.ts'
import type { EntryData } from '#packages/core/agent/TurnRequest.ts'
import type { Column } from '#packages/core/bars/BarColumns.ts'
import { isSameInstrument } from '#packages/core/instruments/isSameInstrument.ts'
import { percentFromBase } from '#packages/core/instruments/prices/priceChange.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { askedChartOf } from './askedChart.ts'
import { chartObjectBase, type ChartAskPayload } from './ChartAskPayload.ts'

/**
 * What the visible bars say, as numbers. `compareAskPayload` takes the same range with the changes
 * already formatted.
 */
interface VisibleRangeSummary {
  /** "2026-03-02 ~ 2026-03-06", or one date. */
  range: string
  /** In percent, from the first close to the last. Null where a close is missing. */
  mainChange: number | null
  otherChange: number | null
  /**
   * The times of the bars at both ends, as they stand in the candles' time column.
   */
  fromMs: number
  toMs: number
  interval: string
}

interface AskedComparison extends Omit<VisibleRangeSummary, 'mainChange' | 'otherChange'> {
  main: StockInfo
  other: StockInfo
  /** Both as the user reads them. */
  mainChange: string
  otherChange: string
  chartIndex: number
}

/** Null when the question could not tell the two apart, or not say how they have moved. */
export function compareAskPayload(asked: AskedComparison): ChartAskPayload | null {
  const { main, other, chartIndex } = asked
  const range = asked.range.trim()
  const [changeA, changeB] = [asked.mainChange.trim(), asked.otherChange.trim()]
  const [first, second] = [instrumentMentionFor(main), instrumentMentionFor(other)]
  // Blank texts are refused along with missing mentions, and so is an instrument compared with
  // itself.
  if (!first || !second || !range || !changeA || !changeB || isSameInstrument(main, other)) return null
  // Two instruments can have the same name, so the qualified code is given as the detail that
  // tells them apart. The question's values and the mentions both use the names that come back,
  // and must go on doing so to match each other.
  const [a, b] = disambiguateMentionNames([
    { key: 'main', mention: first.mentions[0]!, detail: toQualifiedCode(main) },
    { key: 'other', mention: second.mentions[0]!, detail: toQualifiedCode(other) },
  ]).map(({ mention }) => mention)
  return {
    scene: 'chart.compare',
    values: { symbolA: a!.name, symbolB: b!.name, range, changeA, changeB },
    mentions: [a!, b!],
    stock: main,
    chartIndex,
    // The object key sorts the two identifiers, so asking from either chart finds the same
    // conversation. The data keeps the main instrument first.
    extras: () => ({
      data: compareObjectEntry(asked),
      object: comparedObjectKey(main.instrumentId, other.instrumentId),
    }),
  }
}

/**
 * How a chart's instrument has moved over the visible bars, and the comparison of that id with it. Their common range
 * begins where the comparison's line does.
 */
export function visibleRangeSummary(chartIndex: number, comparisonId?: string): VisibleRangeSummary | null {
  const chart = askedChartOf(chartIndex)
  if (!chart) return null
  const { stock, timeframe, controller } = chart
  const { candles, start, end } = controller.shownBars()
  // Without an id, or with one that is not on the chart, this is undefined. The range then begins
  // at the first visible bar and `otherChange` is null.
  const compared = controller.getContext().comparisonSeries.find(({ id }) => id === comparisonId)?.aligned
  // With bars 100 to 180 visible and a comparison that is anchored at 120, both changes are
  // measured from bar 120, so they cover the same time.
  const first = compared ? findComparisonAnchor(candles, compared, start, end) : start
  if (first < 0 || end < first) return null
  const [fromMs, toMs] = [candles.time[first]!, candles.time[end]!]
  const [from, to] = [formatAskBarDate(fromMs, stock, timeframe), formatAskBarDate(toMs, stock, timeframe)]
  if (!from || !to) return null
  const changeOf = (closes: Column | undefined) => {
    // A missing column or bar becomes NaN, which fails the checks below and ends as null. A base
    // of zero or less fails too, as no percentage can be taken from it. Closes of 10 and then 10.5
    // give 5.
    const [before, now] = [closes?.[first] ?? NaN, closes?.[end] ?? NaN]
    return before > 0 && Number.isFinite(now) ? percentFromBase(now, before) : null
  }
  return {
    range: from === to ? from : `${from} ~ ${to}`,
    mainChange: changeOf(candles.close),
    otherChange: changeOf(compared),
    fromMs,
    toMs,
    interval: timeframe,
  }
}

function compareObjectEntry({ main, other, fromMs, toMs, interval }: AskedComparison): EntryData | null {
  const base = chartObjectBase(main, interval)
  const compare = { fromMs: normalizeEntryTimeMs(fromMs), toMs: normalizeEntryTimeMs(toMs) }
  // An end without a usable time voids the entry. The question itself can still be asked, with
  // null as its data.
  if (!base || !compare.fromMs || !compare.toMs) return null
  const instrumentIds = [main.instrumentId, other.instrumentId]
  return { kind: 'chart_object', object: 'compare', ...base, compare: { instrumentIds, ...compare } }
}
