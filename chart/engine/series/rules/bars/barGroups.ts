import { LIMIT_CODES } from '#chart/engine/bars/ChartBars.ts'
import { isBullishBar } from '#chart/engine/series/isBullishBar.ts'

/** The groups that bars are sorted into: their place in the buffers, and their colours in the style. */
export const GROUPS = [
  { index: 0, wick: 'bullishWickColor', body: 'bullishFillColor' },
  { index: 1, wick: 'bearishWickColor', body: 'bearishFillColor' },
  { index: 2, wick: 'limitUpWickColor', body: 'limitUpColor' },
  { index: 3, wick: 'limitDownWickColor', body: 'limitDownColor' },
] as const

export type BarGroup = (typeof GROUPS)[number]
export const BULLISH = GROUPS[0]

export function groupIndexOf(open: number, close: number, prevClose: number, limitFlag: number): BarGroup['index'] {
  if (limitFlag) return limitFlag === LIMIT_CODES.up ? 2 : 3
  return isBullishBar(open, close, prevClose) ? 0 : 1
}
