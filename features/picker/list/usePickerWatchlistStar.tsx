/*
 * Gives a list the click handler of its stars and, while a star's menu is open, the element of
 * that menu. A user without own groups gets the picker's plain toggle. Otherwise a click stores
 * the stock, the star element and the user in one state, from which the menu is rendered. The menu
 * itself then writes the choice to the app store.
 */
import { useCallback, useState, type MouseEvent } from 'react'
import { usePickerSelect } from '#features/picker/select/usePickerSelect.ts'
import { toastWatchlistAddResult } from '#features/watchlist/addToWatchlist.ts'
import { ownGroupsOf } from '#features/watchlist/groups/groupNames.ts'
import { WatchlistGroupMenu } from '#features/watchlist/groups/WatchlistGroupMenu.tsx'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { DEFAULT_GROUP_ID } from '#packages/core/wire/watchlist.ts'
import { watchlistEntryKey, watchlistGroupIdsOf } from '#state/watchlist/watchlistItems.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

interface OpenMenu {
  stock: StockInfo
  anchorRef: { current: HTMLElement }
  userId: string | undefined
}

export type PickerStar = ReturnType<typeof usePickerWatchlistStar>

/** The stars of one list. A star toggles the watchlist, or opens the menu of groups once the user has any. */
export function usePickerWatchlistStar() {
  const { handleSelect: fallbackSelect, handleToggleStar, watchlistCodes, canUseStock } = usePickerSelect()
  const userId = useAuthStore((state) => state.user?.id)
  const hasWatchlistGroups = useAppStore((state) => ownGroupsOf(state.watchlistGroups).length > 0)
  const [menu, setMenu] = useState<OpenMenu | null>(null)
  // Its identity stays the same, so a host can name it in an effect's dependencies without running
  // that effect on every render.
  const closeGroupMenu = useCallback(() => setMenu(null), [])
  // Set during the render, so React renders again before it paints a menu whose user or groups are
  // gone. The state is then null, which ends the repetition.
  if (menu && (!hasWatchlistGroups || menu.userId !== userId)) setMenu(null)

  function handleStarClick(event: MouseEvent<HTMLElement>, stock: StockInfo): void {
    if (!hasWatchlistGroups) return handleToggleStar(event, stock)
    // Stands before the check below, so that a click on the star of a refused stock does not reach
    // the row either.
    event.stopPropagation()
    if (!canUseStock(stock)) return
    const star = event.currentTarget
    // The element tells the stars apart: a second click on the same star closes the menu, a click
    // on another one moves it there.
    setMenu(menu?.anchorRef.current === star ? null : { stock, anchorRef: { current: star }, userId })
  }

  // Also the menu's React key, so a menu for another stock mounts afresh.
  const groupMenuStockKey = menu && watchlistEntryKey(menu.stock)
  const groupMenu = menu && (
    <StarMenu
      key={groupMenuStockKey}
      {...menu}
      isWatched={watchlistCodes.has(groupMenuStockKey!)}
      onClose={closeGroupMenu}
    />
  )
  return {
    fallbackSelect,
    watchlistCodes,
    hasWatchlistGroups,
    groupMenuStockKey,
    handleStarClick,
    closeGroupMenu,
    groupMenu,
  }
}

function StarMenu({ stock, anchorRef, isWatched, onClose }: OpenMenu & { isWatched: boolean; onClose: () => void }) {
  const groups = useAppStore((state) => state.watchlistGroups)
  const assign = useAppStore((state) => state.watchlistGroupAssign)
  // Actions need no subscription. The two selectors above have one, because the menu shows their
  // data.
  const { addToWatchlist, setStockGroups, toggleStockGroup, removeFromWatchlist } = useAppStore.getState()
  const code = watchlistEntryKey(stock)

  // A new stock is added straight to the chosen group. For a watched one, the default group clears
  // its assignments and any other group is switched on or off.
  function chooseGroup(groupId: string): void {
    if (!isWatched) toastWatchlistAddResult(addToWatchlist(stock, groupId), stock)
    else if (groupId === DEFAULT_GROUP_ID) setStockGroups(code, [])
    else toggleStockGroup(code, groupId)
  }

  return (
    <WatchlistGroupMenu
      isOpen
      anchorRef={anchorRef}
      onClose={onClose}
      groups={groups}
      isWatched={isWatched}
      selectedGroupIds={watchlistGroupIdsOf(assign, stock)}
      onSelectGroup={chooseGroup}
      onRemove={() => {
        removeFromWatchlist(code)
        onClose()
      }}
    />
  )
}
