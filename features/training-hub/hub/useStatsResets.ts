import { create } from 'zustand'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'

/** How often the user has let their statistics begin anew. Whatever shows them reads them again then. */
export const useStatsResets = create(() => 0)
storeStartsFresh(useStatsResets)
