/*
 * Pins the type, score and reason that buildNewsEvent gives each kind of item, then the order that
 * rankNewsEvents makes of such events. Each case overrides a bare market item, and its three
 * results are joined into one string for the comparison.
 */
import { expect, test } from 'vitest'
import type { NewsItem } from '#market-data/reference/news/newsReaders.ts'
import { buildNewsEvent, rankNewsEvents } from './newsEvents.ts'

/**
 * Stands in for the translator: it returns the last part of the key and ignores the values, so a
 * reason reads as its bare name in any language.
 */
const tell = (key: string) => key.split('.').at(-1)!
const share = { type: 'stock', code: '600519.SH', name: 'Share' }
const concept = { type: 'concept', code: 'c', name: 'Concept' }

const item = (title: string, more: object = {}) =>
  ({
    id: title,
    title,
    content: '',
    source: 'sina',
    sourceLabel: 'Feed',
    datetime: '2026-03-03 10:00',
    topics: [],
    ...more,
  }) as NewsItem

// The risk case adds up as 45 + 18 for the watched share + 14 for relations (5 + 5 + 4) + 6 for
// the risk word = 83.
test.each([
  { name: 'a market note', news: item('Indices rise'), told: 'market 45 sourceEvent' },
  {
    name: 'an announcement about a watched stock',
    news: item('订单', { topics: [share] }),
    told: 'company 86 watchlistHit',
  },
  {
    name: 'a risk for stocks and concepts',
    news: item('处罚', { topics: [share, share, concept] }),
    told: 'market 83 watchlistHit',
  },
  {
    name: "the market's closing report, which names a leading share",
    news: item('A股收盘', { topics: [share, concept] }),
    told: 'market 72 watchlistHit',
  },
  {
    name: 'one about a stock with the digits of a watched index',
    news: item('订单', { topics: [{ ...share, code: '000001.SZ' }] }),
    told: 'company 68 company',
  },
  { name: 'a policy', news: item('国务院部署'), told: 'policy 57 policy' },
  {
    name: 'the evening news about a theme',
    news: item('会议', { source: 'cctv_news', content: '半导体' }),
    told: 'policy 76 cctv',
  },
])('$name has its weight and its reason', ({ news, told }) => {
  // The index is watched as 000001.SH, so the stock 000001.SZ must not match it.
  const { eventType, importance, hotReason } = buildNewsEvent(news, new Set(['600519.SH', '000001.SH']), tell)
  expect([eventType, importance, hotReason].join(' ')).toBe(told)
})

test('the weightier item stands first, and of equal ones the later', () => {
  // Both plain items score 45 and the policy one 57, so time decides only between a and b.
  const events = [item('a'), item('b', { datetime: '2026-03-03 11:00' }), item('国务院')].map((news) =>
    buildNewsEvent(news, new Set(), tell),
  )
  expect(rankNewsEvents(events).map(({ id }) => id)).toEqual(['国务院', 'b', 'a'])
})
