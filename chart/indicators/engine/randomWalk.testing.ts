/*
 * Generates repeatable bars for tests, as columns or as records. The seed fixes the walk, so a
 * longer one begins with the same bars as a shorter one.
 */
import { createBarColumns, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { seededRandom } from '#tools/testing/seededRandom.ts'

const BAR_MS = 300_000

/** Five-minute bars around a price of 100; each seed stands for another instrument. */
export function randomWalk(length: number, seed = 1): BarColumns {
  const random = seededRandom(seed)
  const bars = createBarColumns(length)
  let price = 100
  for (let i = 0; i < length; i++) {
    const open = price
    // Moves the price by at most 1 % either way.
    price *= 1 + (random() - 0.5) * 0.02
    bars.time[i] = Date.UTC(2024, 0, 1) + i * BAR_MS
    bars.open[i] = open
    // The wicks start from the body's ends, so high and low enclose open and close.
    bars.high[i] = Math.max(open, price) * (1 + random() * 0.004)
    bars.low[i] = Math.min(open, price) * (1 - random() * 0.004)
    bars.close[i] = price
    // Cubing favours small volumes: a draw of 0.5 gives 1350, not 5100.
    bars.volume[i] = Math.round(100 + random() ** 3 * 10_000)
  }
  return bars
}

/** The same bars as records. */
export function walkCandles(count: number, seed = 1): Candle[] {
  const { time, open, high, low, close, volume } = randomWalk(count, seed)
  return Array.from(time, (_, i) => {
    return { time: time[i]!, open: open[i]!, high: high[i]!, low: low[i]!, close: close[i]!, volume: volume[i]! }
  })
}
