import type { BarColumns } from '#packages/core/bars/BarColumns.ts'

export interface CandleShape {
  index: number
  open: number
  high: number
  low: number
  close: number
  body: number
  range: number
  upperShadow: number
  lowerShadow: number
  /** A candle that closes where it opened is not bullish. */
  isBullish: boolean
}

/** The newest candles are searched for patterns, and those before them are compared with. */
export const SCANNED_CANDLES = 10
const EARLIER_CANDLES = 3

export function readCandles(bars: BarColumns): CandleShape[] {
  const candles: CandleShape[] = []
  for (let i = Math.max(0, bars.length - SCANNED_CANDLES - EARLIER_CANDLES); i < bars.length; i++) {
    const [open, high, low, close] = [bars.open[i]!, bars.high[i]!, bars.low[i]!, bars.close[i]!]
    candles.push({
      index: i,
      open,
      high,
      low,
      close,
      body: Math.abs(close - open),
      range: high - low,
      upperShadow: high - Math.max(open, close),
      lowerShadow: Math.min(open, close) - low,
      isBullish: close > open,
    })
  }
  return candles
}
