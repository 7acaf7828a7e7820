import { onTestFinished } from 'vitest'
import { FakeInertiaWindow } from '#chart/engine/time/inertiaWindow.testing.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { ChartViewport } from './ChartViewport.ts'

const FIRST_TIME = Date.UTC(2020, 0, 1)

/** Bar `day` of an endless daily series; it reaches one above and one below its price. */
export function makeCandle(day: number, price = 100 + 10 * Math.sin(day / 9)): Candle {
  return {
    time: FIRST_TIME + day * DAY_MS,
    open: price - 0.5,
    high: price + 1,
    low: price - 1,
    close: price + 0.5,
    volume: 1000,
  }
}

export function makeCandles(count: number, firstDay = 0, priceOf?: (day: number) => number): Candle[] {
  return Array.from({ length: count }, (_, i) => makeCandle(firstDay + i, priceOf?.(firstDay + i)))
}

/** By default the plot is 1005 × 400 px: 100 slots of 10 px and a leftover. Released with the test. */
export function openViewport({
  candles = makeCandles(1000),
  width = 1073,
  height = 434,
  window = new FakeInertiaWindow(),
} = {}): ChartViewport {
  const viewport = new ChartViewport({ window })
  onTestFinished(() => viewport.dispose())
  viewport.setSize(width, height)
  viewport.setCandles(candles)
  return viewport
}
