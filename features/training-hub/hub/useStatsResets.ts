import { create } from 'zustand'

/** How often the user has let their statistics begin anew. Whatever shows them reads them again then. */
export const useStatsResets = create(() => 0)
