/*
 * Checks the plain rows that `answerBlockToTable` makes from each kind of block data. The fixtures
 * hold one small piece of data for each kind, and the table of cases combines them into data
 * models. Each result is flattened to one comma-joined string per row, header first, so a case can
 * list its expected rows as plain text.
 */
import { expect, test } from 'vitest'
import { answerBlockToTable } from './answerBlockToTable.ts'

/**
 * Figures come wrapped with the evidence and field they were read from. Only `value` may reach the
 * rows.
 */
const bound = (value: number | null) => ({ value, evidenceId: 'ref-1', field: 'close' })
const format = { style: 'plain' }
const chart = {
  x: { kind: 'date', values: ['d1', 'd2'] },
  series: [{ name: 'Equity', role: 'value', format, values: [1, null] }],
}
const table = {
  columns: [{ key: 'side', label: 'Side', kind: 'text' }],
  rows: [['long']],
  instruments: [null],
  rowsTotal: 1,
}
const metrics = { metrics: [{ label: 'Return', value: bound(5), format }] }
/**
 * The spread gives six fields the same figure, while `change` and `changePct` carry long
 * floating-point tails that must be gone from the output.
 */
const quote = {
  ...Object.fromEntries(
    ['open', 'high', 'low', 'prevClose', 'volume', 'amount'].map((name) => [name, bound(1700)] as const),
  ),
  instrumentId: 'cn.stock.sse.600519',
  name: 'A',
  at: '2026-03-06',
  session: 'closed',
  delayed: false,
  last: bound(1689.27),
  change: bound(-10.730000000000018),
  changePct: bound(-0.6311764705882363),
}
/**
 * B has no P/E, so its cell is null and the row ends in a bare comma: 'P/E,7,'.
 */
const comparison = {
  entities: ['A', 'B'].map((name) => ({ instrumentId: name, name })),
  metrics: [{ label: 'P/E', format, values: [bound(7), bound(null)] }],
}

test.each([
  {
    name: 'a backtest has its equity and its trades below its figures',
    dataModel: { metrics, equity: chart, trades: table },
    shows: ['metric,value', 'Return,5', '', 'x,Equity', 'd1,1', 'd2,', '', 'Side', 'long'],
  },
  { name: 'a comparison has a column for each instrument', dataModel: { comparison }, shows: [',A,B', 'P/E,7,'] },
  { name: 'a list of trades alone is a table', dataModel: { trades: table, chart }, shows: ['Side', 'long'] },
  {
    name: 'computed figures have the decimals of the screen, and small ones keep their digits',
    dataModel: {
      table: {
        columns: ['percent', 'price', 'amount'].map((style) => ({
          key: style,
          label: style,
          kind: 'number',
          format: { style },
        })),
        rows: [[2.5881158885403277, 0.0000213, 123456789.12]],
        instruments: [null],
        rowsTotal: 1,
      },
    },
    shows: ['percent,price,amount', '2.59,0.0000213,123456789.12'],
  },
  {
    name: 'a quote has its figures without the noise of their computation',
    dataModel: { quote },
    shows: [
      'field,value',
      'instrumentId,cn.stock.sse.600519',
      'name,A',
      'last,1689.27',
      'change,-10.73',
      'changePct,-0.63',
      ...['open', 'high', 'low', 'prevClose', 'volume', 'amount'].map((name) => `${name},1700`),
      'at,2026-03-06',
    ],
  },
  { name: 'a chart has a column for each series', dataModel: { chart }, shows: ['x,Equity', 'd1,1', 'd2,'] },
  { name: 'faulty data is left out', dataModel: { quote: { name: 'A' } }, shows: [''] },
])('$name', ({ dataModel, shows }) => {
  // Only `a2ui.dataModel` is passed, as the function reads nothing else of a block.
  const { header, rows } = answerBlockToTable({ a2ui: { dataModel } })
  // `join` writes null as nothing, so the chart's second row is 'd2,'. An empty row or an empty
  // header becomes '', which is why faulty data is expected to show [''].
  expect([header, ...rows].map((row) => row.join(','))).toEqual(shows)
})
