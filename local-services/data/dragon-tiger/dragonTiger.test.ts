/*
 * Tests the dragon-tiger routes through a running service: when lists come out, whether the views
 * of the same deals agree, and how branches are searched. Each test starts its own service at a
 * fixed Beijing time, and some move the clock on to see what changes. Most compare one route's
 * reply with another's, so few figures of the simulated market are written down here.
 */
import { expect, test } from 'vitest'
import { beijing, startDataService, type TestService } from '#local-services/data/dataService.testing.ts'
import { BRANCHES } from '#local-services/market/dragon-tiger/seats.ts'
import { shortSeatName } from '#packages/core/markets/dragonSeats.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import type {
  DragonEntryReply,
  DragonHistoryReply,
  DragonBoardEntry,
  DragonItem,
} from '#packages/core/wire/dragonTiger.ts'
import type { ReferenceReply } from '#packages/core/wire/reference.ts'

/**
 * Without a date, the route answers with the newest list that is out.
 */
const listOn = ({ read }: TestService, asOf = '') =>
  read<{ data: { items: DragonBoardEntry[] }; meta: object }>(`${DATA_ROUTES.dragonBoard}?kind=daily&asOf=${asOf}`)

test('a list comes out at 18:00, and stays as it was', async () => {
  const service = await startDataService(beijing('03-03 17:59:59'))
  const monday = await listOn(service)
  expect(monday.meta).toMatchObject({ effectiveAsOf: '2026-03-02' })
  // Asked for by date, a list that is not out yet is empty rather than an error.
  expect((await listOn(service, '2026-03-03')).data.items).toEqual([])
  service.clock.set({ startMs: beijing('03-03 18:00') })
  expect((await listOn(service)).meta).toMatchObject({ effectiveAsOf: '2026-03-03' })
  // The compact date form names the same Monday. Its list must not change once Tuesday's is out.
  expect((await listOn(service, '20260302')).data).toEqual(monday.data)
  expect((await listOn(service, '2026-03-04')).data.items).toEqual([])
})

test('the list, its tables and the histories of share, branch and trader tell of the same deals', async () => {
  const service = await startDataService(beijing('03-03 20:00'))
  // The steps below all start from the day's first listing and look for its deals elsewhere.
  const [listing] = (await listOn(service)).data.items
  const { entryId, subject, metrics, buySeats, sellSeats } = listing!
  const historyOf = async (type: string, id: string) =>
    (await service.read<DragonHistoryReply>(`${DATA_ROUTES.dragonHistory}?type=${type}&id=${id}&range=30`)).data
  const detail = await service.read<DragonEntryReply>(`${DATA_ROUTES.dragonEntry}?id=${entryId}`)
  const table = await service.unwrap<ReferenceReply>(`${DATA_ROUTES.reference}/top_list?ts_code=${subject.symbol}`)
  expect(detail.data.seats).toEqual([...buySeats, ...sellSeats])
  expect(table.rows).toMatchObject([{ net_amount: metrics['netBuy'], amount: metrics['amount'] }])
  // The newest listing comes first in a history, so it equals the board's first row, its position
  // of 1 included.
  expect((await historyOf('stock', subject.symbol!)).items[0]).toEqual(listing)

  const seat = detail.data.seats.find((one) => one.subject.entityType === 'hot_money')!
  const trades = (await historyOf('hot_money', seat.subject.entityId)).items
  expect(trades.some((item) => item.subject.symbol === subject.symbol)).toBe(true)
  // A seat carries its branch's name, but the history route takes the branch's id.
  const branch = BRANCHES.find(({ name }) => name === seat.exalter)!
  const { items, summary, coverage } = await historyOf('branch', branch.id)
  // The items' totals must add up to the summary exactly, without a tolerance for rounding.
  expect(items.reduce((sum, item) => sum + Number(item.metrics['totalNet']), 0)).toBe(summary['totalNet'])
  expect(coverage).toMatchObject({ coveredDates: expect.arrayContaining(['2026-03-03']) as string[], missingDates: [] })
})

test('in a holiday week, a branch is found by the name on the page, and opens with the trades of the ranking', async () => {
  const service = await startDataService(beijing('09-24 20:00'))
  const get = <Reply>(path: string) => service.read<{ data: Reply }>(path).then(({ data }) => data)
  // Some of the lists are known from days before.
  await get(`${DATA_ROUTES.dragonBoard}?kind=branch&range=7`)
  // A range of 7 counted from 7 October would hold only holidays. Both routes count from the last
  // list before them, so they cover the same days.
  service.clock.set({ startMs: beijing('10-07 12:00') })
  const search = encodeURIComponent(shortSeatName(BRANCHES[0]!.name))
  const ranking = await get<{ items: DragonItem[] }>(`${DATA_ROUTES.dragonBoard}?kind=branch&range=7&search=${search}`)
  const { subject, metrics } = ranking.items[0]!
  const history = await get<{ items: DragonItem[] }>(
    `${DATA_ROUTES.dragonHistory}?type=branch&id=${subject.subjectId}&range=7`,
  )
  // The history has one item for each share the branch traded, as many as the ranking counted.
  expect({ name: subject.displayName, stocks: history.items.length }).toEqual({
    name: BRANCHES[0]!.name,
    stocks: metrics['stockCount'],
  })
})

// Traditional characters, and a trailing space, must find names written in simplified ones.
test.each([
  ['寧波', '宁波'],
  ['蘇州 ', '苏州'],
  ['廈門', '厦门'],
])('"%s" finds the branches in %s', async (typed, city) => {
  const { read } = await startDataService(beijing('09-24 20:00'))
  const search = encodeURIComponent(typed)
  const { data } = await read<{ data: { items: DragonItem[] } }>(
    `${DATA_ROUTES.dragonBoard}?kind=branch&range=30&search=${search}`,
  )
  // Without this check, a search that finds nothing would pass the next one.
  expect(data.items.length).toBeGreaterThan(0)
  expect(data.items.filter(({ subject }) => !subject.displayName.includes(city))).toEqual([])
})

// The test above looks a branch up by its name, which works only while names are unique.
test('every branch has a name of its own', () => {
  expect(new Set(BRANCHES.map(({ name }) => name)).size).toBe(BRANCHES.length)
})
