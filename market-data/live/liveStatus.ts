// Which instruments the stream serves, for the lists and charts that poll the others.
import { useSyncExternalStore } from 'react'
import { create } from 'zustand'
import { symbolKeySetHas, type KeyedSymbol, type SymbolKeySet } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import { isSignedIn, subscribeAuthIdentityChange } from '#services/auth/credentials.ts'

/** The instruments that the stream has refused for the time being. They are polled until it takes them again. */
export type PollingFallbackSet = SymbolKeySet

export const NO_POLLING_FALLBACK: PollingFallbackSet = { ids: new Set(), keys: new Set() }

const useLiveStatus = create(() => ({ pollingFallback: NO_POLLING_FALLBACK, realtimeHaltedByConnectionLimit: false }))

storeStartsFresh(useLiveStatus)

export function getPollingFallbackSet(): PollingFallbackSet {
  return useLiveStatus.getState().pollingFallback
}

export function usePollingFallbackSet(): PollingFallbackSet {
  return useLiveStatus((status) => status.pollingFallback)
}

export function isPollingFallbackSymbol(symbol: KeyedSymbol | string | null | undefined): boolean {
  return symbolKeySetHas(getPollingFallbackSet(), symbol)
}

/** An equal set wakes nobody. Readers restart their polls on a change, and every subscribe request brings a set. */
export function publishPollingFallback(next: PollingFallbackSet): void {
  const { ids, keys } = getPollingFallbackSet()
  if (!haveSameItems(ids, next.ids) || !haveSameItems(keys, next.keys))
    useLiveStatus.setState({ pollingFallback: next })
}

/** While it is true, only the polling-fallback set needs polling. Otherwise every instrument does. */
export function isStreamFlagSet(): boolean {
  return isSignedIn() && !isRealtimeHalted()
}

export function useStreamFlag(): boolean {
  return useSyncExternalStore(onRealtimeTransportChange, isStreamFlagSet)
}

/** The listener runs when the account changes or the connection limit halts the page, so whenever the flag may change. */
export function onRealtimeTransportChange(listener: () => void): Release {
  return releaseAll(
    subscribeAuthIdentityChange(() => listener()),
    useLiveStatus.subscribe((status, before) => {
      if (status.realtimeHaltedByConnectionLimit !== before.realtimeHaltedByConnectionLimit) listener()
    }),
  )
}

/** The listener runs whenever the flag or the polling-fallback set may have changed. */
export function onLiveStatusChange(listener: () => void): Release {
  return releaseAll(
    subscribeAuthIdentityChange(() => listener()),
    useLiveStatus.subscribe(() => listener()),
  )
}

export function isRealtimeHalted(): boolean {
  return useLiveStatus.getState().realtimeHaltedByConnectionLimit
}

/** Ends both streams until the page is loaded again. Trying again by itself would only be refused again. */
export function haltRealtimeForConnectionLimit(): void {
  if (!isRealtimeHalted()) useLiveStatus.setState({ realtimeHaltedByConnectionLimit: true })
}

export function haveSameItems(a: ReadonlySet<string>, b: ReadonlySet<string>): boolean {
  return a.size === b.size && [...a].every((item) => b.has(item))
}
