import type { Candle } from '#packages/core/bars/Candle.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { seededRandom } from '#tools/testing/seededRandom.ts'

export interface BarRecipe {
  count: number
  seed?: number
  intervalMs?: number
  /** Start of the last bar. */
  lastTime?: number
  /** The level that prices wander around; it may be negative. */
  price?: number
  /** A typical bar's move, as a fraction of `price`. With 0 all prices are equal. */
  volatility?: number
  /** Prices are multiples of it; by default they have five significant digits. */
  tickSize?: number
}

/** Share of the distance to `price` that a bar makes up, so that a million bars stay in the same region. */
const MEAN_REVERSION = 0.0005

/** Evenly spaced bars, the same for the same recipe, with trends, quiet spells and the odd doji. */
export function generateBars({
  count,
  seed = 1,
  intervalMs = MINUTE_MS,
  lastTime = Date.UTC(2026, 5, 12),
  price = 100,
  volatility = 0.002,
  tickSize = 10 ** (Math.floor(Math.log10(Math.abs(price) || 1)) - 4),
}: BarRecipe): Candle[] {
  const random = seededRandom(seed)
  const noise = () => (random() + random() + random() - 1.5) * 2
  const ticksPerUnit = 1 / tickSize
  const priceAt = (level: number) => Math.round(price * Math.exp(level) * ticksPerUnit) / ticksPerUnit
  let level = 0
  let trend = 0
  let unrest = 0

  return Array.from({ length: count }, (_, index) => {
    trend = trend * 0.9 + noise() * 0.08
    unrest = unrest * 0.95 + noise() * 0.1
    const reach = volatility * Math.exp(unrest)
    const move = trend + noise()
    const from = level
    level += reach * move - level * MEAN_REVERSION
    const top = priceAt(Math.max(from, level) + reach * random() ** 2)
    const bottom = priceAt(Math.min(from, level) - reach * random() ** 2)
    return {
      time: lastTime - (count - 1 - index) * intervalMs,
      open: priceAt(from),
      high: Math.max(top, bottom),
      low: Math.min(top, bottom),
      close: priceAt(level),
      volume: Math.round(1000 * Math.exp(unrest) * (0.4 + random() + Math.abs(move))),
    }
  })
}
