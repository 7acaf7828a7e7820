/*
 * Gathers what the watchlist panel shows and can do from the app store, the sign-in state,
 * breadth, resonance, pins and quotes. The list passes through a fixed chain: sort by votes, apply
 * pins, arrange by market section, filter by group and breadth side, then flatten into items with
 * headings. Quotes are requested with the rows that are in view at the end of this chain. Handlers
 * go the opposite way, from a shown key or row index back to the current entry in the store.
 */
import { useCallback, useMemo, useState } from 'react'
import { useShallow } from 'zustand/shallow'
import { useStableValue } from '#app/kit/useStableValue.ts'
import { useStateOf } from '#app/kit/useStateOf.ts'
import type { WatchlistMarketGroup } from '#market-data/quotes/watchlist/watchlistMarketGroup.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { DEFAULT_GROUP_ID } from '#packages/core/wire/watchlist.ts'
import { isInWatchlistGroup, watchlistEntryKey } from '#state/watchlist/watchlistItems.ts'
import { ALL_GROUPS } from '#state/watchlist/watchlistSlice.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { ownGroupsOf } from './groups/groupNames.ts'
import { useBreadth, type BreadthSide } from './groups/useBreadth.ts'
import {
  buildSections,
  completeSectionOrder,
  flattenSections,
  toStockItem,
  useSectionCollapse,
  type StockItem,
} from './list/marketSections.ts'
import { usePersistedKeys } from './list/usePersistedKeys.ts'
import { applyPinnedOrder, moveKey, usePinnedStocks } from './list/usePinnedStocks.ts'
import { MAX_LIVE_ROWS, useWatchlistQuotes } from './quotes/useWatchlistQuotes.ts'
import { useResonanceTags } from './resonance/useWatchlistResonance.ts'

export interface RowMenuState {
  key: string
  x: number
  y: number
}

export type WatchlistController = ReturnType<typeof useWatchlistController>

/**
 * The state and the handlers of the panel. Rows, menus and pins know an instrument by its `canonicalSymbolKey` and by
 * its place among the shown rows, the store by its qualified code and its place in the whole list: the handlers
 * translate. While it is not enabled, it asks the services for nothing.
 */
export function useWatchlistController({ enabled }: { enabled: boolean }) {
  // The selector returns a new object on each call, so without `useShallow` it would never compare
  // equal to its last result.
  const stored = useAppStore(useShallow(selectWatchlistState))
  const { watchlist, watchlistGroupAssign } = stored
  const userId = useAuthStore((auth) => (auth.isLoggedIn ? auth.user?.id : undefined))
  const isSignedIn = userId !== undefined
  const isRestoring = useAuthStore((auth) => auth.isRestoring)
  // Tells whether the list in the store is the settled list of the present user. A signed-in user
  // also needs the watchlist itself to be loaded; for anyone else the loaded store is enough.
  const isOwnList =
    stored.isStoreLoaded && !isRestoring && !stored.watchlistLoading && (!isSignedIn || stored.isWatchlistLoaded)

  const activeGroup = activeGroupOf(stored)
  const filteredWatchlist = useMemo(
    () => stocksOfGroup({ watchlist, watchlistGroupAssign }, activeGroup),
    [watchlist, watchlistGroupAssign, activeGroup],
  )

  const { sides, hasHistoryFallbackQuotes } = useBreadth(watchlist, enabled && isSignedIn)
  // The filter belongs to one user and one group, hence the combined key. The menu below belongs
  // to the user alone.
  const [breadthFilter, setBreadthFilter] = useStateOf<BreadthSide | null>(`${userId}|${activeGroup}`, null)
  const [watchlistCtxMenu, setWatchlistCtxMenu] = useStateOf<RowMenuState | null>(userId, null)
  const resonance = useResonanceTags(enabled && isSignedIn)
  const { pinnedStockKeys, togglePinnedStock, movePinnedStock } = usePinnedStocks(watchlist, !isOwnList)
  const [sectionOrder, setSectionOrder] = usePersistedKeys('watchlistMarketSectionOrder')

  // Sections appear only under the tab for all groups, and give way to the order by votes, which
  // runs across markets.
  const hasSections = activeGroup === ALL_GROUPS && !resonance.sortActive
  // Whatever the tabs, filters and folded markets show is a part of this, in the same order.
  const arrangedStocks = useMemo(() => {
    // A stock without a tag gets -1 and so ranks below one with a tag but 0 long votes. Equal
    // votes keep the watchlist's order, since the sort is stable, and `toSorted` leaves the
    // store's array untouched.
    const longVotesOf = (stock: StockInfo) => resonance.tags.get(canonicalSymbolKey(stock))?.longVotes ?? -1
    const sorted = resonance.sortActive ? watchlist.toSorted((a, b) => longVotesOf(b) - longVotesOf(a)) : watchlist
    // Pins are applied to the sorted list. Sorting after this step would undo their order.
    const stocks = applyPinnedOrder(sorted, pinnedStockKeys)
    if (!hasSections) return stocks
    return buildSections(stocks, completeSectionOrder(sectionOrder)).flatMap((section) => section.stocks)
  }, [watchlist, resonance.sortActive, resonance.tags, pinnedStockKeys, hasSections, sectionOrder])
  const shownStocks = useMemo(() => {
    // Membership goes by object identity. The steps that arrange the list must therefore pass on
    // the watchlist's own objects; a copied stock would vanish from the panel.
    const inGroup = new Set(filteredWatchlist)
    // While a filter is on, a stock whose side is not known is hidden as well.
    const isShown = (stock: StockInfo) => !breadthFilter || sides[canonicalSymbolKey(stock)] === breadthFilter
    return arrangedStocks.filter((stock) => inGroup.has(stock) && isShown(stock))
  }, [arrangedStocks, filteredWatchlist, breadthFilter, sides])
  // The sections are built again from the filtered stocks, in the same section order as above, so
  // that the shown rows keep the arranged order.
  const sections = useMemo(
    () => (hasSections ? buildSections(shownStocks, completeSectionOrder(sectionOrder)) : []),
    [hasSections, shownStocks, sectionOrder],
  )
  const collapse = useSectionCollapse(sections, activeGroup)
  const flatItems = useMemo(
    () => (hasSections ? flattenSections(sections, collapse.collapsedSections) : shownStocks.map(toStockItem)),
    [hasSections, sections, collapse.collapsedSections, shownStocks],
  )
  // Reordering counts its indexes in `rows`, without headings. The visible range counts in
  // `flatItems`, headings included. The two must not be mixed.
  const rows = flatItems.filter((item) => item.type === 'stock')

  // Which rows are visible matters only to a list that is too long to be streamed whole.
  const [visibleRange, setVisibleRange] = useState({ first: 0, last: -1 })
  const isTooLong = watchlist.length > MAX_LIVE_ROWS
  // For a list that is short enough the call does nothing, so scrolling causes no render here.
  const setVisibleRows = useCallback(
    (first: number, last: number) => isTooLong && setVisibleRange({ first, last }),
    [isTooLong],
  )
  // Both ends are included, hence the + 1. The initial range of 0 to -1 becomes `slice(0, 0)` and
  // gives no rows.
  const visibleRows = flatItems.slice(visibleRange.first, visibleRange.last + 1).filter((item) => item.type === 'stock')
  // The keys of the visible rows identify the array, which is otherwise a new one at each render.
  const visibleStocks = useStableValue(
    visibleRows.map(({ stock }) => stock),
    visibleRows.map(({ key }) => key).join(),
  )
  const { quotesPending, quotesFailed } = useWatchlistQuotes({ enabled, watchlist, visibleStocks })

  /** A row stays within its section, and on its side of the pins. */
  function canReorder(a: StockItem, b: StockItem): boolean {
    // While votes decide the order, a new place in the stored list might not show at all, so
    // moving is refused.
    return (
      !resonance.sortActive &&
      a.sectionKey === b.sectionKey &&
      pinnedStockKeys.includes(a.key) === pinnedStockKeys.includes(b.key)
    )
  }

  // The indexes are places among the shown rows. An index outside them finds no row, and the move
  // is dropped.
  function handleReorderWatchlist(fromIndex: number, toIndex: number): void {
    const [from, to] = [rows[fromIndex], rows[toIndex]]
    if (!from || !to || !canReorder(from, to)) return
    // Testing one row is enough, as `canReorder` has made sure that both are pinned or neither is.
    // Pins have an order of their own, apart from the list's.
    if (pinnedStockKeys.includes(from.key)) return movePinnedStock(from.key, to.key)
    // Filters, sections and folding hide or shift rows, so places are looked up again by key in
    // the store's current list. If A, B, C, D are stored and only B and D shown, moving row 0 to
    // row 1 calls `reorderWatchlist(1, 3)`.
    const keys = useAppStore.getState().watchlist.map(canonicalSymbolKey)
    useAppStore.getState().reorderWatchlist(keys.indexOf(from.key), keys.indexOf(to.key))
  }

  return {
    ...stored,
    ...collapse,
    isSignedIn,
    activeGroup,
    filteredWatchlist,
    arrangedStocks,
    flatItems,
    rows,
    quotesPending,
    quotesFailed,
    hasHistoryFallbackQuotes,
    breadthSummary: summarize(filteredWatchlist.map((stock) => sides[canonicalSymbolKey(stock)])),
    breadthFilter,
    // Choosing the active side a second time clears the filter.
    toggleBreadthFilter: (side: BreadthSide) => setBreadthFilter(side === breadthFilter ? null : side),
    resonance,
    pinnedStockKeys,
    togglePinnedStock,
    watchlistCtxMenu,
    setWatchlistCtxMenu,
    setVisibleRows,
    // The move is made in the completed order, the same one that the sections are built from, and
    // the result is stored whole.
    moveSection: (key: WatchlistMarketGroup, toKey: WatchlistMarketGroup) =>
      setSectionOrder(moveKey(completeSectionOrder(sectionOrder), key, toKey)),
    canReorder,
    handleReorderWatchlist,
    handleRemoveStock: (key: string) => withCodeOf(key, (code) => useAppStore.getState().removeFromWatchlist(code)),
    handleToggleGroup: (key: string, groupId: string) =>
      withCodeOf(key, (code) => useAppStore.getState().toggleStockGroup(code, groupId)),
  }
}

function selectWatchlistState(state: AppState) {
  const { watchlist, watchlistGroups, watchlistGroupAssign, watchlistAddedAt, watchlistActiveGroup } = state
  const { watchlistLoading, watchlistError, retryLoadWatchlist, isStoreLoaded, isWatchlistLoaded } = state
  return {
    watchlist,
    watchlistGroups,
    watchlistGroupAssign,
    watchlistAddedAt,
    watchlistActiveGroup,
    watchlistLoading,
    watchlistError,
    retryLoadWatchlist,
    isStoreLoaded,
    isWatchlistLoaded,
    setActiveGroup: state.setWatchlistActiveGroup,
  }
}

export function stocksOfGroup(
  { watchlist, watchlistGroupAssign }: Pick<AppState, 'watchlist' | 'watchlistGroupAssign'>,
  group: string,
): StockInfo[] {
  return watchlist.filter((stock) => group === ALL_GROUPS || isInWatchlistGroup(watchlistGroupAssign, stock, group))
}

/** The stored group may have been deleted on another device. The default group has a tab only beside others. */
export function activeGroupOf({
  watchlistGroups,
  watchlistActiveGroup,
}: Pick<AppState, 'watchlistGroups' | 'watchlistActiveGroup'>): string {
  // With an own group `g1`, both `g1` and the default group are accepted. With no own groups,
  // `some` is false for whatever is stored, and all stocks are shown.
  const hasTab = ownGroupsOf(watchlistGroups).some(({ id }) => [id, DEFAULT_GROUP_ID].includes(watchlistActiveGroup))
  return hasTab ? watchlistActiveGroup : ALL_GROUPS
}

/**
 * Returns undefined when no side is known, which differs from three zeros. The sides up, up,
 * undefined, flat give 2 rising, 0 falling and 1 neutral; the unknown one is counted nowhere.
 */
function summarize(sides: (string | undefined)[]) {
  const count = (side: string) => sides.filter((other) => other === side).length
  return sides.some(Boolean) ? { rising: count('up'), falling: count('down'), neutral: count('flat') } : undefined
}

/**
 * Looks the key up at the moment of the action. If the stock has left the list since its menu was
 * opened, nothing happens.
 */
function withCodeOf(key: string, act: (qualifiedCode: string) => void): void {
  const stock = useAppStore.getState().watchlist.find((item) => canonicalSymbolKey(item) === key)
  if (stock) act(watchlistEntryKey(stock))
}
