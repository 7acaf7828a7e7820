/*
 * Loads the overview of the market under review and fits it to the reader's locale. A null key
 * stands for no request, used when the caller switches it off or the profile names no overview
 * market. The two cases stay distinguishable, because the support flag ignores the switch.
 */
import { useMemo } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useReviewData } from '#features/review/data/useReviewData.ts'
import { useReviewDay } from '#features/review/window/reviewDay.ts'
import {
  fetchMarketOverview,
  marketOverviewLang,
  overviewForReader,
} from '#market-data/reference/infoway/DataMarketOverviewClient.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { reviewMarketProfile } from '#packages/core/review/reviewMarkets.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'

const REFRESH_MS = 5 * MINUTE_MS

/** How another market stands as a whole, now. There is no such view of a past day. */
export function useMarketOverview({ enabled = true } = {}) {
  const { locale } = useI18n()
  const { reviewMarket } = useReviewDay()
  const userId = useAuthStore((auth) => auth.user?.id ?? 'visitor')
  const { overviewMarket } = reviewMarketProfile(reviewMarket)
  const lang = marketOverviewLang(locale)
  const isAsked = enabled && overviewMarket !== undefined
  // User, market and language are all in the key, so a change of any asks under another one.
  // Visitors without an account share one.
  const data = useReviewData(
    isAsked ? `review:market-overview-remote:${userId}:${overviewMarket}:${lang}` : null,
    async () => ({
      value: await fetchMarketOverview(overviewMarket!, lang),
      failures: [],
      nextAtMs: Date.now() + REFRESH_MS,
    }),
    { ttlMs: REFRESH_MS },
  )
  // Adapted again only when the data or the locale changes, so other renders get the same object.
  const value = useMemo(() => data.value && overviewForReader(data.value, locale), [data.value, locale])
  return { ...data, value, isSupported: overviewMarket !== undefined }
}
