/*
 * Draws two overlays whose look depends on the trend. One is a single line cut into coloured runs;
 * the other is a pair of lines, of which the one with a value tells the direction, over a filled
 * channel. Both the first line and the channel get their runs from `trendRuns`, with a callback
 * that answers null where there is nothing to draw.
 */
import { GREEN, RED } from '#chart/engine/color/indicatorColors.ts'
import type { Overlay } from '#chart/indicators/overlays/Overlay.ts'
import type { PricePane } from '#chart/indicators/overlays/PricePane.ts'
import { projectSeries } from '#chart/indicators/strokes/projectSeries.ts'
import { strokeSeries } from '#chart/indicators/strokes/seriesLines.ts'
import { valueAt } from '#chart/indicators/strokes/seriesValues.ts'
import { fillBetween } from './fillBetween.ts'
import { trendRuns } from './trendRuns.ts'

const SUPERTREND_WIDTH_PX = 1.5
const UP_FILL = 'rgba(38,166,154,0.15)'
const DOWN_FILL = 'rgba(239,83,80,0.15)'
const HALF_TREND_WIDTH_PX = 2

/** Draws one line in the colour of its direction. The instance's widths and styles are ignored. */
export function renderSupertrend(pane: PricePane, { values: { supertrend, direction }, colors }: Overlay): void {
  if (!supertrend || !direction) return
  // The sum is NaN as soon as one of the two values is, which ends the run at that bar.
  const isUpAt = (i: number) =>
    Number.isNaN(valueAt(supertrend, i) + valueAt(direction, i)) ? null : direction[i] === 1
  const { ctx, xOf, yOf, isLinear } = pane
  for (const { startIndex, endIndex, isUp } of trendRuns(pane, isUpAt, { joined: true })) {
    const color = isUp ? colors[0] || GREEN : colors[1] || RED
    strokeSeries(ctx, supertrend, { color, width: SUPERTREND_WIDTH_PX }, { startIndex, endIndex, xOf, yOf, isLinear })
  }
}

/** Draws a line for each trend inside its channel. The instance's widths and styles are ignored. */
export function renderHalfTrend(pane: PricePane, overlay: Overlay): void {
  const { up, down } = overlay.values
  if (!up || !down) return
  const lines = [
    { prices: up, color: overlay.colors[0] || GREEN },
    { prices: down, color: overlay.colors[1] || RED },
  ]
  for (const { prices, color } of lines) strokeSeries(pane.ctx, prices, { color, width: HALF_TREND_WIDTH_PX }, pane)
  // The view can end beyond the data, so the index is held to the last element. The first line
  // with a value there wins, `up` before `down`; with neither, no tag is set.
  const running = lines.find(({ prices }) => !Number.isNaN(valueAt(prices, Math.min(pane.endIndex, prices.length - 1))))
  if (running) pane.tagLastValue(running.prices, running.color)
}

/** The channel jumps where the trend turns, so its runs are not joined. */
export function fillHalfTrendChannel(pane: PricePane, { values, colors }: Overlay): void {
  const { up, down, atrHigh, atrLow } = values
  if (!up || !down || !atrHigh || !atrLow) return
  // There is no direction series here: a bar is up when `up` has a value. A bar that lacks either
  // channel edge belongs to no run.
  const isUpAt = (i: number) =>
    Number.isNaN(valueAt(atrHigh, i) + valueAt(atrLow, i)) ? null : !Number.isNaN(valueAt(up, i))
  const highEdge = projectSeries(atrHigh, pane)
  const lowEdge = projectSeries(atrLow, pane)
  // Up on bars 5 to 7 and down from 8 gives 5 to 7 and 8 onwards, so no fill spans the jump
  // between 7 and 8.
  for (const run of trendRuns(pane, isUpAt, { joined: false })) {
    // Colours 0 and 1 belong to the two lines; the fills take 2 and 3.
    pane.ctx.fillStyle = run.isUp ? colors[2] || UP_FILL : colors[3] || DOWN_FILL
    fillBetween(pane, highEdge, lowEdge, run)
  }
}
