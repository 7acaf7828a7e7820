import type { NewsItem } from '#market-data/reference/news/newsReaders.ts'
import { newsTimeMs } from '#market-data/reference/news/newsTime.ts'
import { HOUR_MS } from '#packages/core/markets/zones/days.ts'

/** Above this, two titles say the same. */
const SAME_TITLE = 0.7
const UNSPOKEN = /[\s\u3000"'，。！？、：；（）]/g

type Timed = Pick<NewsItem, 'timestamp' | 'datetime'>

export function sortNewsNewestFirst<Item extends Timed>(items: readonly Item[]): Item[] {
  return items.toSorted((a, b) => newsTimeMs(b) - newsTimeMs(a))
}

export function normalizeNewsTitle(title: string): string {
  return title.replace(UNSPOKEN, '').toLowerCase()
}

/** From 0 to 1: the part of the longer title whose characters the shorter one has too. */
export function newsTitleSimilarity(a: string, b: string): number {
  const [first, second] = [normalizeNewsTitle(a), normalizeNewsTitle(b)]
  if (first === second) return 1
  const [shorter, longer] = first.length < second.length ? [first, second] : [second, first]
  return Array.from(shorter).filter((character) => longer.includes(character)).length / longer.length
}

/** Of items that say the same within an hour, only the first stays. `areComparable` leaves pairs out. */
export function dedupeSimilarNews<Item extends Timed & { title: string }>(
  items: readonly Item[],
  areComparable: (a: Item, b: Item) => boolean = () => true,
): Item[] {
  const kept: Item[] = []
  for (const item of items) {
    const repeats = kept.some(
      (other) =>
        areComparable(other, item) &&
        Math.abs(newsTimeMs(other) - newsTimeMs(item)) < HOUR_MS &&
        newsTitleSimilarity(other.title, item.title) > SAME_TITLE,
    )
    if (!repeats) kept.push(item)
  }
  return kept
}

/**
 * The items as the list shows them: the newest first, each piece of news once. Titles are compared only where the items
 * speak of the same things, since two shares that reach their limits do so in nearly the same words. One source doesn't
 * repeat itself either: what it words alike is a share that reaches its limit and leaves it again.
 */
export function arrangeNews(items: readonly NewsItem[]): NewsItem[] {
  const bySubject = new Map<string, NewsItem[]>()
  // What has arrived live may be in the list that was read as well.
  const distinct = new Map(items.toReversed().map((item) => [item.id, item]))
  for (const item of sortNewsNewestFirst([...distinct.values()].reverse())) {
    const subject = item.topics.map(({ code }) => code).join()
    bySubject.set(subject, [...(bySubject.get(subject) ?? []), item])
  }
  return sortNewsNewestFirst([...bySubject.values()].flatMap((own) => dedupeSimilarNews(own, isOfOtherSource)))
}

function isOfOtherSource(a: NewsItem, b: NewsItem): boolean {
  return a.source !== b.source
}
