import { useEffect } from 'react'
import { release, releaseAll, type Releasable, type Release } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { watchWorkspace } from './chartItems.ts'
import { useDatafeed, type DefaultDatafeedAdapter } from './DefaultDatafeedAdapter.ts'
import { MainChartLoader } from './load/MainChartLoader.ts'

const log = createLogger('AppDataRuntime')

/** Loads the main chart. The page's root mounts it, once in a window. `useChartUpkeep` does the rest. */
export function useAppDataRuntime({ enabled }: { enabled: boolean }): void {
  useWithDatafeed(enabled, startAppDataRuntime)
}

export function startAppDataRuntime(datafeed: DefaultDatafeedAdapter): Release {
  return releaseAll(startOptimisticMarketDataGate(), new MainChartLoader(datafeed))
}

/** What `start` begins watches the stores by itself, so that no new price renders the page again. */
export function useWithDatafeed(enabled: boolean, start: (datafeed: DefaultDatafeedAdapter) => Releasable): void {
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
