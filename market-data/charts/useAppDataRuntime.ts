// The hooks that run the charts' data. The page's root mounts `useAppDataRuntime` and `useTailAudit`, once in a window.
// Each part watches the stores by itself, so no new price renders the page again.
import { useEffect } from 'react'
import { release, releaseAll, type Releasable, type Release } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { watchWorkspace } from './chartItems.ts'
import { useDatafeed, type DefaultDatafeedAdapter } from './DefaultDatafeedAdapter.ts'
import { MainChartLoader } from './load/MainChartLoader.ts'
import { HttpQuotePolling, subscribeChartsToStream, SymbolQuotePolling } from './quotes/chartQuotes.ts'
import { ChartTailRecovery } from './tail/ChartTailRecovery.ts'
import { startTailAudit } from './tail/tailAudit.ts'

interface RuntimeOptions {
  enabled?: boolean
}

type Start = (datafeed: DefaultDatafeedAdapter) => Releasable

const log = createLogger('AppDataRuntime')

/** Loads the main chart, and keeps the bars of every chart complete and live. */
export function useAppDataRuntime({ enabled = true }: RuntimeOptions = {}): void {
  useRunning(enabled, startAppDataRuntime)
}

export function useTailAudit({ enabled = true }: RuntimeOptions = {}): void {
  useRunning(enabled, startTailAudit)
}

/** Starts what `useAppDataRuntime` runs. The loader comes first, so that no other request goes out before its own. */
export function startAppDataRuntime(datafeed: DefaultDatafeedAdapter): Release {
  return releaseAll(
    startOptimisticMarketDataGate(),
    new MainChartLoader(datafeed),
    subscribeChartsToStream(),
    new HttpQuotePolling(),
    new SymbolQuotePolling(),
    new ChartTailRecovery(datafeed),
  )
}

function useRunning(enabled: boolean, start: Start): void {
  const datafeed = useDatafeed()
  useEffect(() => {
    const running = enabled && start(datafeed)
    return running ? () => release(running) : undefined
  }, [enabled, start, datafeed])
}

/** The data service is taken to be there without being asked. A read that fails says so itself. */
function startOptimisticMarketDataGate(): Release {
  return watchWorkspace(
    () => [useAppStore.getState().marketDataReady],
    () => {
      const state = useAppStore.getState()
      if (state.marketDataReady && state.dataSourceReady) return
      state.setDataSource('go')
      state.setMarketDataReady(true)
      state.setDataSourceReady(true)
      log.info('市场数据网关按乐观模式放行')
    },
  )
}
