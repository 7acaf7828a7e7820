import type { Candle } from '#packages/core/bars/Candle.ts'

/** Prices of zero and below are valid: spreads and some futures contracts have them. */
export function isValidCandle(bar: Candle | null | undefined): bar is Candle {
  return (
    !!bar &&
    Number.isFinite(bar.time) &&
    Number.isFinite(bar.open) &&
    Number.isFinite(bar.high) &&
    Number.isFinite(bar.low) &&
    Number.isFinite(bar.close)
  )
}

/** Every way into a chart leads through this rule, so nothing that draws has to test a bar again. */
export function filterRenderableBars(bars: readonly Candle[]): Candle[] {
  return bars.filter(isValidCandle)
}
