/*
 * Places script labels around their bar and price, paints them, and shows the tooltip of the label
 * under the pointer. Both exported functions lay the labels out afresh through the same code, so
 * the hit test uses the very boxes that are painted. Layout turns each label into a box with its
 * font and lines and drops those that miss the plot. Painting follows list order, box before text,
 * so a later label covers an earlier one.
 */
import { measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import { contains, overlaps, type Rect } from '#chart/engine/frames/Surface.ts'
import { drawBox } from '#chart/engine/series/primitives/drawBox.ts'
import { wrapText } from '#chart/indicators/scripts/drawings/linesAndBoxes.ts'
import { inkOf, isOpaque, scriptFont, type Pane } from '#chart/indicators/scripts/Pane.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { Point } from '#packages/core/math/Point.ts'
import type { ScriptLabel } from '#packages/core/scripts/ScriptOutputBatch.ts'

/** CSS px, like all lengths here. */
const POINTER = 4
const TEXT_INSET = 8
const MIN_WIDTH = 32
const LINE_GAP = 3
/** A label further than this outside the plot is not measured. */
const MAX_REACH = 600
const FONT_SIZES: Record<string, number> = { large: 13, huge: 15 }
const DEFAULT_COLOR = 'rgba(41,98,255,0.85)'
const TOOLTIP = { maxWidth: 280, maxLines: 12, lineHeight: 16, inset: 8, distance: 12 }

/** On which side of its point a label stands. "up" is above it, as scripts written for this chart expect. */
const SIDES: Record<string, [dx: number, dy: number]> = {
  up: [0, -1],
  arrowup: [0, -1],
  down: [0, 1],
  arrowdown: [0, 1],
  left: [-1, 0],
  right: [1, 0],
}

interface PlacedLabel {
  label: ScriptLabel
  style: string
  font: string
  pitch: number
  lines: string[]
  anchor: Point
  box: Rect
}

export function drawScriptLabels(pane: Pane): void {
  const { ctx } = pane
  let currentFont = ''
  ctx.textBaseline = 'middle'
  ctx.lineJoin = 'round'
  ctx.lineWidth = 2
  ctx.strokeStyle = pane.context.theme.colors.background
  // The canvas settings above hold for the whole loop. Only the font, the fill and the alignment
  // change from label to label.
  for (const placed of layOutLabels(pane)) {
    const { label, style, font, pitch, lines, box } = placed
    // Bare text has no box, so it is outlined in the chart's background colour to stand out from
    // the candles.
    const isBare = style === 'none' || style === 'text_outline'
    const hasGround = !isBare && fillLabelBox(pane, placed)
    const textColor = label.textColor && label.textColor !== 'na' ? label.textColor : '#ffffff'
    // On a box of its own the text keeps the colour that the script chose for that box.
    ctx.fillStyle = hasGround ? textColor : (inkOf(pane, textColor, 'text') ?? 'transparent')
    if (font !== currentFont) ctx.font = currentFont = font
    ctx.textAlign = label.textHalign
    const x = box.x + TEXT_INSET + (box.width - 2 * TEXT_INSET) * { left: 0, center: 0.5, right: 1 }[label.textHalign]
    for (const [row, line] of lines.entries()) {
      // Rows are centred on the box: two lines with a pitch of 15 lie 7.5 px above and below its
      // middle.
      const y = box.y + box.height / 2 + (row - (lines.length - 1) / 2) * pitch
      // The outline goes first, or it would cover the letters.
      if (isBare) ctx.strokeText(line, x, y)
      ctx.fillText(line, x, y)
    }
  }
}

export function drawLabelTooltip(pane: Pane, pointer: Point): void {
  // The last match is the label painted on top. One without a tooltip does not block a label
  // beneath it.
  const text = layOutLabels(pane).findLast(({ label, box }) => label.tooltip && contains(box, pointer))?.label.tooltip
  if (!text) return
  const { ctx, context } = pane
  const { maxWidth, maxLines, lineHeight, inset, distance } = TOOLTIP
  const font = scriptFont(12)
  const widthOf = (line: string) => measureTextInFont(ctx, font, line)
  // The first limit bounds the wrapping work, the second the result, since one paragraph can wrap
  // into many lines.
  const lines = text
    .split('\n', maxLines)
    .flatMap((paragraph) => wrapText(paragraph, maxWidth, widthOf))
    .slice(0, maxLines)
  const width = Math.min(maxWidth, Math.max(...lines.map(widthOf))) + 2 * inset
  const height = lines.length * lineHeight + inset
  const canvas = context.viewport.getConfig()
  // The inner maximum keeps the range valid when the tooltip is larger than the canvas; it then
  // starts at 0.
  const x = clamp(pointer.x + distance, 0, Math.max(0, canvas.width - width))
  const y = clamp(pointer.y - distance - height, 0, Math.max(0, canvas.height - height))
  const { colors } = context.theme
  drawBox(ctx, { x, y, width, height }, { radius: 4, fill: colors.background, fillAlpha: 1, border: colors.border })
  ctx.font = font
  ctx.fillStyle = colors.text
  ctx.textAlign = 'left'
  ctx.textBaseline = 'middle'
  lines.forEach((line, row) => ctx.fillText(line, x + inset, y + inset / 2 + (row + 0.5) * lineHeight, maxWidth))
}

function layOutLabels(pane: Pane): PlacedLabel[] {
  const { ctx, plot, metrics } = pane
  const placed: PlacedLabel[] = []
  for (const label of pane.labels) {
    const anchor = { x: pane.xOf(label.barIndex), y: pane.yOf(label.price) }
    if (anchor.x < plot.x - MAX_REACH || anchor.x > plot.x + plot.width + MAX_REACH) continue
    const sizePx = FONT_SIZES[label.size] ?? 12
    const font = scriptFont(sizePx, label.textFontFamily)
    const lines = label.text.split('\n')
    const pitch = sizePx + LINE_GAP
    const textWidth = lines.reduce((widest, line) => Math.max(widest, measureTextInFont(ctx, font, line)), 0)
    const width = Math.max(MIN_WIDTH, Math.ceil(textWidth) + 2 * TEXT_INSET)
    // At 12 px one line gives a height of 22, and two lines give 22 + 15 = 37.
    const height = sizePx + 10 + (lines.length - 1) * pitch
    // Both "label.style_label_up" and "label_up" become "up".
    const style = label.style.replace(/^(label[._]style_)?(label_)?/, '')
    // A style without a side centres the box on its point. The own-property check keeps names
    // inherited from Object out of the lookup.
    const [dx, dy] = (Object.hasOwn(SIDES, style) && SIDES[style]) || [0, 0]
    // With dx = 1 the half widths cancel and the box starts 4 px right of the point; with dx = -1
    // it ends 4 px left of it, before rounding.
    const x = metrics.edgeX(anchor.x - width / 2 + dx * (width / 2 + POINTER))
    const y = metrics.edgeY(anchor.y - height / 2 + dy * (height / 2 + POINTER))
    const box = { x, y, width, height }
    if (overlaps(box, plot)) placed.push({ label, style, font, pitch, lines, anchor, box })
  }
  return placed
}

/** Returns whether the box covers what lies behind it. */
function fillLabelBox(pane: Pane, { label, style, anchor, box }: PlacedLabel): boolean {
  const { ctx } = pane
  const hasColor = label.color && label.color !== 'na' && label.color !== 'transparent'
  const ink = inkOf(pane, hasColor ? label.color : DEFAULT_COLOR, 'fill', label.themeColorRole)
  if (!ink) return false
  ctx.fillStyle = ink
  ctx.beginPath()
  ctx.roundRect(box.x, box.y, box.width, box.height, 3)
  // The pointer joins the path of the box, so one fill paints both and a translucent colour is not
  // laid on twice.
  if (style === 'up' || style === 'down') {
    const baseY = style === 'up' ? box.y + box.height : box.y
    ctx.moveTo(anchor.x - POINTER, baseY)
    ctx.lineTo(anchor.x, anchor.y)
    ctx.lineTo(anchor.x + POINTER, baseY)
  }
  ctx.fill()
  return isOpaque(ink)
}
