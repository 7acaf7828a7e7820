import { LIMIT_CODES } from '#chart/engine/bars/ChartBars.ts'
import { isBullishBar } from '#chart/engine/series/isBullishBar.ts'
import { fillRectBatch, strokeWickBatch } from '#chart/engine/series/primitives/batches.ts'
import type { SeriesDrawContext } from '#chart/engine/series/rules/SeriesDrawContext.ts'
import type { VisibleBars } from '#chart/engine/series/VisibleBars.ts'

/** The buffers that bars are gathered in, and their colours in the style. */
export const GROUPS = [
  { name: 'bullish', wick: 'bullishWickColor', body: 'bullishFillColor' },
  { name: 'bearish', wick: 'bearishWickColor', body: 'bearishFillColor' },
  { name: 'limitUp', wick: 'limitUpWickColor', body: 'limitUpColor' },
  { name: 'limitDown', wick: 'limitDownWickColor', body: 'limitDownColor' },
] as const

type Group = (typeof GROUPS)[number]
const [BULLISH, BEARISH, LIMIT_UP, LIMIT_DOWN] = GROUPS

export function groupOf({ open, close, prevClose, limitFlag }: VisibleBars, k: number): Group {
  if (limitFlag[k]) return limitFlag[k] === LIMIT_CODES.up ? LIMIT_UP : LIMIT_DOWN
  return isBullishBar(open[k]!, close[k]!, prevClose[k]) ? BULLISH : BEARISH
}

/** Draws what the groups' buffers hold, the bodies over the wicks. */
export function paintGroups({ ctx, style, buffers }: SeriesDrawContext, wickDev: number): void {
  for (const { name, wick } of GROUPS) strokeWickBatch(ctx, buffers[name].wicks, style[wick], wickDev)
  for (const { name, body } of GROUPS) fillRectBatch(ctx, buffers[name].bodies, style[body])
}
