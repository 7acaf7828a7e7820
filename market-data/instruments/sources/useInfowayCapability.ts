// Whether the data service has its Infoway source, and that source's depth data, switched on. Every switch is
// undefined until the service has answered, and again after a read has failed.
import { useEffect } from 'react'
import { create } from 'zustand'
import { fetchPickerCategories } from '#market-data/instruments/categories/fetchPickerCategories.ts'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { ChannelCapability } from '#packages/core/wire/catalogue.ts'

/**
 * An older reading is replaced when a component mounts, while a reading 54 seconds old is reused
 * until the timer fires.
 */
const CACHE_AGE_MS = 55_000
const REFRESH_PERIOD_MS = 60_000

interface InfowayCapability {
  enabled?: boolean
  depthEnabled?: boolean
  depthByMarket?: Record<string, ChannelCapability>
}

const log = createLogger('InfowayCapability')

const useCapabilityStore = create<InfowayCapability & { readAt: number }>(() => ({ readAt: 0 }))

storeStartsFresh(useCapabilityStore)

export function useInfowayDepthEnabled(): boolean | undefined {
  return useInfowayCapability('depthEnabled')
}

export function useInfowayDepthByMarket(): InfowayCapability['depthByMarket'] {
  return useInfowayCapability('depthByMarket')
}

function useInfowayCapability<Name extends keyof InfowayCapability>(name: Name): InfowayCapability[Name] {
  useEffect(() => {
    // `readAt` starts at 0, so the first mount reads at once. Two hooks that mount together both
    // get here, and overlap in one request.
    if (Date.now() - useCapabilityStore.getState().readAt >= CACHE_AGE_MS) void refresh({ forceRefresh: false })
    // The timer forces its read whatever the age of the last one, and each mounted hook has a
    // timer of its own.
    const timer = setInterval(() => void refresh({ forceRefresh: true }), REFRESH_PERIOD_MS)
    return () => clearInterval(timer)
  }, [])
  return useCapabilityStore((state) => state[name])
}

/** Calls that overlap share one request, in `fetchPickerCategories`. */
async function refresh(options: { forceRefresh: boolean }): Promise<void> {
  // Stays empty when the read throws, which is how a failure clears the switches.
  let capability: InfowayCapability = {}
  try {
    const { infowayEnabled, infowayDepthEnabled, depthByMarket } = (await fetchPickerCategories(options)).capabilities
    capability = { enabled: infowayEnabled, depthEnabled: infowayDepthEnabled }
    // An empty map counts as not known, so the hook returns undefined for it.
    if (Object.keys(depthByMarket).length > 0) capability.depthByMarket = depthByMarket
  } catch (error) {
    log.debug('The capabilities could not be read', error)
  }
  // `true` replaces the state instead of merging, since a merge would keep switches from the
  // reading before. A failure sets `readAt` too, so remounting within 55 seconds does not ask
  // again.
  useCapabilityStore.setState({ ...capability, readAt: Date.now() }, true)
}
