import { ingestQuotes, toSnapshotQuote } from '#market-data/quotes/quotesStore.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import type { AuthUser } from '#services/auth/api/authReplies.ts'
import { useWatchlistController } from './useWatchlistController.ts'
import { WatchlistPanel } from './WatchlistPanel.tsx'

/** Its name is its code. */
export function shareOf(code: string): StockInfo {
  return { code, name: code, market: 'SH', type: 'stock', instrumentId: `cn.stock.sse.${code}` }
}

/** Only screens see this user. Without a token, the workspace keeps its changes to itself. */
export function showAsSignedIn(id = 'ann'): void {
  useAuthStore.setState({ isLoggedIn: true, user: { id } as AuthUser })
}

/** Each price stands against a previous close of 100. */
export function tick(stocks: readonly StockInfo[], price: number): void {
  ingestQuotes(
    stocks.map((stock) => ({ ...toSnapshotQuote(stock, { price, preClose: 100, time: Date.now() }), source: 'ws' })),
  )
}

export function TestPanel({ enabled = true, current = null }: { enabled?: boolean; current?: StockInfo | null }) {
  return (
    <div style={{ display: 'flex', flexDirection: 'column', width: 296, height: 900 }}>
      <WatchlistPanel
        controller={useWatchlistController({ enabled })}
        currentSymbol={current}
        setCurrentSymbol={() => {}}
        openStockPicker={() => {}}
      />
    </div>
  )
}
