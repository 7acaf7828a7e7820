import { formatPercent2 } from '#app/i18n/numbers/percent.ts'
import { findComparisonAnchor } from '#chart/engine/bars/comparisons.ts'
import type { ChartState } from '#chart/engine/context/ChartState.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { formatPrice } from '#chart/engine/context/priceFormat.ts'
import { derivedSlotsOf, hoveredElementAt } from '#chart/engine/series/derived/derivedAxis.ts'
import { lastKnownIndex, type VisibleRange } from '#chart/engine/viewport/ReadonlyViewport.ts'
import type { Column } from '#packages/core/bars/BarColumns.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { changeReferencePrice, percentFromBase } from '#packages/core/instruments/prices/priceChange.ts'
import { isFuturesSymbol } from '#packages/core/markets/codes/futuresSymbols.ts'
import { isFuturesMarketCode } from '#packages/core/markets/codes/normalizeMarketCode.ts'

interface BarChange {
  isUp: boolean
  /** The amount and the percentage both carry a sign: "−1.22", "−0.94%". What rounds to zero has none. */
  amount: string
  percent: string
}

export interface ComparisonChange {
  close: number | null
  changePct: number | null
}

type Prices = Pick<Candle, 'open' | 'high' | 'low' | 'close'>

/**
 * Returns the slot under the pointer or, where elements have slots of their own, the bar that made the element there. The
 * crosshair of a linked chart names its bar even when that is out of view.
 */
export function getHoveredSourceIndex(context: PassContext): number | undefined {
  const { mousePosition } = context
  if (!mousePosition || mousePosition.isExternal || !derivedSlotsOf(context)) return mousePosition?.index
  return hoveredElementAt(context, mousePosition.x)?.index
}

/**
 * Returns the index of the bar that legends describe: the hovered one, or else the latest, but never one that replay
 * hides. It is −1 without bars.
 */
export function getReadoutIndex(context: PassContext): number {
  const last = lastKnownIndex(context.viewport)
  return Math.min(last, Math.max(0, getHoveredSourceIndex(context) ?? last))
}

/** Returns the price that a bar's change counts from. The oldest bar has no previous close, so it takes its own open. */
export function changeReferenceOf(chart: Readonly<ChartState>, bar: Candle, previous: Candle | undefined): number {
  return changeReferencePrice(bar, previous, isFuturesLike(chart)) || bar.open
}

/** Returns a bar's change, as both the legend and the information panel show it. */
export function barChange(chart: Readonly<ChartState>, bar: Candle, previous: Candle | undefined): BarChange {
  const reference = changeReferenceOf(chart, bar, previous)
  const isUp = bar.close >= reference
  const signed = (text: string) => (parseFloat(text) > 0 ? `${isUp ? '+' : '−'}${text}` : text)
  const size = Math.abs(bar.close - reference)
  return {
    isUp,
    amount: signed(formatPrice(chart, size)),
    percent: signed(formatPercent2(reference === 0 ? 0 : (size / Math.abs(reference)) * 100)),
  }
}

/** Returns a comparison's close at a bar, and its change since the bar at which its line sets out. */
export function comparisonChangeAt(
  { candles, start, end }: VisibleRange,
  aligned: Column,
  index: number,
): ComparisonChange {
  const close = aligned[index] ?? NaN
  if (!Number.isFinite(close)) return { close: null, changePct: null }
  const anchor = findComparisonAnchor(candles, aligned, start, end)
  return { close, changePct: anchor < 0 ? null : percentFromBase(close, aligned[anchor]!) }
}

/** Merges a run of bars into one. Bars without any price are skipped, and the result is undefined if none is left. */
export function summarizeBarRange(bars: Iterable<Prices>): Prices | undefined {
  let summary: Prices | undefined
  for (const bar of bars) {
    const prices = [bar.close, bar.open, bar.high, bar.low].filter(Number.isFinite)
    const [close] = prices
    if (close === undefined) continue
    summary ??= { open: Number.isFinite(bar.open) ? bar.open : close, high: close, low: close, close }
    summary.high = Math.max(summary.high, ...prices)
    summary.low = Math.min(summary.low, ...prices)
    summary.close = close
  }
  return summary
}

function isFuturesLike({ currentAssetType, currentMarket, currentSymbolCode }: Readonly<ChartState>): boolean {
  return currentAssetType === 'futures' || isFuturesMarketCode(currentMarket) || isFuturesSymbol(currentSymbolCode)
}
