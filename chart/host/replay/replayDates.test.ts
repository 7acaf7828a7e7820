/*
 * Checks the text that names a 5-minute bar in the replay bar, once for a market that tells the
 * close and once for one that tells the start.
 */
import { expect, test } from 'vitest'
import { getMomentAtIndex } from './replayDates.ts'

/**
 * The offset in the text fixes the instant whatever zone the machine is in.
 */
const bar = (time: string) => ({ time: Date.parse(time), open: 1, high: 1, low: 1, close: 1, volume: 1 })

test.each([
  { name: 'a mainland bar by its close', market: 'SH', code: '600519', time: '2024-03-05T09:30+08:00', told: '09:35' },
  { name: 'an American one by its start', market: 'US', code: 'AAPL', time: '2024-03-05T09:30-05:00', told: '09:30' },
] as const)('the replay bar names $name, as the crosshair does', ({ market, code, time, told }) => {
  const series = { symbol: { market, code, name: code, type: 'stock' as const }, timeframe: '5m', candles: [bar(time)] }
  // The mainland bar starts at 09:30 and lasts 5 minutes, hence 09:35.
  expect(getMomentAtIndex(series, 0)).toBe(`2024-03-05 ${told}`)
})
