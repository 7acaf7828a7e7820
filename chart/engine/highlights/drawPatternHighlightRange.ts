import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import type { Rect } from '#chart/engine/frames/Surface.ts'
import { LEGEND } from '#chart/engine/legend/legendRow.ts'
import { derivedSlotsOf } from '#chart/engine/series/derived/derivedAxis.ts'
import { wickEnds } from '#chart/engine/series/primitives/barGeometry.ts'
import { lastKnownIndex, type ReadonlyViewport } from '#chart/engine/viewport/ReadonlyViewport.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import { parseRgba, withAlpha } from '#packages/core/theme/colorText.ts'
import { coversArrow, placeArrowMarker } from './arrows.ts'
import type { PatternHighlightRange } from './highlights.ts'

const BOX = { pricePadding: 0.15, sidePaddingPx: 4, radiusPx: 4, fillAlpha: 0.06, borderAlpha: 0.5, borderPx: 1.5 }
const PILL = { heightPx: 14, paddingPx: 5, gapPx: 3, arrowDistancePx: 9, radiusPx: 3, alpha: 0.85 }
const SUFFIXES = new Map([
  ['bullish', ' ▲'],
  ['bearish', ' ▼'],
])

/** The centres of the outermost slots in view, and the prices between them. */
interface Extent {
  firstX: number
  lastX: number
  high: number
  low: number
}

export function drawPatternHighlightRange(context: PassContext, range: PatternHighlightRange, boxColor: string): void {
  const { ctx } = context
  const box = placeBox(context, range)
  if (!box) return
  const isReadable = parseRgba(boxColor) !== null
  ctx.save()
  ctx.fillStyle = ctx.strokeStyle = withAlpha(boxColor, 1)
  ctx.beginPath()
  ctx.roundRect(box.x, box.y, box.width, box.height, BOX.radiusPx)
  ctx.globalAlpha = BOX.fillAlpha
  ctx.fill()
  ctx.globalAlpha = isReadable ? BOX.borderAlpha : 1
  ctx.lineWidth = BOX.borderPx
  ctx.stroke()
  if (range.name) drawPill(context, range, box)
  ctx.restore()
}

/** Returns where the name stands, or undefined while the range is out of view. */
export function placeHighlightName(context: PassContext, range: PatternHighlightRange): Rect | undefined {
  const box = range.name ? placeBox(context, range) : undefined
  return box && placePill(context, labelOf(range), box)
}

function placeBox(context: PassContext, range: PatternHighlightRange): Rect | undefined {
  const { isReplay, viewport } = context
  // A match that was found before the replay began would tell what comes.
  if (isReplay && range.isClosable && range.end > lastKnownIndex(viewport)) return undefined
  const extent = derivedSlotsOf(context) ? extentOfElements(context, range) : extentOfBars(viewport, range)
  if (!extent) return undefined
  const plot = getPlotClipRect(viewport.getConfig())
  const [top, bottom] = wickEnds(viewport.priceToY(extent.high), viewport.priceToY(extent.low))
  const halfBar = viewport.getCandleWidth() / 2
  const [x, width] = padWithin(extent.firstX - halfBar, extent.lastX + halfBar, BOX.sidePaddingPx, plot.x, plot.width)
  // The padding is added in pixels, because padded prices could fall below zero, which a log scale cannot place.
  const [y, height] = padWithin(top, bottom, (bottom - top) * BOX.pricePadding, plot.y, plot.height)
  return { x, y, width, height }
}

function extentOfBars(viewport: ReadonlyViewport, range: PatternHighlightRange): Extent | undefined {
  const { candles, start, end } = viewport.getVisibleRange()
  const from = Math.max(Math.ceil(range.start), start)
  const to = Math.min(Math.floor(range.end), end)
  if (!(from <= to)) return undefined
  let high = -Infinity
  let low = Infinity
  for (let i = from; i <= to; i++) {
    high = Math.max(high, candles.high[i]!)
    low = Math.min(low, candles.low[i]!)
  }
  // A range that begins outside the view has no border on that side.
  const isCut = from > Math.max(0, Math.ceil(range.start))
  return { firstX: viewport.indexToX(isCut ? from - 1 : from), lastX: viewport.indexToX(to), high, low }
}

/** Returns the extent on a derived chart type: the slots of the elements that the range's bars have completed. */
function extentOfElements(context: PassContext, { start, end }: PatternHighlightRange): Extent | undefined {
  const slots = derivedSlotsOf(context)?.filter(({ bar }) => bar.sourceIndex >= start && bar.sourceIndex <= end)
  if (!slots?.length) return undefined
  return {
    firstX: slots[0]!.x,
    lastX: slots.at(-1)!.x,
    high: Math.max(...slots.map(({ bar }) => bar.high)),
    low: Math.min(...slots.map(({ bar }) => bar.low)),
  }
}

/** Returns start and length of a padded span. Where the bars end inside the plot, so does the border. */
function padWithin(from: number, to: number, padding: number, plotStart: number, plotLength: number): [number, number] {
  const plotEnd = plotStart + plotLength
  const start = from < plotStart ? from - padding : Math.max(from - padding, plotStart + BOX.borderPx)
  const end = to > plotEnd ? to + padding : Math.min(to + padding, plotEnd - BOX.borderPx)
  return [start, end - start]
}

function labelOf({ name = '', type = '', isClosable }: PatternHighlightRange): string {
  return name + (SUFFIXES.get(type) ?? '') + (isClosable ? '  ×' : '')
}

/**
 * Places the name above the box's middle. It moves inwards where the plot's edge would cut it, or the legend or an
 * arrow would cover it.
 */
function placePill(context: PassContext, label: string, box: Rect): Rect | undefined {
  const { ctx, viewport, patternArrowMarker } = context
  const plot = getPlotClipRect(viewport.getConfig())
  if (box.y + box.height < plot.y) return undefined
  const width = measureTextInFont(ctx, canvasFont(12), label) + 2 * PILL.paddingPx
  let x = Math.round(Math.max(plot.x, Math.min(box.x + (box.width - width) / 2, plot.x + plot.width - width)))
  const belowLegend = plot.y + LEGEND.top + LEGEND.rowHeight + PILL.gapPx
  const y = Math.round(Math.max(belowLegend, box.y - PILL.heightPx - PILL.gapPx))
  const arrow = patternArrowMarker && placeArrowMarker(context, patternArrowMarker)
  if (arrow && coversArrow({ x, y, width, height: PILL.heightPx }, arrow)) {
    const fitsRight = arrow.x + PILL.arrowDistancePx + width <= plot.x + plot.width
    x = Math.round(fitsRight ? arrow.x + PILL.arrowDistancePx : arrow.x - PILL.arrowDistancePx - width)
  }
  return { x, y, width, height: PILL.heightPx }
}

function drawPill(context: PassContext, range: PatternHighlightRange, box: Rect): void {
  const { ctx } = context
  const label = labelOf(range)
  const pill = placePill(context, label, box)
  if (!pill) return
  context.labelBoxes.push(pill)
  ctx.globalAlpha = PILL.alpha
  ctx.fillStyle = range.color
  ctx.beginPath()
  ctx.roundRect(pill.x, pill.y, pill.width, pill.height, PILL.radiusPx)
  ctx.fill()
  ctx.globalAlpha = 1
  ctx.fillStyle = '#fff'
  ctx.font = canvasFont(12)
  ctx.textAlign = 'center'
  ctx.textBaseline = 'middle'
  ctx.fillText(label, pill.x + pill.width / 2, pill.y + pill.height / 2)
}
