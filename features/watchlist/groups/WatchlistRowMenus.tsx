/*
 * Shows the menu of one watchlist row at the point held in the controller's `watchlistCtxMenu`.
 * The outer component finds the stock behind the menu's key, and the inner one draws either the
 * row's commands or the list of groups, as `showGroupMenu` says. Commands go back through the
 * controller with the row's key. Closing means setting the controller's state to null, which
 * unmounts both menus.
 */
import { Check, FolderInput, MessageSquareText, Pin, PinOff, Trash2 } from 'lucide-react'
import { useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { MenuItem, MenuSeparator } from '#app/kit/menu/MenuItem.tsx'
import { MenuOrSheet } from '#app/kit/menu/MenuOrSheet.tsx'
import { readZoomFactor } from '#app/kit/zoom/readZoomFactor.ts'
import { askAboutStock, stockQuestion } from '#features/watchlist/askAboutStock.ts'
import type { RowMenuState, WatchlistController } from '#features/watchlist/useWatchlistController.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { watchlistGroupIdsOf } from '#state/watchlist/watchlistItems.ts'
import { GroupDot, GroupMenuTitle } from './groupMenuParts.tsx'
import { ownGroupsOf } from './groupNames.ts'

/** A row's menu, and the menu of groups that it leads to. Both go when their row does. */
export function WatchlistRowMenus({ controller }: { controller: WatchlistController }) {
  const menu = controller.watchlistCtxMenu
  // The state holds only a key, so the stock is looked up at each render. Once it has left the
  // list, `find` gives undefined and nothing is drawn, even if the state is still set.
  const stock = menu && controller.watchlist.find((item) => canonicalSymbolKey(item) === menu.key)
  // The position is part of the key, so opening the same row's menu at another point mounts it
  // afresh: it starts with the row's commands again and reads the zoom anew.
  return stock && <RowMenus key={`${menu.key}|${menu.x}|${menu.y}`} controller={controller} menu={menu} stock={stock} />
}

function RowMenus({
  controller,
  menu: { key, x, y },
  stock,
}: {
  controller: WatchlistController
  menu: RowMenuState
  stock: StockInfo
}) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const anchorRef = useRef<HTMLSpanElement>(null)
  const [showGroupMenu, setShowGroupMenu] = useState(false)
  // Read once per mount, so that later renders don't move the anchor. The point is divided by it:
  // with a factor of 1.5, an x of 300 gives a left of 200.
  const [zoom] = useState(readZoomFactor)
  const groups = ownGroupsOf(controller.watchlistGroups)
  const groupIds = watchlistGroupIdsOf(controller.watchlistGroupAssign, stock)
  const isPinned = controller.pinnedStockKeys.includes(key)
  const onClose = () => controller.setWatchlistCtxMenu(null)
  // The action gets the row's key and runs before the menu closes. The group checkboxes don't use
  // this, because several groups may be ticked in turn.
  const closeAfter = (act: (key: string) => void) => () => {
    act(key)
    onClose()
  }
  // Unlike `closeAfter`, this closes the menu first and only then passes on the stock, with the
  // undivided point.
  const ask = () => {
    onClose()
    askAboutStock(stock, { x, y })
  }
  const question = stockQuestion()
  // Both menus hang on the same one-pixel anchor, so the group menu opens where the row's menu
  // was. `isOpen` is constant because being mounted is what counts as open.
  const surface = { anchorRef, isOpen: true, onClose, placement: 'bottom-start' } as const

  return (
    <>
      {createPortal(
        <span ref={anchorRef} style={{ position: 'fixed', left: x / zoom, top: y / zoom, width: 1, height: 1 }} />,
        document.body,
      )}
      {showGroupMenu ? (
        <MenuOrSheet key="groups" {...surface} label={t('rightPanel.menu.group')} className="group-menu">
          <GroupMenuTitle title={t('rightPanel.menu.group')} hint={t('rightPanel.menu.multiSelect')} />
          {groups.map(({ id, name, color }) => (
            <MenuItem
              key={id}
              role="menuitemcheckbox"
              aria-checked={groupIds.includes(id)}
              icon={<GroupDot color={color} />}
              label={name}
              trailing={groupIds.includes(id) && <Icon icon={Check} size="sm" />}
              onClick={() => controller.handleToggleGroup(key, id)}
            />
          ))}
        </MenuOrSheet>
      ) : (
        <MenuOrSheet key="row" {...surface} label={nameOf(stock) || key}>
          <MenuItem
            icon={<Icon icon={isPinned ? PinOff : Pin} />}
            label={t(isPinned ? 'rightPanel.menu.unpin' : 'rightPanel.menu.pin')}
            onClick={closeAfter(controller.togglePinnedStock)}
          />
          {groups.length > 0 && (
            <MenuItem
              icon={<Icon icon={FolderInput} />}
              label={t('rightPanel.menu.moveToGroup')}
              onClick={() => setShowGroupMenu(true)}
            />
          )}
          {question && (
            <MenuItem
              icon={<Icon icon={MessageSquareText} />}
              label={question.label}
              description={question.blockedReason}
              aria-disabled={question.blockedReason !== undefined}
              onClick={ask}
            />
          )}
          <MenuSeparator />
          <MenuItem
            danger
            icon={<Icon icon={Trash2} />}
            label={t('rightPanel.menu.remove')}
            onClick={closeAfter(controller.handleRemoveStock)}
          />
        </MenuOrSheet>
      )}
    </>
  )
}
