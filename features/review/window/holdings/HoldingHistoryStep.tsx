/*
 * Shows what was held at the end of a past day, one collapsible block for each holding with its
 * trades in a table. The holdings come from the store, are narrowed to the market under review and
 * go through pastHoldingsOf, whose result carries quantity, cost, trades and two flags. The flags
 * decide how much a block tells. Nothing here writes to the store.
 */
import { useMemo } from 'react'
import { askAiSceneLabel } from '#agent/asking/entry/askScenes.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import { formatHoldingNumber, sharedDecimals } from '#features/holdings/holdingNumbers.ts'
import { accountNameOf, holdingInstrument } from '#features/holdings/holdingInstrument.ts'
import { ReviewTradeRecordAskButton } from '#features/review/asking/ReviewTradeRecordAskButton.tsx'
import { useReviewDay } from '#features/review/window/reviewDay.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { noteTextOf } from '#packages/core/review/ledger/bookSnapshots.ts'
import { tradeLabelKey } from '#packages/core/review/ledger/Holding.ts'
import { countsInReview } from '#packages/core/review/reviewMarkets.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { pastHoldingsOf, type PastHolding } from './holdingHistory.ts'
import './HoldingHistoryStep.css'

/**
 * Shared by the average cost and the price column, so that both can be compared digit by digit.
 */
const COST_DECIMALS = 4

/** What was held at the end of a past day, as the ledger tells it today. */
export function HoldingHistoryStep({ reviewDate }: { reviewDate: string }) {
  const { t } = useI18n()
  const { reviewMarket } = useReviewDay()
  const holdings = useReviewWorkspaceStore((review) => review.holdings)
  // The filter builds a new array each time, so it sits inside the memo with the calculation. Both
  // run again only when the holdings, the market or the date change.
  const past = useMemo(
    () =>
      pastHoldingsOf(
        holdings.filter(({ market }) => countsInReview(reviewMarket, market)),
        reviewDate,
      ),
    [holdings, reviewMarket, reviewDate],
  )
  return (
    <div className="review-page holding-history">
      <h3>{t('reviewFlow.holdingHistory.title', { date: reviewDate })}</h3>
      <p>{t('reviewFlow.holdingHistory.help')}</p>
      {past.length === 0 && <p role="status">{t('reviewFlow.holdingHistory.noRecords')}</p>}
      {past.map((item) => (
        <PastHoldingBlock key={item.holding.id} item={item} />
      ))}
    </div>
  )
}

/**
 * The two flags choose one of three texts in the body, and isBeforeLedger comes first: then
 * neither the conflict nor any sums are shown. A conflict puts an error line in place of the sums.
 * The trades table depends on neither flag, only on there being trades.
 */
function PastHoldingBlock({ item }: { item: PastHolding }) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const { holding, isBeforeLedger, hasConflict } = item
  const quantity = formatHoldingNumber(item.quantity, sharedDecimals([item.quantity]))
  const cost = formatHoldingNumber(item.avgCost, COST_DECIMALS)
  // This is the short form for the summary line, readable while the block is closed. A quantity of
  // 300 gives quantity and cost, and 0 gives the text for sold out. Before the ledger begins the
  // quantity isn't looked at, so a 0 there is not taken for a sale.
  const position = isBeforeLedger
    ? t('reviewFlow.holdingHistory.unknownBasis')
    : item.quantity > 0
      ? t('reviewFlow.holdingHistory.quantityCost', { quantity, cost })
      : t('reviewFlow.holdingHistory.soldOut')
  return (
    <details>
      <summary>
        {[nameOf(holdingInstrument(holding)), holding.symbol, accountNameOf(holding, t), position].join(' · ')}
      </summary>
      {isBeforeLedger && <p>{t('reviewFlow.holdingHistory.beforeBasis')}</p>}
      {!isBeforeLedger && hasConflict && <ErrorLine>{t('reviewFlow.holdingHistory.conflict')}</ErrorLine>}
      {!isBeforeLedger && !hasConflict && (
        <p>
          {t(`reviewFlow.holdingHistory.${item.quantity > 0 ? 'atTheTime' : 'afterSale'}`, {
            quantity,
            cost,
            realized: formatHoldingNumber(item.realizedPnl),
            dividends: formatHoldingNumber(item.dividends),
          })}
        </p>
      )}
      {item.trades.length > 0 && <PastTrades item={item} />}
    </details>
  )
}

/**
 * The price column has two meanings: a dividend shows its cash amount, any other kind its price,
 * and a missing one is passed on as null. Missing fees count as 0. A trade without a time shows
 * its date alone, without a trailing space. The ask button gets the whole list of trades beside
 * its own.
 */
function PastTrades({ item: { holding, trades } }: { item: PastHolding }) {
  const { t } = useI18n()
  return (
    <table className="holdings-table">
      <thead>
        <tr>
          <th>{t('reviewFlow.common.col.date')}</th>
          <th>{t('reviewFlow.common.col.kind')}</th>
          <th data-number>{t('reviewFlow.common.col.priceDividend')}</th>
          <th data-number>{t('reviewFlow.common.col.quantity')}</th>
          <th data-number>{t('reviewFlow.common.col.fees')}</th>
          <th>{t('reviewFlow.common.col.note')}</th>
          <th>
            <span className="sr-only">{askAiSceneLabel('trade.record')}</span>
          </th>
        </tr>
      </thead>
      <tbody>
        {trades.map((trade) => (
          <tr key={trade.id}>
            <td>{[trade.date, trade.time].filter(Boolean).join(' ')}</td>
            <td>{t(tradeLabelKey(trade))}</td>
            <td data-number>
              {formatHoldingNumber((trade.kind === 'dividend' ? trade.cashAmount : trade.price) ?? null, COST_DECIMALS)}
            </td>
            <td data-number>{formatHoldingNumber(trade.quantity, sharedDecimals([trade.quantity]))}</td>
            <td data-number>{formatHoldingNumber(trade.fees ?? 0)}</td>
            <td>{noteTextOf(trade.note)}</td>
            <td>
              <ReviewTradeRecordAskButton holding={holding} trade={trade} trades={trades} />
            </td>
          </tr>
        ))}
      </tbody>
    </table>
  )
}
