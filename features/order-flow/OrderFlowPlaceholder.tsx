/*
 * Shows a single status line where an order book or a list of trades is absent. The quote snapshot
 * from the market context is checked first: if it says that the share is suspended, that text
 * replaces the caller's message, and the retry button goes with it. Without a snapshot, the
 * message stands.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { useMarketQuote } from '#features/market/MarketQuoteContext.ts'
import { isSuspendedAt } from '#market-data/quotes/isSuspendedAt.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'

interface OrderFlowPlaceholderProps {
  stock: StockInfo
  message: string
  /**
   * Left out, or undefined, the note has no button.
   */
  onRetry?: (() => void) | undefined
}

/** One line in place of what has not arrived. */
export function OrderFlowPlaceholder({ stock, message, onRetry }: OrderFlowPlaceholderProps) {
  const { t } = useI18n()
  const { quoteSnapshot } = useMarketQuote()
  // Nothing arrives for a suspended share, however often it is asked for.
  if (quoteSnapshot && isSuspendedAt(stock, quoteSnapshot, quoteSnapshot.receivedAt)) {
    return (
      <p className="order-flow__note" role="status">
        {t('rightPanel.row.suspended')}
      </p>
    )
  }
  return (
    <p className="order-flow__note" role="status">
      {message}
      {onRetry && (
        <Button variant="ghost" size="xs" onClick={onRetry}>
          {t('miscUi.feedback.retry')}
        </Button>
      )}
    </p>
  )
}
