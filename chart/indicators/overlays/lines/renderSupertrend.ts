/*
 * Strokes the `supertrend` series in stretches, each coloured by the trend that `direction` gives.
 * `trendRuns` finds the stretches through `isUpAt`, and `strokeSeries` draws them one by one.
 */
import { GREEN, RED } from '#chart/engine/color/fixedColors.ts'
import type { Overlay } from '#chart/indicators/overlays/Overlay.ts'
import type { PricePane } from '#chart/indicators/overlays/PricePane.ts'
import { strokeSeries } from '#chart/indicators/strokes/seriesLines.ts'
import { valueAt } from '#chart/indicators/strokes/seriesValues.ts'
import { trendRuns } from './trendRuns.ts'

const WIDTH_PX = 1.5

/** One line in the colour of its direction. The instance's widths and styles have no say. */
export function renderSupertrend(pane: PricePane, { values: { supertrend, direction }, colors }: Overlay): void {
  if (!supertrend || !direction) return
  // NaN in either series makes the sum NaN, so one test catches both. A direction other than 1
  // counts as down.
  const isUpAt = (i: number) =>
    Number.isNaN(valueAt(supertrend, i) + valueAt(direction, i)) ? null : direction[i] === 1
  const { ctx, xOf, yOf, isLinear } = pane
  // Up on bars 5 to 7 and down from 8 gives an up run of 5 to 8, so the step into the turn keeps
  // the old colour.
  for (const { startIndex, endIndex, isUp } of trendRuns(pane, isUpAt, { joined: true })) {
    const color = isUp ? colors[0] || GREEN : colors[1] || RED
    strokeSeries(ctx, supertrend, { color, width: WIDTH_PX }, { startIndex, endIndex, xOf, yOf, isLinear })
  }
}
