/*
 * Turns price ticks into label boxes with text, position and size, but draws nothing itself. Ticks
 * outside the free part of the axis, or too close to the last label kept, are dropped, so an axis
 * can have fewer labels than grid lines. A single price that isn't a tick can be written in the
 * same style.
 */
import { withRealMinus } from '#packages/core/numbers/decimals.ts'
import { formatPercentLabel } from '#app/i18n/numbers/percent.ts'
import { AXIS_LABEL_HALF_HEIGHT, axisFont, type AxisLabel } from '#chart/engine/axes/AxisLabel.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { formatPrice } from '#chart/engine/context/priceFormat.ts'
import { measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import { percentBaseOf } from '#chart/engine/series/derived/derivedAxis.ts'
import { percentFromBase } from '#packages/core/instruments/prices/priceChange.ts'
import type { PriceTickSet } from './generatePriceTicks.ts'
import { priceAxisBottom } from './scaleBadge.ts'

const RIGHT_INSET_PX = 8
const LABEL_HEIGHT_PX = 2 * AXIS_LABEL_HALF_HEIGHT
/** The least distance between the centres of two labels. Ticks only come closer in a very short pane. */
const MIN_PITCH_PX = LABEL_HEIGHT_PX + 2

/** Returns any price as the axis would write it: on the percent scale, as its distance from the base. */
export function formatAxisPrice(context: PassContext, price: number): string {
  const { viewport } = context
  const base = viewport.getScaleType() === 'percent' ? percentBaseOf(context) : null
  // Two decimals are fixed here, while the labels on the axis take theirs from the tick step.
  // Without a base even the percent scale shows a plain price.
  return base ? formatPercent(price, { base, decimals: 2 }) : formatPrice(context, price)
}

export function layoutPriceLabels(context: PassContext, { prices, percent }: PriceTickSet): AxisLabel[] {
  const { ctx, viewport } = context
  const { width: chartWidth, padding } = viewport.getConfig()
  const lowestCentre = priceAxisBottom(context) - AXIS_LABEL_HALF_HEIGHT
  const font = axisFont()
  const labels: AxisLabel[] = []
  // The first label has none before it, and an infinite distance lets it pass.
  let previousCentre = Infinity
  for (const price of prices) {
    const centre = Math.round(viewport.priceToY(price))
    // The distance counts in either direction, so an inverted scale works too. After a label at
    // 100 one at 113 is dropped, and the next is again measured from 100.
    if (centre < padding.top || centre > lowestCentre || Math.abs(centre - previousCentre) < MIN_PITCH_PX) continue
    previousCentre = centre
    const text = percent ? formatPercent(price, percent) : formatPrice(context, price)
    const width = measureTextInFont(ctx, font, text)
    const x = chartWidth - RIGHT_INSET_PX - width
    labels.push({ text, x, y: centre - AXIS_LABEL_HALF_HEIGHT, width, height: LABEL_HEIGHT_PX })
  }
  return labels
}

function formatPercent(price: number, { base, decimals }: NonNullable<PriceTickSet['percent']>): string {
  return withRealMinus(formatPercentLabel(percentFromBase(price, base), decimals))
}
