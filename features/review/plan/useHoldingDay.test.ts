/*
 * Checks the day's figures that `heldDayOf` works out from a small ledger and hand-made quotes,
 * with no React involved. The first test covers a sale during the day, the second a payout and the
 * hours around the market's close.
 */
import { expect, test, vi } from 'vitest'
import { entry, holdingOf } from '#packages/core/review/ledger/ledger.testing.ts'
import { heldDayOf } from './useHoldingDay.ts'

test('what was sold on a day counts for what its profit was earned on', () => {
  const trades = [entry('buy 100 @8 2026-03-02'), entry('sell 40 @10.5 2026-06-10')]
  const quotes = { '600519.SH': { price: 11, changePercent: 10, tradeDateKey: '20260610' } }
  const day = heldDayOf(holdingOf(trades, { symbol: '600519.SH', market: 'SH' }), '2026-06-10', quotes, {})
  // The quote implies a previous close of 11 / 1.10 = 10. The 60 kept shares gain 60 and the 40
  // sold gain 20, so 80. The basis is 660 + 420 received - 80 = 1000.
  expect(day).toMatchObject({ quantity: 60, marketValue: 660, pnl: 80, basis: 1000 })
})

// 100 shares at 10, of which 0.20 each are paid out.
test.each([
  { name: 'once its market has closed', hour: 20, price: 9.9, tradeDateKey: '20260610', pnl: 10 },
  { name: 'also when the share is suspended', hour: 20, price: 10, tradeDateKey: '20260609', pnl: 20 },
  { name: 'not before', hour: 12, price: 10, tradeDateKey: '20260609', pnl: null },
])('the profit of an ex-dividend day is known $name', ({ hour, price, tradeDateKey, pnl }) => {
  vi.setSystemTime(`2026-06-10T${hour}:00+08:00`)
  const trades = [entry('buy 100 @8 2026-03-02'), entry('dividend 20 2026-06-10')]
  const holding = holdingOf(trades, { symbol: '00700.HK', market: 'HK', currency: 'HKD' })
  const quotes = { '00700.HK': { price, changePercent: 0, tradeDateKey } }
  const earlier = { '00700.HK': { price: 10, tradeDateKey: '20260609' } }
  expect(heldDayOf(holding, '2026-06-10', quotes, earlier).pnl).toBe(pnl)
})
