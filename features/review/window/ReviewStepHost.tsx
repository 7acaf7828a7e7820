/*
 * Picks the screen for the active step from the market and from whether the day is past. The
 * mainland market has its own screens for the market and sector steps, and other markets share the
 * global ones. Where a past day has no screen for a step, a notice takes its place and tells which
 * cutoff applies to that day.
 */
import { History } from 'lucide-react'
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { DragonStep } from '#features/review/dragon/DragonStep.tsx'
import { GlobalMarketStep } from '#features/review/global/GlobalMarketStep.tsx'
import { GlobalSectorStep } from '#features/review/global/GlobalSectorStep.tsx'
import { MarketStep } from '#features/review/market/MarketStep.tsx'
import { NewsStep } from '#features/review/news/NewsStep.tsx'
import { SectorStep } from '#features/review/sectors/SectorStep.tsx'
import { StockStep } from '#features/review/stocks/StockStep.tsx'
import { resolveReviewCutoff } from '#packages/core/review/resolveReviewCutoff.ts'
import type { ReviewStepId } from '#packages/core/review/reviewMarkets.ts'
import { HoldingHistoryStep } from './holdings/HoldingHistoryStep.tsx'
import { HoldingsStep } from './holdings/HoldingsStep.tsx'
import { useIsPastReview, useReviewDay } from './reviewDay.ts'
import './ReviewStepHost.css'

interface ReviewStepHostProps {
  activeStep: ReviewStepId
  /** The plan could not open, because too many stocks are left. */
  hasTooMany: boolean
}

/** The screen of a step. Of a past day, only some steps can be shown. */
export function ReviewStepHost({ activeStep, hasTooMany }: ReviewStepHostProps) {
  const { reviewDate, reviewMarket } = useReviewDay()
  const isPast = useIsPastReview()
  const isMainland = reviewMarket === 'CN'
  // The order matters: steps named above the check for a past day can be shown for any day, those
  // below only for the current one. A new step that can't show past days belongs below it.
  const screen = () => {
    if (activeStep === 'market') return isMainland ? <MarketStep /> : <GlobalMarketStep />
    if (activeStep === 'dragon') return <DragonStep />
    if (activeStep === 'holdings') return isPast ? <HoldingHistoryStep reviewDate={reviewDate} /> : <HoldingsStep />
    if (isPast) return <HistoricalNotice />
    if (activeStep === 'sector') return isMainland ? <SectorStep /> : <GlobalSectorStep />
    // The stocks are the fallback, so a step id that isn't named here ends up on their screen.
    return activeStep === 'news' ? <NewsStep /> : <StockStep hasTooMany={hasTooMany} />
  }
  // The key makes React build the step anew when the market or step changes, so no state carries
  // over. The date isn't part of it: a step that stays on screen keeps its state from one day to
  // another and has to react to the date itself.
  return (
    <div key={`${reviewMarket} ${activeStep}`} className="review-step" data-step={activeStep}>
      {screen()}
    </div>
  )
}

function HistoricalNotice() {
  const { t } = useI18n()
  const { reviewDate, reviewMarket } = useReviewDay()
  // Read once when the notice appears, so that rendering it again, even for another past date,
  // works from the same moment.
  const [nowMs] = useState(() => Date.now())
  const { cutoffKey, cutoffValues, sourceKey } = resolveReviewCutoff(reviewDate, nowMs, reviewMarket)
  // `as const` keeps each entry a pair whose first part is an exact text key, which also serves as
  // the React key below.
  const terms = [
    ['reviewFlow.stepHost.globalCutoff', t(cutoffKey, cutoffValues)],
    ['reviewFlow.stepHost.sourceStatus', t(sourceKey)],
    ['reviewFlow.stepHost.pausedDomains', t('reviewFlow.stepHost.pausedDomainList')],
  ] as const
  return (
    <div role="status" className="review-notice">
      <Icon icon={History} size="lg" />
      <h3>{t('reviewFlow.stepHost.historicalDate', { date: reviewDate })}</h3>
      <p>{t('reviewFlow.stepHost.historicalBody')}</p>
      <dl>
        {terms.map(([labelKey, text]) => (
          <div key={labelKey}>
            <dt>{t(labelKey)}</dt>
            <dd>{text}</dd>
          </div>
        ))}
      </dl>
    </div>
  )
}
