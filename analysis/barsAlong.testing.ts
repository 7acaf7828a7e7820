import { toBarColumns, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { seededRandom } from '#tools/testing/seededRandom.ts'

/** A straight move: how many bars it takes and at which level it ends. */
export type Leg = readonly [bars: number, level: number]

/** The price of level 0. One level is about one ATR. */
const BASE_PRICE = 60
const START_MS = Date.UTC(2024, 0, 1)
const NOISE = 1 / 3

/** Daily bars that start at the level `from` and follow the legs, each close within a third of a level. */
export function barsAlong(from: number, legs: readonly Leg[], seed = 1): BarColumns {
  const path = [from]
  for (const [bars, level] of legs) {
    const start = path.at(-1)!
    for (let i = 1; i <= bars; i++) path.push(start + ((level - start) * i) / bars)
  }
  const random = seededRandom(seed)
  const wick = () => 0.1 + random() * NOISE
  let close = BASE_PRICE + from
  return toBarColumns(
    path.map((level, i) => {
      const open = close
      close = BASE_PRICE + level + (2 * random() - 1) * NOISE
      const high = Math.max(open, close) + wick()
      const low = Math.min(open, close) - wick()
      return { time: START_MS + i * DAY_MS, open, high, low, close, volume: Math.round(1000 + 1000 * random()) }
    }),
  )
}
