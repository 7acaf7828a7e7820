/*
 * Compares several instruments by their closes and turns the result into one evidence record, a
 * comparison table and, where there is enough to draw, a growth chart. The ids become catalogue
 * instruments, readComparison picks one of two readers by the arguments given, and the resulting
 * Comparison goes through describe first, because both the sources and the table need the evidence
 * id made there. An instrument without closes stays in the table and the evidence but is left out
 * of the chart. The first instrument that has closes serves as the benchmark.
 */
import { z } from 'zod'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import {
  bindTo,
  cutText,
  draftBlock,
  sourceOf,
  tableText,
  type BlockDraft,
} from '#local-services/operations/agent/blocks/draftBlock.ts'
import { spreadPositions } from '#local-services/operations/agent/blocks/spreadPositions.ts'
import { changeText, nameIn, percentText } from '#local-services/operations/agent/wording/figures.ts'
import { sourceName, term, type Term } from '#local-services/operations/agent/wording/terms.ts'
import type { Language, Texts } from '#local-services/operations/api/languages.ts'
import type { AnswerBoundNumber, AnswerFormat } from '#packages/core/agent/blocks/answerData.ts'
import type { ComparisonEvidence } from '#packages/core/agent/evidence/instrumentEvidence.ts'
import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import { dateKeyOfDay, dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { defineTool, ToolRefusal, type Reading } from './AgentTool.ts'
import { compareCommonDays, compareSpan, type ComparedInstrument, type Comparison } from './readComparison.ts'

/**
 * The blocks are cut to the same limits that the schema of the answers sets, so names, series and
 * points stay within what it accepts.
 */
const { AnswerComparisonData: COMPARISON, AnswerChartData: CHART } = AGENT_SCHEMA_LIMITS
const DEFAULT_DAYS = 60
const MAX_DAYS = 250

/**
 * Goes into the scope note of the evidence when the compared instruments have more than one
 * currency.
 */
const OWN_CURRENCIES: Texts = {
  'zh-CN': '各标的按自己的货币计算，未换算汇率。',
  'zh-TW': '各標的以自己的貨幣計算，未換算匯率。',
  en: "Each return is in the instrument's own currency.",
  ja: '収益率は各銘柄の通貨建てで、為替換算はしていません。',
  ko: '수익률은 각 종목의 통화 기준이며 환율을 반영하지 않았습니다.',
}

const GROWTH: Texts = {
  'zh-CN': '区间涨跌幅对比',
  'zh-TW': '區間漲跌幅比較',
  en: 'Change since the first day',
  ja: '期間の騰落率の比較',
  ko: '구간 등락률 비교',
}

const COMPARED: Texts = {
  'zh-CN': '标的对比',
  'zh-TW': '標的比較',
  en: 'Comparison',
  ja: '銘柄の比較',
  ko: '종목 비교',
}

/**
 * Three ways to name the period share this schema: a count of common days, a first day, or a span
 * in milliseconds. readComparison decides between them, since the schema itself accepts any
 * mixture. The minimum of two counts ids as written, so the same id given twice passes here and is
 * refused in run.
 */
const args = z.object({
  instrumentIds: z
    .array(z.string().max(191))
    .min(2)
    .max(COMPARISON.entities.maxItems)
    .describe("The instruments' ids."),
  days: z.int().min(5).max(MAX_DAYS).optional().describe('How many days on which all of them traded.'),
  toDate: z.iso.date().optional().describe('The last of these days. Without it: the newest.'),
  fromDate: z.iso
    .date()
    .optional()
    .describe('In place of days: from this day on, counted from the close before it. Today counts so far.'),
  fromMs: z
    .int()
    .optional()
    .describe('With toMs and interval: bars of a chart, counted from the close of the first one.'),
  toMs: z.int().optional(),
  interval: z.string().max(32).optional(),
})

export const compareInstruments = defineTool({
  purpose:
    'Compares two to six instruments by their daily closes on the days on which all traded: return, volatility, ' +
    'drawdown, and strength against the first one.',
  args,
  gives: 'analysisEvidence',
  hasOthersWords: false,
  async run(wanted: z.output<typeof args>, reading) {
    const { markets, language } = reading
    // Unknown ids vanish because flatMap drops the empty array, and the Set then drops repeats of
    // the same catalogue object. Three ids of which one is unknown still give a comparison of two.
    const instruments = [...new Set(wanted.instrumentIds.flatMap((id) => markets.catalogue.find(id) ?? []))]
    if (instruments.length < 2) throw new ToolRefusal('unknown_instrument')
    const comparison = await readComparison(instruments, wanted, reading)
    const { compared, line, toMs } = comparison
    const evidence = describe(comparison, reading)
    // The assertion needs at least one instrument with closes. The schedule of the first such one
    // turns the end of the period into the trading day that the sources name as their date.
    const { schedule } = compared.find(({ closes }) => closes)!.instrument
    const asOf = dateKeyOfDay(schedule.tradingDayOf(toMs))
    const sources = [sourceOf({ ...evidence, asOf }, sourceName('bars', language), reading.retrievedAt)]
    // The growth chart joins the table when the line has at least two labels, since a single point
    // makes no line. The table always comes first.
    return {
      data: { ...comparison, evidenceId: evidence.id },
      evidence: [evidence],
      blocks: [
        drawComparison(compared, evidence, sources, language),
        ...(line.labels.length > 1 ? [drawGrowth(comparison, sources, language)] : []),
      ],
    }
  },
})

async function readComparison(
  instruments: Instrument[],
  { days = DEFAULT_DAYS, fromDate, toDate, fromMs, toMs, interval = '1d' }: z.output<typeof args>,
  reading: Reading,
): Promise<Comparison> {
  // Both ends must be present for a span of bars. Growth is then counted from the first close
  // inside the span, so the first bar itself adds no change.
  if (fromMs !== undefined && toMs !== undefined)
    return compareSpan(instruments, { fromMs, toMs, interval, countsFrom: 'firstClose' }, reading)
  // Past the span of bars only daily closes are left, so another interval is refused rather than
  // silently read as days.
  if (interval !== '1d') {
    throw new ToolRefusal(
      'invalid_arguments',
      'Days have daily closes. Give "fromMs" and "toMs" with another interval.',
    )
  }
  // Without a first day, the count decides how far back to go. Infinity as the last day sets no
  // upper bound, which means the newest common days.
  if (fromDate === undefined)
    return compareCommonDays(instruments, { count: days, lastDay: toDate ? dayOfDateKey(toDate) : Infinity }, reading)
  // The schedule of the first instrument turns both days into bar times, and the others are read
  // over that same span.
  const { schedule } = instruments[0]!
  const lastDay = toDate === undefined ? schedule.tradingDayOf(reading.markets.endMs) : dayOfDateKey(toDate)
  const [first, last] = [dayOfDateKey(fromDate), lastDay].map((day) => schedule.dailyBarTime(day))
  // Counting from the close before the span makes the first day's own move part of the return,
  // unlike the span of bars above.
  return compareSpan(instruments, { fromMs: first!, toMs: last!, interval: '1d', countsFrom: 'closeBefore' }, reading)
}

/**
 * Builds the evidence that the table's numbers are bound to. Quality is complete when each
 * instrument has closes, and partial as soon as one has none.
 */
function describe({ compared, fromMs, toMs }: Comparison, reading: Reading): ComparisonEvidence {
  const { language } = reading
  const benchmark = compared.find(({ closes }) => closes)!
  // Turns a percentage into a factor, so that strengths can be divided. With returns of 10% and 5%
  // for the benchmark, 1.10 / 1.05 gives a relative strength of about 1.048, and the benchmark
  // itself gets 1. An instrument without closes gets no quotient.
  const growthOf = ({ returnPct }: ComparedInstrument) => (returnPct === null ? null : 1 + returnPct / 100)
  const currencies = new Set(compared.map(({ instrument: { currency } }) => currency))
  return {
    id: reading.newEvidenceId(),
    kind: 'symbol_comparison',
    source: DATA_ROUTES.bars,
    quality: compared.every(({ closes }) => closes) ? 'complete' : 'partial',
    symbols: compared.map(({ instrument }) => ({
      instrumentId: instrument.instrumentId,
      name: nameIn(instrument, language),
      displaySymbol: instrument.displaySymbol,
    })),
    rows: compared.map((one) => ({
      instrumentId: one.instrument.instrumentId,
      returnPct: one.returnPct,
      volatilityPct: one.volatilityPct,
      relativeStrength: one.closes && growthOf(one)! / growthOf(benchmark)!,
    })),
    benchmarkInstrumentId: benchmark.instrument.instrumentId,
    period: { fromMs, toMs },
    scopeNote: currencies.size > 1 ? OWN_CURRENCIES[language] : '',
  }
}

/**
 * One list feeds both the table's data and its text, so their rows keep the same order and signs.
 * The return alone is signed and coloured by its sign.
 */
const METRICS: [label: Term, field: 'returnPct' | 'volatilityPct' | 'drawdownPct', format: AnswerFormat][] = [
  ['return', 'returnPct', { style: 'percent', digits: 2, signed: true, tone: 'sign' }],
  ['volatility', 'volatilityPct', { style: 'percent', digits: 2 }],
  ['drawdown', 'drawdownPct', { style: 'percent', digits: 2 }],
]

function drawComparison(
  compared: ComparedInstrument[],
  { id }: ComparisonEvidence,
  sources: BlockDraft['sources'],
  language: Language,
): BlockDraft {
  const bound = bindTo(id)
  const names = compared.map(({ instrument }) => nameIn(instrument, language))
  // A missing value is a dash, while zero is still written as a figure.
  const textOf = (value: number | null, { signed }: AnswerFormat) =>
    value === null ? '—' : signed ? changeText(value) : percentText(value)
  // Names are cut in the data, where the schema limits their length, and stay whole in the text.
  return draftBlock({
    type: 'comparison',
    title: COMPARED[language],
    sources,
    components: [{ component: 'ComparisonTable', data: { path: '/comparison' } }],
    data: {
      comparison: {
        entities: compared.map(({ instrument: { instrumentId } }, i) => ({
          instrumentId,
          name: cutText(names[i]!, COMPARISON.entities.items.properties.name.maxLength),
        })),
        metrics: METRICS.map(([label, field, format]) => ({
          label: term(label, language),
          format,
          values: compared.map((one): AnswerBoundNumber => bound(one[field], field)),
        })),
      },
    },
    text: tableText(
      ['', ...names],
      METRICS.map(([label, field, format]) => [
        term(label, language),
        ...compared.map((one) => textOf(one[field], format)),
      ]),
    ),
  })
}

function drawGrowth({ compared, line }: Comparison, sources: BlockDraft['sources'], language: Language): BlockDraft {
  // Filtering comes before the cut, so an instrument without closes takes no place from one that
  // can be drawn.
  const shown = compared.filter(({ closes }) => closes).slice(0, CHART.series.maxItems)
  // The same positions pick the labels and each series' values. Thinning them separately would put
  // values under the wrong days.
  const points = spreadPositions(line.labels.length, CHART.x.properties.values.maxItems)
  return draftBlock({
    type: 'chart',
    title: GROWTH[language],
    sources,
    components: [{ component: 'SeriesChart', data: { path: '/chart' }, kind: 'line' }],
    data: {
      chart: {
        x: { kind: line.kind, values: points.map((i) => line.labels[i]!) },
        series: shown.map(({ instrument }) => ({
          name: cutText(nameIn(instrument, language), CHART.series.items.properties.name.maxLength),
          role: 'value',
          format: { style: 'percent', digits: 2, signed: true },
          values: points.map((i) => line.growthPct.get(instrument)![i]!),
        })),
      },
    },
    text: tableText(
      [term('instrument', language), term('return', language)],
      shown.map(({ instrument, returnPct }) => [nameIn(instrument, language), changeText(returnPct!)]),
    ),
  })
}
