/*
 * Flattens the data model of an answer block into a header and rows. The fields are tried in a
 * fixed order, and the first one whose validator passes decides the layout; only a metric grid
 * goes on to append further tables. Numbers pass through `cellOf`, which rounds them by their
 * format, while text and null stay as they are. When no field is valid, header and rows are both
 * empty.
 */
import { xTextsOf } from '#agent/answers/blocks/series/seriesChartData.ts'
import { roundAnswerNumber } from '#agent/answers/blocks/answerNumbers.ts'
import {
  isValidAnswerBreadth,
  isValidAnswerChart,
  isValidAnswerComparison,
  isValidAnswerHeatmap,
  isValidAnswerMetricGrid,
  isValidAnswerQuote,
  isValidAnswerTable,
  isValidAnswerTimeline,
  type AnswerChartData,
  type AnswerFormat,
} from '#packages/core/agent/blocks/answerData.ts'
import type { AnswerBlock } from '#packages/core/agent/blocks/AnswerBlock.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'

type Cell = string | number | null

export interface PlainTable {
  header: string[]
  rows: Cell[][]
}

/**
 * The order here is the order of the rows in the output.
 */
const QUOTE_FIELDS = [
  'instrumentId',
  'name',
  'last',
  'change',
  'changePct',
  'open',
  'high',
  'low',
  'prevClose',
  'volume',
  'amount',
  'at',
] as const
const BREADTH_FIELDS = ['scope', 'asOf', 'up', 'down', 'flat', 'limitUp', 'limitDown', 'amount'] as const

/** The data of a block as plain rows, for a file or the clipboard. A block without such data gives none. */
export function answerBlockToTable({ a2ui }: Pick<AnswerBlock, 'a2ui'>): PlainTable {
  const { quote, breadth, comparison, heatmap, timeline, metrics, table, trades, chart, equity } = fieldsOf(
    a2ui['dataModel'],
  )
  if (isValidAnswerQuote(quote)) return fieldRows(QUOTE_FIELDS, quote)
  if (isValidAnswerBreadth(breadth)) return fieldRows(BREADTH_FIELDS, breadth)
  if (isValidAnswerComparison(comparison)) {
    const { entities, metrics: compared } = comparison
    return {
      header: ['', ...entities.map(({ name }) => name)],
      rows: compared.map(({ label, format, values }) => [label, ...values.map(({ value }) => cellOf(value, format))]),
    }
  }
  if (isValidAnswerHeatmap(heatmap)) {
    const { cells, valueFormat, secondaryFormat } = heatmap
    // `secondary` may be absent, and the default makes it null so that each row keeps three cells.
    const rows = cells.map(({ label, value, secondary = null }) => [
      label,
      cellOf(value, valueFormat),
      cellOf(secondary, secondaryFormat),
    ])
    return { header: ['label', 'value', 'secondary'], rows }
  }
  if (isValidAnswerTimeline(timeline)) {
    const rows = timeline.events.map(({ date, kind, title, source, url = '' }) => [date, kind, title, source, url])
    return { header: ['date', 'kind', 'title', 'source', 'url'], rows }
  }
  if (isValidAnswerMetricGrid(metrics)) {
    const grid = {
      header: ['metric', 'value'],
      rows: metrics.metrics.map(({ label, value, format }) => [label, cellOf(value.value, format)]),
    }
    // A backtest has its equity and its trades below its figures.
    const further = [isValidAnswerChart(equity) && chartRows(equity), tableRows(trades)]
    // A part is false or undefined when its data is not valid, and is then skipped. Figures with
    // only valid trades thus give the grid, an empty row and the trades.
    return further.reduce<PlainTable>((whole, part) => (part ? appendTable(whole, part) : whole), grid)
  }
  // A chart is used only if neither table is valid. A valid table without rows still wins, since
  // `??` passes over undefined alone.
  return (
    tableRows(table) ?? tableRows(trades) ?? (isValidAnswerChart(chart) ? chartRows(chart) : { header: [], rows: [] })
  )
}

/**
 * Makes one row per name. A field is either plain text or a wrapped figure, whose `value` is taken
 * out before rounding.
 */
function fieldRows<Name extends string>(
  names: readonly Name[],
  data: Record<Name, string | { value: number | null }>,
): PlainTable {
  const rows = names.map((name) => {
    const value = data[name]
    const cell = typeof value === 'string' ? value : value.value
    // `changePct` alone is rounded as a percentage: -0.6311764705882363 becomes -0.63.
    return [name, cellOf(cell, { style: name === 'changePct' ? 'percent' : 'plain' })]
  })
  return { header: ['field', 'value'], rows }
}

/**
 * Undefined tells the caller to try the next source. Each cell takes the format of the column at
 * its index, so a row must not be longer than `columns`.
 */
function tableRows(table: unknown): PlainTable | undefined {
  if (!isValidAnswerTable(table)) return undefined
  const { columns, rows } = table
  return {
    header: columns.map(({ label }) => label),
    rows: rows.map((row) => row.map((value, column) => cellOf(value, columns[column]!.format))),
  }
}

/**
 * The x texts set the number of rows. A series that is shorter gets null in its missing places,
 * which keeps the columns aligned.
 */
function chartRows({ x, series }: AnswerChartData): PlainTable {
  return {
    header: ['x', ...series.map(({ name }) => name)],
    rows: xTextsOf(x).map((value, index) => [
      value,
      ...series.map(({ values, format }) => cellOf(values[index] ?? null, format)),
    ]),
  }
}

function cellOf(value: Cell, format: AnswerFormat = { style: 'plain' }): Cell {
  return typeof value === 'number' ? roundAnswerNumber(value, format) : value
}

/**
 * The second header becomes an ordinary row after an empty one, so rows can differ in width. One
 * row joined with a table of two gives 1 + 1 + 1 + 2 = 5 rows. Neither input is changed.
 */
function appendTable(whole: PlainTable, { header, rows }: PlainTable): PlainTable {
  return { header: whole.header, rows: [...whole.rows, [], header, ...rows] }
}
