/*
 * Checks how news are timed, labelled and freed of repeats. The cases fix the moments and pass the
 * time zone where labels are made, so the clock and zone of the machine don't matter.
 */
import { expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { t } from '#app/i18n/i18n.ts'
import type { NewsItem } from '#market-data/reference/news/newsReaders.ts'
import { newsTimeMs } from '#market-data/reference/news/newsTime.ts'
import { arrangeNews, dedupeSimilarNews, newsTitleSimilarity } from './newsList.ts'
import { newsDayLabel, relativeNewsTime } from './newsTexts.ts'

const at = (text: string) => Date.parse(text)

// A text without a zone is Beijing time, eight hours ahead of UTC. The bare date is therefore
// midnight there, which is 16:00 UTC on the day before.
test.each([
  { name: 'seconds', item: { timestamp: 1_714_957_800 }, time: '2024-05-06T01:10:00Z' },
  { name: 'a date', item: { datetime: '2024-05-06' }, time: '2024-05-05T16:00:00Z' },
  { name: 'a Beijing time', item: { datetime: ' 2024-05-06 09:30 ' }, time: '2024-05-06T01:30:00Z' },
  { name: 'a time with its zone', item: { datetime: '2024-05-06T09:30:00Z' }, time: '2024-05-06T09:30:00Z' },
])('an item says when it appeared by $name', ({ item, time }) => {
  expect(newsTimeMs(item)).toBe(at(time))
})

// These are the edges: a time in the future reads as now, hours are rounded down until the
// twelfth, then the clock time follows, and the date from another day on.
test.each([
  { ago: -5, shown: 'Just now' },
  { ago: 59, shown: '59 min ago' },
  { ago: 11 * 60 + 59, shown: '11 h ago' },
  { ago: 12 * 60, shown: '08:30' },
  { ago: 24 * 60, shown: '5/5 20:30' },
])('an item of $ago minutes ago reads "$shown"', async ({ ago, shown }) => {
  await speak('en')
  const now = at('2024-05-06T20:30:00+08:00')
  expect(relativeNewsTime(now - ago * 60_000, t, now, 'Asia/Shanghai')).toBe(shown)
})

test('days change at midnight of the zone in which they are shown', async () => {
  await speak('en')
  // This is already 00:30 of May 7 in UTC. Days counted in UTC would call the item of an hour
  // earlier "Yesterday".
  const evening = at('2024-05-06T20:30:00-04:00')
  const label = (ms: number) => newsDayLabel(ms, t, evening, 'America/New_York')
  const halfAnHour = 30 * 60_000
  expect([evening - 2 * halfAnHour, evening - 48 * halfAnHour, evening - 96 * halfAnHour].map(label)).toEqual([
    'Today',
    'Yesterday',
    '5/4',
  ])
})

test('punctuation does not tell titles apart, and only the same news within an hour is dropped', () => {
  expect(newsTitleSimilarity('A股，大涨！', 'a股大涨')).toBe(1)
  expect(newsTitleSimilarity('', 'a')).toBe(0)
  const said = (datetime: string) => ({ title: 'Prices rose', datetime })
  // The item of 09:30 is dropped for the one of 10:00. The one of 08:59 is 61 minutes from 10:00
  // and stays, since a dropped item no longer counts in the comparison.
  const items = [said('2024-05-06 10:00'), said('2024-05-06 09:30'), said('2024-05-06 08:59')]
  expect(dedupeSimilarNews(items)).toEqual([items[0], items[2]])
})

test('two events in nearly the same words both stay, and one event of two sources is told once', () => {
  const reach = (name: string, { id = name, verb = 'reaches', source = 'news' } = {}): NewsItem => ({
    id,
    title: `${name} ${verb} its price limit`,
    content: '',
    datetime: '2024-05-06 10:00',
    source,
    sourceLabel: '',
    topics: [{ type: 'stock', code: name, name }],
  })
  // The second plain "Yize" has the same id as the first and goes for that. "again" goes because
  // another source tells the same of the same subject, while "left" stays beside "Yize" as both
  // have one source.
  const items = [
    reach('Yize', { id: 'left', verb: 'leaves' }),
    reach('Yize'),
    reach('Baize'),
    reach('Yize'),
    reach('Yize', { id: 'again', source: 'major_news' }),
  ]
  expect(arrangeNews(items).map(({ id }) => id)).toEqual(['left', 'Yize', 'Baize'])
})
