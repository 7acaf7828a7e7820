/*
 * Gathers what the bars of a narrow frame leave out into one bottom sheet: grouped controls, rail
 * commands, extra pages and the status items. A row whose menu can also be opened by a bus event
 * gets a second component beside the sheet, which listens even while the sheet is closed. The
 * sheet's copy of that row loses its event, so the two never answer together.
 */
import { Fragment, useEffect, useEffectEvent, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { MenuSeparator } from '#app/kit/menu/MenuItem.tsx'
import { BottomSheet } from '#app/kit/sheet/BottomSheet.tsx'
import { eventBus } from '#services/events/pageEvents.ts'
import { MenuSurface, SheetMenu } from '#workbench/controls/MenuSurface.tsx'
import { RowControl } from '#workbench/controls/RowControl.tsx'
import type { Places } from '#workbench/places/places.ts'
import { MORE_GROUPS, type CommandRow, type ControlRow, type MenuButtonRow } from '#workbench/places/rows.ts'
import { useShownRows } from '#workbench/places/useShownRows.ts'
import { StatusItems } from '#workbench/status-bar/StatusBar.tsx'

interface MoreSheetProps {
  places: Places
  open: boolean
  onClose: () => void
  /** Buttons that have no place elsewhere in this frame. */
  pages?: readonly CommandRow[]
}

type OpenableMenu = MenuButtonRow & Required<Pick<MenuButtonRow, 'openEvent'>>

/** What a narrow frame has no room for in its bars. */
export function MoreSheet({ places, open, onClose, pages = [] }: MoreSheetProps) {
  const { t } = useI18n()
  // A row that names no narrow place lands here, so a new toolbar row is reachable without further
  // settings.
  const controls = useControlRows(places).filter(({ narrow = 'more' }) => narrow === 'more')
  // Only rows with a `run` are taken from the rail; its panes have their tabs in `BottomBar`.
  const railCommands = useShownRows(places.rail).filter((row) => 'run' in row)
  const groupOf = ({ moreGroup = 'help' }: ControlRow) => moreGroup
  // The groups keep the order of `MORE_GROUPS`, and the rows in a group keep pages first, then
  // controls, then rail commands. Empty groups are dropped before rendering, since the separator
  // goes by index and would otherwise stand at the top or double up.
  const groups = MORE_GROUPS.map((group) => ({
    group,
    rows: [...pages, ...controls, ...railCommands].filter((row) => groupOf(row) === group),
  })).filter(({ rows }) => rows.length > 0)
  return (
    <>
      <BottomSheet open={open} onClose={onClose} title={t('chrome.more')} className="menu-sheet" noPadding>
        <SheetMenu label={t('chrome.more')}>
          {groups.map(({ group, rows }, index) => (
            <Fragment key={group}>
              {index > 0 && <MenuSeparator />}
              {rows.map((row) => (
                <RowControl key={row.id} row={withoutEvent(row)} onCloseSheet={onClose} />
              ))}
            </Fragment>
          ))}
        </SheetMenu>
        <div className="more-status">
          <StatusItems items={places.statusItems} />
        </div>
      </BottomSheet>
      {controls.filter(isOpenable).map((row) => (
        <EventMenu key={row.id} row={row} onOpen={onClose} />
      ))}
    </>
  )
}

export function useControlRows({ toolbar, titleActions }: Places): ControlRow[] {
  return useShownRows([...toolbar, ...titleActions])
}

/** The menu of a row, opened by its event while the row itself is out of sight. */
function EventMenu({ row, onOpen }: { row: OpenableMenu; onOpen: () => void }) {
  const { t } = useI18n()
  const [isOpen, setOpen] = useState(false)
  const { openEvent, menu } = row
  // An effect event sees the latest `onOpen`, which is a new function on each render of the bar,
  // without the effect having to subscribe again. The sheet is closed first, then the menu opens.
  const open = useEffectEvent(() => {
    onOpen()
    setOpen(true)
  })
  useEffect(() => eventBus.on(openEvent, () => open()), [openEvent])
  const close = () => setOpen(false)
  return (
    <MenuSurface
      screen={menu}
      name={row.id}
      label={t(row.menuLabelKey ?? row.labelKey)}
      anchorRef={NO_ANCHOR}
      isOpen={isOpen}
      onClose={close}
      role={row.menuRole}
    >
      <menu.Component onClose={close} />
    </MenuSurface>
  )
}

/**
 * One shared object: the row's button may not be on the page, so the menu has no element to stand
 * at.
 */
const NO_ANCHOR = { current: null }

function isOpenable(row: ControlRow): row is OpenableMenu {
  return 'menu' in row && row.openEvent !== undefined
}

/** `EventMenu` answers in place of the row, so that the menu opens once. */
function withoutEvent(row: ControlRow): ControlRow {
  // Copies the row, because the original belongs to the shared tables and `EventMenu` still needs
  // its event.
  return isOpenable(row) ? { ...row, openEvent: undefined } : row
}
