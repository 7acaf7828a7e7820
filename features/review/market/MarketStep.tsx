import { CloudOff } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { ReviewStepAskButton } from '#features/review/asking/ReviewStepAskButton.tsx'
import { DataNote } from '#features/review/data/DataNote.tsx'
import { reviewDataMessage } from '#features/review/data/failures.ts'
import { useIsPastReview, useReviewDay } from '#features/review/window/reviewDay.ts'
import { ReviewSide } from '#features/review/window/ReviewSide.tsx'
import { BreadthTrack } from './BreadthTrack.tsx'
import { FundFlowPanel } from './FundFlowPanel.tsx'
import { LimitUpList } from './LimitUpList.tsx'
import { MacroConclusion } from './MacroConclusion.tsx'
import { MarketChecklist } from './MarketChecklist.tsx'
import { MarketConclusion } from './MarketConclusion.tsx'
import { summarizeBreadth } from './marketFacts.ts'
import type { BreadthCard, ReviewMarketOverview } from './overview.ts'
import { ReviewIndexGrid, ReviewSkeletonGrid } from './ReviewIndexCard.tsx'
import { useReviewMarketOverview } from './useReviewMarketOverview.ts'
import './MarketStep.css'

/** The breadth bar shows these already. */
const IN_BREADTH_BAR: readonly BreadthCard['key'][] = ['advance', 'decline']

/** The mainland's day: how it ended, where the money went, and which stocks closed at their limit. */
export function MarketStep() {
  const { t } = useI18n()
  const { reviewDate } = useReviewDay()
  const isPast = useIsPastReview()
  const { overview, isLoading, dataState, tradeDate } = useReviewMarketOverview()
  const shownDate = overview?.tradeDate ?? tradeDate
  return (
    <div className="review-columns">
      <div className="review-columns__main market-step">
        <div className="review-page__head">
          <h3>{t('reviewDomain.steps.market.title')}</h3>
          <span>
            {isPast
              ? t('reviewFlow.marketStep.historyReplay', { label: shownDate })
              : t('reviewFlow.marketStep.dataThrough', { date: shownDate })}
            {shownDate < tradeDate && isLoading && ` · ${t('reviewFlow.marketStep.refreshing')}`}
          </span>
          <span className="review-page__actions">
            <ReviewStepAskButton scene="review.market" date={isPast ? reviewDate : shownDate} />
          </span>
        </div>
        {overview && <DataNote dataState={dataState} />}
        {!overview && dataState.status === 'error' ? (
          <EmptyState
            icon={<Icon icon={CloudOff} size="lg" />}
            title={t('reviewFlow.marketStep.unavailable')}
            description={reviewDataMessage(dataState, t)}
          />
        ) : overview ? (
          <MarketBoard overview={overview} />
        ) : (
          <ReviewSkeletonGrid />
        )}
      </div>
      <ReviewSide label={t('reviewFlow.marketStep.sideAria')}>
        {overview && <MarketConclusion overview={overview} />}
        <MarketChecklist isReplay={isPast} />
        <MacroConclusion />
      </ReviewSide>
    </div>
  )
}

function MarketBoard({ overview }: { overview: ReviewMarketOverview }) {
  const { t } = useI18n()
  const cards = overview.breadth.filter(({ key }) => !IN_BREADTH_BAR.includes(key))
  return (
    <>
      {overview.indices.length > 0 ? (
        <ReviewIndexGrid items={overview.indices} />
      ) : (
        <p className="review-page__note">{t('reviewFlow.marketStep.noIndexData')}</p>
      )}
      <BreadthBar overview={overview} />
      <dl className="market-step__figures">
        {cards.map(({ key, labelKey, value, tone }) => (
          <div key={key}>
            <dt>{t(labelKey)}</dt>
            <dd className={`review-tone-${tone}`}>{value}</dd>
          </div>
        ))}
      </dl>
      <FundFlowPanel flows={overview.fundFlows} />
      {overview.limitUp !== null && <LimitUpList rows={overview.limitUps} />}
    </>
  )
}

function BreadthBar({ overview }: { overview: ReviewMarketOverview }) {
  const { t } = useI18n()
  const summary = summarizeBreadth(overview, t)
  if (!summary) return null
  const { up, down, upRatio, downRatio, conclusion, detail } = summary
  const percent = (ratio: number) => Math.round(ratio * 100)
  return (
    <section className="breadth-bar" aria-label={t('reviewFlow.marketStep.breadthAria')}>
      <p>
        <strong>{conclusion}</strong> <span>{detail}</span>
      </p>
      <BreadthTrack
        upRatio={upRatio}
        downRatio={downRatio}
        label={t('reviewFlow.marketStep.breadthTrackAria', { up: percent(upRatio), down: percent(downRatio) })}
      />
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
