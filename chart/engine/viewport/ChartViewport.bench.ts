/*
 * Times three costs of a viewport over generated minute bars: a tick on the last bar as history
 * grows, the first mapping of a time long before the data, and a repeat of that mapping. The first
 * and third are ratios against a baseline, the second is a single measured figure.
 */
import { FakeInertiaWindow } from '#chart/engine/time/inertiaWindow.testing.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { DAY_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { compareSpeed, reportFigure } from '#tools/testing/compareSpeed.ts'
import { ChartViewport } from './ChartViewport.ts'

const FIRST_TIME = Date.UTC(2025, 0, 1)

function minuteBar(index: number, reach = 1): Candle {
  const price = 100 + 10 * Math.sin(index / 90)
  return {
    time: FIRST_TIME + index * MINUTE_MS,
    open: price,
    high: price + reach,
    low: price - 1,
    close: price,
    volume: 1,
  }
}

/** About 1,000 candles show. */
function openMinuteChart(count: number): ChartViewport {
  const viewport = new ChartViewport({ window: new FakeInertiaWindow() })
  viewport.setMarketContext('FX', '1m', 'BTC/USDT')
  viewport.setSize(2100, 600)
  viewport.setCandles(Array.from({ length: count }, (_, i) => minuteBar(i)))
  viewport.setRange(count - 1000, count + 10)
  return viewport
}

/** A new high each time, and the times of the window's ends, as a frame asks for them. */
function ticking(count: number): () => unknown {
  const viewport = openMinuteChart(count)
  let ticks = 0
  return () => {
    // The reach alternates between 30 and 31, so successive calls pass different candles. Prices
    // stay within 90 to 110, so the other highs end at 111 while this one is at least 120.
    viewport.updateLastCandle(minuteBar(count - 1, 30 + (ticks++ % 2)))
    return viewport.getRange()
  }
}

await compareSpeed({
  name: 'a live tick, 500,000 loaded bars against 2,000',
  goal: 1.2,
  subject: ticking(500_000),
  baseline: ticking(2000),
})

const viewport = openMinuteChart(2000)
const tenYearsEarlier = FIRST_TIME - 3652 * DAY_MS
const startMs = performance.now()
// Runs once on a fresh viewport, before the comparison below repeats the same lookup and would
// hide the first cost.
viewport.indexToTime(viewport.timeToIndex(tenYearsEarlier))
reportFigure({
  name: 'a time ten years before the first minute bar, mapped for the first time',
  value: performance.now() - startMs,
  goal: 16,
  unit: 'ms',
})
await compareSpeed({
  name: 'the same time again, against a time among the bars',
  goal: 5,
  subject: () => viewport.timeToIndex(tenYearsEarlier),
  baseline: () => viewport.timeToIndex(FIRST_TIME + 1),
})
