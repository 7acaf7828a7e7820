/*
 * Paints the lines, linefills and boxes of scripts, which are given by bar index and price. Each
 * drawer projects its items onto the pane, skips those that have no ink or cannot show, keeps far
 * coordinates within bounds and then paints. Lines and linefills share `projectSegment` and
 * `sideOfView`, while boxes extend their edges themselves by the same two reach functions. Text in
 * a box is painted last, wrapped if asked for and clipped to the box.
 */
import { measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import type { Rect } from '#chart/engine/frames/Surface.ts'
import { withinReach } from '#chart/engine/series/primitives/barGeometry.ts'
import { inkOf, isOpaque, scriptFont, type Pane } from '#chart/indicators/scripts/Pane.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { Point } from '#packages/core/math/Point.ts'
import type { PineLineSegment, PineLineStyle } from '#packages/core/scripts/pineOutputs.ts'
import type { ScriptBox } from '#packages/core/scripts/ScriptOutputBatch.ts'

/** An extended line or box reaches this many bars beyond the series, and at least to the edge of the view. */
const EXTENSION_BARS = 50
const DEFAULT_LINE_WIDTH = 1.5
const DASHES: Record<PineLineStyle, number[]> = { solid: [], dashed: [6, 4], dotted: [2, 3] }
/** CSS px, like the two below. */
const BOX_TEXT_INSET = 4
const CLIP_MARGIN = 20
const BOX_TEXT_SIZES: [name: string, sizePx: number][] = [
  ['tiny', 9],
  ['small', 10],
  ['large', 13],
]

export function drawScriptLines(pane: Pane): void {
  const { ctx, metrics } = pane
  for (const line of pane.lines) {
    const ink = inkOf(pane, line.color, 'line', line.themeColorRole)
    // The cheap tests come first, so a line is projected and clipped only if it has ink and may be
    // in view.
    const ends = ink && sideOfView(pane, line) === 0 && clipToPlot(projectSegment(pane, line), pane.plot)
    if (!ends) continue
    const { cssWidth, deviceWidth } = metrics.lineWidth(line.width ?? DEFAULT_LINE_WIDTH)
    // Both ends of a level line have the same y and move together in `lineY`. The ends of a
    // sloping line could move by different amounts, so they are left alone.
    const isLevel = line.y1 === line.y2
    ctx.strokeStyle = ink
    ctx.lineWidth = cssWidth
    // The empty list of a solid line also ends the dashes of the line before it.
    ctx.setLineDash(DASHES[line.lineStyle])
    ctx.beginPath()
    // On an empty path the first `lineTo` only sets the starting point.
    for (const { x, y } of ends) ctx.lineTo(x, isLevel ? metrics.lineY(y, deviceWidth) : y)
    ctx.stroke()
  }
}

export function drawScriptLinefills(pane: Pane): void {
  const { ctx } = pane
  for (const { line1, line2, color } of pane.linefills) {
    const ink = inkOf(pane, color, 'fill')
    // The product is positive only if both lines lie on the same side: −1 · −1 or 1 · 1. With one
    // on each side it is −1, and the fill between them may cross the view.
    if (!ink || sideOfView(pane, line1) * sideOfView(pane, line2) > 0) continue
    // The second line is taken backwards, so that the outline runs around the area and does not
    // cross itself.
    const corners = [...projectSegment(pane, line1), ...projectSegment(pane, line2).reverse()]
    if (corners.some(({ x, y }) => !Number.isFinite(x + y))) continue
    ctx.fillStyle = ink
    ctx.beginPath()
    for (const { x, y } of corners) ctx.lineTo(withinReach(x), withinReach(y))
    ctx.fill()
  }
}

export function drawScriptBoxes(pane: Pane): void {
  const { ctx, metrics, plot } = pane
  // Limits an edge to ten plot widths from the plot's left. With a plot at 0 that is 800 wide, x
  // stays within −8000 and 8000, so an edge moved by this is still out of sight.
  const inView = (x: number) => clamp(x, plot.x - 10 * plot.width, plot.x + 10 * plot.width)
  for (const box of pane.boxes) {
    const xs = [box.left, box.right]
    if (extendsTo(box, 'left')) xs[0] = leftReach(pane)
    if (extendsTo(box, 'right')) xs[1] = rightReach(pane)
    // Sorted, because a script may give the two sides in either order and the width must not be
    // negative. The same holds for top and bottom below.
    const [left, right] = xs.map((index) => metrics.edgeX(inView(pane.xOf(index)))).sort((a, b) => a - b)
    const [top, bottom] = [box.top, box.bottom]
      .map((value) => metrics.edgeY(withinReach(pane.yOf(value))))
      .sort((a, b) => a - b)
    const rect = { x: left!, y: top!, width: right! - left!, height: bottom! - top! }
    if (!Number.isFinite(rect.width + rect.height) || right! < plot.x || left! > plot.x + plot.width) continue

    const ground = inkOf(pane, box.bgColor, 'fill')
    const border = box.borderWidth > 0 && inkOf(pane, box.borderColor, 'line')
    if (ground) {
      ctx.fillStyle = ground
      ctx.fillRect(rect.x, rect.y, rect.width, rect.height)
    }
    if (border) {
      const { cssWidth, deviceWidth } = metrics.lineWidth(box.borderWidth)
      ctx.strokeStyle = border
      ctx.lineWidth = cssWidth
      ctx.strokeRect(metrics.lineX(rect.x, deviceWidth), metrics.lineY(rect.y, deviceWidth), rect.width, rect.height)
    }
    if (!box.text || rect.width <= BOX_TEXT_INSET || rect.height <= BOX_TEXT_INSET) continue
    const textColor = box.textColor || '#ffffff'
    // On a ground of its own the text keeps the colour that the script chose for that ground.
    const ink = inkOf(pane, textColor, 'text')
    // Without `ink` there is no text, even if the ground would have let it keep its own colour.
    if (ink) drawBoxText(pane, box, box.text, ground && isOpaque(ground) ? textColor : ink, rect)
  }
}

/** A vertical segment is never extended. */
export function projectSegment(pane: Pane, line: PineLineSegment): [Point, Point] {
  const start = { x: pane.xOf(line.x1), y: pane.yOf(line.y1) }
  const end = { x: pane.xOf(line.x2), y: pane.yOf(line.y2) }
  // Equal x would make `along` divide by zero.
  if (start.x === end.x) return [start, end]
  // Extends in pixels, so the line stays straight on the screen whatever the price scale. From
  // (100, 50) to (200, 70), x = 300 gives y = 50 + 20 · 200 / 100 = 90.
  const along = (index: number) => {
    const x = pane.xOf(index)
    return { x, y: start.y + ((end.y - start.y) * (x - start.x)) / (end.x - start.x) }
  }
  return [
    extendsTo(line, 'left') ? along(leftReach(pane)) : start,
    extendsTo(line, 'right') ? along(rightReach(pane)) : end,
  ]
}

/** Breaks at white space. A word that is too wide has a line of its own. */
export function wrapText(text: string, maxWidth: number, widthOf: (text: string) => number): string[] {
  const lines: string[] = []
  // Line breaks count as white space too and are not kept. Blank text gives a single empty line.
  for (const word of text.trim().split(/\s+/)) {
    // Before the first line exists this text is meaningless, so the length is tested before it is
    // used.
    const longer = `${lines.at(-1)} ${word}`
    if (lines.length > 0 && widthOf(longer) <= maxWidth) lines[lines.length - 1] = longer
    else lines.push(word)
  }
  return lines
}

function drawBoxText({ ctx }: Pane, box: ScriptBox, text: string, ink: string, { x, y, width, height }: Rect): void {
  const sizePx = BOX_TEXT_SIZES.find(([name]) => box.textSize.includes(name))?.[1] ?? 11
  const font = scriptFont(sizePx, box.textFontFamily)
  // A box 6 wide would leave −2 for its text, hence the lower limit.
  const maxWidth = Math.max(1, width - 2 * BOX_TEXT_INSET)
  const lines =
    box.textWrap === 'auto' ? wrapText(text, maxWidth, (line) => measureTextInFont(ctx, font, line)) : [text]
  const pitch = sizePx + 2
  // With a height of 60 and two lines of 11 px, the pitch is 13 and 60 − 8 − 26 = 26 is spare, so
  // centred text starts 4 + 13 = 17 below the top. If there are too many lines this is negative,
  // and the clip cuts what sticks out.
  const spareY = height - 2 * BOX_TEXT_INSET - lines.length * pitch
  const top = y + BOX_TEXT_INSET + spareY * (box.textValign === 'top' ? 0 : box.textValign === 'bottom' ? 1 : 0.5)
  const align = box.textHalign === 'left' || box.textHalign === 'right' ? box.textHalign : 'center'

  ctx.save()
  ctx.beginPath()
  ctx.rect(x, y, width, height)
  ctx.clip()
  ctx.font = font
  ctx.fillStyle = ink
  ctx.textAlign = align
  ctx.textBaseline = 'middle'
  const textX = x + BOX_TEXT_INSET + maxWidth * { left: 0, center: 0.5, right: 1 }[align]
  // The last argument makes the canvas squeeze a line that is still too wide, such as unwrapped
  // text or one long word.
  lines.forEach((line, row) => ctx.fillText(line, textX, top + (row + 0.5) * pitch, maxWidth))
  ctx.restore()
}

function extendsTo({ extend }: { extend: string }, side: 'left' | 'right'): boolean {
  return extend === side || extend === 'both'
}

/**
 * Usually −50. If the view starts further left, say at −80, the reach is −81, so the end stays out
 * of sight.
 */
function leftReach({ context }: Pane): number {
  return Math.min(-EXTENSION_BARS, context.viewport.getStartIndex() - 1)
}

/**
 * With 1000 bars this is 1050, or 1101 if the view ends at 1100.
 */
function rightReach({ context: { viewport } }: Pane): number {
  return Math.max(viewport.getAllCandles().length + EXTENSION_BARS, viewport.getEndIndex() + 1)
}

/** −1 for a line wholly left of the view, 1 for one right of it, and 0 for one that may show. */
function sideOfView({ context: { viewport } }: Pane, { x1, x2, extend }: PineLineSegment): number {
  // An extended line may cross the view wherever its own ends are.
  if (extend !== 'none') return 0
  if (Math.max(x1, x2) < viewport.getStartIndex() - 1) return -1
  return Math.min(x1, x2) > viewport.getEndIndex() + 1 ? 1 : 0
}

/** A canvas drops a path that reaches very far, and dashes it slowly. Undefined when no part is near the plot. */
function clipToPlot([start, end]: [Point, Point], plot: Rect): Point[] | undefined {
  if (!Number.isFinite(start.x + start.y + end.x + end.y)) return undefined
  // Shares of the way from `start` to `end`, narrowed by each axis to the part near the plot.
  let from = 0
  let to = 1
  for (const [axis, size] of [['x', plot.width] as const, ['y', plot.height] as const]) {
    // With edges at −20 and 120, a line from x = −120 to 280 crosses them at shares 0.25 and 0.6.
    // On a level or vertical line one axis divides by zero: between the edges this gives −∞ and ∞,
    // which limit nothing, and beyond them twice the same infinity, which leaves no part.
    const shares = [plot[axis] - CLIP_MARGIN, plot[axis] + size + CLIP_MARGIN].map(
      (edge) => (edge - start[axis]) / (end[axis] - start[axis]),
    )
    from = Math.max(from, Math.min(...shares))
    to = Math.min(to, Math.max(...shares))
  }
  const at = (share: number) => ({ x: start.x + (end.x - start.x) * share, y: start.y + (end.y - start.y) * share })
  return from <= to ? [at(from), at(to)] : undefined
}
