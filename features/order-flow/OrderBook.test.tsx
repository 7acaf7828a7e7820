/*
 * Renders the order book in a browser with one side too long and the other too short, and reads
 * the table back as text to check order, signs and filler rows.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { speak } from '#app/i18n/speak.testing.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { OrderBook } from './OrderBook.tsx'
import type { OrderFlowViewState } from './OrderFlowFeed.ts'

const STOCK: StockInfo = { code: '600519', name: '', market: 'SH', type: 'stock' }

test('prices fall from the highest offer to the lowest bid, five of each side, in the colours of their sides', async () => {
  await speak('en')
  // levelsOf(6, 0.1) gives 10.1 to 10.6 with volumes of 100 to 600, the best price first.
  const levelsOf = (count: number, step: number) =>
    Array.from({ length: count }, (_, i) => ({ price: 10 + step * (i + 1), volume: 100 * (i + 1) }))
  const view = { asks: levelsOf(6, 0.1), bids: levelsOf(2, -0.1), lastPrice: 10, hasDepthData: true }
  await render(<OrderBook stock={STOCK} view={view as unknown as OrderFlowViewState} isOpen retry={() => {}} />)
  // Each row becomes its sign, then the text of its cells.
  const rows = Array.from(document.querySelectorAll<HTMLElement>('.order-book tr'), ({ children, dataset }) => [
    dataset['sign'],
    ...Array.from(children, ({ textContent }) => textContent),
  ])
  // The sixth offer is cut off. Volumes are in lots, so 500 reads 5, and the spread is 10.10 -
  // 9.90.
  expect(rows).toEqual([
    ['-1', 'Ask 5', '10.50', '5'],
    ['-1', 'Ask 4', '10.40', '4'],
    ['-1', 'Ask 3', '10.30', '3'],
    ['-1', 'Ask 2', '10.20', '2'],
    ['-1', 'Ask 1', '10.10', '1'],
    ['0', '', '10.00', 'spread 0.20'],
    ['1', 'Bid 1', '9.90', '1'],
    ['1', 'Bid 2', '9.80', '2'],
    [undefined, 'Bid 3', '--', '--'],
    [undefined, 'Bid 4', '--', '--'],
    [undefined, 'Bid 5', '--', '--'],
  ])
})
