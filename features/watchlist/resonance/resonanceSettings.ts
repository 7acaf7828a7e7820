// What the watchlist needs of the resonance store. Until one is connected, the panel shows neither tags nor their switch.
import { useSyncExternalStore } from 'react'
import { create, type StoreApi } from 'zustand'
import type { MountedResonanceIndicator, ResonanceSnapshot } from '#packages/core/analysis/resonance.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'

export interface ResonanceSettings {
  mountedIndicators: readonly MountedResonanceIndicator[]
  threshold: number
  watchlistEnabled: boolean
  watchlistSortActive: boolean
  /** The vote of the active chart. */
  snapshot?: ResonanceSnapshot | null
  setWatchlistEnabled: (isEnabled: boolean) => void
  setWatchlistSortActive: (isActive: boolean) => void
}

/**
 * Reading and subscribing are enough here, so a store with a richer interface can be connected
 * too.
 */
type SettingsStore = Pick<StoreApi<ResonanceSettings>, 'getState'> & { subscribe: (listener: () => void) => Release }

const useConnection = create<{ store: SettingsStore | null }>(() => ({ store: null }))
const subscribeToNothing = () => () => {}

// The connection lives at module level and would otherwise outlast a fresh start.
onStartFresh(() => connectWatchlistResonance(null))

export function connectWatchlistResonance(store: SettingsStore | null): void {
  useConnection.setState({ store })
}

/**
 * Two subscriptions work together: the first notices that another store is connected, the second
 * follows the changes within that store. The store's `getState` must return the same object until
 * something changes, or React would keep rendering. Without a store the result is undefined.
 */
export function useResonanceSettings(): ResonanceSettings | undefined {
  const store = useConnection((connection) => connection.store)
  return useSyncExternalStore(store?.subscribe ?? subscribeToNothing, () => store?.getState())
}
