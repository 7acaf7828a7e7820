/*
 * Scores an instrument on several timeframes, one after the other, and draws the scores as a grid.
 * The series is chosen once and then reused with another interval each time, so instrument and
 * adjustment stay the same throughout. `summarize` runs the report for one interval and pairs a
 * short reading with its evidence. `describeReport`, which the tool for a single report uses too,
 * decides whether the trend and the facts count as known.
 */
import { z } from 'zod'
import {
  bindTo,
  cutText,
  draftBlock,
  sourceOf,
  tableText,
  type BlockDraft,
} from '#local-services/operations/agent/blocks/draftBlock.ts'
import { timeframeName } from '#local-services/operations/agent/wording/barNames.ts'
import { nameIn } from '#local-services/operations/agent/wording/figures.ts'
import { sourceName } from '#local-services/operations/agent/wording/terms.ts'
import type { Texts } from '#local-services/operations/api/languages.ts'
import type { TimeframeSummaryEvidence, TrendDirection } from '#packages/core/agent/evidence/instrumentEvidence.ts'
import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import { formatFixed } from '#packages/core/numbers/decimals.ts'
import { BAR_INTERVALS, type BarInterval } from '#packages/core/wire/bars.ts'
import { dateKeyOfDay } from '#packages/core/markets/zones/days.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { defineTool, ToolRefusal, type Reading } from './AgentTool.ts'
import { chooseSeries, type ChosenSeries, instrumentIdArg, lastTradedUntil } from './chosenSeries.ts'
import { reportOn, type SeriesReport } from './reportOn.ts'

const USUAL_TIMEFRAMES: BarInterval[] = ['15m', '1h', '1d', '1w', '1mo']
/** The report sees no trend in fewer. */
export const FEWEST_BARS = 20
/**
 * The grid's own limits bound the number of timeframes that may be asked for and the length of
 * their labels.
 */
const GRID = AGENT_SCHEMA_LIMITS.AnswerMetricGridData.metrics

const SCORE: Texts = { 'zh-CN': '评分', 'zh-TW': '評分', en: 'Score', ja: 'スコア', ko: '점수' }
const TITLE: Texts = {
  'zh-CN': '各周期评分',
  'zh-TW': '各週期評分',
  en: 'Score by timeframe',
  ja: '時間足ごとのスコア',
  ko: '주기별 점수',
}

/**
 * The score here and the first fact of the evidence come from the same report, so they agree.
 */
export interface TimeframeReading {
  interval: BarInterval
  trend: TrendDirection
  /** 0 to 100, where 50 is neutral; null with too few bars. */
  score: number | null
  evidenceId: string
}

const args = z.object({
  instrumentId: instrumentIdArg,
  timeframes: z.array(z.enum(BAR_INTERVALS)).min(1).max(GRID.maxItems).optional(),
})

export const readTimeframes = defineTool({
  purpose: 'Trend and technical score of an instrument on each of several timeframes.',
  args,
  gives: 'analysisEvidence',
  hasOthersWords: false,
  async run({ instrumentId, timeframes = USUAL_TIMEFRAMES }: z.output<typeof args>, reading) {
    const chosen = chooseSeries({ instrumentId }, reading)
    const items: { reading: TimeframeReading; evidence: TimeframeSummaryEvidence }[] = []
    // Filtering the full list gives its order and drops repeats: '1d', '15m', '1d' becomes each of
    // the two once, in the order of BAR_INTERVALS.
    for (const interval of BAR_INTERVALS.filter((one) => timeframes.includes(one))) {
      items.push(await summarize({ ...chosen, interval }, reading))
      // Waits for the next turn when the present one is over, so a long list of timeframes isn't
      // worked through in one go.
      if (reading.turns.isOver) await reading.turns.next()
    }
    const readings = items.map((item) => item.reading)
    // One short timeframe is no reason to refuse, as it shows as a dash. The refusal comes when
    // none has a score.
    if (readings.every(({ score }) => score === null)) throw new ToolRefusal('no_bars')
    return {
      data: { instrument: chosen.instrument, timeframes: readings },
      evidence: items.map(({ evidence }) => evidence),
      blocks: [drawScores(chosen, readings, reading)],
    }
  },
})

async function summarize(series: ChosenSeries, reading: Reading) {
  const { bars, report } = await reportOn(series, reading)
  // Evidence is made even for too few bars, so the grid has an id to bind the empty score to.
  const evidence = describeReport(series, { bars, report }, reading)
  // The score must use the same bound as the trend and the facts in `describeReport`, or it could
  // stand without the fact it is bound to.
  const summary: TimeframeReading = {
    interval: series.interval,
    trend: evidence.trend,
    score: bars.length >= FEWEST_BARS ? report.score : null,
    evidenceId: evidence.id,
  }
  return { reading: summary, evidence }
}

/** One timeframe as evidence: its trend and its main figures. */
export function describeReport(
  { instrument, interval }: ChosenSeries,
  { bars, report }: Pick<SeriesReport, 'bars' | 'report'>,
  reading: Reading,
): TimeframeSummaryEvidence {
  const { markets, language } = reading
  // Undefined for an empty series, and then `latestBarMs` is left out of the evidence.
  const last = bars.at(-1)
  // The bound is inclusive: 20 bars are enough, 19 are not.
  const isKnown = bars.length >= FEWEST_BARS
  const { rsiValue } = report.momentumAnalysis
  // The score has to stay the first fact, because `drawScores` binds its metrics to
  // `facts.0.value`. Below the bound the facts are empty and the trend is 'unknown', whatever the
  // report says.
  return {
    id: reading.newEvidenceId(),
    kind: 'multi_timeframe_summary',
    source: DATA_ROUTES.bars,
    quality: isKnown ? 'complete' : 'unavailable',
    instrumentId: instrument.instrumentId,
    interval,
    trend: isKnown ? report.trend : 'unknown',
    facts: isKnown
      ? [
          { label: SCORE[language], value: String(report.score) },
          { label: 'RSI', value: formatFixed(rsiValue, 0) },
        ]
      : [],
    ...(last && { latestBarMs: lastTradedUntil(markets, instrument, interval, last) }),
  }
}

function drawScores({ instrument }: ChosenSeries, readings: TimeframeReading[], reading: Reading): BlockDraft {
  const { language, markets, retrievedAt } = reading
  const labels = readings.map(({ interval }) => timeframeName(interval, language))
  // One source stands for the whole grid and takes the id of the first reading, while each metric
  // is bound to its own evidence. There is at least one reading, as the arguments ask for one and
  // the default has five.
  const source = {
    id: readings[0]!.evidenceId,
    source: DATA_ROUTES.bars,
    asOf: dateKeyOfDay(instrument.schedule.lastOpenedDay(markets.endMs)),
  }
  // Labels are cut to the grid's limit in the data and stay whole in the text.
  return draftBlock({
    type: 'metric_grid',
    title: `${nameIn(instrument, language)} · ${TITLE[language]}`,
    sources: [sourceOf(source, sourceName('bars', language), retrievedAt)],
    components: [{ component: 'MetricGrid', data: { path: '/metrics' } }],
    data: {
      metrics: {
        metrics: readings.map(({ score, evidenceId }, i) => ({
          label: cutText(labels[i]!, GRID.items.properties.label.maxLength),
          value: bindTo(evidenceId)(score, 'facts.0.value'),
          format: { style: 'count' },
        })),
      },
    },
    text: tableText(labels, [readings.map(({ score }) => (score === null ? '—' : String(score)))]),
  })
}
