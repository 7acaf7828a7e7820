import { mainPaneBottom } from '#chart/engine/frames/getPlotClipRect.ts'
import { heikinAshiClose } from '#chart/engine/series/builders/HeikinAshiSeries.ts'
import { barDeviceWidths } from '#chart/engine/series/primitives/barGeometry.ts'
import { downsampleExtremes } from '#chart/engine/series/thinning.ts'
import type { VisibleBars } from '#chart/engine/series/VisibleBars.ts'
import { BarPainter } from './BarPainter.ts'
import { BULLISH, groupIndexOf, GROUPS, type BarGroup } from './SeriesBuffers.ts'
import type { SeriesDrawContext } from './SeriesDrawContext.ts'

/** The body widths, in slots, of a bar without volume and of the bar with the most volume in view. */
const MIN_WIDTH = 0.2
const MAX_WIDTH = 1.5
const SHARE_WITHOUT_VOLUMES = 0.5

const SLOT_SHARE = 0.4

/**
 * Draws candles. A script's colour applies to the body or the doji's stroke, while the wick still shows direction and
 * limit.
 */
export function drawCandles(context: SeriesDrawContext, bars: VisibleBars): void {
  const { ctx, metrics, viewport, style, buffers } = context
  const { high, low } = downsampleExtremes(bars, context.dsSortedIndices) ?? bars
  const screen = buffers.screen.place(viewport, bars, { open: bars.open, high, low, close: bars.close })
  const painter = new BarPainter(ctx, metrics, screen)
  const { bodyDev, wickDev } = barDeviceWidths(metrics, viewport.getCandleWidth())
  const isOneStroke = (group: BarGroup) => bodyDev === wickDev && style[group.body] === style[group.wick]
  sortCandles(context, bars)

  for (const group of GROUPS) {
    const { positions, recolored } = buffers.groups[group.index]
    if (isOneStroke(group)) painter.strokeThinCandles(positions, style[group.wick], wickDev)
    else painter.strokeWicks(positions, style[group.wick], wickDev)
    painter.strokeWicks(recolored, style[group.wick], wickDev)
  }
  for (const group of GROUPS) {
    if (!isOneStroke(group)) painter.fillBodies(buffers.groups[group.index].positions, style[group.body], bodyDev)
  }
  for (const [color, positions] of buffers.bodiesByColor) painter.fillBodies(positions, color, bodyDev)
}

/** Rising bars are frames, whose wick stops at the body. Bars at a price limit stay filled. */
export function drawHollowCandles(context: SeriesDrawContext, bars: VisibleBars): void {
  const { ctx, metrics, viewport, style, buffers } = context
  const { high, low } = downsampleExtremes(bars, context.dsSortedIndices) ?? bars
  const screen = buffers.screen.place(viewport, bars, { open: bars.open, high, low, close: bars.close })
  const painter = new BarPainter(ctx, metrics, screen)
  const { bodyDev, wickDev } = barDeviceWidths(metrics, viewport.getCandleWidth())
  sortByGroup(context, bars)

  for (const { index, wick, body } of GROUPS) {
    const { positions } = buffers.groups[index]
    const isHollow = index === BULLISH.index
    if (isHollow && bodyDev > 2 * wickDev) painter.strokeWicksAroundBodies(positions, style[wick], wickDev)
    else painter.strokeWicks(positions, style[wick], wickDev)
    if (isHollow) painter.fillFrames(positions, style.bullishColor, bodyDev, wickDev)
    else painter.fillBodies(positions, style[body], bodyDev)
  }
}

export function drawVolumeCandles(context: SeriesDrawContext, bars: VisibleBars): void {
  const { ctx, metrics, viewport, buffers } = context
  const slot = viewport.getCandleWidth()
  const painter = new BarPainter(ctx, metrics, buffers.screen.place(viewport, bars, bars))
  // When even the widest body is no wider than its wick, all bodies have the same width.
  const { bodyDev: widestDev, wickDev } = barDeviceWidths(metrics, slot * MAX_WIDTH, slot)
  sortByDirection(context, bars)
  paintByDirection(context, painter, { wickDev, bodyDev: widestDev === wickDev ? wickDev : bodyWidths(context, bars) })
}

export function drawHeikinAshi(context: SeriesDrawContext, bars: VisibleBars): void {
  const { ctx, metrics, viewport, buffers } = context
  bars.detachPrices()
  const { high, low } = downsampleExtremes(bars, context.dsSortedIndices) ?? bars
  smoothBars(context, bars, high, low)
  const screen = buffers.screen.place(viewport, bars, { open: bars.open, high, low, close: bars.close })
  sortByDirection(context, bars)
  paintByDirection(context, new BarPainter(ctx, metrics, screen), barDeviceWidths(metrics, viewport.getCandleWidth()))
}

/** Draws a line from high to low, with the open as a tick to its left and the close as one to its right. */
export function drawOhlcBars(context: SeriesDrawContext, bars: VisibleBars): void {
  const { ctx, metrics, viewport, style, buffers } = context
  const { high, low } = downsampleExtremes(bars, context.dsSortedIndices) ?? bars
  const { deviceWidth } = metrics.lineWidth(1)
  // The reach is in whole device pixels, so that both ticks are equally long.
  const reach = Math.floor((viewport.getCandleWidth() * metrics.scaleX - deviceWidth) / 2)
  // Without room for ticks the line is a body, so that a bar that never moved still shows.
  const prices = reach < 1 ? { open: low, close: high } : { open: bars.open, high, low, close: bars.close }
  const painter = new BarPainter(ctx, metrics, buffers.screen.place(viewport, bars, prices))
  sortByGroup(context, bars)

  for (const { index, wick } of GROUPS) {
    const { positions } = buffers.groups[index]
    if (reach < 1) painter.fillBodies(positions, style[wick], deviceWidth)
    else {
      painter.strokeWicks(positions, style[wick], deviceWidth)
      painter.strokeTicks(positions, style[wick], deviceWidth, reach)
    }
  }
}

export function drawHighLowBars(context: SeriesDrawContext, bars: VisibleBars): void {
  const { ctx, metrics, viewport, style, buffers } = context
  const painter = new BarPainter(
    ctx,
    metrics,
    buffers.screen.place(viewport, bars, { open: bars.low, close: bars.high }),
  )
  const bodyDev = metrics.lineWidth(Math.max(1, viewport.getCandleWidth() * SLOT_SHARE)).deviceWidth
  sortByDirection(context, bars)
  painter.fillBodies(buffers.bullish.positions, style.bullishColor, bodyDev)
  painter.fillBodies(buffers.bearish.positions, style.bearishColor, bodyDev)
}

/** Draws a column from the close down to the plot's bottom, as wide as the slot and not snapped to pixels. */
export function drawColumns(context: SeriesDrawContext, bars: VisibleBars): void {
  fillColumns(context, bars, 'rising')
  fillColumns(context, bars, 'falling')
}

function sortCandles(context: SeriesDrawContext, bars: VisibleBars): void {
  const { style, buffers, scriptBarcolors, dsSortedIndices: kept } = context
  const { first, open, close, prevClose, limitFlag } = bars
  for (let n = 0, count = (kept ?? bars).length; n < count; n++) {
    const k = kept ? kept[n]! : n
    const index = groupIndexOf(open[k]!, close[k]!, prevClose[k]!, limitFlag[k]!)
    const { positions, recolored } = buffers.groups[index]
    // A doji is a stroke, not a body, and so has the colour of its wick.
    const ownColor = scriptBarcolors?.[first + k] || (open[k] === close[k] ? style[GROUPS[index].wick] : undefined)
    if (ownColor) {
      recolored.add(k)
      buffers.bodiesOf(ownColor).add(k)
    } else positions.add(k)
  }
}

/** Returns the width of each body in device pixels, by position. */
function bodyWidths({ metrics, viewport }: SeriesDrawContext, { volume, length }: VisibleBars): Int32Array {
  const slot = viewport.getCandleWidth()
  let maxVolume = 0
  for (let k = 0; k < length; k++) if (volume[k]! > maxVolume) maxVolume = volume[k]!
  const widths = new Int32Array(length)
  for (let k = 0; k < length; k++) {
    const share = maxVolume > 0 ? volume[k]! / maxVolume || 0 : SHARE_WITHOUT_VOLUMES
    widths[k] = barDeviceWidths(metrics, slot * (MIN_WIDTH + (MAX_WIDTH - MIN_WIDTH) * share), slot).bodyDev
  }
  return widths
}

/** Writes the heikin-ashi prices over the frame's copy of the bars; NaN where there are none yet. */
function smoothBars({ caches }: SeriesDrawContext, bars: VisibleBars, high: Float64Array, low: Float64Array): void {
  const { first, length, open, close } = bars
  const { haOpen, haClose } = caches.heikinAshiValues()
  // The last close comes from the eased live bar, or its body would jump while its wick glides.
  const lastClose = heikinAshiClose(bars, length - 1)
  open.set(haOpen.subarray(first, first + length))
  close.set(haClose.subarray(first, first + length))
  if (lastClose > 0) close[length - 1] = lastClose

  for (let k = 0; k < length; k++) {
    const ownHigh = high[k]! > 0 && high[k]! < Infinity ? high[k]! : close[k]!
    const ownLow = low[k]! > 0 && low[k]! <= ownHigh ? low[k]! : close[k]!
    high[k] = Math.max(ownHigh, open[k]!, close[k]!)
    low[k] = Math.min(ownLow, open[k]!, close[k]!)
  }
}

function fillColumns(context: SeriesDrawContext, bars: VisibleBars, direction: 'rising' | 'falling'): void {
  const { ctx, viewport, style, dsSortedIndices: kept } = context
  const { first, open, close } = bars
  const rises = direction === 'rising'
  const width = viewport.getCandleWidth()
  const bottom = mainPaneBottom(viewport.getConfig())
  ctx.beginPath()
  for (let n = 0, count = (kept ?? bars).length; n < count; n++) {
    const k = kept ? kept[n]! : n
    if (close[k]! >= open[k]! !== rises) continue
    const top = Math.max(0, viewport.priceToY(close[k]!))
    if (top < bottom) ctx.rect(viewport.indexToX(first + k) - width / 2, top, width, bottom - top)
  }
  ctx.fillStyle = rises ? style.bullishFillColor : style.bearishFillColor
  ctx.fill()
}

/** Sorts the kept bars into the positions of the four groups, as candles are coloured. */
function sortByGroup({ buffers, dsSortedIndices: kept }: SeriesDrawContext, bars: VisibleBars): void {
  const { open, close, prevClose, limitFlag } = bars
  const lists = buffers.groups.map(({ positions }) => positions)
  for (let n = 0, count = (kept ?? bars).length; n < count; n++) {
    const k = kept ? kept[n]! : n
    lists[groupIndexOf(open[k]!, close[k]!, prevClose[k]!, limitFlag[k]!)]!.add(k)
  }
}

/**
 * Sorts the kept bars into the bullish and the bearish group, by open and close alone. A bar without them is in
 * neither.
 */
function sortByDirection({ buffers, dsSortedIndices: kept }: SeriesDrawContext, bars: VisibleBars): void {
  const { open, close } = bars
  for (let n = 0, count = (kept ?? bars).length; n < count; n++) {
    const k = kept ? kept[n]! : n
    if (close[k]! >= open[k]!) buffers.bullish.positions.add(k)
    else if (close[k]! < open[k]!) buffers.bearish.positions.add(k)
  }
}

/** Draws the bullish and the bearish positions as candles, the bodies over the wicks. */
function paintByDirection(
  { style, buffers: { bullish, bearish } }: SeriesDrawContext,
  painter: BarPainter,
  { wickDev, bodyDev }: { wickDev: number; bodyDev: number | Int32Array },
): void {
  painter.strokeWicks(bullish.positions, style.bullishColor, wickDev)
  painter.strokeWicks(bearish.positions, style.bearishColor, wickDev)
  painter.fillBodies(bullish.positions, style.bullishFillColor, bodyDev)
  painter.fillBodies(bearish.positions, style.bearishFillColor, bodyDev)
}
