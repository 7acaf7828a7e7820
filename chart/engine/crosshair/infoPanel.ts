/*
 * Draws the information panel beside the pointer from the texts of a `BarDescription`. It measures
 * the texts first, derives the panel's size from them, and places the box in the part of the plot
 * that lies below the legend; only then does it paint box, divider, values, labels and header, in
 * that order, so that the texts lie on top. The only state kept between frames is the cache of
 * divider gradients.
 */
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { asZeros, measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import type { Rect, Surface } from '#chart/engine/frames/Surface.ts'
import { legendBottom } from '#chart/engine/legend/legendRow.ts'
import { drawBox } from '#chart/engine/series/primitives/drawBox.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { BoundedCache } from '#packages/core/records/BoundedCache.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import { withAlpha } from '#packages/core/theme/colorText.ts'
import type { CrosshairStyle } from './crosshairStyle.ts'
import type { BarDescription } from './describeBar.ts'

/** All sizes in this file are in CSS px. */
const PADDING = { x: 10, y: 8 }
const COLUMN_GAP = 20
const ROW_HEIGHT = 16
/** The place of the first line, the step to the second, and the room that a header of one line takes. */
const HEADER = { top: 5, lineHeight: 14, height: 20 }
const DIVIDER_HEIGHT = 2
const ROWS_BELOW_DIVIDER = 6
const LEGEND_GAP = 4
const POINTER_GAP = { after: 16, before: 8 }

/**
 * The dividers' gradients, one unit wide, cached by colour. Creating a gradient costs as much as drawing three texts.
 */
const dividerFills = new BoundedCache<CanvasGradient>(16)

/** Places the panel right of and below the pointer, or on the other side where the plot ends. */
function placeInfoPanel(pointer: Point, { width, height }: Omit<Rect, keyof Point>, plot: Rect): Rect {
  // Works on one axis at a time. With a plot from 0 to 300 and a size of 80, a pointer at 100
  // gives 116, since 196 still fits. At 250 the end would be 346, so the panel goes to the other
  // side: 250 - 8 - 80 = 162. The start of the plot wins over both, so a panel that fits neither
  // side begins there and may cover the pointer.
  const along = (at: number, size: number, start: number, end: number) => {
    const after = at + POINTER_GAP.after
    return Math.round(Math.max(start, after + size > end ? at - POINTER_GAP.before - size : after))
  }
  return {
    x: along(pointer.x, width, plot.x, plot.x + plot.width),
    y: along(pointer.y, height, plot.y, plot.y + plot.height),
    width,
    height,
  }
}

/**
 * Draws the panel below the legend. Where the plot is too low for that, it draws nothing, since the legend tells the same
 * prices.
 */
export function drawInfoPanel(context: PassContext, pointer: Point, bar: BarDescription, style: CrosshairStyle): void {
  const { ctx, viewport } = context
  const { text, textSecondary, bullish, bearish } = context.theme.colors
  const { header, rows } = bar
  const directionColor = bar.isUp ? bullish : bearish
  // One header line takes 20 px, two take 34.
  const headerHeight = HEADER.height + (header.length - 1) * HEADER.lineHeight

  const font = canvasFont(12)
  ctx.font = font
  const widthOf = (line: string) => measureTextInFont(ctx, font, line)
  const blankWidth = widthOf(' ')
  // The widest line decides, whether it is a header line or a row. A row needs its label, a blank
  // and its value; the column gap is added to the size below.
  const contentWidth = Math.max(
    ...header.map((line) => widthOf(asZeros(line))),
    ...rows.map(({ label, value }) => widthOf(label) + blankWidth + widthOf(asZeros(value))),
  )
  // Seven rows under a header of one line give 7 * 16 + 2 * 8 + 20 = 148 px. `rowTop` and
  // `dividerTop` use the same header height, so a change here must be made there too.
  const size = {
    width: Math.ceil(contentWidth) + 2 * PADDING.x + COLUMN_GAP,
    height: rows.length * ROW_HEIGHT + 2 * PADDING.y + headerHeight,
  }
  const plot = getPlotClipRect(viewport.getConfig())
  const top = legendBottom(context) + LEGEND_GAP
  // The plot without the strip that the legend takes. Only the height is checked before drawing;
  // the width is left to the clamp in `placeInfoPanel`.
  const room = { ...plot, y: top, height: plot.y + plot.height - top }
  if (size.height > room.height) return
  const panel = placeInfoPanel(pointer, size, room)
  const left = panel.x + PADDING.x
  const right = panel.x + panel.width - PADDING.x
  const dividerTop = panel.y + headerHeight - DIVIDER_HEIGHT
  // The first row starts 26 px below the panel's top when the header has one line.
  const rowTop = (position: number) => panel.y + headerHeight + ROWS_BELOW_DIVIDER + position * ROW_HEIGHT
  drawBox(ctx, panel, style.panel)
  drawDivider(ctx, { left, right, top: dividerTop }, directionColor, style.dividerAlpha)

  ctx.textBaseline = 'top'
  ctx.textAlign = 'right'
  // One pass for each colour, so the fill style is set twice in all and not once for each row. The
  // row's position comes from the full list, so a row skipped in one pass keeps its place.
  for (const inColor of [false, true]) {
    ctx.fillStyle = inColor ? directionColor : text
    rows.forEach(({ value, isChange = false }, position) => {
      if (isChange === inColor) ctx.fillText(value, right, rowTop(position))
    })
  }
  ctx.textAlign = 'left'
  ctx.fillStyle = textSecondary
  rows.forEach(({ label }, position) => ctx.fillText(label, left, rowTop(position)))

  // The subtitle goes before the title because it still uses the regular font set at the start;
  // the title then switches to the bold one.
  const [title = '', subtitle] = header
  ctx.textAlign = 'center'
  if (subtitle) ctx.fillText(subtitle, (left + right) / 2, panel.y + HEADER.top + HEADER.lineHeight)
  ctx.font = canvasFont(12, 600)
  ctx.fillText(title, (left + right) / 2, panel.y + HEADER.top)
}

function drawDivider(ctx: Surface, place: Record<'left' | 'right' | 'top', number>, color: string, alpha: number) {
  const { left, right, top } = place
  ctx.save()
  // Stretches one unit to the divider's width. The cached gradient also spans one unit, so it fits
  // a panel of any width and needs no colour stops of its own for each size. `restore` takes back
  // both the transform and the alpha.
  ctx.transform(right - left, 0, 0, 1, left, top)
  ctx.globalAlpha = alpha
  ctx.fillStyle = dividerFills.get(color) ?? dividerFills.set(color, fadingAtBothEnds(ctx, color))
  ctx.fillRect(0, 0, 1, DIVIDER_HEIGHT)
  ctx.restore()
}

/**
 * Full colour runs from 20% to 80% of the width: on a divider of 200 px, from 40 to 160. The outer
 * stops use the same colour at alpha 0, so only the opacity changes towards the ends.
 */
function fadingAtBothEnds(ctx: Surface, color: string): CanvasGradient {
  const gradient = ctx.createLinearGradient(0, 0, 1, 0)
  gradient.addColorStop(0, withAlpha(color, 0))
  gradient.addColorStop(0.2, color)
  gradient.addColorStop(0.8, color)
  gradient.addColorStop(1, withAlpha(color, 0))
  return gradient
}
