/*
 * Draws one section of the phone's watchlist: its title and the rows in sight, each set at the
 * `topPx` it is handed. On every render the section works out what a row shows from the
 * controller, and passes it on as separate props to memoized rows. Gestures travel the other way:
 * a row calls through the `commands` ref at the moment of the touch, while the title calls the
 * controller directly.
 */
import {
  ArrowDown,
  ArrowUp,
  ChevronDown,
  ChevronRight,
  Folder,
  MessageSquareText,
  Pin,
  PinOff,
  Trash2,
} from 'lucide-react'
import { memo, useRef, useState, type RefObject } from 'react'
import { ASK_AI_LABEL_KEY } from '#agent/asking/entry/askScenes.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon, type Glyph } from '#app/kit/button/Icon.tsx'
import { MenuItem } from '#app/kit/menu/MenuItem.tsx'
import { MenuOrSheet } from '#app/kit/menu/MenuOrSheet.tsx'
import { queuedToast } from '#app/kit/toast/notify.ts'
import { SwipeRow, type SwipeAction } from '#app/kit/touch/SwipeRow.tsx'
import { usePressOrHold } from '#app/kit/touch/usePressOrHold.ts'
import { triggerHaptic } from '#app/platform/phone/triggerHaptic.ts'
import { askAboutStock, stockQuestion } from '#features/watchlist/askAboutStock.ts'
import type { HeaderItem, StockItem } from '#features/watchlist/list/marketSections.ts'
import { RowContent, type RowFacts } from '#features/watchlist/list/WatchlistRow.tsx'
import type { WatchlistController } from '#features/watchlist/useWatchlistController.ts'
import { isSameInstrument } from '#packages/core/instruments/isSameInstrument.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { watchlistEntryKey, watchlistGroupIdsOf } from '#state/watchlist/watchlistItems.ts'
import { ALL_GROUPS } from '#state/watchlist/watchlistSlice.ts'
import type { Placed } from './PhoneWatchlist.tsx'

/** What the rows do, from the last render of the list. */
export interface RowCommands {
  open: (stock: StockInfo) => void
  openGroups: (stock: StockInfo) => void
  /**
   * `key` is the item's key, and `x` and `y` are the point of the hold as `SwipeRow` reports it.
   */
  openMenu: (menu: { key: string; x: number; y: number }) => void
  togglePin: (key: string) => void
  remove: (key: string) => void
}

interface SectionProps {
  controller: WatchlistController
  quoteClockMs: number
  currentSymbol: StockInfo | null
  /**
   * A ref, so that the list can swap its handlers without handing the rows a new prop, which would
   * defeat their memo.
   */
  commands: RefObject<RowCommands>
}

interface WatchlistSectionProps extends SectionProps {
  /** Absent while it is scrolled out of sight, and in a list without sections. */
  header: Placed<HeaderItem> | undefined
  rows: readonly Placed<StockItem>[]
}

/** The part of a section that is in sight: its title, and the rows below. */
export function WatchlistSection({ header, rows, ...section }: WatchlistSectionProps) {
  // The title stands outside the element with the list role, and that element is left out when
  // there are no rows, so no empty list is announced.
  return (
    <>
      {header && <SectionTitle {...header} controller={section.controller} />}
      {rows.length > 0 && (
        <div role="list">
          {rows.map((row) => (
            <SectionRow key={row.item.key} {...row} {...factsOf(row.item, section)} commands={section.commands} />
          ))}
        </div>
      )}
    </>
  )
}

/** A press folds the section, and a long one offers to move it. */
function SectionTitle({ item, topPx, controller }: Placed<HeaderItem> & { controller: WatchlistController }) {
  const { t } = useI18n()
  const anchorRef = useRef<HTMLButtonElement>(null)
  const [isMenuOpen, setMenuOpen] = useState(false)
  const press = usePressOrHold(
    () => controller.toggleSection(item.key),
    () => setMenuOpen(true),
  )
  // A section without an entry counts as open.
  const isCollapsed = !!controller.collapsedSections[item.key]
  // Taken from the whole list, not from what is in sight, because the neighbour to change places
  // with may be scrolled away.
  const headers = controller.flatItems.filter(({ type }) => type === 'header') as HeaderItem[]
  const index = headers.findIndex(({ key }) => key === item.key)
  // With three headers and index 2, `move(-1)` aims at `headers[1]`. The `!` relies on the menu,
  // which disables up at index 0 and down at the last index. Folding goes by `item.key`, but
  // moving goes by `sectionKey`.
  const move = (step: number) => () => {
    setMenuOpen(false)
    controller.moveSection(item.sectionKey, headers[index + step]!.sectionKey)
  }
  return (
    <>
      <button
        ref={anchorRef}
        type="button"
        className="phone-watchlist__title"
        style={{ top: topPx }}
        aria-expanded={!isCollapsed}
        {...press}
      >
        {t(item.labelKey)}
        <Icon icon={isCollapsed ? ChevronRight : ChevronDown} size="sm" aria-hidden />
        <span>{item.count}</span>
      </button>
      <MenuOrSheet
        anchorRef={anchorRef}
        isOpen={isMenuOpen}
        onClose={() => setMenuOpen(false)}
        label={t(item.labelKey)}
      >
        <MenuItem
          icon={<Icon icon={ArrowUp} />}
          label={t('rightPanel.watchlist.moveSectionUp')}
          disabled={index === 0}
          onClick={move(-1)}
        />
        <MenuItem
          icon={<Icon icon={ArrowDown} />}
          label={t('rightPanel.watchlist.moveSectionDown')}
          disabled={index === headers.length - 1}
          onClick={move(1)}
        />
      </MenuOrSheet>
    </>
  )
}

/**
 * The result is a new object on each call, so it is spread into props: memo then compares the
 * values one by one. `group` and `resonance` are objects, and they spare a render only while the
 * controller keeps the same ones.
 */
function factsOf({ key, stock }: StockItem, { controller, quoteClockMs, currentSymbol }: SectionProps) {
  const { activeGroup, watchlistGroupAssign, watchlistGroups, watchlistAddedAt } = controller
  // Only the view of all groups names a group, and then just the first one the stock is in. Within
  // a single group `groupId` stays undefined and no group is found.
  const [groupId] = activeGroup === ALL_GROUPS ? watchlistGroupIdsOf(watchlistGroupAssign, stock) : []
  // Pins and resonance tags are looked up by the item's key, but the time of adding by
  // `watchlistEntryKey`. The two are not to be swapped.
  return {
    quoteClockMs,
    quotesPending: controller.quotesPending,
    isActive: isSameInstrument(stock, currentSymbol),
    isPinned: controller.pinnedStockKeys.includes(key),
    addedAtMs: watchlistAddedAt[watchlistEntryKey(stock)],
    group: watchlistGroups.find(({ id }) => id === groupId),
    resonance: controller.resonance.tags.get(key),
  }
}

/**
 * `item` comes from `Placed`, hence the `Omit`. Memo compares it by identity, so a list that
 * rebuilt its items would draw these rows again.
 */
interface SectionRowProps extends Placed<StockItem>, Omit<RowFacts, 'item'> {
  isActive: boolean
  commands: RefObject<RowCommands>
}

/** It renders only when one of its own facts changes: while the list scrolls, and when other rows change sides. */
const SectionRow = memo(function SectionRow({ item, topPx, isActive, commands, ...facts }: SectionRowProps) {
  const { t } = useI18n()
  const { key, stock } = item
  const action = (name: string, icon: Glyph, label: string, run: () => void): SwipeAction => ({
    key: name,
    icon: <Icon icon={icon} size="lg" />,
    label,
    // `run` looks up `commands.current` only now, so a row drawn long ago still reaches the latest
    // handlers.
    onClick() {
      triggerHaptic('tap')
      run()
    },
  })
  // The question is read again at the tap, because memo may have kept this row from an earlier
  // render. A blocked question gives its reason in a toast and asks nothing.
  const ask = () => {
    const blockedReason = stockQuestion()?.blockedReason
    if (blockedReason) queuedToast.info(blockedReason)
    else askAboutStock(stock)
  }
  // Read here for the icon and label of the swipe action, but left in `facts` because `RowContent`
  // receives it too.
  const { isPinned } = facts
  return (
    <div role="listitem" className="phone-watchlist__item" style={{ top: topPx }}>
      <SwipeRow
        rightActions={[
          ...(stockQuestion() ? [action('ask-ai', MessageSquareText, t(ASK_AI_LABEL_KEY), ask)] : []),
          action('group', Folder, t('shellUi.mobileWatchlist.actionGroup'), () => commands.current.openGroups(stock)),
          {
            ...action('remove', Trash2, t('shellUi.mobileWatchlist.actionDelete'), () => commands.current.remove(key)),
            variant: 'danger',
          },
        ]}
        leftActions={[
          {
            ...action(
              'pin',
              isPinned ? PinOff : Pin,
              t(`shellUi.mobileWatchlist.${isPinned ? 'actionUnpin' : 'actionPin'}`),
              () => commands.current.togglePin(key),
            ),
            variant: 'primary',
          },
        ]}
        onClick={() => commands.current.open(stock)}
        onHold={(point) => commands.current.openMenu({ key, ...point })}
        content={{ className: 'watchlist-row', 'aria-current': isActive }}
      >
        <RowContent item={item} {...facts} />
      </SwipeRow>
    </div>
  )
})
