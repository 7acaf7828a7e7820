/*
 * Draws the rail of buttons beside the charts, in two zones that hold labelled groups of rows.
 * Which pane is open comes in from outside and clicks go back out through `onTabClick`, so the
 * rail keeps no state of its own. A row is either a pane or something else that may open a screen
 * or a floating window, and each button derives its name, highlight and preloading from that.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { asOneStop } from '#app/kit/focus/asOneStop.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { useNoFace, useShortcutText, withShortcut } from '#workbench/controls/RowControl.tsx'
import { RAIL_GROUPS } from '#workbench/places/rail.ts'
import type { PaneRow, RailRow } from '#workbench/places/rows.ts'
import { isPaneRow } from './rightPanelCommands.ts'

/**
 * Shared with `Pane`, which puts it on its element. One id is enough because a single pane is open
 * at a time.
 */
export const PANE_ELEMENT_ID = 'right-panel-pane'

/**
 * Created once, outside the component: a new ref callback in each render would make React detach
 * and attach it again every time.
 */
const buttonsAsOneStop = asOneStop('button')

const ZONE_LABEL_KEYS = { top: 'chrome.rightPanelTopAria', bottom: 'chrome.rightPanelBottomAria' }

interface RightPanelNavProps {
  rows: readonly RailRow[]
  /** Absent while the panel is collapsed. */
  openPane: PaneRow | undefined
  onTabClick: (row: RailRow) => void
}

export function RightPanelNav({ rows, openPane, onTabClick }: RightPanelNavProps) {
  const { t } = useI18n()
  // Leaves out groups without a row, so no empty labelled group is announced. The order comes from
  // `RAIL_GROUPS`, not from the rows.
  const groups = RAIL_GROUPS.filter(({ id }) => rows.some(({ group }) => group === id))
  // `isActive` compares objects, not ids, so `openPane` has to be one of the very objects in
  // `rows`; a copy would leave its button unlit.
  const itemsOf = (groupId: string) =>
    rows
      .filter(({ group }) => group === groupId)
      .map((row) => <RightPanelNavItem key={row.id} item={row} isActive={row === openPane} onTabClick={onTabClick} />)
  return (
    <nav
      ref={buttonsAsOneStop}
      className="rail"
      data-shortcut-scope="chart"
      aria-label={t('chrome.rightPanelNavAria')}
      data-collapsed={!openPane}
    >
      {Object.entries(ZONE_LABEL_KEYS).map(([zone, zoneKey]) => (
        <div key={zone} role="group" aria-label={t(zoneKey)}>
          {groups
            .filter((group) => group.zone === zone)
            .map(({ id, labelKey }) => (
              <div key={id} role="group" className="rail__group" aria-label={t(labelKey)}>
                {itemsOf(id)}
              </div>
            ))}
        </div>
      ))}
    </nav>
  )
}

function RightPanelNavItem({
  item,
  isActive,
  onTabClick,
}: { item: RailRow; isActive: boolean } & Pick<RightPanelNavProps, 'onTabClick'>) {
  const { t } = useI18n()
  // The default is a hook too, so a row without a face still calls one in each render. A row must
  // not gain or lose its `useFace` while it is mounted.
  const { useFace = useNoFace } = item
  const { isDisabled, tooltip } = useFace()
  const label = t(item.labelKey)
  const title = t(item.titleKey ?? item.labelKey)
  // The title is added only where it differs from the label. A row without `titleKey` gets the
  // same text for both, and so the plain label.
  const idleName = title === label ? label : t('chrome.tabIdle', { label, title })
  // Runs on hover and on keyboard focus, ahead of a click. It is taken off its object here, so it
  // must work without `this`.
  const preload = (isPaneRow(item) ? item.pane : item.opens)?.preload
  const floats = isPaneRow(item) ? undefined : item.floats
  // Called only for rows with `floats`, which holds to the rules of hooks as long as a row keeps
  // or lacks `floats` for its whole life. Open drives the highlight and `aria-controls`; shown
  // drives the spoken name.
  const isOpen = floats?.useIsOpen() ?? false
  const isShown = floats?.useIsShown() ?? false
  const shortcutText = useShortcutText(item.shortcutId)
  return (
    <Tooltip content={tooltip ?? withShortcut(title, shortcutText)} placement="left">
      <IconButton
        id={`right-panel-tab-${item.id}`}
        className={isActive || isOpen ? 'is-current' : undefined}
        icon={<Icon icon={item.icon} />}
        aria-label={isActive || isShown ? t('chrome.tabOpened', { label }) : idleName}
        aria-controls={isActive ? PANE_ELEMENT_ID : isOpen ? floats?.elementId : undefined}
        data-row={item.id}
        data-tour-id={item.tourId}
        data-guide-target={item.guideTarget}
        onPointerEnter={preload}
        onFocus={preload}
        aria-disabled={isDisabled}
        onClick={isDisabled ? undefined : () => onTabClick(item)}
      />
    </Tooltip>
  )
}
