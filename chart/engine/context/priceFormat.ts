import { formatFixed, MISSING_NUMBER, withRealMinus } from '#packages/core/numbers/decimals.ts'
import { instrumentPriceDecimals } from '#packages/core/instruments/prices/instrumentPriceDecimals.ts'
import { DEFAULT_PADDING } from '#chart/engine/viewport/options.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { ChartState } from './ChartState.ts'

/** Multiplied by a power of ten, this gives a sample price without trailing zeros that a formatter could drop. */
const ALL_DIGITS = 1.111_111

/**
 * The width of a digit in CSS px, enough for the axis font and its fallbacks. It is not measured, because the font may
 * not have loaded yet.
 */
const FIGURE_WIDTH_PX = 7.5
/** The padding of the price badge, minus the amount by which a decimal point is narrower than a digit. */
const AXIS_ROOM_PX = 8

/** Returns a price as every label of the chart writes it: the instrument's decimals, a real minus, "--" for none. */
export function formatPrice({ priceDecimals }: Pick<ChartState, 'priceDecimals'>, price: number): string {
  return Number.isFinite(price) ? withRealMinus(formatFixed(price, priceDecimals)) : MISSING_NUMBER
}

/**
 * Returns one number of decimals for all labels, by the rules of `formatInstrumentPrice`. The size of the last close
 * matters only when prices are too small for the quoted decimals.
 */
export function findPriceDecimals(
  bars: BarColumns,
  { currentMarket, currentSymbolCode }: Pick<ChartState, 'currentMarket' | 'currentSymbolCode'>,
): number {
  const magnitude = 10 ** Math.floor(Math.log10(Math.abs(bars.close.at(-1) || 1)))
  return instrumentPriceDecimals(magnitude * ALL_DIGITS, currentMarket, currentSymbolCode)
}

/** Returns the usual width, or what prices like the last close need to stay out of the plot. */
export function priceAxisWidth(bars: BarColumns, format: Pick<ChartState, 'priceDecimals'>): number {
  const { length } = formatPrice(format, bars.close.at(-1) ?? 0)
  return Math.max(DEFAULT_PADDING.right, Math.ceil(length * FIGURE_WIDTH_PX) + AXIS_ROOM_PX)
}
