/*
 * Runs the pricing of sold positions against a test data service at several moments, and expects
 * the close that counts at each. The cases differ in whether 2026-03-05 still trades at that
 * moment.
 */
import { expect, test } from 'vitest'
import { beijing, connectDataService, listedStock, marketBars, within } from '#market-data/dataService.testing.ts'
import { priceAbsentSells } from './priceAbsentSells.ts'

const SHARE = { symbol: '600519.SH', name: 'Share' }
const FUND = { symbol: '510300.SH', name: 'Fund' }

// 2026-03-05 is a Thursday.
test.each([
  { name: 'while the day trades, the close before it', now: '03-05 14:59:00', barsBack: 2 },
  { name: 'from the close on, that of the day', now: '03-05 15:10:00', barsBack: 1 },
  { name: 'a week later, still that of the day', now: '03-12 20:30:00', barsBack: 6 },
  { name: 'the same for a fund', now: '03-12 20:30:00', barsBack: 6, item: FUND },
])('the price of a sale: $name', async ({ now, barsBack, item = SHARE }) => {
  connectDataService(beijing(now))
  // With no typed price and an empty map of screenshot prices, only the fetched quotes can give
  // the price.
  const { orders } = await within(1000, priceAbsentSells('2026-03-05', [item], new Map()))
  const closes = marketBars(listedStock(item.symbol), '1d', barsBack).map(({ close }) => close)
  expect(orders).toEqual([{ ...item, price: closes[0] }])
})
