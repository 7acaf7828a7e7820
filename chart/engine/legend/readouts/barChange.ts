import { formatPercent2 } from '#app/i18n/numbers/percent.ts'
import type { ChartState } from '#chart/engine/context/ChartState.ts'
import { formatPrice } from '#chart/engine/context/priceFormat.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { changeReferencePrice } from '#packages/core/instruments/prices/priceChange.ts'
import { isFuturesSymbol } from '#packages/core/markets/codes/futuresSymbols.ts'
import { isFuturesMarketCode } from '#packages/core/markets/codes/normalizeMarketCode.ts'

interface BarChange {
  isUp: boolean
  /** Both with their sign: "−1.22", "−0.94%". */
  amount: string
  percent: string
}

/** A bar's change, as the legend and the information panel both tell it. */
export function barChange(chart: Readonly<ChartState>, bar: Candle, previous: Candle | undefined): BarChange {
  // The oldest bar has nothing before it. Against 0 its whole price would read as a gain.
  const reference = changeReferencePrice(bar, previous, isFuturesLike(chart)) || bar.open
  const isUp = bar.close >= reference
  const sign = isUp ? '+' : '−'
  const size = Math.abs(bar.close - reference)
  return {
    isUp,
    amount: sign + formatPrice(chart, size),
    percent: sign + formatPercent2(reference === 0 ? 0 : (size / Math.abs(reference)) * 100),
  }
}

function isFuturesLike({ currentAssetType, currentMarket, currentSymbolCode }: Readonly<ChartState>): boolean {
  return currentAssetType === 'futures' || isFuturesMarketCode(currentMarket) || isFuturesSymbol(currentSymbolCode)
}
