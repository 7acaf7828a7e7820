import type { Candle } from '#packages/core/bars/Candle.ts'

type Prices = Pick<Candle, 'open' | 'high' | 'low' | 'close'>

/** A run of bars as one. Bars without any price do not count; with none that counts there is no summary. */
export function summarizeBarRange(bars: Iterable<Prices>): Prices | undefined {
  let summary: Prices | undefined
  for (const bar of bars) {
    const prices = [bar.close, bar.open, bar.high, bar.low].filter(Number.isFinite)
    const [close] = prices
    if (close === undefined) continue
    summary ??= { open: Number.isFinite(bar.open) ? bar.open : close, high: close, low: close, close }
    summary.high = Math.max(summary.high, ...prices)
    summary.low = Math.min(summary.low, ...prices)
    summary.close = close
  }
  return summary
}
