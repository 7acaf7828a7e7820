import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import type { DefaultDatafeedAdapter } from './DefaultDatafeedAdapter.ts'
import { HttpQuotePolling, subscribeChartsToStream, SymbolQuotePolling } from './quotes/chartQuotes.ts'
import { ChartTailRecovery } from './tail/ChartTailRecovery.ts'
import { startTailAudit } from './tail/tailAudit.ts'
import { useWithDatafeed } from './useAppDataRuntime.ts'

/** Keeps the bars of every chart complete and live. It loads after the first bars, and is mounted once in a window. */
export function useChartUpkeep({ enabled }: { enabled: boolean }): void {
  useWithDatafeed(enabled, startChartUpkeep)
  useWithDatafeed(enabled, startTailAudit)
}

export function startChartUpkeep(datafeed: DefaultDatafeedAdapter): Release {
  return releaseAll(
    subscribeChartsToStream(),
    new HttpQuotePolling(),
    new SymbolQuotePolling(),
    new ChartTailRecovery(datafeed),
  )
}
