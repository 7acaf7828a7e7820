import { useCallback, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { readNewsItem, type NewsItem } from '#market-data/reference/news/newsReaders.ts'
import { newsTimeMs } from '#market-data/reference/news/newsTime.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { MAX_NEWS_ITEMS, NEWS_EVENT_TYPE, NEWS_TOPIC } from '#packages/core/wire/news.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { readThroughOutage } from '#services/http/readThroughOutage.ts'
import { arrangeNews } from './newsList.ts'
import { matchesNewsQuery, newsQueryKey, readNews, type NewsQuery } from './newsQuery.ts'
import { useNewsTopicSubscription } from './useNewsTopicSubscription.ts'

const PAGE_ITEMS = 50
const NEWS_TOPICS = [NEWS_TOPIC]

interface Answer {
  key: string
  limit: number
  items: readonly NewsItem[]
  error?: string
}

/**
 * The news that a query gives, and what arrives meanwhile. While `isReading` says so, new items wait: `waitingCount`
 * counts them, and `showWaiting` puts them on top.
 */
export function useNews(query: NewsQuery, { enabled, isReading }: { enabled: boolean; isReading: () => boolean }) {
  const key = newsQueryKey(query)
  const [{ limit, of }, setPage] = useState({ limit: PAGE_ITEMS, of: key })
  const [answer, setAnswer] = useState<Answer>()
  const [waiting, setWaiting] = useState<readonly NewsItem[]>([])
  const [reads, setReads] = useState(0)
  const wantedLimit = of === key ? limit : PAGE_ITEMS
  const current = useRef(query)
  useEffect(() => void (current.current = query))
  const shown = useRef<Answer>(undefined)
  useEffect(() => void (shown.current = answer))
  /** What came since the last read began. Its answer may have been written before. */
  const arrived = useRef<readonly NewsItem[]>([])

  useEffect(() => {
    if (!enabled) return
    const settle = (items: readonly NewsItem[], error?: string) => {
      const before = shown.current?.key === key ? shown.current.items : []
      // A list that stands there is worth more than the news that it could not be read again.
      if (error && before.length > 0) return
      const newestMs = Math.max(0, ...before.map(newsTimeMs))
      const isWaiting = (item: NewsItem) => before.length > 0 && isReading() && newsTimeMs(item) > newestMs
      setAnswer({ key, limit: wantedLimit, items: items.filter((item) => !isWaiting(item)), error })
      setWaiting(items.filter(isWaiting))
    }
    const read = (signal: AbortSignal) => {
      arrived.current = []
      return readNews(current.current, wantedLimit, signal)
    }
    return readThroughOutage(
      read,
      (items) => settle([...arrived.current, ...items]),
      (failure) => settle([], messageOf(failure)),
    )
  }, [enabled, isReading, key, wantedLimit, reads])

  const showWaiting = (...newer: NewsItem[]) => {
    setAnswer((last) => last && { ...last, items: [...newer, ...waiting, ...last.items] })
    setWaiting([])
  }
  // Whoever has come back to the top by hand misses nothing in between.
  const showWithWaiting = useEffectEvent((item: NewsItem) => showWaiting(item))

  const reload = useCallback(() => setReads((count) => count + 1), [])
  useNewsTopicSubscription(NEWS_TOPICS, { enabled })
  useEffect(() => {
    if (!enabled) return
    // The news that came while the connection was lost are not sent again.
    const releaseConnected = eventBus.on('operations:connected', ({ isFirst }) => isFirst || reload())
    const takeNews = (event: Event) => {
      const { type, payload } = fieldsOf((event as CustomEvent).detail)
      const item = type === NEWS_EVENT_TYPE ? readNewsItem(payload) : undefined
      if (!item || !matchesNewsQuery(item, current.current)) return
      arrived.current = [item, ...arrived.current]
      if (isReading()) setWaiting((items) => [item, ...items])
      else showWithWaiting(item)
    }
    window.addEventListener('ws:news-message', takeNews)
    return () => {
      releaseConnected()
      window.removeEventListener('ws:news-message', takeNews)
    }
  }, [enabled, isReading, reload])

  // An answer to another question is never shown under this one.
  const own = answer?.key === key ? answer : undefined
  const items = useMemo(() => own && arrangeNews(own.items), [own])
  return {
    items: own?.error ? undefined : items,
    error: own?.error,
    reload,
    hasMore: own !== undefined && own.limit < MAX_NEWS_ITEMS && own.items.length + waiting.length >= own.limit,
    showMore: () => setPage({ limit: Math.min(MAX_NEWS_ITEMS, wantedLimit + PAGE_ITEMS), of: key }),
    waitingCount: waiting.length,
    showWaiting: () => showWaiting(),
  }
}
