/*
 * Shows the overview's limit-up rows as stocks that can be put on a watchlist, in the order in
 * which they arrive. The list has a date of its own, which can be earlier than the overview's, and
 * the heading and the notes depend on comparing the two. An empty list still renders its heading,
 * with a note below it.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { listAsOneStop } from '#app/kit/focus/asOneStop.ts'
import { WatchableStock } from '#features/review/stocks/WatchableStock.tsx'
import { useIsPastReview } from '#features/review/window/reviewDay.ts'
import { LIMIT_UP_SOURCE_ID, reviewMarketOfSymbol, toReviewInstrument } from '#state/review/model/model.ts'
import type { ReviewMarketOverview } from './overview.ts'

/** The day's strongest stocks, the longest rows of limit-ups first. */
export function LimitUpList({ overview }: { overview: ReviewMarketOverview }) {
  const { t } = useI18n()
  // Of each row, a close of 0 is passed on as no price, whereas a change of 0 is a real value and
  // is kept.
  const { limitUps: rows, limitListDate, tradeDate } = overview
  // Compares text, which is right only while both dates are written the same way, year first and
  // zero-padded. An empty list date would count as older.
  const isOlder = limitListDate < tradeDate
  // In a past review the older date is still shown, but not the note that the list is pending.
  const isPast = useIsPastReview()
  const title = t('reviewFlow.marketStep.limitUpTitle')
  return (
    <section className="limit-ups">
      <h4>
        {title} {isOlder && <small>{t('reviewFlow.marketStep.limitUpDataThrough', { date: limitListDate })}</small>}
      </h4>
      {isOlder && !isPast && <p className="review-page__note">{t('reviewFlow.marketStep.limitUpPending')}</p>}
      {rows.length === 0 && <p className="review-page__note">{t('reviewFlow.marketStep.limitUpEmpty')}</p>}
      <ul ref={listAsOneStop} className="watchable-list">
        {rows.map(({ tsCode, name, close, pctChg, limitTimes }) => (
          <WatchableStock
            key={tsCode}
            stock={toReviewInstrument(tsCode, name, reviewMarketOfSymbol(tsCode))}
            source="manual"
            origin={{
              sourceId: LIMIT_UP_SOURCE_ID,
              // Older versions of the page show the words.
              sourceLabel: title,
              price: close || undefined,
              changePercent: pctChg ?? undefined,
            }}
            changePercent={pctChg}
          >
            {limitTimes > 1 && (
              <span title={t('reviewFlow.marketStep.limitUpBoardTooltip')}>
                {t('reviewDomain.market.sentimentValue.limitTimes', { count: limitTimes })}
              </span>
            )}
          </WatchableStock>
        ))}
      </ul>
    </section>
  )
}
