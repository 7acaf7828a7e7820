import type { ChartBars } from '#chart/engine/bars/ChartBars.ts'
import type { CalendarBarModel } from '#chart/engine/time/calendarBarModel.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { ScaleType } from '#packages/core/chart/ChartSettings.ts'
import type { CandleCoords, ViewportConfig } from './ReadonlyViewport.ts'

/**
 * Everything that the coordinate mappings need. `ViewportSnapshot` extends it, so a render worker uses the same
 * functions.
 */
export interface TransformCoefficients {
  readonly config: ViewportConfig
  readonly minPrice: number
  readonly maxPrice: number
  readonly invertScale: boolean
  readonly priceToYScale: number
  readonly priceToYOffset: number
  /** The logarithms of the range's ends. Both are 0 unless the scale is logarithmic and shows positive prices. */
  readonly logMin: number
  readonly logRange: number
  readonly indexToXStep: number
  /** The x of the centre of bar 0. */
  readonly indexToXOffset: number
}

/** A viewport as plain values. `candles`, `config` and `calendarBarModel` are the viewport's own objects. */
export interface ViewportSnapshot extends TransformCoefficients {
  readonly candles: ChartBars
  readonly startIndex: number
  readonly endIndex: number
  readonly candleWidth: number
  readonly scaleType: ScaleType
  readonly autoScale: boolean
  readonly clipIndex: number
  readonly version: number
  readonly dataVersion: number
  readonly typicalInterval: number
  readonly calendarBarModel: CalendarBarModel | null
  readonly marketTimeZone: string
}

export function plotWidth({ width, padding }: ViewportConfig): number {
  return Math.max(0, width - padding.left - padding.right)
}

export function plotHeight({ height, padding }: ViewportConfig): number {
  return Math.max(0, height - padding.top - padding.bottom)
}

export function priceToY(transform: TransformCoefficients, price: number): number {
  const { config, logRange } = transform
  const y =
    logRange !== 0 && price > 0
      ? config.padding.top + plotHeight(config) * (1 - (Math.log(price) - transform.logMin) / logRange)
      : transform.priceToYOffset + transform.priceToYScale * price
  return transform.invertScale ? mirrorY(config, y) : y
}

export function yToPrice(transform: TransformCoefficients, y: number): number {
  const { config, minPrice, maxPrice, logMin, logRange } = transform
  const height = plotHeight(config)
  if (height === 0) return minPrice
  const share = 1 - ((transform.invertScale ? mirrorY(config, y) : y) - config.padding.top) / height
  return logRange === 0 ? minPrice + share * (maxPrice - minPrice) : Math.exp(logMin + share * logRange)
}

export function indexToX(transform: TransformCoefficients, index: number): number {
  return transform.indexToXOffset + index * transform.indexToXStep
}

export function fractionalIndexAtX(transform: TransformCoefficients, x: number): number {
  return (x - transform.indexToXOffset) / transform.indexToXStep
}

export function xToIndex(transform: TransformCoefficients, x: number): number {
  // Math.round is avoided because it returns -0 just left of the first bar's centre.
  return Math.floor(fractionalIndexAtX(transform, x) + 0.5)
}

export function getCandleCoords(transform: TransformCoefficients, candle: Candle, index: number): CandleCoords {
  return {
    x: indexToX(transform, index),
    openY: priceToY(transform, candle.open),
    closeY: priceToY(transform, candle.close),
    highY: priceToY(transform, candle.high),
    lowY: priceToY(transform, candle.low),
  }
}

/** Returns the first positive close from the window's start on; failing that, the nearest before it. */
export function getPercentBasePrice({ close, length }: ChartBars, startIndex: number): number | null {
  const first = Math.min(Math.max(0, startIndex), length - 1)
  for (let i = first; i < length; i++) if (close[i]! > 0) return close[i]!
  for (let i = first - 1; i >= 0; i--) if (close[i]! > 0) return close[i]!
  return null
}

function mirrorY(config: ViewportConfig, y: number): number {
  return 2 * config.padding.top + plotHeight(config) - y
}
