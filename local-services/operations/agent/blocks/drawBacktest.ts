/*
 * Turns a finished backtest into one answer block: a grid of figures, a chart of the equity
 * against holding, the trades if there were any, and a disclaimer. The figures come from the
 * metrics of the evidence and stay tied to it by id and field, while the curves and trades come
 * from the report. Components find their data by path, so `/metrics`, `/equity` and `/trades` have
 * to match the keys of the data. The markdown text repeats the figures and adds every doubt, but
 * leaves out the curves and the trades.
 */
import type { BacktestReport } from '#local-services/operations/agent/backtest/runBacktest.ts'
import {
  barAxisOf,
  dateOfBar,
  timeOfBar,
  type ChosenSeries,
} from '#local-services/operations/agent/tools/chosenSeries.ts'
import { changeText, nameIn, percentText } from '#local-services/operations/agent/wording/figures.ts'
import { sourceName, term } from '#local-services/operations/agent/wording/terms.ts'
import type { Language, Texts } from '#local-services/operations/api/languages.ts'
import type { AnswerFormat, AnswerTableData } from '#packages/core/agent/blocks/answerData.ts'
import type { BacktestEvidence } from '#packages/core/agent/evidence/backtestEvidence.ts'
import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import { bindTo, draftBlock, sourceOf, tableText, titleOf, type BlockDraft } from './draftBlock.ts'
import { spreadPositions } from './spreadPositions.ts'

const CHART_POINTS = 250
/**
 * The schema's own limit. Beyond it the oldest trades drop out, and a note gives both counts.
 */
const MAX_TRADES = AGENT_SCHEMA_LIMITS.AnswerTableData.rows.maxItems

/**
 * The keys `long` and `short` have to equal the directions of a trade, because tradeTable looks
 * its label up by them.
 */
const LABELS = {
  winRate: { 'zh-CN': '胜率', 'zh-TW': '勝率', en: 'Win rate', ja: '勝率', ko: '승률' },
  trades: { 'zh-CN': '交易次数', 'zh-TW': '交易次數', en: 'Trades', ja: '取引回数', ko: '거래 횟수' },
  holding: {
    'zh-CN': '买入持有',
    'zh-TW': '買進持有',
    en: 'Buy and hold',
    ja: '買い持ち',
    ko: '매수 후 보유',
  },
  equity: { 'zh-CN': '策略', 'zh-TW': '策略', en: 'Strategy', ja: 'ストラテジー', ko: '전략' },
  entry: { 'zh-CN': '入场', 'zh-TW': '進場', en: 'Entry', ja: 'エントリー', ko: '진입' },
  exit: { 'zh-CN': '出场', 'zh-TW': '出場', en: 'Exit', ja: 'エグジット', ko: '청산' },
  entryPrice: { 'zh-CN': '入场价', 'zh-TW': '進場價', en: 'Entry price', ja: 'エントリー価格', ko: '진입가' },
  exitPrice: { 'zh-CN': '出场价', 'zh-TW': '出場價', en: 'Exit price', ja: 'エグジット価格', ko: '청산가' },
  direction: { 'zh-CN': '方向', 'zh-TW': '方向', en: 'Direction', ja: '方向', ko: '방향' },
  long: { 'zh-CN': '做多', 'zh-TW': '做多', en: 'Long', ja: 'ロング', ko: '롱' },
  short: { 'zh-CN': '做空', 'zh-TW': '放空', en: 'Short', ja: 'ショート', ko: '숏' },
} satisfies Record<string, Texts>

/**
 * Takes percentages, not fractions, so drawEquity multiplies by 100. In the markdown text,
 * `signed` is also what selects changeText over percentText.
 */
const SIGNED: AnswerFormat = { style: 'percent', digits: 2, signed: true, tone: 'sign' }

interface Backtest {
  title: string
  /**
   * Needs at least one bar, because the last one dates the source.
   */
  report: BacktestReport
  /**
   * Has to carry metrics, and to come from the same run as the report, since one block shows both.
   */
  evidence: BacktestEvidence
  series: ChosenSeries
  /** Why the figures are not to be relied on, the gravest reason first. */
  doubts: readonly string[]
  language: Language
}

/** Figures, the equity against holding the instrument, and the trades. */
export function drawBacktest({ title, report, evidence, series, doubts, language }: Backtest): BlockDraft {
  const bound = bindTo(evidence.id)
  const metrics = evidence.metrics!
  // The grid and the markdown text both read this list, which keeps their order and labels alike.
  // Each field names the metric to read and also the place in the evidence that the number is
  // bound to.
  const figures: [label: string, field: keyof typeof metrics, format: AnswerFormat][] = [
    [term('return', language), 'totalReturnPct', SIGNED],
    [LABELS.holding[language], 'buyHoldReturnPct', SIGNED],
    [term('drawdown', language), 'maxDrawdownPct', { style: 'percent', digits: 2 }],
    [LABELS.winRate[language], 'winRate', { style: 'percent', digits: 2 }],
    [LABELS.trades[language], 'totalTrades', { style: 'count' }],
  ]
  // Built first, because its row counts decide whether the table appears, whether it can be sorted
  // and whether a note tells of missing rows.
  const trades = tradeTable(report, series, language)
  // The start of the last tested bar dates the source, and replaces any `asOf` that the evidence
  // has itself.
  const asOf = dateOfBar(series, { startMs: report.time.at(-1)! })
  return draftBlock({
    type: 'backtest_result',
    title: titleOf([title, sourceName('backtest', language)], nameIn(series.instrument, language)),
    sources: [sourceOf({ ...evidence, asOf }, sourceName('backtest', language), evidence.retrievedAt)],
    components: [
      { component: 'MetricGrid', data: { path: '/metrics' } },
      { component: 'SeriesChart', data: { path: '/equity' }, kind: 'equity' },
      ...(trades.rows.length > 0
        ? [
            {
              component: 'DataTable' as const,
              data: { path: '/trades' },
              sortable: trades.rowsTotal === trades.rows.length,
              rowAction: 'none',
            },
          ]
        : []),
      { component: 'Notice', code: 'backtest_disclaimer' },
    ],
    data: {
      metrics: {
        metrics: figures.map(([label, field, format]) => ({ label, value: bound(metrics[field], field), format })),
      },
      equity: drawEquity(report, series, language),
      ...(trades.rows.length > 0 && { trades }),
    },
    text: [
      tableText(
        figures.map(([label]) => label),
        [
          figures.map(([, field, { style, signed }]) => {
            // Only null becomes a dash: a win rate of 0 is a result and is still written.
            const value = metrics[field]
            if (value === null) return '—'
            return style === 'count' ? String(value) : signed ? changeText(value) : percentText(value)
          }),
        ],
      ),
      ...doubts,
    ].join('\n\n'),
    remark: doubts[0],
    notes:
      trades.rowsTotal > trades.rows.length
        ? [{ code: 'rows_truncated', rowsShown: trades.rows.length, rowsTotal: trades.rowsTotal }]
        : [],
  })
}

/** Both as growth in percent, so that capital and price can be compared. */
function drawEquity(
  { time, equity, close, firstOpen, config }: BacktestReport,
  series: ChosenSeries,
  language: Language,
) {
  // One set of positions picks the times, the equity and the closes, so that each value stays
  // above its own bar.
  const shown = spreadPositions(time.length, CHART_POINTS)
  // With a capital of 10,000, an equity of 12,500 gives 100 × (1.25 − 1) = 25. Holding counts from
  // the first open, so the move within the first bar belongs to it: from 50 to a close of 45 is
  // −10.
  const growth = (values: Float64Array, from: number) => shown.map((i) => 100 * (values[i]! / from - 1))
  return {
    x: barAxisOf(
      series,
      shown.map((i) => time[i]!),
    ),
    series: [
      {
        name: LABELS.equity[language],
        role: 'value' as const,
        format: SIGNED,
        values: growth(equity, config.initialCapital),
      },
      { name: LABELS.holding[language], role: 'benchmark' as const, format: SIGNED, values: growth(close, firstOpen) },
    ],
  }
}

/** The return stands early, because the table is wider than a narrow panel. */
function tradeTable({ trades }: BacktestReport, series: ChosenSeries, language: Language): AnswerTableData {
  const dateOf = (startMs: number) => timeOfBar(series, { startMs })
  // Keeps the end of the list and turns it round: with room for three, trades 1 to 5 become 5, 4,
  // 3. Both calls copy, so the report keeps its order.
  const shown = trades.slice(-MAX_TRADES).toReversed()
  // Cells belong to columns by position, so the two lists change together. `rowsTotal` counts the
  // trades before the cut, which is how drawBacktest notices one.
  return {
    columns: [
      { key: 'entry', label: LABELS.entry[language], kind: 'date' },
      { key: 'exit', label: LABELS.exit[language], kind: 'date' },
      { key: 'return', label: term('return', language), kind: 'number', format: SIGNED },
      { key: 'direction', label: LABELS.direction[language], kind: 'text' },
      { key: 'entry_price', label: LABELS.entryPrice[language], kind: 'number', format: { style: 'price' } },
      { key: 'exit_price', label: LABELS.exitPrice[language], kind: 'number', format: { style: 'price' } },
    ],
    rows: shown.map(({ entryTime, entryPrice, exitTime, exitPrice, direction, returnPct }) => [
      dateOf(entryTime),
      dateOf(exitTime),
      returnPct,
      LABELS[direction][language],
      entryPrice,
      exitPrice,
    ]),
    instruments: shown.map(() => null),
    rowsTotal: trades.length,
  }
}
