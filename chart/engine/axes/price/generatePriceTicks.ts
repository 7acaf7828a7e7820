import type { ScaleType } from '#packages/core/chart/ChartSettings.ts'
import { percentFromBase } from '#packages/core/instruments/prices/priceChange.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { snapToWhole } from '#packages/core/math/snapToWhole.ts'

const PLOT_PX_PER_TICK = 32
const TICK_COUNT = { min: 6, max: 20 }
const MAX_TICKS = 200
const MAX_PERCENT_DECIMALS = 3
/** 2.5 is left out, because a label with the decimals of its step would round it. */
const NICE_FACTORS = [1, 2, 5, 10]
/** While the top is less than this many times the bottom, even steps still look even on a log scale. */
const NEARLY_LINEAR_RATIO = 2

export interface PriceTickRequest {
  minPrice: number
  maxPrice: number
  scaleType: ScaleType
  targetCount: number
  percentBase?: number | null
  /** The smallest step that the labels' decimals can show. */
  minStep?: number
}

export interface PriceTickSet {
  /** The tick prices, in ascending order. */
  prices: number[]
  percent?: { base: number; decimals: number }
}

export function getPriceTickCount(plotHeight: number): number {
  return clamp(Math.floor(plotHeight / PLOT_PX_PER_TICK), TICK_COUNT.min, TICK_COUNT.max)
}

/** Returns the first of 1, 2 or 5 times a power of ten that is not below `roughStep`. */
export function niceStep(roughStep: number): number {
  const power = 10 ** Math.floor(Math.log10(roughStep))
  const share = snapToWhole(roughStep / power)
  return withoutNoise((NICE_FACTORS.find((factor) => factor >= share) ?? NaN) * power)
}

export function generatePriceTicks(request: PriceTickRequest): PriceTickSet {
  const { minPrice, maxPrice, scaleType, percentBase, minStep = 0 } = request
  const count = Math.max(1, request.targetCount)
  if (!(maxPrice > minPrice)) return { prices: [] }
  if (scaleType === 'percent' && percentBase && percentBase > 0) return percentTicks(request, percentBase, count)
  if (scaleType === 'log' && minPrice > 0 && maxPrice / minPrice > NEARLY_LINEAR_RATIO) {
    return { prices: logTicks(request, count) }
  }
  return { prices: multiplesWithin(minPrice, maxPrice, niceStep(Math.max(minStep, (maxPrice - minPrice) / count))) }
}

function percentTicks({ minPrice, maxPrice }: PriceTickRequest, base: number, count: number): PriceTickSet {
  const low = withoutNoise(percentFromBase(minPrice, base))
  const high = withoutNoise(percentFromBase(maxPrice, base))
  const step = niceStep(Math.max(10 ** -MAX_PERCENT_DECIMALS, (high - low) / count))
  return {
    prices: multiplesWithin(low, high, step).map((percent) => base * (1 + percent / 100)),
    percent: { base, decimals: Math.max(0, Math.ceil(-Math.log10(step) - 1e-9)) },
  }
}

/** Each tick is the next round price that lies about one even share of the height above the last. */
function logTicks({ minPrice, maxPrice, minStep = 0 }: PriceTickRequest, count: number): number[] {
  const growth = (maxPrice / minPrice) ** (1 / count)
  const roundFrom = (price: number) => {
    const step = niceStep(Math.max(minStep, price * (1 - 1 / growth)))
    return withoutNoise(Math.ceil(snapToWhole(price / step)) * step)
  }
  const prices: number[] = []
  for (let price = roundFrom(minPrice); price <= maxPrice && prices.length < MAX_TICKS;) {
    prices.push(price)
    price = roundFrom(price * growth)
  }
  return prices
}

function multiplesWithin(low: number, high: number, step: number): number[] {
  const first = Math.ceil(snapToWhole(low / step))
  const length = Math.min(MAX_TICKS, Math.floor(snapToWhole(high / step)) - first + 1)
  return Array.from({ length }, (_, offset) => withoutNoise((first + offset) * step))
}

function withoutNoise(value: number): number {
  return Number(value.toPrecision(14))
}
