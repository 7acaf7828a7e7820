/*
 * Paints the markers of scripts with their texts. `drawScriptShapes` first gives each shape a
 * position and a size in pixels, then paints in two rounds. The first covers figures with captions
 * and tags, which share one list of occupied boxes, so a caption gives way to what was written
 * before it. The second covers the markers that name a rule, whose bubbles lie on top and avoid
 * only each other. Colours go through `markerInk`, except for the text on a tag.
 */
import { isLightTheme } from '#chart/engine/color/themeColors.ts'
import { measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import { overlaps, type Rect } from '#chart/engine/frames/Surface.ts'
import { inkOf, type Pane } from '#chart/indicators/scripts/Pane.ts'
import { traceCross } from '#chart/indicators/scripts/plots/plots.ts'
import { strokePath } from '#chart/indicators/strokes/Pen.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { PineShapeSize, PineShapeStyle } from '#packages/core/scripts/pineOutputs.ts'
import type { ScriptShape } from '#packages/core/scripts/ScriptOutputBatch.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'

/** CSS px, like all lengths here. */
const SIZES: Record<PineShapeSize, number> = { tiny: 8, small: 12, normal: 16, large: 22, huge: 28 }
/** Markers of a usual size that stand at a price, such as a backtest's entries, would bury thin bars. */
const SMALLEST_AT_PRICE = 8
/**
 * The distance from a tag's point to its body.
 */
const TAG_POINTER = 5
/**
 * The five tries give connectors of 16, 42, 68, 94 and 120. A step is larger than a bubble's
 * height, so the places of one marker never overlap.
 */
const BUBBLE = { height: 20, firstConnector: 16, connectorStep: 26, tries: 5, maxTitleLength: 30 }

type Corner = [x: number, y: number]

/** In marker sizes from its centre. The other styles are circles. A stem is a line of two corners. */
// oxfmt-ignore
const FIGURES: Partial<Record<PineShapeStyle, Corner[][]>> = {
  triangleup: [[[0, -0.5], [-0.5, 0.5], [0.5, 0.5]]],
  triangledown: [[[0, 0.5], [-0.5, -0.5], [0.5, -0.5]]],
  diamond: [[[0, -0.5], [0.5, 0], [0, 0.5], [-0.5, 0]]],
  square: [[[-0.5, -0.5], [0.5, -0.5], [0.5, 0.5], [-0.5, 0.5]]],
  arrowup: [[[0, -0.65], [-0.35, 0.05], [0.35, 0.05]], [[0, 0.5], [0, 0]]],
  arrowdown: [[[0, 0.65], [-0.35, -0.05], [0.35, -0.05]], [[0, -0.5], [0, 0]]],
  flag: [[[0, -1.2], [0.6, -0.8], [0, -0.6]], [[0, 0], [0, -1.2]]],
}

/**
 * A shape with its place on the canvas. The point is the centre of a figure, but for a tag it is
 * the tip of the pointer.
 */
interface Marker {
  shape: ScriptShape
  x: number
  y: number
  size: number
}

export function drawScriptShapes(pane: Pane): void {
  const markers = pane.shapes
    .map((shape) => ({ shape, x: pane.xOf(shape.barIndex), y: markerY(pane, shape), size: markerSize(pane, shape) }))
    .filter(({ y }) => Number.isFinite(y))
  // Filled in the order of the shapes, so of two captions that collide the earlier one stays. Tags
  // are entered too, but are drawn in any case.
  const captions: Rect[] = []
  pane.ctx.textAlign = 'center'
  pane.ctx.textBaseline = 'middle'
  for (const marker of markers) {
    const { style, ruleName, text } = marker.shape
    if (ruleName) continue
    if (style === 'labelup' || style === 'labeldown') {
      captions.push(drawTag(pane, marker))
    } else {
      drawFigure(pane, marker)
      if (text) drawCaption(pane, marker, text, captions)
    }
  }
  // Drawn after the loop, so that the bubbles lie over the other markers.
  const combos = markers.filter(({ shape }) => shape.ruleName)
  drawComboSignalMarkers(pane, combos)
}

function markerSize({ context }: Pane, { location, size }: ScriptShape): number {
  if (location !== 'absolute' || size !== 'normal') return SIZES[size]
  // Follows the candles between 8 and 16: a candle width of 3 gives 8, one of 11 gives 11 and one
  // of 40 gives 16.
  return clamp(context.viewport.getCandleWidth(), SMALLEST_AT_PRICE, SIZES.normal)
}

/**
 * Returns the height of the marker's point. A shape at a price that has none falls through to the
 * middle of its bar, or of the sub-panel.
 */
function markerY(pane: Pane, { location, price, barIndex, size: sizeName }: ScriptShape): number {
  if (location === 'absolute' && price !== undefined) return pane.yOf(price)
  const size = SIZES[sizeName]
  const { y: top, height } = pane.plot
  // A sub-panel has no candles to stand by, so its edges are used. In one from 400 to 500, a small
  // marker of 12 is at 420 for 'abovebar' and at 480 for 'belowbar'.
  if (!pane.isMain) {
    if (location === 'absolute') return top + height / 2
    return location === 'abovebar' || location === 'top' ? top + size + 8 : top + height - size - 8
  }
  const bars = pane.context.viewport.getAllCandles()
  const ends = [pane.yOf(bars.high[barIndex]!), pane.yOf(bars.low[barIndex]!)]
  // Compared as pixels, so `upper` is the higher one on the screen even if the scale is upside
  // down.
  const [upper, lower] = [Math.min(...ends), Math.max(...ends)]
  switch (location) {
    case 'abovebar':
      return upper - size - 4
    case 'belowbar':
      return lower + size + 4
    case 'top':
      // Twice as far out as 'abovebar'. At size 12 the two are 16 apart, so both fit over the same
      // bar.
      return Math.max(upper - 2 * size - 8, size + 4)
    case 'bottom':
      return Math.min(lower + 2 * size + 8, top + height - size - 4)
    case 'absolute':
      return (upper + lower) / 2
  }
}

function markerInk(pane: Pane, { color, themeColorRole }: ScriptShape, usage: 'line' | 'fill' | 'text'): string {
  // A shape without a colour counts as white. Without an ink the result is transparent, so callers
  // always get a usable colour.
  return inkOf(pane, color || '#ffffff', usage, themeColorRole) ?? 'transparent'
}

/** The outline goes under the fill, so that a tiny marker keeps its colour. */
function fillWithOutline({ ctx, context }: Pane, ink: string): void {
  // The outline has a colour of its own and would show around a marker that is meant to be
  // invisible.
  if (ink === 'transparent') return
  const isLight = isLightTheme(context.theme)
  // A stroke lies half inside its path, and the fill then covers that half.
  strokePath(ctx, isLight ? { color: 'rgba(0,0,0,0.5)', width: 2 } : { color: 'rgba(255,255,255,0.95)', width: 1.5 })
  ctx.fillStyle = ink
  ctx.fill()
}

function drawFigure(pane: Pane, { shape, x, y, size }: Marker): void {
  const { ctx } = pane
  const ink = markerInk(pane, shape, 'line')
  // The first list of corners is filled and the second, if there is one, is only stroked. A style
  // without an entry has neither and becomes a circle.
  const [body, stem] = FIGURES[shape.style] ?? []
  const trace = (corners: Corner[]) => corners.forEach(([dx, dy]) => ctx.lineTo(x + dx * size, y + dy * size))
  ctx.beginPath()
  if (shape.style === 'cross') {
    traceCross(pane, x, y, size / 2)
    return strokePath(ctx, { color: ink, width: 1.5 })
  }
  if (body) trace(body)
  else ctx.arc(x, y, size / 2, 0, 2 * Math.PI)
  ctx.closePath()
  fillWithOutline(pane, ink)
  // The stem needs a path of its own, since filling and outlining it with the body would change
  // both.
  if (!stem) return
  ctx.beginPath()
  trace(stem)
  strokePath(ctx, { color: ink, width: 1.5 })
}

/**
 * The text stands on the marker's outer side, or on the inner one where the pane's edge would cut it. One that would
 * run into a caption or tag in `written` is left out.
 */
function drawCaption(pane: Pane, { shape, x, y, size }: Marker, text: string, written: Rect[]): void {
  const { ctx, plot } = pane
  const sizePx = Math.max(12, size)
  // Half the marker, a gap of 4 and half the text. A marker of 16 has text of 16, so their centres
  // are 20 apart.
  const distance = size / 2 + 4 + sizePx / 2
  // Markers under the bars have their text below if it fits there, and all others have it above
  // unless that is cut off. At y = 15 in a plot from 0, text of 16 would reach up to −13, so it
  // goes below.
  const isBelow =
    shape.location === 'belowbar' || shape.location === 'bottom'
      ? y + distance + sizePx / 2 <= plot.y + plot.height
      : y - distance - sizePx / 2 < plot.y
  const middleY = isBelow ? y + distance : y - distance
  const width = measureTextInFont(ctx, canvasFont(sizePx), text)
  const box = { x: x - width / 2, y: middleY - sizePx / 2, width, height: sizePx }
  // A caption that is left out is not entered, so it takes no room from later ones.
  if (written.some((other) => overlaps(box, other, 2))) return
  written.push(box)
  ctx.font = canvasFont(sizePx)
  ctx.fillStyle = markerInk(pane, shape, 'text')
  ctx.fillText(text, x, middleY)
}

/** "labelup" hangs below its point, and "labeldown" stands above it. Returns its box. */
function drawTag(pane: Pane, { shape, x, y, size }: Marker): Rect {
  const { ctx, metrics } = pane
  const sizePx = Math.max(12, size - 2)
  const font = canvasFont(sizePx, 600)
  const height = sizePx + 4
  // Without text the tag is a square.
  const width = shape.text ? Math.ceil(measureTextInFont(ctx, font, shape.text)) + 8 : height
  const isBelow = shape.style === 'labelup'
  // For a "labeldown" of size 16 the text is 14 and the tag 18 high, so its top is 18 + 5 = 23
  // above the point.
  const top = metrics.edgeY(isBelow ? y + TAG_POINTER : y - height - TAG_POINTER)
  const baseY = isBelow ? top : top + height
  ctx.beginPath()
  ctx.roundRect(metrics.edgeX(x - width / 2), top, width, height, 3)
  // The pointer joins the same path as the body. Both are filled after the outline is stroked,
  // which hides the seam between them.
  ctx.moveTo(x - 4, baseY)
  ctx.lineTo(x, y)
  ctx.lineTo(x + 4, baseY)
  fillWithOutline(pane, markerInk(pane, shape, 'fill'))
  ctx.font = font
  // The text stands on the tag, so the theme's ground has no say in its colour.
  ctx.fillStyle = shape.textcolor ?? '#ffffff'
  ctx.fillText(shape.text ?? '', x, top + height / 2 + 0.5)
  return { x: x - width / 2, y: top, width, height }
}

/** Each marker gets a bubble that names its rule. A bubble that would cover an earlier one moves further out. */
function drawComboSignalMarkers(pane: Pane, markers: Marker[]): void {
  const { ctx } = pane
  const font = canvasFont(12, 600)
  const placed: Rect[] = []
  // From left to right, so the marker further left keeps the nearer place. `toSorted` leaves the
  // given list as it is.
  for (const marker of markers.toSorted((a, b) => a.x - b.x)) {
    const { shape, x, y } = marker
    const text = [shape.text, shape.ruleName].filter(Boolean).join(' ')
    const width = measureTextInFont(ctx, font, text) + 12
    const isBelow = shape.location === 'belowbar'
    // Possible places from near to far. Only 'belowbar' goes down, and every other location goes
    // up.
    const places = Array.from({ length: BUBBLE.tries }, (_, attempt) => {
      const distance = BUBBLE.firstConnector + attempt * BUBBLE.connectorStep + 2
      return {
        x: x - width / 2,
        y: isBelow ? y + distance : y - distance - BUBBLE.height,
        width,
        height: BUBBLE.height,
      }
    })
    // If all places are taken the furthest one is used, and the bubbles overlap.
    const bubble = places.find((place) => !placed.some((other) => overlaps(place, other, 2))) ?? places.at(-1)!
    placed.push(bubble)

    // Drawn before the alpha is lowered, so the marker itself has its full colour.
    drawFigure(pane, marker)
    const line = markerInk(pane, shape, 'line')
    ctx.globalAlpha = 0.4
    ctx.beginPath()
    ctx.moveTo(x, y)
    ctx.lineTo(x, isBelow ? bubble.y - 2 : bubble.y + bubble.height + 2)
    strokePath(ctx, { color: line, style: 'dotted' })
    ctx.beginPath()
    ctx.roundRect(bubble.x, bubble.y, width, bubble.height, 4)
    strokePath(ctx, { color: line })
    // The bubble's outline is still the current path, so it is filled without being traced again.
    ctx.globalAlpha = 0.15
    ctx.fillStyle = markerInk(pane, shape, 'fill')
    ctx.fill()

    ctx.fillStyle = markerInk(pane, shape, 'text')
    ctx.globalAlpha = 0.6
    ctx.font = canvasFont(12)
    // A title of 30 characters stays whole, while one of 31 is cut to 28 and an ellipsis.
    const title = shape.title.length > BUBBLE.maxTitleLength ? `${shape.title.slice(0, 28)}…` : shape.title
    ctx.fillText(title, x, isBelow ? bubble.y + bubble.height + 10 : bubble.y - 10)
    // The text needs full alpha, and so does the figure of the next marker in the loop.
    ctx.globalAlpha = 1
    // Back to the bold font that `width` was measured with, after the title's lighter one.
    ctx.font = font
    ctx.fillText(text, x, bubble.y + bubble.height / 2)
  }
}
