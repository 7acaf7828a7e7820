import { byEdition } from '#packages/core/markets/edition.ts'

type MacdHistogramScale = 1 | 2

/** A-share traders are used to a histogram of twice the distance between the two lines. */
export const MACD_HISTOGRAM_SCALE = byEdition<MacdHistogramScale>({ cn: 2, global: 1 })

export function resolveMacdHistogramScale(option: unknown): MacdHistogramScale {
  return option === 1 || option === 2 ? option : MACD_HISTOGRAM_SCALE
}
