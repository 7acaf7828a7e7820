import { useEffect, useMemo } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useReviewData } from '#features/review/data/useReviewData.ts'
import { useFiguresDate, useIsPastReview, useReviewDay } from '#features/review/window/reviewDay.ts'
import { marketOverviewCacheKey } from '#market-data/end-of-day/endOfDayReaders.ts'
import { loadMarketOverview } from './loadMarketOverview.ts'
import { assembleMarketOverview } from './overview.ts'
import { noteArrivedDate } from './settledFigures.ts'

/**
 * The mainland's market on the day under review. At the hour from which today's figures are final, they come by
 * themselves, and those of the day before stay in view until then.
 */
export function useReviewMarketOverview({ enabled = true } = {}) {
  const { t } = useI18n()
  const { reviewMarket } = useReviewDay()
  const tradeDate = useFiguresDate()
  const isPast = useIsPastReview()
  const key = enabled && reviewMarket === 'CN' ? marketOverviewCacheKey(tradeDate) : null
  const data = useReviewData(key, () => loadMarketOverview(tradeDate), {
    series: isPast ? `overview ${tradeDate}` : 'overview',
  })
  const arrived = data.value?.tradeDate
  useEffect(() => {
    if (arrived) noteArrivedDate('CN', arrived)
  }, [arrived])
  const overview = useMemo(() => data.value && assembleMarketOverview(data.value, t), [data.value, t])
  return { ...data, overview, tradeDate }
}
