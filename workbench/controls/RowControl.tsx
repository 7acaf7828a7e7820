/*
 * Draws the controls of a bar from their rows, as buttons in the bar or as items of a sheet. The
 * properties a row has choose the path: a component of its own, a command button, or a button with
 * a menu. The latter two call the row's `useFace` hook and pass the result to one shared button,
 * which picks the element, its accessible name and its tooltip. The presence of `onCloseSheet`
 * decides between bar and sheet.
 */
import { ChevronDown, ChevronRight } from 'lucide-react'
import { useEffect, useRef, useState, type ComponentProps } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { nameWithShownText } from '#app/kit/button/nameWithShownText.ts'
import { MenuItem } from '#app/kit/menu/MenuItem.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { eventBus } from '#services/events/pageEvents.ts'
import type { ShortcutId } from '#packages/core/shortcuts/shortcutTable.ts'
import { shortcutDisplayText } from '#state/shortcuts/shortcutHelp.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import type { CommandRow, ControlRow, Face, MenuButtonRow } from '#workbench/places/rows.ts'
import { useIsNarrow } from '#workbench/places/useShownRows.ts'
import { MenuSurface } from './MenuSurface.tsx'
import { PaneErrorBoundary } from './PaneErrorBoundary.tsx'
import { RetryButton } from './RetryButton.tsx'
import './controls.css'

interface RowControlProps<Row = ControlRow> {
  row: Row
  /** With this, the control is an item of a sheet, which it closes when it has acted. */
  onCloseSheet?: (() => void) | undefined
}

interface RowButtonProps extends ComponentProps<'button'> {
  row: CommandRow | MenuButtonRow
  face: Face
  isInSheet: boolean
}

export const useNoFace = (): Face => ({})

/** One control of the title bar or the toolbar, painted from its row. */
export function RowControl({ row, onCloseSheet }: RowControlProps) {
  // Each kind is a component of its own because their hooks differ. The boundary catches what they
  // throw while rendering, `useFace` included, but not an error in a click handler.
  return (
    <PaneErrorBoundary pane={row.id} Failure={RetryButton}>
      {'Control' in row && <row.Control />}
      {'run' in row && <CommandButton row={row} onCloseSheet={onCloseSheet} />}
      {'menu' in row && <MenuButton row={row} onCloseSheet={onCloseSheet} />}
    </PaneErrorBoundary>
  )
}

/** Returns the keys of an action as the user has bound them, or the empty text. */
export function useShortcutText(shortcutId: ShortcutId | undefined): string {
  const customShortcuts = useAppStore((state) => state.customShortcuts)
  return shortcutId ? shortcutDisplayText([shortcutId], customShortcuts) : ''
}

/**
 * 'Pin' with 'P' gives 'Pin (P)'; with an empty shortcut text it stays 'Pin', without empty
 * brackets.
 */
export function withShortcut(text: string, shortcutText: string): string {
  return shortcutText ? `${text} (${shortcutText})` : text
}

export function Chevron() {
  return <Icon icon={ChevronDown} className="bar-chevron" />
}

function CommandButton({ row, onCloseSheet }: RowControlProps<CommandRow>) {
  // The hook comes from the row, so a mounted control must keep the same `useFace`: another one
  // could change the order of hooks, which React forbids.
  const { useFace = useNoFace, opens } = row
  const face = useFace()
  // The sheet is asked to close first, so that whatever the command opens comes after it.
  const run = () => {
    onCloseSheet?.()
    row.run()
  }
  return (
    <RowButton
      row={row}
      face={face}
      isInSheet={!!onCloseSheet}
      aria-pressed={onCloseSheet ? undefined : face.isOn}
      onPointerEnter={opens?.preload}
      onFocus={opens?.preload}
      onClick={run}
    />
  )
}

function MenuButton({ row, onCloseSheet }: RowControlProps<MenuButtonRow>) {
  const { useFace = useNoFace, menu, openEvent, menuRole = 'menu' } = row
  const { t } = useI18n()
  const face = useFace()
  const anchorRef = useRef<HTMLButtonElement>(null)
  const [isOpen, setOpen] = useState(false)
  // A menu whose control becomes disabled closes during render, and stays closed when the control
  // is enabled again. Without the test of `isOpen`, this would set state at every render and hit
  // React's limit.
  if (isOpen && face.isDisabled) setOpen(false)

  // The subscription lasts only while the control is enabled, so the event cannot open a disabled
  // one's menu.
  useEffect(() => {
    if (!openEvent || face.isDisabled) return undefined
    return eventBus.on(openEvent, () => {
      anchorRef.current?.focus({ preventScroll: true })
      setOpen(true)
    })
  }, [openEvent, face.isDisabled])

  // A choice closes the menu and the sheet around it. Merely dismissing the menu goes through the
  // surface's `onClose` and leaves the sheet open.
  const closeAfterChoice = () => {
    setOpen(false)
    onCloseSheet?.()
  }
  return (
    <>
      <RowButton
        ref={anchorRef}
        row={row}
        face={face}
        isInSheet={!!onCloseSheet}
        aria-haspopup={menuRole}
        aria-expanded={isOpen}
        onPointerEnter={menu.preload}
        onFocus={menu.preload}
        onClick={() => setOpen(!isOpen)}
      />
      <MenuSurface
        screen={menu}
        name={row.id}
        label={t(row.menuLabelKey ?? row.labelKey)}
        anchorRef={anchorRef}
        isOpen={isOpen}
        onClose={() => setOpen(false)}
        role={menuRole}
        placement={row.placement}
      >
        <menu.Component onClose={closeAfterChoice} />
      </MenuSurface>
    </>
  )
}

function RowButton({ row, face, isInSheet, onClick, ...rest }: RowButtonProps) {
  const { t } = useI18n()
  const isNarrow = useIsNarrow()
  const shortcutText = useShortcutText(row.shortcutId)
  // In the sheet a value has a place of its own, behind the row's plain name.
  const label = (isInSheet && face.value ? undefined : face.label) ?? t(row.labelKey)
  // As `rest` is spread first, it cannot override the keys below. `aria-disabled` blocks no click
  // by itself, so the handler is withheld as well.
  const button = {
    ...rest,
    icon: face.icon ?? <Icon icon={row.icon} size={isNarrow && !isInSheet ? 'lg' : 'md'} />,
    'data-row': row.id,
    'data-guide-target': row.guideTarget,
    ...(row.anchors && { [row.anchors]: '' }),
    'aria-disabled': face.isDisabled,
    onClick: face.isDisabled ? undefined : onClick,
  }
  if (isInSheet) {
    // The arrow marks rows that lead to something further. With neither an arrow nor a value, no
    // span is built.
    const leadsOn = 'menu' in row || 'pane' in row || row.opens || row.leadsOn
    const trailing = (face.value || leadsOn) && (
      <span className="sheet-row__end">
        {face.value}
        {leadsOn && <Icon icon={ChevronRight} />}
      </span>
    )
    return <MenuItem {...button} role="menuitem" label={label} trailing={trailing} />
  }

  const name = face.ariaLabel ?? (row.ariaLabelKey ? t(row.ariaLabelKey) : label)
  const showsChevron = 'menu' in row && row.showsChevron
  // Only a wide window draws the labelled form, and only for a row that shows its label or a
  // chevron. There a count of 3 appears as a badge and enters the accessible name, while 0 does
  // neither. The icon form receives `hasBadge` but no count.
  return (
    <Tooltip
      content={withShortcut(face.tooltip ?? t(row.tooltipKey ?? row.labelKey), shortcutText)}
      placement="bottom"
      disabled={rest['aria-expanded'] === true}
    >
      {isNarrow || !(row.showsLabel || showsChevron) ? (
        <IconButton {...button} aria-label={name} badge={face.hasBadge} />
      ) : (
        <Button
          {...button}
          variant="ghost"
          className="bar-button"
          aria-label={nameWithShownText(nameWithShownText(name, row.showsLabel ? label : ''), String(face.count || ''))}
          iconRight={
            <>
              {/* The space keeps the label and the count two words for whoever reads the control's text. */}
              {face.count ? (
                <>
                  {' '}
                  <Badge>{face.count}</Badge>
                </>
              ) : null}
              {showsChevron && <Chevron />}
            </>
          }
        >
          {row.showsLabel && label}
        </Button>
      )}
    </Tooltip>
  )
}
