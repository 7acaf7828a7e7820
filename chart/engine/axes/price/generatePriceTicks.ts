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

/** The prices of a log scale are counted in units of their decade. */
const LOG = {
  marks: [1, 2, 5],
  /** Each row divides the gaps that the one before has left. */
  steps: [
    [1, 2],
    [0.1, 0.2, 0.5],
  ],
  /** The least distance between two ticks, as a share of the average one that was asked for. */
  leastShare: 0.72,
}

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

/** Divides the decades into ever less round prices, so that a price never shows while a rounder one beside it doesn't. */
function logTicks({ minPrice, maxPrice, minStep = 0 }: PriceTickRequest, count: number): number[] {
  const leastRatio = (maxPrice / minPrice) ** (LOG.leastShare / count)
  const isRoomy = (prices: readonly number[]) =>
    prices.every((price, i) => i === 0 || price / prices[i - 1]! >= leastRatio)

  /** Returns the lower price and those that divide the gap, by the first of the steps that leaves enough room. */
  const divide = (low: number, high: number, steps: readonly number[]): number[] => {
    const decade = 10 ** Math.floor(snapToWhole(Math.log10(low)))
    for (const step of steps) {
      if (step * decade < minStep) continue
      const between = multiplesWithin(low, high, step * decade).filter((price) => price > low && price < high)
      if (isRoomy([low, ...between, high])) return [low, ...between]
    }
    return [low]
  }

  const marks = isRoomy(LOG.marks) ? LOG.marks : [1]
  const lastDecade = Math.ceil(Math.log10(maxPrice))
  const decadesPerTick = Math.max(1, Math.ceil(Math.log10(leastRatio)))
  let prices: number[] = []
  for (let decade = Math.floor(Math.log10(minPrice)); decade <= lastDecade; decade += decadesPerTick)
    prices.push(...marks.map((mark) => withoutNoise(mark * 10 ** decade)))
  for (const steps of LOG.steps)
    prices = prices.flatMap((price, i) => (i + 1 < prices.length ? divide(price, prices[i + 1]!, steps) : [price]))
  return prices.filter((price) => price >= Math.max(minPrice, minStep) && price <= maxPrice)
}

function multiplesWithin(low: number, high: number, step: number): number[] {
  const first = Math.ceil(snapToWhole(low / step))
  const length = Math.min(MAX_TICKS, Math.floor(snapToWhole(high / step)) - first + 1)
  return Array.from({ length }, (_, offset) => withoutNoise((first + offset) * step))
}

function withoutNoise(value: number): number {
  return Number(value.toPrecision(14))
}
