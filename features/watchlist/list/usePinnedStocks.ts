import { useEffect, useEffectEvent, useMemo } from 'react'
import { canonicalSymbolKey, symbolCodeKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { usePersistedKeys } from './usePersistedKeys.ts'

/** Pass `skipPrune` for as long as the list is not yet the user's own, or their pins would be lost to it. */
export function usePinnedStocks(watchlist: readonly StockInfo[], skipPrune = false) {
  const [stored, setStored] = usePersistedKeys('watchlistPinnedSymbols')
  const pinnedStockKeys = useMemo(() => followRows(stored, watchlist, skipPrune), [stored, watchlist, skipPrune])

  const store = useEffectEvent(setStored)
  useEffect(() => {
    if (!skipPrune && pinnedStockKeys.join() !== stored.join()) store(pinnedStockKeys)
  }, [skipPrune, pinnedStockKeys, stored])

  function togglePinnedStock(key: string): void {
    if (!key) return
    const others = pinnedStockKeys.filter((pinned) => pinned !== key)
    setStored(others.length < pinnedStockKeys.length ? others : [key, ...others])
  }

  return {
    pinnedStockKeys,
    togglePinnedStock,
    movePinnedStock: (key: string, toKey: string) => setStored(moveKey(pinnedStockKeys, key, toKey)),
  }
}

export function applyPinnedOrder(stocks: readonly StockInfo[], pinnedKeys: readonly string[]): StockInfo[] {
  if (pinnedKeys.length === 0) return [...stocks]
  const ranks = new Map(stocks.map((stock) => [stock, pinnedKeys.indexOf(canonicalSymbolKey(stock))]))
  const pinned = stocks.filter((stock) => ranks.get(stock)! >= 0).sort((a, b) => ranks.get(a)! - ranks.get(b)!)
  return [...pinned, ...stocks.filter((stock) => ranks.get(stock)! < 0)]
}

/** Moves a key to the place that another has now. */
export function moveKey<Key>(keys: readonly Key[], key: Key, toKey: Key): readonly Key[] {
  const [from, to] = [keys.indexOf(key), keys.indexOf(toKey)]
  return from < 0 || to < 0 ? keys : keys.toSpliced(from, 1).toSpliced(to, 0, key)
}

/** A row's key begins with its code until the row gains an identifier. Its pin then moves to the new key. */
function followRows(pins: readonly string[], watchlist: readonly StockInfo[], keepsUnknown: boolean): string[] {
  if (pins.length === 0) return []
  const keys = new Set(watchlist.map(canonicalSymbolKey))
  const followed = pins.flatMap((pin) => {
    if (keys.has(pin)) return pin
    const row = watchlist.find((stock) => symbolCodeKey(stock) === pin.split('|')[0])
    return row ? canonicalSymbolKey(row) : keepsUnknown ? pin : []
  })
  return [...new Set(followed)]
}
