/*
 * Checks that `figuresAt` measures the change from the close of the trading day before, whatever
 * the length of the bars, and leaves it out when the bars are longer than a day.
 */
import { expect, test } from 'vitest'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { HOUR_MS } from '#packages/core/markets/zones/days.ts'
import { figuresAt } from './useHeadlineFigures.ts'

const SHARE: StockInfo = { code: '600519', name: '', market: 'SH', type: 'stock' }
const THURSDAY_MS = Date.parse('2026-03-05T10:30+08:00')
const FRIDAY_MS = Date.parse('2026-03-06T10:30+08:00')

test.each([
  { name: 'an hourly chart', timeframe: '1h', changePercent: 10 },
  { name: 'a daily chart', timeframe: '1d', changePercent: 4.76 },
  { name: 'a weekly chart', timeframe: '1W', changePercent: undefined },
])('the change on $name is since the day before', ({ timeframe, changePercent }) => {
  // Hourly, Friday's 110 is set against Thursday's last close of 100, so 10%. Read as daily bars,
  // the one before closed at 105: 5 / 105 is 4.76%.
  const closes = [
    [THURSDAY_MS, 90],
    [THURSDAY_MS + HOUR_MS, 100],
    [FRIDAY_MS, 105],
    [FRIDAY_MS + HOUR_MS, 110],
  ] as const
  const candles = closes.map(([time, close]) => ({ time, open: close, high: close, low: close, close, volume: 1 }))
  const figures = figuresAt({ candles, timeframe, symbol: SHARE })
  expect(figures.price).toBe(110)
  if (changePercent === undefined) expect(figures.changePercent).toBeUndefined()
  else expect(figures.changePercent).toBeCloseTo(changePercent, 2)
})
