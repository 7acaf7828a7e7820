import { formatPrice } from '#chart/engine/context/priceFormat.ts'
import type { ChartState } from '#chart/engine/context/ChartState.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import type { OverlayIndicatorEntry } from '#chart/engine/context/records.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { asZeros } from '#chart/engine/frames/measureTextCached.ts'
import type { Rect, Surface } from '#chart/engine/frames/Surface.ts'
import { drawnRange, lastValueIn, type IndexRange } from '#chart/indicators/strokes/seriesValues.ts'
import { tagColumnWidth } from './drawValueTags.ts'
import { layoutValueTags, VALUE_TAG_HEIGHT } from './layoutValueTags.ts'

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

type Overlays = readonly OverlayIndicatorEntry[]

/**
 * Returns how many px the overlays' tags may take at the plot's right edge. It goes by the latest values, because the page
 * has to know it also while a worker draws the tags. For an overlay that still waits for its result it goes by the last
 * close, so that the bars do not move when the result comes.
 */
export function valueTagRoom(context: PassContext, overlays: Overlays): number {
  const prices = taggedPrices(overlays, { startIndex: 0, endIndex: Infinity })
  const isAwaited = overlays.some((overlay) => isTagged(overlay) && Object.keys(overlay.result.values).length === 0)
  const lastClose = isAwaited ? context.viewport.getAllCandles().close.at(-1) : undefined
  return columnWidth(context.ctx, context, lastClose === undefined ? prices : [...prices, lastClose])
}

/** Returns the boxes that the overlays' tags will take, as long as nothing else lies there. */
export function valueTagBoxes(context: PassContext): Rect[] {
  const { ctx, viewport, overlayIndicators } = context
  const { x, y, width: plotWidth, height: plotHeight } = getPlotClipRect(viewport.getConfig())
  const bounds = { top: y, bottom: y + plotHeight }
  const prices = taggedPrices(overlayIndicators, drawnRange(viewport)).filter((price) => {
    const centreY = viewport.priceToY(price)
    return centreY >= bounds.top && centreY <= bounds.bottom
  })
  const width = columnWidth(ctx, context, prices)
  const centres = prices.map((price) => viewport.priceToY(price))
  return layoutValueTags(centres, bounds, []).flatMap((centreY) =>
    centreY === null
      ? []
      : { x: x + plotWidth - width, y: centreY - VALUE_TAG_HEIGHT / 2, width, height: VALUE_TAG_HEIGHT },
  )
}

function taggedPrices(overlays: Overlays, range: IndexRange): number[] {
  return overlays
    .filter(isTagged)
    .flatMap(({ result }) => Object.values(result.values))
    .map((series) => lastValueIn(series, range))
    .filter((price) => !Number.isNaN(price))
}

function isTagged({ result, config }: OverlayIndicatorEntry): boolean {
  return !UNTAGGED_TYPES.has(result.type) && config?.visible !== false
}

function columnWidth(ctx: Surface, state: Readonly<ChartState>, prices: readonly number[]): number {
  const texts = prices.map((price) => `${WIDEST_LABEL} ${asZeros(formatPrice(state, price))}`)
  return texts.length > 0 ? tagColumnWidth(ctx, texts) : 0
}
