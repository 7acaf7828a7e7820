/*
 * Checks what the agent is told when a user asks about a row of a ranking or about a dragon-tiger
 * listing. Both builders drop a detail that can't be used and keep the rest, but return undefined
 * when the subject itself can't be named. The inputs therefore mix good values with unusable ones.
 */
import { expect, test } from 'vitest'
import { buildDragonStockEntry } from './dragon/askAboutDragon.ts'
import { buildMarketRowEntry } from './marketRowEntry.ts'

test('a question about a row says which row of which list it is, or takes nothing along', () => {
  // The rank of 0 and the metric of NaN are both missing from the result, and the time of day is
  // cut from the date.
  const row = {
    instrumentId: 'cn.stock.sse.600519',
    symbol: { code: '600519', market: 'SH' },
    board: { kind: 'auction' as const, category: 'all', sortKey: 'change', rank: 0 },
    metric: { label: 'Change', value: NaN },
    quote: { price: 10, changePct: 5, amount: 1000, volumeRatio: null },
    dataDate: '2026-03-03 09:25',
  }
  expect(buildMarketRowEntry(row)).toEqual({
    kind: 'market_row',
    instrumentId: 'cn.stock.sse.600519',
    symbol: { code: '600519', market: 'SH' },
    board: { kind: 'auction', category: 'all', sortKey: 'change' },
    quote: { price: 10, changePct: 5, amount: 1000, volumeRatio: null },
    dataDate: '2026-03-03',
  })
  // One missing figure drops the whole quote, though not the entry.
  expect(buildMarketRowEntry({ ...row, quote: { ...row.quote, amount: null } })).not.toHaveProperty('quote')
  expect(buildMarketRowEntry({ ...row, dataDate: 'today' })).toBeUndefined()
})

test('a question about a listing names the seats that can be told', () => {
  const seatOf = (exalter: string, buy: number, sell: number) => {
    const subject = { entityType: 'branch' as const, entityId: exalter, displayName: exalter, rawName: exalter }
    return { exalter, subject, buy, sell, netBuy: buy - sell }
  }
  // The blank name and the NaN purchase each cost their seat its place. The other two have nets of
  // 5 - 2 = 3 and 1 - 4 = -3, and are expected on the buy and the sell side.
  const seats = [seatOf('North Street', 5, 2), seatOf('  ', 1, 1), seatOf('South Street', NaN, 2), seatOf('West', 1, 4)]
  expect(buildDragonStockEntry({ tradeDate: '2026-03-03', code: '600519.SH', seats })).toEqual({
    kind: 'dragon',
    view: 'stock',
    dataDate: '2026-03-03',
    symbol: { code: '600519.SH' },
    seats: [
      { side: 'buy', name: 'North Street', buy: 5, sell: 2, net: 3 },
      { side: 'sell', name: 'West', buy: 1, sell: 4, net: -3 },
    ],
  })
  expect(buildDragonStockEntry({ tradeDate: '2026-03-03', code: '' })).toBeUndefined()
})
