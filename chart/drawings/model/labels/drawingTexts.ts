import { formatTimeDiff } from '#app/i18n/time/dateTexts.ts'
import { t } from '#app/i18n/i18n.ts'
import { formatFixed, withRealMinus } from '#packages/core/numbers/decimals.ts'
import type { DrawingScene } from '#chart/drawings/model/DrawingScene.ts'
import { formatPrice } from '#chart/engine/context/priceFormat.ts'
import type { DrawingAnchor } from '#packages/core/drawings/DrawingRecord.ts'

export { canvasFont as drawingFont } from '#packages/core/theme/canvasFont.ts'

/** A price with the decimals of the drawing's own chart. */
export function formatDrawingPrice({ chart }: DrawingScene, price: number): string {
  return formatPrice(chart, price)
}

/** A difference of prices, always with its sign. */
export function formatPriceDelta({ chart }: DrawingScene, delta: number): string {
  return withSign(formatPrice(chart, delta))
}

/** Formats a price move as "+5.00 (+2.50%)". */
export function formatPriceMove(scene: DrawingScene, from: number, to: number): string {
  return `${formatPriceDelta(scene, to - from)} (${withSign(formatDecimal(percentChange(from, to), 2))}%)`
}

/** The share is of the first price without its sign, so that a rise from −10 to −5 is a rise. */
export function percentChange(from: number, to: number): number {
  return from === 0 ? 0 : ((to - from) / Math.abs(from)) * 100
}

export function formatDecimal(value: number, decimals: number): string {
  return withRealMinus(formatFixed(value, decimals))
}

/** Formats a share as a percentage: 0.618 becomes "61.8%". */
export function formatShare(share: number, decimals = 1): string {
  return `${formatDecimal(share * 100, decimals)}%`
}

export function formatBarsAndTime(bars: number | null, from: DrawingAnchor, to: DrawingAnchor): string {
  return t('renderUi.measure.barsAndTime', { count: bars ?? 0, time: formatTimeDiff(Math.abs(to.time - from.time)) })
}

/** The theme's colour of a rise or a fall. */
export function priceMoveColor({ chart }: DrawingScene, delta: number): string {
  return delta >= 0 ? chart.theme.colors.bullish : chart.theme.colors.bearish
}

export function formatAngle(degrees: number): string {
  return `${formatDecimal(degrees, 1)}°`
}

function withSign(text: string): string {
  return /^\d/.test(text) ? `+${text}` : text
}
