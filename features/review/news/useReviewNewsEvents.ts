import { useMemo } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useReviewData } from '#features/review/data/useReviewData.ts'
import { useReviewDay } from '#features/review/window/reviewDay.ts'
import { newsApi } from '#market-data/reference/news/newsApi.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { dayOfDateKey, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { buildNewsEvent, rankNewsEvents } from './newsEvents.ts'

const MAX_EVENTS = 120
/** News go on through the evening. */
const NEWS_TTL_MS = 30 * MINUTE_MS

/** The mainland's news since the session before the date under review, what matters most to this user first. */
export function useReviewNewsEvents({ enabled = true } = {}) {
  const { t } = useI18n()
  const { reviewDate } = useReviewDay()
  const watchlist = useAppStore((state) => state.watchlist)
  const current = useAppStore((state) => state.currentSymbol)
  const data = useReviewData(
    enabled ? `review:news:cn:${MAX_EVENTS}` : null,
    async () => ({ value: await newsApi.fetchNewsFeed('cn', MAX_EVENTS), failures: [] }),
    { ttlMs: NEWS_TTL_MS },
  )
  const { value: items } = data
  const events = useMemo(() => {
    const watched = [...watchlist, ...(current ? [current] : [])]
    const codes = new Set(watched.map(toQualifiedCode))
    const events = (items ?? []).slice(0, MAX_EVENTS).map((item) => buildNewsEvent(item, codes, t))
    const startMs = closeBefore(reviewDate)
    return rankNewsEvents(events.filter(({ timeMs }) => timeMs >= startMs))
  }, [items, watchlist, current, t, reviewDate])
  return { ...data, events }
}

/** When the last session before the date ended. What came earlier belongs to an earlier review. */
function closeBefore(reviewDate: string): number {
  const mainland = tradingScheduleOf({ market: 'SH', type: 'stock' })
  return mainland.windowsOf(mainland.previousTradingDay(dayOfDateKey(reviewDate))).at(-1)?.endMs ?? 0
}
