/*
 * Lays out the market step of the review: the board in the main column, and the conclusion,
 * checklist and macro figures beside it. useReviewMarketOverview supplies the overview and the
 * state of its sources, from which MarketStep picks a login prompt, an error, the board or a
 * skeleton. An error is held back by useLastingFailure, and the skeleton stays in its place
 * meanwhile. The checklist and the macro block don't depend on the overview and are shown in every
 * state.
 */
import { CloudOff } from 'lucide-react'
import { useEffect, useState } from 'react'
import { joinSentences } from '#app/i18n/joinTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { Skeleton } from '#app/kit/status/placeholders/Skeleton.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { ReviewStepAskButton } from '#features/review/asking/ReviewStepAskButton.tsx'
import { LoginToViewState } from '#features/account/LoginToViewState.tsx'
import { DataNote } from '#features/review/data/DataNote.tsx'
import { needsLogin, reviewDataMessage } from '#features/review/data/failures.ts'
import { useIsPastReview, useReviewDay } from '#features/review/window/reviewDay.ts'
import { ReviewSide } from '#features/review/window/ReviewSide.tsx'
import { useByTheClock } from '#app/kit/useByTheClock.ts'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { BreadthTrack } from './BreadthTrack.tsx'
import { FundFlowPanel } from './FundFlowPanel.tsx'
import { LimitUpList } from './LimitUpList.tsx'
import { MacroConclusion } from './MacroConclusion.tsx'
import { MarketChecklist } from './MarketChecklist.tsx'
import { MarketConclusion, MarketStanceBar } from './MarketConclusion.tsx'
import { summarizeBreadth } from './marketFacts.ts'
import type { BreadthCard, ReviewMarketOverview } from './overview.ts'
import { ReviewIndexGrid, ReviewSkeletonGrid } from './ReviewIndexCard.tsx'
import { resolveSettlementStatus, settlementStatusText } from './settlementStatus.ts'
import { useReviewMarketOverview } from './useReviewMarketOverview.ts'
import './MarketStep.css'

/** The breadth bar shows these already. */
const IN_BREADTH_BAR: readonly BreadthCard['key'][] = ['advance', 'decline']
/** Their labels say where they come from, so only a tooltip repeats it. */
const NAMED_BY_SOURCE: readonly BreadthCard['key'][] = ['limitUp', 'limitDown', 'north']
/** Longer than the first retry takes. */
const FAILURE_GRACE_MS = 6 * SECOND_MS

/** The mainland's day: how it ended, where the money went, and which stocks closed at their limit. */
export function MarketStep() {
  const { t } = useI18n()
  const { reviewDate } = useReviewDay()
  const isPast = useIsPastReview()
  const { overview, dataState, tradeDate } = useReviewMarketOverview()
  // The overview may be of another day than the one asked for, so its own date wins as soon as it
  // is there.
  const shownDate = overview?.tradeDate ?? tradeDate
  // An overview that did load is shown even if one of its sources asked for a login.
  const isForUsers = !overview && needsLogin(dataState.failures)
  // Login is excluded here, so that a user who isn't signed in gets the prompt at once and never
  // the error text after the wait.
  const isUnavailable = useLastingFailure(!overview && !isForUsers && dataState.status === 'error')
  return (
    <div className="review-columns">
      <section className="review-columns__main market-step" aria-label={t('reviewFlow.marketStep.boardAria')}>
        <div className="review-page__head">
          <h3>{t('reviewDomain.steps.market.title')}</h3>
          {isPast && <span>{t('reviewFlow.marketStep.historyReplay', { label: shownDate })}</span>}
          {!isPast && overview && <SettlementNote shownDate={shownDate} />}
          <span className="review-page__actions">
            <ReviewStepAskButton scene="review.market" date={isPast ? reviewDate : shownDate} />
          </span>
        </div>
        {overview && <MarketStanceBar overview={overview} />}
        {overview && <DataNote dataState={dataState} />}
        {isForUsers ? (
          <LoginToViewState />
        ) : isUnavailable ? (
          <EmptyState
            icon={<Icon icon={CloudOff} size="lg" />}
            title={t('reviewFlow.marketStep.unavailable')}
            description={joinSentences(reviewDataMessage(dataState, t) ?? '', t('reviewFlow.marketStep.noSampleData'))}
          />
        ) : overview ? (
          <MarketBoard overview={overview} />
        ) : (
          <ReviewSkeletonGrid />
        )}
      </section>
      <ReviewSide label={t('reviewFlow.marketStep.sideAria')}>
        {overview ? (
          <MarketConclusion overview={overview} />
        ) : (
          !isUnavailable && !isForUsers && <Skeleton lines={4} className="market-step__waiting" />
        )}
        <MarketChecklist isReplay={isPast} />
        <MacroConclusion />
      </ReviewSide>
    </div>
  )
}

function SettlementNote({ shownDate }: { shownDate: string }) {
  const { t } = useI18n()
  // The status and the time left are both worked out inside the callback, so each run reads the
  // clock anew. A status without a target counts from 0 and so passes on a negative remainder.
  const text = useByTheClock(() => {
    const status = resolveSettlementStatus(shownDate)
    return settlementStatusText(status, (status.targetAtMs ?? 0) - Date.now(), t)
  })
  return <span>{text}</span>
}

/** A failure counts only after a while, so that one that mends itself never flashes an error. */
function useLastingFailure(isFailing: boolean): boolean {
  const [isLasting, setIsLasting] = useState(false)
  useEffect(() => {
    // No timer starts while all is well. When isFailing turns true the effect runs again and the
    // wait begins.
    if (!isFailing) return undefined
    const timer = setTimeout(() => setIsLasting(true), FAILURE_GRACE_MS)
    // Runs when the failure ends and on unmount. A failure that mends after 4 seconds has its
    // timer cleared before the 6 seconds are up. The reset to false matters for the next failure,
    // which would otherwise show at once without its own wait.
    return () => {
      clearTimeout(timer)
      setIsLasting(false)
    }
  }, [isFailing])
  // isLasting is still true in the render in which a failure ends, because the cleanup runs only
  // afterwards. Testing isFailing as well takes the error away in that same render.
  return isFailing && isLasting
}

/**
 * Each part copes with its own gap: without indices there is a note, BreadthBar returns null, and
 * FundFlowPanel has its own empty state. The limit-up list is left out entirely while its date is
 * empty, as LimitUpList needs a date to compare.
 */
function MarketBoard({ overview }: { overview: ReviewMarketOverview }) {
  const { t } = useI18n()
  // The remaining cards keep their order. Those in NAMED_BY_SOURCE carry the source as a tooltip,
  // the others as a visible second line.
  const cards = overview.breadth.filter(({ key }) => !IN_BREADTH_BAR.includes(key))
  return (
    <>
      {overview.indices.length > 0 ? (
        <ReviewIndexGrid items={overview.indices} shownDate={overview.tradeDate} />
      ) : (
        <p className="review-page__note">{t('reviewFlow.marketStep.noIndexData')}</p>
      )}
      <BreadthBar overview={overview} />
      <dl className="market-step__figures">
        {cards.map(({ key, labelKey, value, deltaKey, tone }) => (
          <div key={key}>
            <dt>{t(labelKey)}</dt>
            <dd className={`review-tone-${tone}`} title={NAMED_BY_SOURCE.includes(key) ? t(deltaKey) : undefined}>
              {value}
            </dd>
            {!NAMED_BY_SOURCE.includes(key) && <dd className="market-step__source">{t(deltaKey)}</dd>}
          </div>
        ))}
      </dl>
      <FundFlowPanel flows={overview.fundFlows} />
      {overview.limitListDate && <LimitUpList overview={overview} />}
    </>
  )
}

function BreadthBar({ overview }: { overview: ReviewMarketOverview }) {
  const { t } = useI18n()
  // The same summary feeds the breadth row in MarketConclusion, so the bar and the side column
  // reach the same verdict.
  const summary = summarizeBreadth(overview, t)
  // Without both counts, or with both at 0, there are no ratios to draw.
  if (!summary) return null
  const { up, down, upRatio, downRatio, conclusion, detail } = summary
  return (
    <section className="breadth-bar" aria-label={t('reviewFlow.marketStep.breadthAria')}>
      <p>
        <span title={t('reviewFlow.marketStep.breadthEodTip')}>{t('reviewFlow.marketStep.breadth')}</span>
        <strong>{conclusion}</strong>
        <span>
          {detail}
          {overview.isSample && ` · ${t('reviewDomain.market.breadthSource.screenerSample')}`}
        </span>
      </p>
      <BreadthTrack upRatio={upRatio} downRatio={downRatio} />
      <p>
        <span className="review-tone-up">
          {t('reviewFlow.marketStep.up')} {up.toLocaleString('en')}
        </span>
        <span className="review-tone-down">
          {t('reviewFlow.marketStep.down')} {down.toLocaleString('en')}
        </span>
      </p>
    </section>
  )
}
