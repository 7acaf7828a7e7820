/*
 * Draws the chart types whose elements are derived from bars instead of being the bars themselves.
 * Three of them hand their cached slots and a look to one routine, which projects the slots into
 * the shared screen buffers, sorts their positions by direction and paints the confirmed elements
 * before the provisional ones. Kagi skips those buffers and strokes its segments as paths, one
 * stroke for each look. In both cases the faint elements come last, because the lowered canvas
 * opacity is not raised again here.
 */
import type { KagiSegment } from '#chart/engine/series/builders/buildKagiSegments.ts'
import type { DerivedDisplayBar, SlottedElement } from '#chart/engine/series/derived/DerivedDisplayCache.ts'
import { barDeviceWidths, withinReach } from '#chart/engine/series/primitives/barGeometry.ts'
import type { VisibleBars } from '#chart/engine/series/VisibleBars.ts'
import { BarPainter } from './BarPainter.ts'
import { drawCandles } from './barRules.ts'
import type { ScreenBars } from './ScreenBars.ts'
import type { SeriesDrawContext } from './SeriesDrawContext.ts'

/**
 * An element without the `provisional` flag counts as confirmed.
 */
type Slots = readonly DerivedDisplayBar<SlottedElement & { provisional?: boolean }>[]

/**
 * `hasWicks` also decides how wide the bodies are and whether highs and lows are projected at all.
 */
interface Look {
  hasWicks?: boolean
  hasOutline?: boolean
}

const WIDTH_PX = { breakthrough: 2.2, ordinary: 1.1 }

/** The opacity of an element that a later tick may still undo. */
const PROVISIONAL_ALPHA = 0.55

export function drawRenko(context: SeriesDrawContext, bars: VisibleBars): void {
  drawSlots(context, bars, context.caches.renkoDisplay(), { hasWicks: context.options.renko.showWicks })
}

export function drawRangeBars(context: SeriesDrawContext, bars: VisibleBars): void {
  drawSlots(context, bars, context.caches.rangeDisplay(), { hasWicks: true })
}

/**
 * A frame is worth painting only if a line colour differs from its fill. One differing side turns
 * frames on for both.
 */
export function drawLineBreak(context: SeriesDrawContext, bars: VisibleBars): void {
  const { style, caches } = context
  const hasOutline = style.bullishColor !== style.bullishFillColor || style.bearishColor !== style.bearishFillColor
  drawSlots(context, bars, caches.lineBreakDisplay(), { hasOutline })
}

/** Each segment is an elbow: level from the bar where it started to the bar where it ended, then up or down. */
export function drawKagi(context: SeriesDrawContext, bars: VisibleBars): void {
  const { ctx, caches } = context
  const segments = caches.kagiSegments(bars.first, bars.first + bars.length - 1)
  // Each elbow is a subpath of its own, so the caps shape its two ends and the join its corner.
  ctx.lineCap = 'round'
  ctx.lineJoin = 'round'
  let drawnLooks = 0
  for (const segment of segments) {
    // The first segment of a look strokes all others like it, so later ones are skipped by their
    // bit.
    if (drawnLooks & lookOf(segment)) continue
    drawnLooks |= lookOf(segment)
    strokeElbowsLike(context, segment, segments)
  }
}

/** Bars that make no element yet are drawn as candles. */
function drawSlots(context: SeriesDrawContext, bars: VisibleBars, slots: Slots, look: Look): void {
  // This return also guards the read of `slots[0]` below.
  if (slots.length === 0) return drawCandles(context, bars)
  const { ctx, metrics, style, buffers } = context
  const painter = new BarPainter(ctx, metrics, projectSlots(context, slots, look))
  // The first slot's width serves for all elements. Without wicks, a width of 6.4 at a scale of 2
  // gives floor(12.8) = 12 device pixels, and a very narrow slot still gets 1.
  const { width } = slots[0]!
  const { bodyDev: centredDev, wickDev } = barDeviceWidths(metrics, width)
  // Only a wick needs a body that it can stand in the middle of.
  const bodyDev = look.hasWicks ? centredDev : Math.max(1, Math.floor(width * metrics.scaleX))
  // These are references to the two position lists, which `sortSlots` refills before each pass.
  const sides = [
    { positions: buffers.bullish.positions, line: style.bullishColor, fill: style.bullishFillColor },
    { positions: buffers.bearish.positions, line: style.bearishColor, fill: style.bearishFillColor },
  ]
  // The provisional elements are the last ones.
  const confirmedCount = slots.findLastIndex(({ bar }) => !bar.provisional) + 1

  // With 10 slots of which the last 2 are provisional, `confirmedCount` is 8: the first pass
  // paints 0 to 7, the second 8 and 9. If all are provisional, the count is 0 and the first pass
  // is empty.
  for (const isFaint of [false, true]) {
    sortSlots(context, slots, isFaint ? confirmedCount : 0, isFaint ? slots.length : confirmedCount)
    if (isFaint) ctx.globalAlpha = PROVISIONAL_ALPHA
    for (const { positions, line, fill } of sides) {
      // A faint body would let a wick behind it show through, whereas a confirmed body is simply
      // painted over its wick.
      if (look.hasWicks && isFaint) painter.strokeWicksAroundBodies(positions, line, wickDev)
      else if (look.hasWicks) painter.strokeWicks(positions, line, wickDev)
      painter.fillBodies(positions, fill, bodyDev)
      if (look.hasOutline) painter.fillFrames(positions, line, bodyDev, wickDev)
    }
  }
}

/**
 * Stores indices into `slots`, which match the projected columns, for `from` up to but not
 * including `until`. An element that closes where it opened counts as bullish.
 */
function sortSlots({ buffers }: SeriesDrawContext, slots: Slots, from: number, until: number): void {
  buffers.clear()
  for (let k = from; k < until; k++) {
    const { open, close } = slots[k]!.bar
    const { positions } = close >= open ? buffers.bullish : buffers.bearish
    positions.add(k)
  }
}

/**
 * The columns first take plain prices, which `project` then gets together with the viewport. The
 * slot's `x` is copied as it is and is not among the columns passed on.
 */
function projectSlots({ viewport, buffers }: SeriesDrawContext, slots: Slots, { hasWicks }: Look): ScreenBars {
  const { x, openY: open, highY: high, lowY: low, closeY: close } = buffers.screen.reserve(slots.length)
  for (let k = 0; k < slots.length; k++) {
    const { bar } = slots[k]!
    x[k] = slots[k]!.x
    open[k] = bar.open
    close[k] = bar.close
    if (!hasWicks) continue
    // An element without a wick price of its own falls back to its high or low.
    high[k] = bar.wickHigh ?? bar.high
    low[k] = bar.wickLow ?? bar.low
  }
  return buffers.screen.project(viewport, slots.length, hasWicks ? { open, high, low, close } : { open, close })
}

/** Returns a flag for the segment's look. Each of the eight combinations of its three properties has its own bit. */
function lookOf({ direction, breakthrough, provisional }: KagiSegment): number {
  // A rising, confirmed breakthrough gives 1 + 2 + 0 = 3, so bit 8; a falling, ordinary,
  // provisional segment gives 4, so bit 16.
  return 1 << ((direction === 1 ? 1 : 0) + (breakthrough ? 2 : 0) + (provisional ? 4 : 0))
}

/**
 * Collects all segments that look like `model` into one path, so that a single stroke with one
 * colour, width and opacity covers them.
 */
function strokeElbowsLike(context: SeriesDrawContext, model: KagiSegment, segments: readonly KagiSegment[]): void {
  const { ctx, metrics, viewport, style } = context
  const look = lookOf(model)
  const widthPx = model.breakthrough ? WIDTH_PX.breakthrough : WIDTH_PX.ordinary
  const { deviceWidth } = metrics.lineWidth(widthPx)
  ctx.beginPath()
  for (const segment of segments) {
    if (lookOf(segment) !== look) continue
    const fromX = metrics.lineX(withinReach(viewport.indexToX(segment.startIndex)), deviceWidth)
    const toX = metrics.lineX(withinReach(viewport.indexToX(segment.endIndex)), deviceWidth)
    const fromY = metrics.lineY(withinReach(viewport.priceToY(segment.fromPrice)), deviceWidth)
    const toY = metrics.lineY(withinReach(viewport.priceToY(segment.toPrice)), deviceWidth)
    ctx.moveTo(fromX, fromY)
    ctx.lineTo(toX, fromY)
    ctx.lineTo(toX, toY)
  }
  // Only the last segment can be provisional, so nothing is drawn after it.
  if (model.provisional) ctx.globalAlpha = PROVISIONAL_ALPHA
  ctx.strokeStyle = model.direction === 1 ? style.bullishColor : style.bearishColor
  ctx.lineWidth = widthPx
  ctx.stroke()
}
