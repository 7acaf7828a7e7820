import { useI18n } from '#app/i18n/useI18n.ts'
import { WatchableStock } from '#features/review/stocks/WatchableStock.tsx'
import type { LimitListRow } from '#market-data/reference/fetchLimitList.ts'
import { reviewMarketOfSymbol, toReviewInstrument } from '#state/review/model/model.ts'

/** The day's strongest stocks, the longest rows of limit-ups first. */
export function LimitUpList({ rows }: { rows: readonly LimitListRow[] }) {
  const { t } = useI18n()
  const title = t('reviewFlow.marketStep.limitUpTitle')
  return (
    <section className="limit-ups">
      <h4>{title}</h4>
      {rows.length === 0 && <p className="review-page__note">{t('reviewFlow.marketStep.limitUpEmpty')}</p>}
      <ul className="watchable-list">
        {rows.map(({ tsCode, name, close, pctChg, limitTimes }) => (
          <WatchableStock
            key={tsCode}
            stock={toReviewInstrument(tsCode, name, reviewMarketOfSymbol(tsCode))}
            source="manual"
            origin={{ sourceLabel: title, price: close || undefined, changePercent: pctChg ?? undefined }}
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
