import type { PerScale } from '#analysis/patterns/scan/options.ts'

export interface CandleScale {
  /** A signal must hold the lowest or the highest price of this many bars. */
  swingLookback: number
  /** Within this many bars before it, price must have moved `swingMoveATR` towards it. */
  trendLookback: number
  swingMoveATR: number
}

export const CANDLE_SCALES: PerScale<CandleScale> = {
  small: { swingLookback: 8, trendLookback: 14, swingMoveATR: 2.5 },
  medium: { swingLookback: 12, trendLookback: 24, swingMoveATR: 3.5 },
  large: { swingLookback: 20, trendLookback: 40, swingMoveATR: 5 },
}

/** A signal expires when this many bars have neither confirmed nor refuted it. */
export const RESOLUTION_BARS = 3
