/*
 * Renders the menu behind the panel's ellipsis button. Import and group creation are on offer
 * throughout, folding and resonance tags depend on the controller and the chart features, and the
 * last entries need a group on show. The entries share one helper that closes the menu and then
 * runs the command, which goes to a callback of the panel, the controller, the resonance store or
 * the group commands.
 */
import {
  Check,
  ChevronsDownUp,
  ChevronsUpDown,
  ClipboardPaste,
  Ellipsis,
  Eraser,
  FolderPlus,
  Pencil,
  Trash2,
  Waves,
} from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon, type Glyph } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { MenuItem, MenuSeparator } from '#app/kit/menu/MenuItem.tsx'
import { MenuOrSheet } from '#app/kit/menu/MenuOrSheet.tsx'
import { useDropdown } from '#app/kit/menu/useDropdown.ts'
import { isChartFeatureOn } from '#packages/core/chart/chartUiFeatures.ts'
import { ResonancePanelStore } from '#state/analyses/ResonancePanelStore.ts'
import { DEFAULT_GROUP_ID } from '#packages/core/wire/watchlist.ts'
import type { WatchlistGroup } from '#state/watchlist/watchlistItems.ts'
import { handleClearGroupStocks, handleDeleteGroup } from './groups/groupCommands.ts'
import type { WatchlistController } from './useWatchlistController.ts'

interface WatchlistPanelMenuProps {
  controller: WatchlistController
  /** The group on show, unless all are. */
  group: WatchlistGroup | undefined
  onImport: () => void
  /** When called without a group, it asks for the name of a new one. */
  onNameGroup: (group?: WatchlistGroup) => void
}

export function WatchlistPanelMenu({ controller, group, onImport, onNameGroup }: WatchlistPanelMenuProps) {
  const { t } = useI18n()
  const { button, dropdown } = useDropdown()
  // One flag picks the icon, the label and the value to set, so the entry always offers the
  // opposite of the present state: when all sections are folded, it expands them by passing false.
  const { allSectionsCollapsed: isFolded, filteredWatchlist } = controller
  const showsTags = ResonancePanelStore(({ config }) => config.watchlistEnabled)
  // The default group can be cleared but not renamed or deleted, so those two entries test this
  // value, while clearing tests only that there is a group.
  const isOwnGroup = group && group.id !== DEFAULT_GROUP_ID
  const label = t('rightPanel.watchlist.menu')
  // Builds the props that the entries have in common, to be spread into a MenuItem. Whatever run
  // returns is dropped, so a command that can fail has to report that itself.
  const item = (icon: Glyph, labelKey: string, run: () => unknown) => ({
    icon: <Icon icon={icon} />,
    label: t(labelKey),
    // The menu is told to close before the command runs, so that a dialog opened by the command
    // doesn't have to compete with an open menu.
    onClick() {
      dropdown.onClose()
      run()
    },
  })

  return (
    <>
      <IconButton {...button} size="sm" icon={<Icon icon={Ellipsis} />} aria-label={label} aria-haspopup="menu" />
      <MenuOrSheet {...dropdown} label={label} placement="bottom-end">
        <MenuItem {...item(ClipboardPaste, 'panelExtras.batchImport.title', onImport)} />
        <MenuItem {...item(FolderPlus, 'rightPanel.groups.create', () => onNameGroup())} />
        {controller.visibleSectionCollapseKeys.length > 0 && (
          <MenuItem
            {...item(
              isFolded ? ChevronsUpDown : ChevronsDownUp,
              isFolded ? 'rightPanel.watchlist.expandAll' : 'rightPanel.watchlist.collapseAll',
              () => controller.setAllSectionsCollapsed(!isFolded),
            )}
          />
        )}
        {isChartFeatureOn('advanced.resonance') && (
          <MenuItem
            role="menuitemcheckbox"
            aria-checked={showsTags}
            trailing={showsTags && <Icon icon={Check} size="sm" />}
            {...item(Waves, 'panelExtras.resonance.showTags', () =>
              ResonancePanelStore.getState().setWatchlistEnabled(!showsTags),
            )}
          />
        )}
        {group && <MenuSeparator />}
        {isOwnGroup && <MenuItem {...item(Pencil, 'rightPanel.groups.rename', () => onNameGroup(group))} />}
        {group && (
          <MenuItem
            danger
            disabled={filteredWatchlist.length === 0}
            {...item(Eraser, 'rightPanel.groups.clear', () => handleClearGroupStocks(group, filteredWatchlist.length))}
          />
        )}
        {isOwnGroup && (
          <MenuItem danger {...item(Trash2, 'rightPanel.groups.delete', () => handleDeleteGroup(group))} />
        )}
      </MenuOrSheet>
    </>
  )
}
