import type { BarColumns } from '#packages/core/bars/BarColumns.ts'

export const VISIBLE_BARS = 1000
/** A chart whose plot holds `VISIBLE_BARS` of the thinnest candles. */
export const BENCH_SIZE = { width: 2068, height: 800 }

/** What benches measure against: the least that pans by one bar, finds the range and draws the candles, one path per colour. */
export function bareCandleLoop({ length, open, high, low, close }: BarColumns): () => void {
  const canvas = Object.assign(document.body.appendChild(document.createElement('canvas')), BENCH_SIZE)
  const ctx = canvas.getContext('2d')!
  let steps = 0

  return () => {
    const start = length - 3 * VISIBLE_BARS - (steps++ % 100)
    const end = start + VISIBLE_BARS
    let min = Infinity
    let max = -Infinity
    for (let i = start; i < end; i++) {
      if (low[i]! < min) min = low[i]!
      if (high[i]! > max) max = high[i]!
    }
    const scale = BENCH_SIZE.height / (max - min)
    ctx.clearRect(0, 0, BENCH_SIZE.width, BENCH_SIZE.height)
    for (const rises of [true, false]) {
      ctx.beginPath()
      for (let i = start; i < end; i++) {
        if (close[i]! >= open[i]! !== rises) continue
        // A candle of one pixel is no wider than its wick, so one stroke draws all of it.
        const x = 2 * (i - start) + 0.5
        ctx.moveTo(x, Math.round((max - high[i]!) * scale))
        ctx.lineTo(x, Math.round((max - low[i]!) * scale))
      }
      ctx.strokeStyle = rises ? '#f23645' : '#089981'
      ctx.stroke()
    }
  }
}
