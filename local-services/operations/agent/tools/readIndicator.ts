/*
 * Computes an indicator over the closed bars of an instrument and hands it on in three shapes:
 * full lines as data, a short tail of points as evidence, and a line chart as a block. The series
 * is chosen first, because the instrument, interval and adjustment of everything after it come
 * from there. Each line is cut to the length of the bars, so one index means the same bar in both;
 * the evidence and the chart rely on that when they slice the two from the end. A request without
 * a known indicator or without bars ends in a refusal.
 */
import { z } from 'zod'
import { indicatorEngine } from '#chart/indicators/engine/IndicatorEngine.ts'
import { toColumns } from '#local-services/data/bars/Series.ts'
import type { MarketBar } from '#local-services/market/readings/MarketBar.ts'
import {
  cutText,
  draftBlock,
  sourceOf,
  tableText,
  type BlockDraft,
} from '#local-services/operations/agent/blocks/draftBlock.ts'
import { nameIn } from '#local-services/operations/agent/wording/figures.ts'
import { sourceName, term } from '#local-services/operations/agent/wording/terms.ts'
import type { Language } from '#local-services/operations/api/languages.ts'
import type { IndicatorValuesEvidence } from '#packages/core/agent/evidence/instrumentEvidence.ts'
import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import { NOTE_LINES } from '#packages/core/analysis/noteLines.ts'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import { getIndicatorMeta, OVERLAY_INDICATOR_TYPES, SHOWN_SERIES } from '#packages/core/indicators/indicatorMeta.ts'
import { instrumentPriceDecimals } from '#packages/core/instruments/prices/instrumentPriceDecimals.ts'
import { formatPlainNumber, formatSigned, withRealMinus } from '#packages/core/numbers/decimals.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { defineTool, ToolRefusal, type Reading } from './AgentTool.ts'
import {
  chooseSeries,
  type ChosenSeries,
  barAxisOf,
  closingDateOf,
  dateOfBar,
  instrumentIdArg,
} from './chosenSeries.ts'
import { indicatorParamsArg, indicatorParamsWith, spokenIndicator } from './indicatorParams.ts'

const { AnswerChartData: CHART } = AGENT_SCHEMA_LIMITS
/** Enough for the slowest of the usual parameters to settle. */
const READ_BARS = 500
/**
 * Bars from the end that the evidence lists for each line. The chart draws up to `SHOWN_BARS` of
 * them, and the data keeps them all.
 */
const KEPT_POINTS = 30
const SHOWN_BARS = 90
const FEWEST_DECIMALS = 3
/**
 * Up to three small letters and then digits: "k" and "dif" match, "upper" doesn't.
 */
const SHORT_NAME = /^[a-z]{1,3}\d*$/

/**
 * The values of each line run parallel to the closed bars that were read, oldest first, so the
 * last value belongs to `date` and `close`.
 */
export interface IndicatorReading {
  series: ChosenSeries
  indicatorId: string
  params: IndicatorParams
  /** One value for each closed bar, as exact as it is told; null while the indicator warms up. */
  lines: { name: string; values: (number | null)[] }[]
  /** Of values from 1 on. Smaller ones keep their significant digits. */
  decimals: number
  /** Of the last closed bar. */
  date: string
  close: number
  evidenceId: string
  evidence: IndicatorValuesEvidence
}

const args = z.object({
  indicatorId: z.string().max(32).describe('A type of the catalogue: MACD, RSI, KDJ, BOLL, CCI and others.'),
  instrumentId: instrumentIdArg,
  interval: z.string().max(16).optional().describe('1m to 12h, 1d, 1w, 1mo, 1q or 1y.'),
  params: indicatorParamsArg
    .optional()
    .describe(
      'Such as {"period": 50} for SMA or {"periods": [50]} for EMA. Without them: as the chart shows it, else the usual ones.',
    ),
  toDate: z.iso.date().optional().describe('The last day whose bars count. Without it: the newest.'),
})

export const readIndicator = defineTool({
  purpose: 'The values of a technical indicator on the closed bars of an instrument.',
  args,
  gives: 'analysisEvidence',
  hasOthersWords: false,
  // For an indicator that isn't an overlay the spread gets `false`, which adds no fields, and the
  // digest is the bare evidence.
  digest: (data: IndicatorReading) => [
    { ...data.evidence, ...(OVERLAY_INDICATOR_TYPES.includes(data.indicatorId) && fromPrice(data)) },
  ],
  run(wanted: z.output<typeof args>, reading) {
    const { markets, language } = reading
    const series = chooseSeries(wanted, reading)
    // An indicator that can't be made out and a type without an entry in the catalogue end in the
    // same refusal below.
    const spoken = spokenIndicator(wanted.indicatorId)
    const meta = spoken && getIndicatorMeta(spoken.type)
    if (!meta) throw new ToolRefusal('unknown_indicator')
    // The first parameters that exist win: those of the arguments, then those that came with the
    // indicator's name, then those of the chart. With none of them `indicatorParamsWith` gets
    // undefined.
    const params = indicatorParamsWith(meta, wanted.params ?? spoken.params ?? shownParamsOf(meta.type, reading))
    const { instrument, interval, adjustment } = series
    // Dates are compared as text, and "9999" sorts after any date of a present year, so without
    // `toDate` no bar is cut off.
    const { toDate = '9999' } = wanted
    // The filter runs after the newest bars are read. An early `toDate` therefore leaves fewer
    // bars for the warm-up rather than reaching further back, and leaves none if it lies before
    // all of them.
    const bars = markets
      .newestBars(instrument, interval, READ_BARS, adjustment)
      .filter((bar) => markets.isClosed(bar) && closingDateOf(series, bar) <= toDate)
    if (bars.length === 0) throw new ToolRefusal('no_bars')

    const { values } = indicatorEngine.calculate(meta.type, toColumns(bars), params, instrument.displaySymbol)
    // The clouds of Ichimoku reach past the last bar. A shorter column tells the renderer how far they are shifted.
    const shown = SHOWN_SERIES.get(meta.type)
    // Keeps columns with a value for every bar, and of those just the listed ones if the type has
    // a list. A column longer than the bars passes here and loses its tail below.
    const columns = Object.entries(values).filter(([key, column]) => {
      return column.length >= bars.length && (shown?.includes(key) ?? true)
    })
    const { market, displaySymbol } = instrument
    // What is drawn among the candles is read beside prices.
    const decimals = OVERLAY_INDICATOR_TYPES.includes(meta.type)
      ? Math.max(FEWEST_DECIMALS, instrumentPriceDecimals(bars.at(-1)!.close, market, displaySymbol))
      : FEWEST_DECIMALS
    // NaN and infinite values become null. The rest go through their text form and back, so that
    // the data, the evidence and the chart hold the same rounded number.
    const lines = columns.map(([key, column]) => ({
      name: lineName(meta.type, key),
      values: Array.from(column.slice(0, bars.length), (value) =>
        Number.isFinite(value) ? Number(formatPlainNumber(value, decimals)) : null,
      ),
    }))
    // One line with a value at the last bar is enough for "complete"; if all of them are null
    // there, it is "partial". The points pair bars and values by index after both are cut to the
    // same tail, which is right because both have the same length.
    const evidence: IndicatorValuesEvidence = {
      id: reading.newEvidenceId(),
      kind: 'indicator_values',
      source: DATA_ROUTES.bars,
      quality: lines.some((line) => line.values.at(-1) !== null) ? 'complete' : 'partial',
      instrumentId: instrument.instrumentId,
      indicatorId: meta.type,
      params,
      interval,
      adjustment,
      retrievedAt: reading.retrievedAt,
      series: lines.map((line) => ({
        name: line.name,
        points: bars.slice(-KEPT_POINTS).map((bar, i) => ({
          date: dateOfBar(series, bar),
          barMs: bar.startMs,
          value: line.values.slice(-KEPT_POINTS)[i]!,
        })),
      })),
    }
    const last = bars.at(-1)!
    const data: IndicatorReading = {
      series,
      indicatorId: meta.type,
      params,
      lines,
      decimals,
      date: closingDateOf(series, last),
      close: last.close,
      evidenceId: evidence.id,
      evidence,
    }
    // When no line has a value at any bar there is nothing to draw. The data and the evidence
    // still go out, with their nulls.
    const isEmpty = lines.every((line) => line.values.every((value) => value === null))
    const sources = [sourceOf({ ...evidence, asOf: data.date }, sourceName('bars', language), reading.retrievedAt)]
    return { data, evidence: [evidence], blocks: isEmpty ? [] : [drawLines(data, bars, sources, language)] }
  },
})

/** How far the last price is from each line that is drawn among the candles. */
function fromPrice({ close, lines, decimals }: IndicatorReading): object {
  // Both distances are seen from the line: a close of 105 over a line at 100 gives 5 and 5
  // percent, and a close of 95 gives the same with a minus. Lines that have no value at the last
  // bar are left out.
  const distances = lines.flatMap(({ name, values }) => {
    const value = values.at(-1)
    if (typeof value !== 'number') return []
    const percent = `${formatSigned((close / value - 1) * 100, 2)}%`
    return { line: name, value, distance: formatSigned(close - value, decimals), percent }
  })
  return { close, priceFromLines: distances }
}

/** The user speaks of the RSI on the chart, which may be another one than the usual. Of two, neither can be meant. */
export function shownParamsOf(type: string, { request: { indicators } }: Reading): IndicatorParams | undefined {
  // An indicator without a `visible` flag counts as shown; just an explicit false hides it.
  const shown = indicators?.active.filter(({ id, visible }) => id === type && visible !== false) ?? []
  return shown.length === 1 ? shown[0]!.params : undefined
}

function drawLines(
  { series, indicatorId, lines, decimals }: IndicatorReading,
  bars: MarketBar[],
  sources: BlockDraft['sources'],
  language: Language,
): BlockDraft {
  const shownBars = bars.slice(-SHOWN_BARS)
  // A line that is null throughout the drawn window is dropped before the limit is applied, so it
  // takes no place from one that can be seen. It also means that the table below finds a number
  // for each line, and its fallback to 0 isn't reached.
  const shown = lines
    .filter(({ values }) => values.slice(-SHOWN_BARS).some((value) => value !== null))
    .slice(0, CHART.series.maxItems)
  return draftBlock({
    type: 'chart',
    title: `${nameIn(series.instrument, language)} ${indicatorId}`,
    sources,
    components: [{ component: 'SeriesChart', data: { path: '/chart' }, kind: 'line' }],
    data: {
      chart: {
        x: barAxisOf(
          series,
          shownBars.map(({ startMs }) => startMs),
        ),
        series: shown.map(({ name, values }) => ({
          name: cutText(name, CHART.series.items.properties.name.maxLength),
          role: 'value',
          format: { style: 'price' },
          values: values.slice(-SHOWN_BARS),
        })),
      },
    },
    text: tableText(
      [indicatorId, term('value', language)],
      shown.map(({ name, values }) => [
        name,
        withRealMinus(formatPlainNumber(values.findLast((value) => value !== null) ?? 0, decimals)),
      ]),
    ),
  })
}

/** The name by which a note finds its line. Of the other indicators: "K" as traders write it, "Upper" for a word. */
function lineName(type: string, key: string): string {
  // Names from the notes go first, since a note must find its line by exactly this name. Otherwise
  // "dif" becomes "DIF" and "upper" becomes "Upper".
  const noteLine = NOTE_LINES[type]?.[key]
  if (noteLine) return noteLine
  return SHORT_NAME.test(key) ? key.toUpperCase() : key.charAt(0).toUpperCase() + key.slice(1)
}
