/*
 * Pairs neighbouring price extremes and keeps a pair when the indicator moved the opposite way
 * between them. The settings are normalized first. Each enabled indicator is then searched for
 * tops and bottoms separately, each pair is scored, and the triple marks are set while the records
 * of one indicator are still alone. The resonance marks compare indicators, so they can be set
 * only once all lists are joined. Both marking steps write into the records themselves.
 */
import {
  divergenceIndicatorDefinition,
  normalizeDivergenceConfig,
  type DivergencePanelConfig,
  type DivergenceRecord,
} from '#packages/core/analysis/divergence.ts'
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorValues } from '#packages/core/indicators/IndicatorResult.ts'
import { findPivots, highestIn, lowestIn } from '#packages/core/indicators/series/spans.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { markDivergenceResonance, markTripleDivergences } from './grouping.ts'

const MIN_BARS_BETWEEN_WINDOWS = 5
const MIN_HALF_LIFE_BARS = 20
const NEARLY_ZERO = 1e-9

interface DivergenceInput {
  config: Partial<DivergencePanelConfig>
  candles: BarColumns
  indicatorValues: IndicatorValues
}

/** A price extreme with the indicator's value for it, which is NaN when the indicator has none. */
interface Extreme {
  index: number
  price: number
  value: number
}

type Unscored = Omit<DivergenceRecord, 'strength'>

/** Compares the recent price pivots with each enabled indicator. The records are ordered by the bar at which they end. */
export function detectDivergences({ config: given, candles, indicatorValues }: DivergenceInput): {
  records: DivergenceRecord[]
} {
  const config = normalizeDivergenceConfig(given)
  // Two full windows and a small gap are the least worth searching: with a `pivotWindow` of 5,
  // fewer than 15 bars give no records.
  if (candles.length < 2 * config.pivotWindow + MIN_BARS_BETWEEN_WINDOWS) return { records: [] }
  const records = config.enabledIndicatorTypes.flatMap((type) => {
    const values = indicatorValues[type]?.[divergenceIndicatorDefinition(type)!.sourceKey]
    // Values are read by bar index, so a series that is missing or shorter than the candles is
    // skipped.
    return values && values.length >= candles.length ? detectIndicatorDivergences(candles, values, type, config) : []
  })
  records.sort((a, b) => a.endIndex - b.endIndex || a.startIndex - b.startIndex)
  markDivergenceResonance(records, config.pivotWindow)
  return { records }
}

/** The `indicator` only names the records; the values decide. */
export function detectIndicatorDivergences(
  bars: BarColumns,
  values: Column,
  indicator: string,
  config: DivergencePanelConfig,
): DivergenceRecord[] {
  const records = (['bear', 'bull'] as const).flatMap((direction) => {
    const sign = direction === 'bear' ? 1 : -1
    const { pivots, forming } = findExtremes(sign === 1 ? bars.high : bars.low, values, sign, config)
    const extremes = forming ? [...pivots, forming] : pivots
    // `slice(1)` shifts the list by one, so `extremes[i]` is the extreme just before `end`.
    return extremes.slice(1).flatMap((end, i) => {
      const start = extremes[i]!
      // After the multiplication, 1 means "more extreme" on either side. Tops of 10 and 12 give 1;
      // bottoms of 10 and 12 give -1, a higher low, which makes the pair hidden.
      const priceMove = sign * Math.sign(end.price - start.price)
      const valueMove = sign * Math.sign(end.value - start.value)
      // Only strictly opposite moves give -1. An unchanged price or value gives 0 and a missing
      // value gives NaN, so both are dropped here.
      if (priceMove * valueMove !== -1) return []
      const record: Unscored = {
        indicator,
        kind: priceMove > 0 ? 'classic' : 'hidden',
        direction,
        confirmation: end === forming ? 'forming' : 'confirmed',
        startIndex: start.index,
        endIndex: end.index,
        startPrice: start.price,
        endPrice: end.price,
        startValue: start.value,
        endValue: end.value,
      }
      return { ...record, strength: scoreDivergenceStrength(record, values, bars.length - 1, config) }
    })
  })
  // Expects the records of a single indicator, so it has to run here and not on the joined list.
  markTripleDivergences(records)
  return records
}

/** Returns the highs (`sign` 1) or lows (-1) with a full window on both sides, and the newest one without it. */
function findExtremes(prices: Column, values: Column, sign: number, { pivotWindow, lookback }: DivergencePanelConfig) {
  const pivotsOf = (series: Column) => findPivots(series, sign, pivotWindow, prices.length - lookback, prices.length)

  const valuePivots = pivotsOf(values)
  const pivots = pivotsOf(prices).map((index): Extreme => {
    const distance = (other: number) => Math.abs(other - index)
    // The indicator may turn a little before or after the price, so its closest pivot within
    // `pivotWindow + 1` bars is taken. With a window of 5, a price top at bar 50 accepts indicator
    // tops from bar 44 to 56.
    const [nearest] = valuePivots
      .filter((i) => distance(i) <= pivotWindow + 1)
      .sort((a, b) => distance(a) - distance(b))
    return { index, price: prices[index]!, value: nearest === undefined ? NaN : values[nearest]! }
  })

  // The first bar with fewer than `pivotWindow` bars after it. No confirmed pivot can lie from
  // here on.
  const newest = prices.length - pivotWindow
  const price = (sign === 1 ? highestIn : lowestIn)(prices, newest, Infinity)
  const index = prices.indexOf(price, newest)
  // Without a confirmed pivot the sum is Infinity, so nothing is forming. With a pivot at bar 90
  // and a window of 5, the forming extreme must be at bar 96 or later.
  const isApart = index > (pivots.at(-1)?.index ?? Infinity) + pivotWindow
  // A forming extreme takes the value on its own bar, because an indicator pivot there could not
  // be confirmed yet.
  return { pivots, forming: isApart ? { index, price, value: values[index]! } : undefined }
}

/** Weighs the move of the price, that of the indicator, the length of the divergence and its age. */
function scoreDivergenceStrength(
  { startIndex, endIndex, startPrice, endPrice, startValue, endValue }: Unscored,
  values: Column,
  lastIndex: number,
  { lookback, pivotWindow }: DivergencePanelConfig,
): number {
  const priceChange = Math.abs(endPrice - startPrice) / Math.max(Math.abs(startPrice), NEARLY_ZERO)
  const range = highestIn(values, startIndex, endIndex) - lowestIn(values, startIndex, endIndex)
  // Measured against the indicator's own range, so that indicators of different scales compare. A
  // range that is not finite is replaced by 1.
  const swing = Math.abs(endValue - startValue) / (Number.isFinite(range) ? Math.max(range, NEARLY_ZERO) : 1)
  const span = Math.min(1, (endIndex - startIndex) / (2 * pivotWindow))
  const halfLife = Math.max(Math.floor(lookback / 4), MIN_HALF_LIFE_BARS)
  // 1 for a divergence that ends on the last bar, and half as much for every `halfLife` bars of
  // age.
  const recency = 2 ** ((endIndex - lastIndex) / halfLife)
  // The weights add up to 1. The price part is full at a change of 5%. For example, a 2% change, a
  // swing of half the range, a full span and an age of one half-life give 0.14 + 0.36 + 0.1 +
  // 0.075 = 0.675.
  return clamp(
    0.35 * Math.min(1, 20 * priceChange) + 0.4 * Math.min(1, 1.8 * swing) + 0.1 * span + 0.15 * recency,
    0,
    1,
  )
}
