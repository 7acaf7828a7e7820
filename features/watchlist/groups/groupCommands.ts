// What the panel's menu does to groups.
import { t } from '#app/i18n/i18n.ts'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import type { WatchlistGroup } from '#state/watchlist/watchlistItems.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

/** The new group becomes the active one, so that the next additions go there. */
export function handleCreateGroup(name: string): void {
  // Taken before the group is added, so that an older group of the same name is not mistaken for
  // the new one.
  const known = useAppStore.getState().watchlistGroups.map(({ id }) => id)
  // Subscribing comes before adding, because a store that updates at once would otherwise announce
  // the group before anyone listens.
  const release = useAppStore.subscribe(activate)
  useAppStore.getState().addWatchlistGroup(name)

  /** In a chart window, the group comes only with the main window's next list. */
  function activate({ watchlistGroups, setWatchlistActiveGroup }: AppState): void {
    const created = watchlistGroups.find((group) => group.name === name && !known.includes(group.id))
    // Other changes of the store also arrive here. The subscription stays until one of them brings
    // the group.
    if (!created) return
    // Released before the next line, whose own change of the store would otherwise call this
    // function again.
    release()
    setWatchlistActiveGroup(created.id)
  }
}

export function handleRenameGroup({ id }: WatchlistGroup, name: string): void {
  useAppStore.getState().renameWatchlistGroup(id, name)
}

export async function handleDeleteGroup({ id, name }: WatchlistGroup): Promise<void> {
  const isConfirmed = await confirmDialog({
    title: t('rightPanel.groups.deleteTitle', { name }),
    message: t('rightPanel.groups.deleteMessage'),
    confirmText: t('rightPanel.groups.delete'),
    variant: 'danger',
    initialFocus: 'cancel',
  })
  // The state is read after the dialog has been answered. Without a confirmation nothing changes.
  if (isConfirmed) useAppStore.getState().removeWatchlistGroup(id)
}

/**
 * The count only fills the message. What gets cleared is decided by the group's id alone.
 */
export async function handleClearGroupStocks({ id, name }: WatchlistGroup, count: number): Promise<void> {
  const isConfirmed = await confirmDialog({
    title: t('rightPanel.groups.clearTitle', { name }),
    message: t('rightPanel.groups.clearMessage', { count }),
    confirmText: t('rightPanel.groups.clear'),
    variant: 'danger',
    initialFocus: 'cancel',
  })
  if (isConfirmed) useAppStore.getState().clearWatchlistGroup(id)
}
