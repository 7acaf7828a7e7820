/*
 * Turns one query into three things that have to agree: the key that identifies the question, the
 * request that answers it, and the test for items that arrive live. `useNews` relies on all three,
 * so text, topic and category have to be tried in the same order in each.
 */
import { newsApi } from '#market-data/reference/news/newsApi.ts'
import type { NewsItem, NewsTopic } from '#market-data/reference/news/newsReaders.ts'
import { marketSearchTexts } from '#packages/core/instruments/simplifiedText.ts'
import { holdsSearchText, toSearchText } from '#packages/core/records/toSearchText.ts'

export const NEWS_CATEGORIES = ['all', 'cn', 'global', 'instrument'] as const
export type NewsCategory = (typeof NEWS_CATEGORIES)[number]

/** What the list is narrowed to. A searched text counts before a topic, and a topic before the category. */
export interface NewsQuery {
  category: NewsCategory
  /** The instrument on the chart, as the news name it. */
  instrumentCode: string
  topic?: NewsTopic | undefined
  text: string
}

export function newsQueryKey({ category, instrumentCode, topic, text }: NewsQuery): string {
  // The prefix keeps a search for `all` from sharing a key with the category `all`.
  if (text) return `text:${toSearchText(text)}`
  if (topic) return `code:${topic.code}`
  return category === 'instrument' ? `code:${instrumentCode}` : category
}

export function readNews(query: NewsQuery, limit: number, signal: AbortSignal): Promise<NewsItem[]> {
  const { category, instrumentCode, topic, text } = query
  if (text) return newsApi.fetchStockNews(text, 'cn', limit, { signal })
  if (topic) return newsApi.fetchStockNews(topic.code, topic.type, limit, { signal })
  if (category === 'instrument') return newsApi.fetchStockNews(instrumentCode, 'instrument', limit, { signal })
  // Only `all`, `cn` and `global` get this far.
  return newsApi.reloadNewsFeed(category, limit)
}

/** Whether an item that arrives live belongs to the list. */
export function matchesNewsQuery(item: NewsItem, { category, instrumentCode, topic, text }: NewsQuery): boolean {
  if (text) {
    const names = item.topics.flatMap((own) => [own.name, own.englishName ?? '', own.code])
    const words = [item.title, item.content, ...names]
    return marketSearchTexts(text).some((search) => words.some((word) => holdsSearchText(word, search)))
  }
  // An empty instrument code is still a code here, so that query never falls through to the region
  // test. Case is ignored: `abc` matches a topic `ABC`.
  const code = topic?.code ?? (category === 'instrument' ? instrumentCode : undefined)
  if (code !== undefined) return item.topics.some((own) => own.code.toUpperCase() === code.toUpperCase())
  return category === 'all' || item.region === category
}
