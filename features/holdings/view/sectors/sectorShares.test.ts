/*
 * Checks when a price counts as standing at its daily limit, how weights are shared out, and how
 * an industry finds its board.
 */
import { expect, test } from 'vitest'
import type { HoldingViewRow } from '#features/holdings/pane/holdingValues.ts'
import { computeSectorWeights, findBoardFlow, pickDayMovers } from './sectorShares.ts'

const row = (symbol: string, before: number, price: number, todayPnl: number): HoldingViewRow => {
  // Computed unrounded, because the limit check derives the previous close back from this
  // percentage.
  const todayPct = (price / before - 1) * 100
  const rest = {
    quantity: 100,
    cost: 1,
    marketValue: 100 * price,
    pnl: 0,
    pnlPct: 0,
    isDayUnknown: false,
    pastDay: null,
  }
  return { key: symbol, symbol, name: symbol, price, todayPnl, todayPct, ...rest }
}

// From 10.04, ten percent up is 11.044, rounded to 11.04. That is a rise of only 9.96%, so
// comparing percentages would miss it. ChiNext moves by twenty percent: 12.048 becomes 12.05.
test.each([
  { name: 'the main board', symbol: '600001.SH', before: 10.04, up: 11.04, down: 9.04 },
  { name: 'ChiNext', symbol: '300001.SZ', before: 10.04, up: 12.05, down: 8.03 },
])(
  'on $name, a price at its rounded limit says so, and one a cent within it does not',
  ({ symbol, before, up, down }) => {
    const limits = [up, up - 0.01, down, down + 0.01].map((price) => {
      const { boost, drag } = pickDayMovers([row(symbol, before, price, price - before)], new Map())
      // A single row either rises or falls, so just one of the two is set.
      return (boost ?? drag)!.limit
    })
    expect(limits).toEqual(['up', null, 'down', null])
  },
)

test('sectors share out what has a value, and their boards may carry a level behind their name', () => {
  const boards = [{ name: '银行Ⅱ' }, { name: '银行业' }]
  // The null value drops Metals altogether, and Banks add up to 50 of 100. The row without an
  // industry goes under "None", whose flow stays null though the callback would return 7.
  const rows = [
    { marketValue: 30, industry: 'Banks' },
    { marketValue: null, industry: 'Metals' },
    { marketValue: 50, industry: null },
    { marketValue: 20, industry: 'Banks' },
  ]
  expect({
    board: findBoardFlow(boards, '银行'),
    exact: findBoardFlow(boards, '银行业'),
    weights: computeSectorWeights(rows, () => 7, 'None'),
  }).toEqual({
    board: boards[0],
    exact: boards[1],
    weights: [
      { name: 'Banks', weight: 50, flow: 7 },
      { name: 'None', weight: 50, flow: null },
    ],
  })
})
