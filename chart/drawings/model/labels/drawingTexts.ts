import { formatFixed, withRealMinus } from '#app/i18n/numbers/decimals.ts'
import { formatPrice } from '#chart/engine/context/priceFormat.ts'
import type { DrawingScene } from '#chart/drawings/model/DrawingScene.ts'

export { canvasFont as drawingFont } from '#packages/core/theme/canvasFont.ts'

/** A price with the decimals of the drawing's own chart. */
export function formatDrawingPrice({ chart }: DrawingScene, price: number): string {
  return formatPrice(chart, price)
}

/** A difference of prices, always with its sign. */
export function formatPriceDelta({ chart }: DrawingScene, delta: number): string {
  return withSign(formatPrice(chart, delta))
}

/** "+5.00 (+2.50%)". The share is of the first price without its sign, so that a rise from −10 to −5 is a rise. */
export function formatPriceMove(scene: DrawingScene, from: number, to: number): string {
  const percent = from === 0 ? 0 : ((to - from) / Math.abs(from)) * 100
  return `${formatPriceDelta(scene, to - from)} (${withSign(withRealMinus(formatFixed(percent, 2)))}%)`
}

/** The theme's colour of a rise or a fall. */
export function priceMoveColor({ chart }: DrawingScene, delta: number): string {
  return delta >= 0 ? chart.theme.colors.bullish : chart.theme.colors.bearish
}

export function formatAngle(degrees: number): string {
  return `${withRealMinus(formatFixed(degrees, 1))}°`
}

function withSign(text: string): string {
  return /^\d/.test(text) ? `+${text}` : text
}
