import { nextNavIndex } from '#app/kit/interaction/nextNavIndex.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { selectChartSymbol } from '#state/workspace/symbols/openSymbol.ts'

/**
 * Opens the stock after or before the one at `index`, or the first one for an index of -1. It passes over those that can't
 * be opened, such as a delisted share, since the keys would else never get beyond them. If no other can be opened, the
 * user is told about the nearest. Returns the stock that has opened, unless another opening came in between.
 */
export async function openNextStock(
  stocks: readonly StockInfo[],
  index: number,
  key: 'ArrowUp' | 'ArrowDown',
): Promise<StockInfo | undefined> {
  const after = (place: number) => nextNavIndex(place, stocks.length, key) ?? index
  const nearest = after(index)
  let next = nearest
  for (let tries = 0; tries < stocks.length && next !== index; tries++) {
    const result = await selectChartSymbol(stocks[next]!, { notify: false })
    if (result !== 'unresolved') return result === 'opened' ? stocks[next] : undefined
    next = after(next)
  }
  if (nearest !== index) await selectChartSymbol(stocks[nearest]!)
  return undefined
}
