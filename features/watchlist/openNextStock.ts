import { nextNavIndex } from '#app/kit/interaction/nextNavIndex.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { selectChartSymbol } from '#state/workspace/symbols/openSymbol.ts'

/**
 * Opens the stock after or before the one at `index`, or the first one for an index of -1. It passes over those that can't
 * be opened, such as a delisted share, since the keys would else never get beyond them.
 */
export async function openNextStock(
  stocks: readonly StockInfo[],
  index: number,
  key: 'ArrowUp' | 'ArrowDown',
): Promise<void> {
  let next = index
  for (let tries = 0; tries < stocks.length; tries++) {
    next = nextNavIndex(next, stocks.length, key) ?? 0
    const result = next === index ? 'opened' : await selectChartSymbol(stocks[next]!, { notify: false })
    if (result !== 'unresolved') return
  }
}
