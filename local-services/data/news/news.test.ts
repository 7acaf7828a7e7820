/*
 * Checks the news through the data service: that items appear in time and stay as they are, that
 * they agree with charts and accounts, and that they can be told apart and searched. Each read
 * starts a service at a chosen time, and most share one market, so differences between reads come
 * from the time and the query.
 */
import { expect, test } from 'vitest'
import { beijing, market, startDataService } from '#local-services/data/dataService.testing.ts'
import { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { NEWS_DATASETS, type NewsItem } from '#packages/core/wire/news.ts'
import type { ReferenceReply } from '#packages/core/wire/reference.ts'

/**
 * Asks for all news datasets at once with the same query and joins their rows into one list, in
 * the order of the datasets rather than of time.
 */
async function readNews(startMs: number, query = '', ownMarket = market): Promise<NewsItem[]> {
  const { unwrap } = await startDataService(startMs, ownMarket)
  const replies = await Promise.all(
    NEWS_DATASETS.map((dataset) => unwrap<ReferenceReply>(`${DATA_ROUTES.reference}/${dataset}?${query}`)),
  )
  return replies.flatMap(({ rows }) => rows as unknown as NewsItem[])
}

test('a day’s news shows item by item, and reads the same after a restart', async () => {
  const day = 'start_date=20261210&end_date=20261211'
  const [morning, evening] = [await readNews(beijing('12-10 10:00'), day), await readNews(beijing('12-10 20:00'), day)]
  expect(morning.length).toBeGreaterThan(2)
  // What the evening shows up to 10:00 must equal the morning's list, so no item is added late,
  // changed or withdrawn.
  expect(evening.filter(({ timestamp }) => timestamp <= beijing('12-10 10:00'))).toEqual(morning)
  expect(Math.max(...evening.map(({ timestamp }) => timestamp))).toBeLessThanOrEqual(beijing('12-10 20:00'))
  // A new market shares no computed state with the first, so equal items must follow from the
  // simulation itself.
  expect(await readNews(beijing('12-10 20:00'), day, new SimulatedMarket())).toEqual(evening)
})

test('what an item says of a share is what its chart shows', async () => {
  const nowMs = beijing('12-22 20:00')
  const items = (await readNews(nowMs, 'limit=500')).filter(
    ({ source, region }) => source === 'news' && region === 'cn',
  )
  // Guards the check below, which would pass on an empty list.
  expect(items.length).toBeGreaterThan(100)
  const untrue = items.filter(({ timestamp, topics, title, content }) => {
    const share = market.catalogueAt(nowMs).findBySymbol(topics[0]!.code)!
    // For an item at 10:30:00.000 the bound is 10:29:00.001, which keeps out the minute that only
    // starts with the item.
    const query = { interval: '1m', limit: 1, nowMs, beforeMs: timestamp - MINUTE_MS + 1 } as const
    // The close must appear with two decimals and the currency sign, in either the title or the
    // content.
    return !`${title}${content}`.includes(`${market.bars(share, query).bars[0]!.close.toFixed(2)}元`)
  })
  expect(untrue.map(({ title }) => title)).toEqual([])
})

test('no two items of a month are the same, and they can be searched', async () => {
  const all = await readNews(beijing('12-22 20:00'), 'limit=500')
  // A share abroad rises alike in both sessions that fall on 24 September in Beijing.
  const listed = [...all, ...(await readNews(beijing('09-25 20:00'), 'start_date=20260924&limit=500'))]
  expect(new Set(listed.map(({ id }) => id)).size).toBe(listed.length)
  // Ids could differ while readers still see the same headline twice, so title and time together
  // must be unique too.
  expect(new Set(all.map(({ title, datetime }) => title + datetime)).size).toBe(all.length)
  const { code, englishName } = all.find(({ source }) => source === 'news')!.topics[0]!
  const own = await readNews(beijing('12-22 20:00'), `ts_code=${code}`)
  expect(own.length).toBeGreaterThan(0)
  expect(own.every(({ topics }) => topics.some((topic) => topic.code === code))).toBe(true)
  // Searches for the code without its exchange, such as 600519 for 600519.SH. A text search may
  // also find items that merely mention it, hence at least as many.
  const named = await readNews(beijing('12-22 20:00'), `keyword=${code.split('.')[0]}`)
  expect(named.length).toBeGreaterThanOrEqual(own.length)
  const byEnglishName = await readNews(beijing('12-22 20:00'), `keyword=${encodeURIComponent(englishName!)}`)
  expect(byEnglishName.some(({ topics }) => topics[0]?.code === code)).toBe(true)
  const cared = await readNews(beijing('12-22 20:00'), `keyword=${encodeURIComponent('養老托育')}`)
  expect(cared.length, 'traditional characters find the same').toBeGreaterThan(0)
  // The query is in traditional characters and the items in simplified ones, so a match shows that
  // the search converts between them.
  expect(cared.every((item) => JSON.stringify(item).includes('养老托育'))).toBe(true)
  const banks = await readNews(beijing('12-22 20:00'), `keyword=${encodeURIComponent('銀行')}&region=cn&limit=5`)
  expect(banks.every((item) => JSON.stringify(item).includes('银行') && item.region === 'cn')).toBe(true)
})

test('results and payouts are news at the time when the accounts show them', async () => {
  // The start date is taken from the time itself: 03-31 17:59 becomes 0331 and then 20260331, so
  // only that day's announcements and later ones count.
  const announcementsOn = async (time: string, code: string) =>
    (await readNews(beijing(time), `ts_code=${code}&start_date=2026${time.slice(0, 5).replace('-', '')}`)).filter(
      ({ source }) => source === 'anns_d',
    )
  // One minute before 18:00 there is nothing, and at 18:00 the results are out.
  expect(await announcementsOn('03-31 17:59', '600519.SH')).toEqual([])
  const [results] = await announcementsOn('03-31 18:00', '600519.SH')
  expect(results).toMatchObject({ title: expect.stringContaining('2025年年度业绩'), datetime: '2026-03-31 18:00:00' })
  const [payout] = await announcementsOn('06-10 18:00', '600519.SH')
  // The payout is announced on 10 June, ahead of the ex-dividend date of 15 June that its text
  // names.
  expect(payout!.content).toContain('除权除息日2026-06-15')
  // 18:00 in New York is the next morning in Beijing.
  expect(await announcementsOn('04-18 06:00', 'AAPL')).toHaveLength(1)
})
