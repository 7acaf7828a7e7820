// The calculators are a large part of the page's code, so they are loaded when a chart first has an indicator, and never
// before the page's first bars.
import { importWithRecovery } from '#app/platform/importWithRecovery.ts'
import { afterFirstBars } from '#chart/host/firstBars.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'

type IndicatorCode = typeof import('./computeIndicators.ts')

let code: IndicatorCode | undefined

export function loadedIndicatorCode(): IndicatorCode | undefined {
  return code
}

export async function loadIndicatorCode(): Promise<void> {
  await afterFirstBars()
  code = await importWithRecovery(() => import('./computeIndicators.ts'))
}

export function clearIndicatorCache(symbol: StockInfo | null): void {
  if (symbol) code?.clearCachedResults(symbol.code)
}
