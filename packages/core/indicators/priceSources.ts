/*
 * Names the prices a calculation can take from a bar and gives a reader for each.
 */
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'

/** Which price of a bar a calculation reads. */
export const PRICE_SOURCES = ['close', 'open', 'high', 'low', 'hl2', 'hlc3', 'ohlc4'] as const

export type PriceSourceName = (typeof PRICE_SOURCES)[number]

/**
 * Keyed by every name, so a new source without a reader fails to compile. With high 12, low 9 and
 * close 12, hlc3 gives 11.
 */
export const PRICE_OF_BAR: Record<PriceSourceName, (bars: BarColumns, i: number) => number> = {
  close: ({ close }, i) => close[i]!,
  open: ({ open }, i) => open[i]!,
  high: ({ high }, i) => high[i]!,
  low: ({ low }, i) => low[i]!,
  hl2: ({ high, low }, i) => (high[i]! + low[i]!) / 2,
  hlc3: ({ high, low, close }, i) => (high[i]! + low[i]! + close[i]!) / 3,
  ohlc4: ({ open, high, low, close }, i) => (open[i]! + high[i]! + low[i]! + close[i]!) / 4,
}
