/*
 * Renders the minute view in a browser with prepared candles and one auction row, then compares
 * the text of its two rows of figures. The numbers are chosen so that a figure under the wrong
 * label would show.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import { fetchCandlesFirstPage } from '#market-data/facade/candleReads.ts'
import { fetchAuctionRows } from '#market-data/quotes/whole-market/fetchAuctionRows.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { openWorkspace } from '#state/workspace/workspace.testing.ts'
import { IntraDayChartView } from './IntraDayChartView.tsx'

vi.mock(import('#market-data/facade/candleReads.ts'), { spy: true })
vi.mock(import('#market-data/quotes/whole-market/fetchAuctionRows.ts'), { spy: true })

const STOCK: StockInfo = { code: '600519', name: 'Stock', market: 'SH', type: 'stock' }
/**
 * The fixed offset makes the times independent of the zone of the machine that runs the test.
 */
const beijing = (time: string) => Date.parse(`2026-${time}+08:00`)

function minute(startsAt: string, [open, high, low, close]: [number, number, number, number]): Candle {
  const time = beijing(startsAt)
  return { time, endTime: time + MINUTE_MS, open, high, low, close, volume: 100 }
}

test('above the minutes stand the day’s prices and its auction, each figure under its own name', async () => {
  await openWorkspace()
  await speak('en')
  useAuthStore.setState({ isLoggedIn: true })
  // Only `Date` is faked, so timers still run. At 15:30 the day of the last candles has closed and
  // is the latest one, so no past date is expected in the text.
  vi.useFakeTimers({ toFake: ['Date'], now: beijing('03-03T15:30') })
  onTestFinished(() => void vi.useRealTimers())
  const candles = [
    minute('03-02T14:59', [20, 20, 10, 10]),
    minute('03-03T09:30', [11, 14, 11, 13]),
    minute('03-03T14:59', [13, 13, 9, 12]),
  ]
  // The earlier day closes at 10. The day itself opens at 11, reaches 14 and 9 and closes at 12,
  // which is +2.00 or +20.00%.
  vi.mocked(fetchCandlesFirstPage).mockResolvedValue({ candles } as never)
  // At 100 shares a lot, 12,300 shares are 123 lots, and 11 against the close of 10 is +10.00%.
  const auction = { price: 11, vol: 12_300, amount: 135_300, volume_ratio: 1.25, turnover_rate: 0.5 }
  vi.mocked(fetchAuctionRows).mockResolvedValue([auction])
  await render(<IntraDayChartView symbol={STOCK} />)

  const figures = () =>
    Array.from(document.querySelectorAll<HTMLElement>('.intraday__figures'), ({ innerText }) =>
      innerText.replace(/\s+/g, ' '),
    )
  await expect
    .poll(figures)
    .toEqual([
      'O 11.00 H 14.00 L 9.00 C 12.00 +2.00 +20.00%',
      'Auction Price 11.00 Change +10.00% Volume 123 lots Turnover 135.30K Vol ratio 1.25 Turnover rate 0.50%',
    ])
})
