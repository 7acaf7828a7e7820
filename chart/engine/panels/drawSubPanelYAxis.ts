import { formatCompactAmount } from '#app/i18n/numbers/magnitudes.ts'
import { AXIS_LABEL_HALF_HEIGHT, blankLabels, crowds } from '#chart/engine/axes/AxisLabel.ts'
import { niceStep } from '#chart/engine/axes/price/generatePriceTicks.ts'
import { isLightTheme } from '#chart/engine/color/themeColors.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { formatPrice } from '#chart/engine/context/priceFormat.ts'
import { measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import { withRealMinus } from '#packages/core/numbers/decimals.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import type { ThemeConfig } from '#packages/core/theme/ThemeConfig.ts'

/** A label whose middle is closer than this many CSS px to the top or bottom of its plot would be cut off. */
export const LABEL_EDGE_MARGIN = 8
const LABEL_INSET = 4
const MIN_LABEL_DISTANCE = 40
const MAX_DECIMALS = 20
const VALUE_BOX_HEIGHT = 18
/** From here on, a written-out number may be wider than the axis. Without its last digits it would be read as a tenth. */
const ABBREVIATED_FROM = 1e7
const EXPONENT_FROM = 1e15
const MAX_ABBREVIATED_DECIMALS = 4

/** The mapping between a panel's values and its plot. */
export interface PanelScale {
  top: number
  height: number
  min: number
  max: number
  inverted: boolean
}

export function drawSubPanelYAxis(context: PassContext, scale: PanelScale): void {
  const x = beginAxisLabels(context)
  for (const { text, y } of subPanelAxisLabels(scale)) context.ctx.fillText(text, x, y)
}

/** Draws the value at the pointer's height. Labels in its way go, and a long one reaches into the plot. */
export function drawValueBox(context: PassContext, scale: PanelScale, pointerY: number): void {
  const { ctx, theme, viewport } = context
  const span = scale.max - scale.min
  const priceDecimals = span >= 10 ? 1 : span >= 1 ? 2 : Math.max(4, decimalsOfStep(span))
  const text = formatPrice({ priceDecimals }, yToValue(scale, pointerY))
  const labelX = beginAxisLabels(context)
  const widthOf = (label: string) => Math.ceil(measureTextInFont(ctx, panelAxisFont(), label))
  const width = widthOf(text) + 2 * LABEL_INSET
  const x = Math.min(labelX - LABEL_INSET, viewport.getConfig().width - width)
  const box = { x, y: Math.round(pointerY) - VALUE_BOX_HEIGHT / 2, width, height: VALUE_BOX_HEIGHT }
  const labels = subPanelAxisLabels(scale).map((label) => ({
    x: labelX,
    y: Math.round(label.y) - AXIS_LABEL_HALF_HEIGHT,
    width: widthOf(label.text),
    height: 2 * AXIS_LABEL_HALF_HEIGHT,
  }))
  blankLabels(
    context,
    labels.filter((label) => crowds(label, box)),
    getOpaqueSubPanelBackground(theme),
  )
  ctx.fillStyle = theme.colors.crosshairLabel
  ctx.fillRect(box.x, box.y, box.width, box.height)
  ctx.fillStyle = theme.colors.text
  ctx.fillText(text, x + LABEL_INSET, Math.round(pointerY))
}

export function subPanelAxisLabels(scale: PanelScale): { text: string; y: number }[] {
  const { height, min, max } = scale
  if (!(max > min)) return []
  const intervals = Math.max(2, Math.floor(height / MIN_LABEL_DISTANCE))
  const step = niceStep((max - min) / intervals)
  const priceDecimals = decimalsOfStep(step)
  const first = Math.ceil(min / step)
  const values = Array.from({ length: intervals + 1 }, (_, k) => (first + k) * step)
  return labelsWithin(scale, values, priceDecimals)
}

/** The labels that the panel's edges don't cut off. */
export function labelsWithin(
  scale: PanelScale,
  values: readonly number[],
  priceDecimals: number,
): { text: string; y: number }[] {
  const { top, height } = scale
  return values
    .map((value) => ({ text: textOf(value, priceDecimals), y: valueToY(scale, value) }))
    .filter(({ y }) => y >= top + LABEL_EDGE_MARGIN && y <= top + height - LABEL_EDGE_MARGIN)
}

function textOf(value: number, priceDecimals: number): string {
  const size = Math.abs(value)
  if (size >= EXPONENT_FROM) return value.toExponential(1)
  if (size < ABBREVIATED_FROM) return formatPrice({ priceDecimals }, value)
  const figureWith = (decimals: number) => parseFloat(formatCompactAmount(value, decimals))
  let decimals = 0
  while (figureWith(decimals) !== figureWith(MAX_ABBREVIATED_DECIMALS)) decimals++
  return withRealMinus(formatCompactAmount(value, decimals))
}

export function panelAxisFont(): string {
  return canvasFont(12)
}

/** Prepares the surface for labels on a panel's axis, and returns their x. */
export function beginAxisLabels({ ctx, theme, viewport }: PassContext): number {
  const { width, padding } = viewport.getConfig()
  ctx.font = panelAxisFont()
  ctx.fillStyle = theme.colors.textSecondary
  ctx.textAlign = 'left'
  ctx.textBaseline = 'middle'
  return width - padding.right + LABEL_INSET
}

export function valueToY({ top, height, min, max, inverted }: PanelScale, value: number): number {
  return top + ((inverted ? value - min : max - value) / (max - min)) * height
}

/** Returns an opaque background, because panels must cover whatever the price pane draws past its edge. */
export function getOpaqueSubPanelBackground(theme: ThemeConfig): string {
  const { background, backgroundSecondary } = theme.colors
  const opaque = [background, backgroundSecondary].find((color) => !/^\s*rgba?\(/i.test(color))
  return opaque ?? (isLightTheme(theme) ? '#ffffff' : '#0f0f0f')
}

function decimalsOfStep(step: number): number {
  return step < 1 ? Math.min(MAX_DECIMALS, Math.ceil(-Math.log10(step)) + 1) : step < 10 ? 1 : 0
}

function yToValue({ top, height, min, max, inverted }: PanelScale, y: number): number {
  const distance = ((y - top) / height) * (max - min)
  return inverted ? min + distance : max - distance
}
