/*
 * Lists the default group and the user's groups for one stock, to change its groups, to add it to
 * the watchlist or just to choose a group. The props isWatched and selectionOnly decide the texts,
 * the roles and the check marks, and whether removal is offered. The menu keeps no selection of
 * its own: it reports the id, and the owner passes the new selection back.
 */
import { Check, Trash2 } from 'lucide-react'
import type { RefObject } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { MenuItem, MenuSeparator } from '#app/kit/menu/MenuItem.tsx'
import { MenuOrSheet } from '#app/kit/menu/MenuOrSheet.tsx'
import { DEFAULT_GROUP_ID } from '#packages/core/wire/watchlist.ts'
import type { WatchlistGroup } from '#state/watchlist/watchlistItems.ts'
import { GroupDot, GroupMenuTitle } from './groupMenuParts.tsx'
import { withDefaultGroup } from './groupNames.ts'

/**
 * The name labels the menu for assistive technology, and the title is the heading on show.
 */
const MENU_TEXTS = {
  selecting: { name: 'accountUi.watchlist.selectGroupAria', title: 'accountUi.watchlist.selectGroupAria' },
  watched: { name: 'accountUi.watchlist.manageGroupsAria', title: 'accountUi.watchlist.currentGroups' },
  unwatched: { name: 'accountUi.watchlist.selectGroupAria', title: 'accountUi.watchlist.addToWatchlist' },
}

interface WatchlistGroupMenuProps {
  anchorRef: RefObject<HTMLElement | null>
  isOpen: boolean
  onClose: () => void
  groups: readonly WatchlistGroup[]
  isWatched: boolean
  selectedGroupIds?: readonly string[]
  onSelectGroup: (groupId: string) => void
  onRemove?: () => void
  /** The menu only chooses one group: nothing is checked, and nothing can be removed. */
  selectionOnly?: boolean
}

export function WatchlistGroupMenu({
  groups,
  isWatched,
  selectedGroupIds = [],
  onSelectGroup,
  onRemove,
  selectionOnly = false,
  ...menu
}: WatchlistGroupMenuProps) {
  const { t } = useI18n()
  const texts = MENU_TEXTS[selectionOnly ? 'selecting' : isWatched ? 'watched' : 'unwatched']
  // Check marks and removal make sense only for a stock that is already watched, so both depend on
  // this.
  const isManaging = isWatched && !selectionOnly
  // The default group is checked when no other is: an empty selection checks it, and ['rates']
  // checks only that group. For an unwatched stock nothing is checked, whatever ids are passed.
  const isChecked = (id: string) =>
    isManaging && (id === DEFAULT_GROUP_ID ? selectedGroupIds.length === 0 : selectedGroupIds.includes(id))

  // Choosing a group doesn't close the menu here, so several can be changed in one visit unless
  // the owner closes it.
  return (
    <MenuOrSheet {...menu} label={t(texts.name)} placement="bottom-end" className="group-menu">
      <GroupMenuTitle title={t(texts.title)} hint={selectionOnly ? undefined : t('accountUi.watchlist.multiSelect')} />
      {withDefaultGroup(groups).map(({ id, name, color }) => (
        <MenuItem
          key={id}
          role={selectionOnly ? 'menuitem' : 'menuitemcheckbox'}
          aria-checked={selectionOnly ? undefined : isChecked(id)}
          icon={<GroupDot color={color} />}
          label={name}
          trailing={isChecked(id) && <Icon icon={Check} size="sm" />}
          onClick={() => onSelectGroup(id)}
        />
      ))}
      {isManaging && (
        <>
          <MenuSeparator />
          <MenuItem danger icon={<Icon icon={Trash2} />} label={t('accountUi.watchlist.remove')} onClick={onRemove} />
        </>
      )}
    </MenuOrSheet>
  )
}
