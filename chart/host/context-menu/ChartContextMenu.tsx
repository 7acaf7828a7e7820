/*
 * Shows the chart's context menu for as long as the chart's status store holds a `contextMenu`
 * request, and clears that request to close it. The request is turned into ready entries, which
 * appear in a dropdown at the pointer or in a bottom sheet. An entry with a submenu renders the
 * same list component again below its trigger, so nesting has no fixed depth. Choosing an entry
 * closes the whole menu first and runs the entry afterwards. A focus that the menu still holds
 * goes back to the chart's parent element before the request is cleared.
 */
import { ChevronRight } from 'lucide-react'
import { Fragment, useLayoutEffect, useRef, useState, type KeyboardEvent } from 'react'
import { useStore } from 'zustand'
import { flushSync } from 'react-dom'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { holds } from '#app/kit/focus/attachedSurfaces.ts'
import { hasCommandModifier } from '#app/kit/interaction/keyEvents.ts'
import { ENABLED_MENU_ITEM } from '#app/kit/interaction/useMenuRovingFocus.ts'
import { DropdownPortal } from '#app/kit/menu/DropdownPortal.tsx'
import { MenuItem, MenuSeparator } from '#app/kit/menu/MenuItem.tsx'
import { BottomSheet } from '#app/kit/sheet/BottomSheet.tsx'
import { readZoomFactor } from '#app/kit/zoom/readZoomFactor.ts'
import type { ContextMenuRequest } from '#chart/engine/ChartControllerOptions.ts'
import { useHostedChart } from '#chart/host/HostedChart.ts'
import { focusWithoutRing, hasQuietFocus } from '#chart/host/useChartStop.ts'
import { useUsesSheets } from '#chart/host/useUsesSheets.ts'
import { contextMenuEntries, type MenuEntry } from './contextMenuRows.ts'
import './ChartContextMenu.css'

/** The menu that the engine has last asked for. A request from another place opens a new one. */
export function RequestedContextMenu() {
  // The key is made of the coordinates alone: a request at another place mounts a fresh menu with
  // closed submenus, while one at the same place updates the menu that is already mounted.
  const request = useStore(useHostedChart().status, (status) => status.contextMenu)
  return request && <ChartContextMenu key={`${request.x},${request.y}`} request={request} />
}

/** The menu of a right click or a long press, at the pointer; on a phone a sheet. */
function ChartContextMenu({ request }: { request: ContextMenuRequest }) {
  const { t } = useI18n()
  const chart = useHostedChart()
  const anchorRef = useRef<HTMLSpanElement>(null)
  const usesSheets = useUsesSheets()
  const stop = chart.container.parentElement!
  // Read once, in the first render, before the menu has taken the focus. `close` needs the answer
  // from that moment to give the focus back in the same manner.
  const [isQuiet] = useState(() => hasQuietFocus(stop))
  const close = () => {
    // The menu takes its anchor along, and the focus would fall on some control beside the chart.
    if (holds(anchorRef.current, document.activeElement)) {
      if (isQuiet) focusWithoutRing(stop)
      else stop.focus({ preventScroll: true })
    }
    chart.status.setState({ contextMenu: null })
  }
  const label = t('chartUi.contextMenu.label')
  const items = <Entries entries={contextMenuEntries(chart, request)} onClose={close} />

  // Moves the anchor before the browser paints, so the menu isn't seen at a wrong spot. The
  // translation counts from the offset parent and is itself scaled by the zoom, hence the
  // division: a request at x 500, a parent at 200 and a zoom of 1.5 give 200px. The sheet renders
  // no anchor, and the effect then does nothing.
  useLayoutEffect(() => {
    const anchor = anchorRef.current
    const origin = anchor?.offsetParent?.getBoundingClientRect()
    const zoom = readZoomFactor()
    if (anchor && origin)
      anchor.style.translate = `${(request.x - origin.x) / zoom}px ${(request.y - origin.y) / zoom}px`
  }, [request])

  if (usesSheets) {
    return (
      <BottomSheet open onClose={close} title={label} density="compact" noPadding>
        <div role="menu" aria-label={label} className="chart-context-menu__sheet">
          {items}
        </div>
      </BottomSheet>
    )
  }
  return (
    <>
      <span ref={anchorRef} className="chart-context-menu__anchor" tabIndex={-1} />
      <DropdownPortal
        anchorRef={anchorRef}
        isOpen
        onClose={close}
        ariaLabel={label}
        className="ks-menu chart-context-menu"
        offsetPx={2}
        autoFocus
      >
        {items}
      </DropdownPortal>
    </>
  )
}

function Entries({ entries, onClose }: { entries: MenuEntry[]; onClose: () => void }) {
  const { t } = useI18n()
  const choose = ({ run }: MenuEntry) => {
    // Closing comes first, so that the action starts with the request cleared and the focus
    // already handed back.
    onClose()
    run()
  }
  // Only neighbours are compared, so rows of one group must stand together: groups edit, edit,
  // arrange give a single line, before the third row.
  return entries.map((entry, place) => (
    <Fragment key={entry.id}>
      {place > 0 && entry.group !== entries[place - 1]!.group && <MenuSeparator />}
      {entry.submenu ? (
        <ChartContextSubmenuTrigger entry={entry} entries={entry.submenu} onClose={onClose} />
      ) : (
        <MenuItem
          icon={<Icon icon={entry.icon} />}
          label={t(entry.labelKey)}
          danger={entry.danger}
          onClick={() => choose(entry)}
        />
      )}
    </Fragment>
  ))
}

/** It opens in place, below its trigger, so it needs no room beside the menu and works in a sheet too. */
function ChartContextSubmenuTrigger({
  entry: { id, icon, labelKey },
  entries,
  onClose,
}: {
  entry: MenuEntry
  entries: MenuEntry[]
  onClose: () => void
}) {
  const { t } = useI18n()
  const [isOpen, setOpen] = useState(false)
  const triggerRef = useRef<HTMLButtonElement>(null)
  const listRef = useRef<HTMLDivElement>(null)
  const listId = `chart-context-submenu-${id}`

  function enter(event: KeyboardEvent): void {
    if (!claimKey(event, 'ArrowRight')) return
    // The list is not in the page until React has rendered it. Without the synchronous flush the
    // ref would still be null on the next line and the focus would stay on the trigger.
    flushSync(() => setOpen(true))
    listRef.current?.querySelector<HTMLElement>(ENABLED_MENU_ITEM)?.focus()
  }
  function leave(event: KeyboardEvent): void {
    if (!claimKey(event, 'ArrowLeft')) return
    // The focus leaves the list before the list is removed; the other way round it would be lost
    // with the focused item.
    triggerRef.current?.focus()
    setOpen(false)
  }

  return (
    <>
      <MenuItem
        ref={triggerRef}
        icon={<Icon icon={icon} />}
        label={t(labelKey)}
        trailing={<Icon icon={ChevronRight} size="sm" className="chart-context-menu__chevron" />}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        aria-controls={isOpen ? listId : undefined}
        onClick={() => setOpen(!isOpen)}
        onKeyDown={enter}
      />
      {isOpen && (
        <div
          ref={listRef}
          id={listId}
          role="menu"
          aria-label={t(labelKey)}
          data-submenu={id}
          className="chart-context-menu__submenu"
          onKeyDown={leave}
        >
          <Entries entries={entries} onClose={onClose} />
        </div>
      )}
    </>
  )
}

/**
 * Tells whether a handler may act on the key, and marks it as used by preventing its default. As
 * key events bubble through nested lists, the mark lets one press of the left arrow close the
 * innermost submenu alone.
 */
function claimKey(event: KeyboardEvent, key: string): boolean {
  if (event.key !== key || event.defaultPrevented || hasCommandModifier(event)) return false
  event.preventDefault()
  return true
}
