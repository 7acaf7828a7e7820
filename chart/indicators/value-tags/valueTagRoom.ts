import { formatPrice } from '#chart/engine/context/priceFormat.ts'
import type { ChartState } from '#chart/engine/context/ChartState.ts'
import type { OverlayIndicatorEntry } from '#chart/engine/context/records.ts'
import { asZeros } from '#chart/engine/frames/measureTextCached.ts'
import type { Surface } from '#chart/engine/frames/Surface.ts'
import { lastValueIn } from '#chart/indicators/strokes/seriesValues.ts'
import { tagColumnWidth } from './drawValueTags.ts'

/** Moving averages get no value tags: they come several at a time, and the legend shows their values. */
export const MOVING_AVERAGE_OVERLAY_TYPES: ReadonlySet<string> = new Set([
  'MA',
  'EMA',
  'SMA',
  'WMA',
  'HMA',
  'VWMA',
  'ALMA',
  'KAMA',
  'T3',
  'RAINBOW',
  'MESA',
])

/** These have lines that change their colour, fans of lines, bars or marks, and tag none of them. */
const UNTAGGED_TYPES: ReadonlySet<string> = new Set([
  ...MOVING_AVERAGE_OVERLAY_TYPES,
  'ICHIMOKU',
  'GMMA',
  'HEIKIN_ASHI',
  'SUPERTREND',
  'SAR',
  'ZIGZAG',
  'FRACTAL',
  'PIVOT',
  'NINE_TURN',
])
/** The widest of the labels that stand before a tag's price. */
const WIDEST_LABEL = 'MB'

/**
 * Returns how many px the overlays' tags may take at the plot's right edge. It goes by the latest values, because the page
 * has to know it also while a worker draws the tags.
 */
export function valueTagRoom(
  ctx: Surface,
  state: Readonly<ChartState>,
  overlays: readonly OverlayIndicatorEntry[],
): number {
  const texts = overlays
    .filter(({ result, config }) => !UNTAGGED_TYPES.has(result.type) && config?.visible !== false)
    .flatMap(({ result }) => Object.values(result.values))
    .map((series) => lastValueIn(series, { startIndex: 0, endIndex: series.length - 1 }))
    .filter((price) => !Number.isNaN(price))
    .map((price) => `${WIDEST_LABEL} ${asZeros(formatPrice(state, price))}`)
  return texts.length > 0 ? tagColumnWidth(ctx, texts) : 0
}
