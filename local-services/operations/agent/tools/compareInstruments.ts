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
import { changeText, nameIn, percentText } from '#local-services/operations/agent/wording/figures.ts'
import { sourceName, term, type Term } from '#local-services/operations/agent/wording/terms.ts'
import type { Language, Texts } from '#local-services/operations/api/languages.ts'
import type { AnswerBoundNumber, AnswerFormat } from '#packages/core/agent/blocks/answerData.ts'
import type { ComparisonEvidence } from '#packages/core/agent/evidence/instrumentEvidence.ts'
import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import { TRADING_DAYS_PER_YEAR } from '#packages/core/chart/marketConstants.ts'
import { dateKeyOfDay, dayOfDateKey, type Day } from '#packages/core/markets/zones/days.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { defineTool, ToolRefusal, type Reading } from './AgentTool.ts'

const { AnswerComparisonData: COMPARISON, AnswerChartData: CHART } = AGENT_SCHEMA_LIMITS
const DEFAULT_DAYS = 60
const MAX_DAYS = 250
/** Between markets with different holidays, some days drop out. */
const SPARE_DAYS = 30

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

export interface ComparedInstrument {
  instrument: Instrument
  /** On the common days; null when it has no bars there. */
  closes: number[] | null
  returnPct: number | null
  /** Of a year, from the deviation of the daily returns. */
  volatilityPct: number | null
  drawdownPct: number | null
}

const args = z.object({
  instrumentIds: z
    .array(z.string().max(191))
    .min(2)
    .max(COMPARISON.entities.maxItems)
    .describe("The instruments' ids."),
  days: z.int().min(5).max(MAX_DAYS).optional().describe('How many days on which all of them traded.'),
  toDate: z.iso.date().optional().describe('The last of these days. Without it: the newest.'),
})

export const compareInstruments = defineTool({
  purpose:
    'Compares two to six instruments by their daily closes on the days on which all traded: return, volatility, ' +
    'drawdown, and strength against the first one.',
  args,
  gives: 'analysisEvidence',
  hasOthersWords: false,
  run({ instrumentIds, days = DEFAULT_DAYS, toDate }: z.output<typeof args>, reading) {
    const { markets, language } = reading
    const instruments = [...new Set(instrumentIds.flatMap((id) => markets.catalogue.find(id) ?? []))]
    if (instruments.length < 2) throw new ToolRefusal('unknown_instrument')
    const { commonDays, compared } = readCommonDays(
      instruments,
      { count: days, lastDay: toDate ? dayOfDateKey(toDate) : Infinity },
      reading,
    )
    const evidence = describe(compared, commonDays, reading)
    const asOf = dateKeyOfDay(commonDays.at(-1)!)
    const sources = [sourceOf({ ...evidence, asOf }, sourceName('bars', language), reading.retrievedAt)]
    return {
      data: { compared, days: commonDays, evidenceId: evidence.id },
      evidence: [evidence],
      blocks: [
        drawComparison(compared, evidence, sources, language),
        drawGrowth(compared, commonDays, sources, language),
      ],
    }
  },
})

/** An instrument that did not trade lately has no common days with the others, and must not leave them without any. */
function readCommonDays(
  instruments: Instrument[],
  { count, lastDay }: { count: number; lastDay: Day },
  { markets }: Reading,
) {
  const laterDays = Math.max(0, markets.catalogue.day - lastDay)
  const closesOf = (instrument: Instrument) => {
    const bars = markets
      .newestBars(instrument, '1d', count + SPARE_DAYS + laterDays, 'qfq')
      .filter((bar) => markets.isClosed(bar))
    const days = bars.map(({ startMs, close }) => [instrument.schedule.dayOfDailyBar(startMs), close] as const)
    return new Map(days.filter(([day]) => day <= lastDay))
  }
  const all = instruments.map((instrument) => ({ instrument, closes: closesOf(instrument) }))
  const newest = Math.max(...all.map(({ closes }) => lastDayOf(closes)))
  const active = all.filter(({ closes }) => lastDayOf(closes) > newest - SPARE_DAYS)
  const [first, ...others] = active
  const commonDays = [...first!.closes.keys()]
    .filter((day) => others.every(({ closes }) => closes.has(day)))
    .slice(-count)
  if (commonDays.length < 2 || active.length < 2) throw new ToolRefusal('no_bars')
  const compared = all.map(({ instrument, closes }): ComparedInstrument => {
    const isActive = active.some((one) => one.instrument === instrument)
    return measure(instrument, isActive ? commonDays.map((day) => closes.get(day)!) : null)
  })
  return { commonDays, compared }
}

function lastDayOf(closes: ReadonlyMap<Day, number>): Day {
  return [...closes.keys()].at(-1) ?? -Infinity
}

function measure(instrument: Instrument, closes: number[] | null): ComparedInstrument {
  if (!closes) return { instrument, closes, returnPct: null, volatilityPct: null, drawdownPct: null }
  const returns = closes.slice(1).map((close, i) => close / closes[i]! - 1)
  const mean = returns.reduce((sum, value) => sum + value, 0) / returns.length
  const variance = returns.reduce((sum, value) => sum + (value - mean) ** 2, 0) / Math.max(1, returns.length - 1)
  let [peak, drawdown] = [closes[0]!, 0]
  for (const close of closes) {
    peak = Math.max(peak, close)
    drawdown = Math.max(drawdown, 1 - close / peak)
  }
  return {
    instrument,
    closes,
    returnPct: 100 * (closes.at(-1)! / closes[0]! - 1),
    volatilityPct: 100 * Math.sqrt(variance * TRADING_DAYS_PER_YEAR),
    drawdownPct: 100 * drawdown,
  }
}

function describe(compared: ComparedInstrument[], days: Day[], reading: Reading): ComparisonEvidence {
  const { language } = reading
  const benchmark = compared.find(({ closes }) => closes)!
  const { schedule } = benchmark.instrument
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
    period: { fromMs: schedule.dailyBarTime(days[0]!), toMs: schedule.dailyBarTime(days.at(-1)!) },
    scopeNote: currencies.size > 1 ? OWN_CURRENCIES[language] : '',
  }
}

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
  const textOf = (value: number | null, { signed }: AnswerFormat) =>
    value === null ? '—' : signed ? changeText(value) : percentText(value)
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

function drawGrowth(
  compared: ComparedInstrument[],
  days: Day[],
  sources: BlockDraft['sources'],
  language: Language,
): BlockDraft {
  const shown = compared.filter(({ closes }) => closes).slice(0, CHART.series.maxItems)
  return draftBlock({
    type: 'chart',
    title: GROWTH[language],
    sources,
    components: [{ component: 'SeriesChart', data: { path: '/chart' }, kind: 'line' }],
    data: {
      chart: {
        x: { kind: 'date', values: days.map(dateKeyOfDay) },
        series: shown.map(({ instrument, closes }) => ({
          name: cutText(nameIn(instrument, language), CHART.series.items.properties.name.maxLength),
          role: 'value',
          format: { style: 'percent', digits: 2, signed: true },
          values: closes!.map((close) => 100 * (close / closes![0]! - 1)),
        })),
      },
    },
    text: tableText(
      [term('instrument', language), term('return', language)],
      shown.map(({ instrument, returnPct }) => [nameIn(instrument, language), changeText(returnPct!)]),
    ),
  })
}
