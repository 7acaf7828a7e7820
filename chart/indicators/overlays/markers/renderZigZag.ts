import { measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import { overlaps } from '#chart/engine/frames/Surface.ts'
import { latestCandleBox } from '#chart/engine/series/primitives/latestCandleBox.ts'
import { lastAtOrBefore } from '#chart/engine/time/slotMapping.ts'
import { clippedEnd } from '#chart/engine/viewport/ReadonlyViewport.ts'
import type { Overlay } from '#chart/indicators/overlays/Overlay.ts'
import type { PricePane } from '#chart/indicators/overlays/PricePane.ts'
import { drawLabelBox } from '#chart/indicators/strokes/drawLabelBox.ts'
import { strokePath } from '#chart/indicators/strokes/Pen.ts'
import type { IndexRange } from '#chart/indicators/strokes/seriesValues.ts'
import type { Column } from '#packages/core/bars/BarColumns.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import { withAlpha } from '#packages/core/theme/colorText.ts'
import { EDITION_DOWN_COLOR, EDITION_UP_COLOR } from '#packages/core/theme/themes.ts'

export interface Pivot {
  index: number
  price: number
  isHigh: boolean
  /** True for the newest pivot, which may still move. */
  isLast: boolean
}

/** Caches the pivot indexes of each series. A series never changes, so it is scanned only once. */
const indexesBySeries = new WeakMap<Column, Column>()

const LINE = { color: '#ff9800', widthPx: 1.5 }
const LAST_PIVOT_RING = { color: '#94a3b8', width: 1.2 }
const DOT_RADIUS_PX = 3
/** A label may reach into the view from this many bars outside it. */
const MARGIN_BARS = 2
/** A shorter swing has no room for its percentage. */
const MIN_SWING_BARS = 4
const PRICE_OFFSET_PX = 16
const SWING_OFFSET_PX = 12
const GROUND_ALPHA = 0.85
const LABEL = { fontSizePx: 12, heightPx: 18, paddingPx: 12, radiusPx: 6, fill: 'rgba(148, 163, 184, 0.18)' }

/** `x` and `y` are its centre. */
interface Label {
  x: number
  y: number
  text: string
  color: string
}

/** The line from pivot to pivot, with each pivot's price and each swing's size. */
export function renderZigZag(pane: PricePane, { values: { zigzag }, colors }: Overlay): void {
  if (!zigzag) return
  const { ctx, viewport, xOf, yOf } = pane
  const range = { startIndex: pane.startIndex - MARGIN_BARS, endIndex: pane.endIndex + MARGIN_BARS }
  const pivots = pivotsAround(zigzag, range, viewport.getClipIndex())
  ctx.beginPath()
  for (const { index, price } of pivots) ctx.lineTo(xOf(index), yOf(price))
  strokePath(ctx, { color: colors[0] || LINE.color, width: LINE.widthPx })

  const marked = pivots.filter(({ index }) => index >= range.startIndex && index <= range.endIndex)
  drawLabels(pane, [
    ...marked.flatMap((pivot) => priceLabel(pane, pivot)),
    ...pivots.flatMap((pivot, k) =>
      k > 0 && pivot.index <= range.endIndex ? swingLabel(pane, pivots[k - 1]!, pivot) : [],
    ),
  ])
  for (const pivot of marked) drawDot(pane, pivot)
}

function markColor({ isHigh, isLast }: Pivot): string {
  if (isLast) return LAST_PIVOT_RING.color
  return isHigh ? EDITION_UP_COLOR : EDITION_DOWN_COLOR
}

function drawDot({ ctx, xOf, yOf }: PricePane, pivot: Pivot): void {
  ctx.beginPath()
  ctx.arc(xOf(pivot.index), yOf(pivot.price), DOT_RADIUS_PX, 0, 2 * Math.PI)
  ctx.fillStyle = pivot.isLast ? '#fff' : markColor(pivot)
  ctx.fill()
  if (pivot.isLast) strokePath(ctx, LAST_PIVOT_RING)
}

function priceLabel({ xOf, yOf, upward, priceText, plot }: PricePane, pivot: Pivot): Label[] {
  const pivotY = yOf(pivot.price)
  // The highest and the lowest pivot can be too near the plot's edge for the whole offset, or for a label at all.
  const top = Math.min(pivotY, plot.y + LABEL.heightPx / 2)
  const bottom = Math.max(pivotY, plot.y + plot.height - LABEL.heightPx / 2)
  const y = clamp(pivotY + (pivot.isHigh ? upward : -upward) * PRICE_OFFSET_PX, top, bottom)
  if (Math.abs(y - pivotY) < LABEL.heightPx / 2) return []
  return [{ x: xOf(pivot.index), y, text: priceText(pivot.price), color: markColor(pivot) }]
}

function swingLabel({ xOf, yOf, upward }: PricePane, from: Pivot, to: Pivot): Label[] {
  if (to.index - from.index < MIN_SWING_BARS || from.price === 0) return []
  const percent = ((to.price - from.price) / Math.abs(from.price)) * 100
  const isRise = percent >= 0
  return [
    {
      x: (xOf(from.index) + xOf(to.index)) / 2,
      y: (yOf(from.price) + yOf(to.price)) / 2 + (isRise ? upward : -upward) * SWING_OFFSET_PX,
      text: `${isRise ? '+' : '−'}${Math.abs(percent).toFixed(1)}%`,
      color: isRise ? EDITION_UP_COLOR : EDITION_DOWN_COLOR,
    },
  ]
}

/** A label that would cover an earlier one, or the latest candle, is left out. */
function drawLabels({ ctx, viewport, haloColor, keepClear }: PricePane, labels: readonly Label[]): void {
  const { fontSizePx, heightPx, paddingPx, radiusPx, fill } = LABEL
  const ground = withAlpha(haloColor, GROUND_ALPHA)
  const candle = latestCandleBox(viewport)
  const taken = candle ? [candle] : []
  const font = canvasFont(fontSizePx, 500)
  ctx.font = font
  for (const { x, y, text, color } of labels) {
    const width = measureTextInFont(ctx, font, text) + paddingPx
    const box = { x: x - width / 2, y: y - heightPx / 2, width, height: heightPx }
    if (taken.some((other) => overlaps(box, other))) continue
    taken.push(box)
    keepClear(box)
    drawLabelBox(ctx, box, text, { fontSizePx, radiusPx, ground, fill, textColor: color })
  }
}

/** The pivots in the range, and the nearest one on either side of it; none after a replay's `clipIndex`. */
function pivotsAround(prices: Column, { startIndex, endIndex }: IndexRange, clipIndex: number): Pivot[] {
  const indexes = pivotIndexes(prices)
  const last = lastAtOrBefore(indexes, clippedEnd(Infinity, clipIndex))
  const from = Math.max(0, lastAtOrBefore(indexes, startIndex - 1))
  const to = Math.min(last, lastAtOrBefore(indexes, endIndex) + 1)
  const priceOf = (pivot: number) => prices[indexes[pivot]!]!
  const pivots: Pivot[] = []
  for (let pivot = from; pivot <= to; pivot++) {
    const neighbour = pivot > 0 ? pivot - 1 : Math.min(1, last)
    const price = priceOf(pivot)
    pivots.push({ index: indexes[pivot]!, price, isHigh: price >= priceOf(neighbour), isLast: pivot === last })
  }
  return pivots
}

function pivotIndexes(prices: Column): Column {
  const known = indexesBySeries.get(prices)
  if (known) return known
  const found: number[] = []
  for (let i = 0; i < prices.length; i++) if (Number.isFinite(prices[i])) found.push(i)
  const indexes = Float64Array.from(found)
  indexesBySeries.set(prices, indexes)
  return indexes
}
