import type { CalculatorParams } from '#chart/indicators/math/params.ts'
import { toBarColumns, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { seededRandom } from '#tools/testing/seededRandom.ts'
import { indicatorCalculators } from './indicatorCalculators.ts'

/** Daily bars of 100 shares; a number is a bar with one price, and so is whatever a record leaves out. */
export function barsOf(rows: readonly (number | Partial<Candle>)[]): BarColumns {
  return toBarColumns(
    rows.map((row, index) => {
      const given = typeof row === 'number' ? { close: row } : row
      const close = given.close ?? 10
      return { time: index * DAY_MS, open: close, high: close, low: close, close, volume: 100, ...given }
    }),
  )
}

/** A walk in whole ticks, about a hundred of them to a bar, that is drawn back towards its start. */
export function walkingCandles(length: number, { price = 100, tick = 0.01, spacingMs = DAY_MS } = {}): Candle[] {
  const random = seededRandom(7)
  const ticksUpTo = (count: number) => Math.round(random() * count)
  const priceAt = (ticks: number) => (Math.round(price / tick) + ticks) * tick
  let close = 0
  return Array.from({ length }, (_, index) => {
    const open = close
    close += ticksUpTo(160) - 80 - Math.round(close / 1000)
    return {
      time: index * spacingMs,
      open: priceAt(open),
      high: priceAt(Math.max(open, close) + 1 + ticksUpTo(60)),
      low: priceAt(Math.min(open, close) - 1 - ticksUpTo(60)),
      close: priceAt(close),
      volume: 1000 + ticksUpTo(9000),
    }
  })
}

export function calculate(type: string, bars: BarColumns, params: CalculatorParams = {}): Record<string, number[]> {
  const { values } = indicatorCalculators.get(type)!(bars, params)
  return Object.fromEntries(Object.entries(values).map(([name, column]) => [name, [...column]]))
}
