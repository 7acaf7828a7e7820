import { formatPrice } from '#chart/engine/context/priceFormat.ts'
import { measureTextCached } from '#chart/engine/frames/measureTextCached.ts'
import type { Panel } from '#chart/indicators/panels/Panel.ts'
import { strokePath } from '#chart/indicators/strokes/Pen.ts'
import type { ValueToY } from '#chart/indicators/strokes/scales/panelScales.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'

/** CSS px, like all lengths here. */
export const LABEL_SIZE = 11
const LABEL_INSET = 3
const LABEL_LIFT = 1
const HAIRLINE_WIDTH = 0.5
const HALO_WIDTH = 4

interface Label {
  text: string
  x: number
  y: number
}

export function setLabelFont({ ctx }: Panel): void {
  ctx.font = canvasFont(LABEL_SIZE, 500)
}

export function drawZeroLine(panel: Panel, y: number): void {
  drawHairline(panel, y, panel.right, panel.palette.zeroLine)
}

/**
 * Dotted lines under the content, and over it their values at the right end. A dotted line stops short of a label
 * instead of striking it through.
 */
export function drawReferenceLines(
  panel: Panel,
  levels: readonly number[],
  yOf: ValueToY,
  drawContent: () => void,
): void {
  const { palette, right } = panel
  setLabelFont(panel)
  const labels = placeLabels(panel, levels, yOf)
  for (const level of levels) {
    const y = yOf(level)
    const inTheWay = labels.filter((label) => Math.abs(label.y - y) < LABEL_SIZE / 2 + LABEL_LIFT)
    drawHairline(panel, y, Math.min(right, ...inTheWay.map(({ x }) => x - LABEL_INSET)), palette.refLine)
  }
  drawContent()
  writeLabels(panel, labels)
}

/** Writes the labels. They get a halo when the bars reach under them, as happens when the chart is scrolled back. */
function writeLabels({ ctx, palette, theme, range, xOf, candleWidth }: Panel, labels: readonly Label[]): void {
  const contentRight = xOf(range.endIndex) + candleWidth / 2
  ctx.fillStyle = palette.refLabel
  ctx.strokeStyle = theme.colors.background
  ctx.lineWidth = HALO_WIDTH
  ctx.lineJoin = 'round'
  ctx.textAlign = 'left'
  ctx.textBaseline = 'middle'
  for (const { text, x, y } of labels) {
    if (x - HALO_WIDTH < contentRight) ctx.strokeText(text, x, y)
    ctx.fillText(text, x, y)
  }
}

/** Keeps all labels within the plot. Of two that would touch, the earlier one in `levels` is kept. */
function placeLabels(panel: Panel, levels: readonly number[], yOf: ValueToY): Label[] {
  const { ctx, metrics, top, height, right, inverted } = panel
  const labels: Label[] = []
  if (height < LABEL_SIZE) return labels
  for (const level of levels) {
    const wishedY = yOf(level) + (inverted ? LABEL_LIFT : -LABEL_LIFT)
    const y = metrics.edgeY(clamp(wishedY, top + LABEL_SIZE / 2, top + height - LABEL_SIZE / 2))
    if (labels.some((label) => Math.abs(label.y - y) < LABEL_SIZE)) continue
    const text = formatPrice({ priceDecimals: Number.isInteger(level) ? 0 : 1 }, level)
    labels.push({ text, x: metrics.edgeX(right - LABEL_INSET - measureTextCached(ctx, text)), y })
  }
  return labels
}

function drawHairline({ ctx, metrics, left }: Panel, y: number, toX: number, color: string): void {
  const { cssWidth, deviceWidth, alphaScale } = metrics.lineWidth(HAIRLINE_WIDTH)
  const crispY = metrics.lineY(y, deviceWidth)
  ctx.beginPath()
  ctx.moveTo(metrics.edgeX(left), crispY)
  ctx.lineTo(metrics.edgeX(toX), crispY)
  ctx.globalAlpha = Math.min(1, alphaScale)
  strokePath(ctx, { color, width: cssWidth, style: 'dotted' })
  ctx.globalAlpha = 1
}
