/*
 * Checks the overview, ranking and closing routes against each other through a running data
 * service. Most expectations compare one reply with another instead of fixed figures, so they hold
 * whatever prices the simulation gives.
 */
import { expect, test } from 'vitest'
import { beijing, SHARE, startDataService } from '#local-services/data/dataService.testing.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import type {
  DailyClosesReply,
  MarketOverviewReply,
  MarketRankReply,
  PlateMembersReply,
  RankCategoriesReply,
} from '#packages/core/wire/marketBoards.ts'

const sumOf = (numbers: number[]) => numbers.reduce((sum, number) => sum + number, 0)

test.each(['CN', 'HK', 'US'])('the boards of %s are sums of the shares that the ranking lists', async (market) => {
  const { read } = await startDataService()
  const overview = await read<MarketOverviewReply>(`${DATA_ROUTES.marketOverview}?market=${market}&lang=en`)
  const { rise, fall, flat, buckets } = overview.breadth
  expect(sumOf(Object.values(buckets))).toBe(rise + fall + flat)
  // This holds only if every share that moved belongs to exactly one industry. Flat shares are
  // left out, as a board does not report them.
  expect(sumOf(overview.industries.map((board) => board.rise + board.fall))).toBe(rise + fall)

  const { categories } = await read<RankCategoriesReply>(`${DATA_ROUTES.rankCategories}?market=${market}`)
  for (const { key, type, default_sort } of categories) {
    const query = `market=${market}&key=${key}&page=1&limit=100&sort=${default_sort}&order=desc&lang=en`
    const { rows, upstream_total } = await read<MarketRankReply>(`${DATA_ROUTES.marketRank}?${query}`)
    expect(rows.length).toBe(Math.min(100, upstream_total))
    // Sorting the rows again must change nothing. Ties keep their places, so equal changes do not
    // disturb the comparison.
    expect(rows).toEqual(rows.toSorted((a, b) => b.chg_pct! - a.chg_pct!))
    if (type === 'ST') continue
    const plate = await read<PlateMembersReply>(`${DATA_ROUTES.plateMembers}?plate=${rows[0]!.plate_code}&lang=en`)
    // Each member's value is rounded by itself and the board's only once, so the sums may differ a
    // little. The −2 allows a difference below 50.
    expect(sumOf(plate.members.map((member) => member.market_cap!))).toBeCloseTo(rows[0]!.market_cap!, -2)
  }
})

test('a market whose prices rest is sent once, as its entity tag says', async () => {
  const { ask } = await startDataService(beijing('03-07 12:00'))
  const path = `${DATA_ROUTES.marketOverview}?market=CN&lang=zh-CN`
  const first = await ask(path)
  const again = await ask(path, { headers: { 'If-None-Match': first.headers.get('ETag')! } })
  expect({ isStale: first.headers.get('X-Data-Stale'), again: again.status }).toEqual({ isStale: 'false', again: 304 })
})

test('a suspended share closes on its last day, and today has no close until it is over', async () => {
  // One second before the close, so that today's bar exists but is not final yet.
  const { read, clock } = await startDataService(beijing('03-03 14:59:59'))
  const instrumentIds = [SHARE, 'cn.stock.sse.600666', 'nothing']
  const closesOn = async (tradeDate: string) =>
    (await read<DailyClosesReply>(DATA_ROUTES.dailyCloses, { body: { tradeDate, instrumentIds } })).items.map(
      ({ state, barDate }) => `${state} ${barDate}`,
    )
  // The three ids cover the three states: a close on the day itself, an older one, and an id that
  // is not in the catalogue.
  expect(await closesOn('2026-03-02')).toEqual(['ok 2026-03-02', 'stale 2025-05-30', 'missing null'])
  expect((await closesOn('2026-03-03'))[0]).toBe('stale 2026-03-02')
  // Moving the clock to the close is the only difference between the two reads of the same day.
  clock.set({ startMs: beijing('03-03 15:00') })
  expect((await closesOn('2026-03-03'))[0]).toBe('ok 2026-03-03')
})
