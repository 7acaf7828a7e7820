import { wrapText } from '#chart/engine/annotations/annotationText.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import type { Rect } from '#chart/engine/frames/Surface.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import { drawShapes, type Shape } from './shapes.ts'

export interface TooltipLine {
  text: string
  bold?: boolean
  color?: string
}

/** CSS px. `offset` is from the pointer, `margin` from the chart's edges. */
const TOOLTIP = { fontSize: 12, lineHeight: 18, padding: 10, maxWidth: 360, offset: 14, margin: 4, radius: 6 }

/** Makes the first text a heading. Empty entries are left out, so that a line can depend on a condition. */
export function headedLines(texts: readonly (string | TooltipLine | false | undefined)[], color?: string) {
  const lines = texts.flatMap((line): TooltipLine[] =>
    !line ? [] : [typeof line === 'string' ? { text: line } : line],
  )
  return lines.map((line, i) => (i === 0 ? { ...line, bold: true, color } : line))
}

/** The ground of every tooltip and of Dow theory's legend. */
export function cardShape({ theme }: PassContext, { x, y, width, height }: Rect, radius = TOOLTIP.radius): Shape {
  const rect = { x: Math.round(x) + 0.5, y: Math.round(y) + 0.5, width: width - 1, height: height - 1 }
  return {
    kind: 'box',
    rect,
    radius,
    paint: { fill: theme.colors.backgroundElevated, stroke: theme.colors.borderLight },
  }
}

/** Draws the card right of and above the pointer, or wherever it fits. A low chart shows the first lines only. */
export function drawTooltip(context: PassContext, pointer: Point, lines: readonly TooltipLine[]): void {
  const { ctx, theme, viewport } = context
  const { fontSize, lineHeight, padding, offset, margin } = TOOLTIP
  const config = viewport.getConfig()
  const plot = getPlotClipRect(config)
  const textWidth = Math.min(TOOLTIP.maxWidth, config.width - 2 * margin) - 2 * padding
  const rows = lines
    .flatMap(({ text, bold, color = theme.colors.text }) => {
      const font = canvasFont(fontSize, bold ? 600 : 400)
      const wrapped = wrapText(ctx, font, text, textWidth)
      return wrapped.lines.map((row) => ({ text: row, width: wrapped.width, style: { font, color } }))
    })
    .slice(0, Math.max(1, Math.floor((config.height - 2 * (margin + padding)) / lineHeight)))
  const width = Math.ceil(Math.max(...rows.map((row) => row.width))) + 2 * padding
  const height = rows.length * lineHeight + 2 * padding
  const fitsRight = pointer.x + offset + width <= plot.x + plot.width - margin
  const fitsAbove = pointer.y - offset - height >= margin
  const x = Math.round(Math.max(margin, fitsRight ? pointer.x + offset : pointer.x - offset - width))
  const top = fitsAbove ? pointer.y - offset - height : pointer.y + offset
  const y = Math.round(Math.max(margin, Math.min(top, config.height - margin - height)))
  const texts = rows.map(({ text, style }, i): Shape => {
    return { kind: 'text', at: { x: x + padding, y: y + padding + (i + 0.5) * lineHeight }, text, style }
  })
  drawShapes(ctx, [cardShape(context, { x, y, width, height }), ...texts])
}
