/*
 * Runs the auction functions over chosen moments and small hand-made rows. The first test goes
 * through loadAuction against a connected data service and passes the loaded state on to
 * isAuctionDue. The others work without loading: normalizeAuctionRows turns raw rows into ranked
 * ones, and arrangeAuction filters and sorts these.
 */
import { expect, test } from 'vitest'
import { beijing, connectDataService, within } from '#market-data/dataService.testing.ts'
import {
  arrangeAuction,
  isAuctionDue,
  loadAuction,
  MARKET_GROUPS,
  normalizeAuctionRows,
  type AuctionView,
  type MarketGroup,
} from './auctionRows.ts'

test('the results of a day are awaited until its match, and a holiday shows those of the day before', async () => {
  connectDataService(beijing('03-03 09:26:00'))
  const at = (time: string) => within(9000, loadAuction(beijing(time)))
  expect(await at('03-03 09:24:59')).toEqual({ phase: 'pending' })
  const matched = await at('03-03 09:26:00')
  expect(matched).toMatchObject({ phase: 'ready', date: '2026-03-03' })
  expect(await at('03-01 12:00:00')).toMatchObject({ phase: 'ready', date: '2026-02-27' })

  // The loaded day is already the current one here, so only the window in which results still come
  // in makes another read due.
  expect(isAuctionDue(matched, beijing('03-03 09:40:59'))).toBe(true)
  expect(isAuctionDue(matched, beijing('03-03 09:41:00'))).toBe(false)
  // A page that slept through the morning reads the new day's results, but not before there are any.
  expect(isAuctionDue(matched, beijing('03-04 09:24:59'))).toBe(false)
  // By now the shown date, 2026-03-03, is no longer the current trading day, and that day's match
  // is past.
  expect(isAuctionDue(matched, beijing('03-04 13:00:00'))).toBe(true)
})

const row = (ts_code: string, price: number | null, fields = {}) => ({
  ts_code,
  price,
  pre_close: 10,
  vol: 100,
  ...fields,
})

test('rows that can not be ranked are left out', () => {
  const rows = [
    row('600001.SH', 10.5),
    row('600002.SH', null),
    row('600005.SH', 0),
    row('600003.SH', 10, { pre_close: 0 }),
    row('600004.SH', 10, { vol: null }),
    row('510300.SH', 10),
    row('x', 10),
  ]
  // The change is (10.5 - 10) / 10 = 5 percent. Without an amount field, the amount falls back to
  // 10.5 * 100 = 1050.
  expect(normalizeAuctionRows(rows)).toMatchObject([{ tsCode: '600001.SH', changePct: 5, amount: 1050 }])
})

test('a share without a price limit is left out where the change orders the list, and only there', () => {
  // With a previous close of 10, the changes are +10, +150, +20 and -10 percent; only the +150
  // lies beyond its limit.
  const rows = normalizeAuctionRows([
    row('600001.SH', 11, { volume_ratio: 2 }),
    row('600002.SH', 25, { volume_ratio: null }),
    row('300001.SZ', 12, { volume_ratio: 3 }),
    row('600003.SH', 9),
  ])
  const order = (view: AuctionView, groups: MarketGroup[] = []) =>
    arrangeAuction(rows, view, groups).ranked.map(({ tsCode }) => tsCode.slice(0, 6))
  expect(order('change')).toEqual(['300001', '600001', '600003'])
  expect(order('fall')).toEqual(['600003', '600001', '300001'])
  // The two without a ratio come last and tie, so they keep their input order.
  expect(order('volumeRatio')).toEqual(['300001', '600001', '600002', '600003'])
  expect(order('amount', ['main'])).toEqual(['600002', '600001', '600003'])
  // The count is taken before the exclusion, so it still includes 600002.
  expect(arrangeAuction(rows, 'change', ['main'])).toMatchObject({ count: 3, excluded: 1 })
})

test('each board and each exchange has its own shares', () => {
  const rows = normalizeAuctionRows(
    ['600001.SH', '000001.SZ', '300001.SZ', '688001.SH', '920001.BJ'].map((code) => row(code, 10)),
  )
  const codesOf = (group: MarketGroup) => arrangeAuction(rows, 'change', [group]).ranked.map(({ tsCode }) => tsCode)
  expect(Object.fromEntries(MARKET_GROUPS.map((group) => [group, codesOf(group)]))).toEqual({
    main: ['600001.SH', '000001.SZ'],
    chiNext: ['300001.SZ'],
    star: ['688001.SH'],
    bj: ['920001.BJ'],
    sh: ['600001.SH', '688001.SH'],
    sz: ['000001.SZ', '300001.SZ'],
  })
})
