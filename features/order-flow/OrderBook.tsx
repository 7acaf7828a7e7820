/*
 * Shows the resting orders of both sides as a ladder around the last price, or a placeholder that
 * says why there is no book. The view decides between the two by hasDepthData. The ladder always
 * has the same number of rows, with bars measured against the largest volume on either side. When
 * the book has timed out, the placeholder looks up whether the market offers one at all, and
 * offers a retry only if it isn't known to lack one.
 */
import { useEffect, useState, type ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useMarketQuote } from '#features/market/MarketQuoteContext.ts'
import { orderBookSupportOf } from '#features/picker/categories/instrumentMarketKey.ts'
import { fetchPickerCategories } from '#market-data/instruments/categories/fetchPickerCategories.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { MISSING_NUMBER } from '#packages/core/numbers/decimals.ts'
import { SHOWN_LEVELS } from './flowFigures.ts'
import { FlowSection } from './FlowSection.tsx'
import {
  flowPriceText,
  formatFlowNumber,
  isQuotedInLots,
  orderFlowWaitingDepthText,
  toQuotedVolume,
} from './flowTexts.ts'
import type { OrderFlowViewState } from './OrderFlowFeed.ts'
import { OrderFlowPlaceholder } from './OrderFlowPlaceholder.tsx'
import type { BookLevel } from './orderFlowRecords.ts'

/** So a small order is still seen. In percent of the row. */
const LEAST_BAR = 4

const log = createLogger('OrderFlow')

interface OrderBookProps {
  stock: StockInfo
  view: OrderFlowViewState
  isOpen: boolean
  retry: () => void
}

export function OrderBook({ stock, view, isOpen, retry }: OrderBookProps) {
  const { t } = useI18n()
  return (
    <FlowSection
      title={t('panelExtras.orderFlow.bookTitle')}
      note={view.hasDepthData && isQuotedInLots(stock) && t('panelExtras.orderFlow.inLots')}
    >
      {view.hasDepthData ? (
        <Ladder stock={stock} view={view} />
      ) : (
        <MissingBook stock={stock} isOpen={isOpen} hasTimedOut={view.depthTimedOut} retry={retry} />
      )}
    </FlowSection>
  )
}

function Ladder({ stock, view }: Pick<OrderBookProps, 'stock' | 'view'>) {
  const { t } = useI18n()
  // Both sides come with the best price first. The asks are turned round only when drawn, so index
  // 0 is the best level for the labels and the spread.
  const [asks, bids] = [view.asks.slice(0, SHOWN_LEVELS), view.bids.slice(0, SHOWN_LEVELS)]
  // One scale for both sides, so their bars can be compared. The 0 covers an empty book, where
  // Math.max would otherwise give -Infinity.
  const largest = Math.max(0, ...[...asks, ...bids].map(({ volume }) => volume))
  // A side without orders keeps its rows, so that nothing below it moves.
  const rowsOf = (levels: readonly BookLevel[], name: 'ask' | 'bid') =>
    Array.from({ length: SHOWN_LEVELS }, (_, i) => (
      <DepthRow
        key={`${name}${i}`}
        label={t(`panelExtras.orderFlow.${name}`, { level: i + 1 })}
        level={levels[i]}
        largestVolume={largest}
        sign={name === 'bid' ? 1 : -1}
        stock={stock}
      />
    ))
  // With either side empty this is undefined, and the missing sign is shown.
  const spread = asks[0] && bids[0] && asks[0].price - bids[0].price
  return (
    <table className="order-book">
      <tbody>
        {rowsOf(asks, 'ask').reverse()}
        <LastPriceRow stock={stock} lastPrice={view.lastPrice}>
          {t('panelExtras.orderFlow.spread', { value: spread ? flowPriceText(spread, stock) : MISSING_NUMBER })}
        </LastPriceRow>
        {rowsOf(bids, 'bid')}
      </tbody>
    </table>
  )
}

interface DepthRowProps {
  label: string
  /**
   * Undefined where the side has fewer orders than rows. The row then keeps its label but has no
   * sign, no bar and no figures.
   */
  level: BookLevel | undefined
  largestVolume: number
  sign: 1 | -1
  stock: StockInfo
}

function DepthRow({ label, level, largestVolume, sign, stock }: DepthRowProps) {
  return (
    <tr data-sign={level && sign}>
      <th scope="row">{label}</th>
      <td>{level ? flowPriceText(level.price, stock) : MISSING_NUMBER}</td>
      <td>
        {level && <i style={{ width: `${barWidth(level.volume, largestVolume)}%` }} />}
        <span>{level ? formatFlowNumber(toQuotedVolume(level.volume, stock)) : MISSING_NUMBER}</span>
      </td>
    </tr>
  )
}

/** In percent of the row. */
export function barWidth(volume: number, largestVolume: number): number {
  // With a largest volume of 1000, 500 gives 50, and 10 gives 1, which is raised to 4. Without a
  // largest volume the width is 0, which also avoids dividing by zero.
  return largestVolume > 0 ? Math.max(LEAST_BAR, (100 * volume) / largestVolume) : 0
}

interface LastPriceRowProps {
  stock: StockInfo
  lastPrice: number | null
  children: ReactNode
}

/** The one bold figure, between the two sides. */
function LastPriceRow({ stock, lastPrice, children }: LastPriceRowProps) {
  // The price of the market quote goes before the last price of the flow, which fills in while
  // there is no quote. The sign comes from the quote's change, and is 0 without one.
  const { quoteSnapshot, change } = useMarketQuote()
  return (
    <tr className="order-book__last" data-sign={Math.sign(change ?? 0)}>
      <td />
      <td>{flowPriceText(quoteSnapshot?.price ?? lastPrice, stock)}</td>
      <td>{children}</td>
    </tr>
  )
}

interface MissingBookProps {
  stock: StockInfo
  isOpen: boolean
  hasTimedOut: boolean
  retry: () => void
}

function MissingBook({ stock, isOpen, hasTimedOut, retry }: MissingBookProps) {
  const { t } = useI18n()
  // Null while the book may still arrive, so a retry is offered only after the wait has run out,
  // and not for a market known to have no book.
  const reason = useMissingReason(stock, hasTimedOut)
  return (
    <OrderFlowPlaceholder
      stock={stock}
      message={orderFlowWaitingDepthText(isOpen, reason, t)}
      onRetry={reason === 'unavailable' ? retry : undefined}
    />
  )
}

/** Once the book is missed, the service says whether the instrument's market has one at all. */
function useMissingReason(stock: StockInfo, hasTimedOut: boolean): 'unsupported' | 'unavailable' | null {
  // Keeps the instrument the answer was for, not a plain flag. When another stock is passed in,
  // the old answer stops matching by itself and needs no reset.
  const [unsupported, setUnsupported] = useState<StockInfo>()
  useEffect(() => {
    if (!hasTimedOut) return undefined
    // Cleared when the stock changes or the component goes away, so a reply that comes late for
    // the former stock is dropped.
    let isCurrent = true
    // The second handler only logs. After a failed request the reason stays 'unavailable', and the
    // user can still retry.
    fetchPickerCategories().then(
      ({ capabilities }) => {
        if (isCurrent && orderBookSupportOf(stock, capabilities) === 'unsupported') setUnsupported(stock)
      },
      (error: unknown) => log.warn('The capabilities of the markets could not be read', error),
    )
    // The void makes the cleanup return undefined, as React's types ask, instead of the assigned
    // value.
    return () => void (isCurrent = false)
  }, [stock, hasTimedOut])
  if (!hasTimedOut) return null
  // Compared by identity, so the caller has to pass the same object for the same instrument.
  // LiveFlow sees to that. Until the answer is in, the book counts as unavailable.
  return unsupported === stock ? 'unsupported' : 'unavailable'
}
