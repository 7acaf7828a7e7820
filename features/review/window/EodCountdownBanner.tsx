import { useI18n } from '#app/i18n/useI18n.ts'
import { useArrivedDate } from '#features/review/market/settledFigures.ts'
import { resolveSettlementStatus } from '#features/review/market/settlementStatus.ts'
import { SECOND_MS, twoDigits } from '#packages/core/markets/zones/days.ts'
import { reviewMarketProfile, reviewMarketToday, type ReviewMarket } from '#packages/core/review/reviewMarkets.ts'
import { useReviewDay } from './reviewDay.ts'
import { useByTheClock } from '#app/kit/useByTheClock.ts'

/** Says how long it is until the day's figures are final, or that they are. */
export function EodCountdownBanner() {
  const { reviewDate, reviewMarket } = useReviewDay()
  const today = useByTheClock(() => reviewMarketToday(Date.now(), reviewMarket))
  if (!reviewMarketProfile(reviewMarket).hasSettlementCountdown) return null
  // Until a session begins, the review is still that of the day before, whose figures have been final since its evening.
  return reviewDate === today ? <Countdown market={reviewMarket} /> : <Banner />
}

function Countdown({ market }: { market: ReviewMarket }) {
  const { t } = useI18n()
  const arrived = useArrivedDate(market)
  // A step that has not loaded yet says nothing about what is missing.
  const statusNow = () =>
    resolveSettlementStatus(arrived ?? reviewMarketToday(Date.now(), market), null, Date.now(), market)
  const state = useByTheClock(() => statusNow().state, SECOND_MS)
  const seconds = useByTheClock(() => {
    const { state: current, targetAtMs } = statusNow()
    return current === 'waiting' && targetAtMs ? Math.max(0, Math.ceil((targetAtMs - Date.now()) / SECOND_MS)) : 0
  }, SECOND_MS)
  if (state === 'syncing') return <Banner text={t('reviewFlow.panel.eodSyncing')} />
  if (state !== 'waiting') return <Banner />
  return <Banner text={t('reviewFlow.panel.eodCountdown', countdownParts(seconds))} />
}

function Banner({ text }: { text?: string }) {
  const { t } = useI18n()
  return (
    <span role="note" className="review-header__note">
      {text ?? t('reviewFlow.panel.eodRest')}
    </span>
  )
}

function countdownParts(seconds: number) {
  return {
    hours: twoDigits(Math.floor(seconds / 3600)),
    minutes: twoDigits(Math.floor((seconds % 3600) / 60)),
    seconds: twoDigits(seconds % 60),
  }
}
