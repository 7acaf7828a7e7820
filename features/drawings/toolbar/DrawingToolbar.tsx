/*
 * Draws the rail of drawing buttons and the flyouts that some of them open. The tool in hand, the
 * stay flag and the magnet come from the drawings store, while the active drawings tell whether
 * the chart can be drawn on and what it holds. Local state covers just the collapsed bar and the
 * open panel of objects. The group, search and magnet buttons share one flyout component, which
 * gives its content a callback to run after a choice. The remaining buttons act directly.
 */
import {
  Check,
  ChevronsLeft,
  ChevronsRight,
  Eye,
  EyeOff,
  Layers,
  Lock,
  Magnet,
  Pin,
  Search,
  Trash2,
} from 'lucide-react'
import { useEffect, useRef, useState, type ComponentProps, type ReactNode } from 'react'
import { flushSync } from 'react-dom'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon, type Glyph } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { asOneStop } from '#app/kit/focus/asOneStop.ts'
import { afterDelayOrKey } from '#app/kit/focus/beforeNextKey.ts'
import { DropdownPortal } from '#app/kit/menu/DropdownPortal.tsx'
import { MenuItem, MenuSeparator } from '#app/kit/menu/MenuItem.tsx'
import { useDropdown } from '#app/kit/menu/useDropdown.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { useMergedRef } from '#app/kit/useMergedRef.ts'
import { drawingToolGroupOf, type DrawingToolGroup } from '#chart/drawings/catalogue/drawingToolCatalog.ts'
import { useActiveDrawings } from '#chart/host/drawings/commands/activeDrawings.ts'
import { DRAWING_TOOL_ICONS } from '#features/drawings/drawingIcons.ts'
import { DrawingObjectsPanel } from '#features/drawings/objects/DrawingObjectsPanel.tsx'
import { MAGNET_MODES } from '#packages/core/drawings/DrawingRecord.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { readStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'
import { formatShortcutForDisplay } from '#state/shortcuts/shortcutHelp.ts'
import { DrawingToolMenu } from './DrawingToolMenu.tsx'
import { DrawingToolSearch } from './DrawingToolSearch.tsx'
import { FavoriteToolsBar } from './FavoriteToolsBar.tsx'
import {
  deleteAllDrawings,
  pickTool,
  toggleHideAll,
  toggleLockAll,
  toggleStayInGroup,
  TOOLBAR_GROUPS,
} from './toolbarActions.ts'
import './DrawingToolbar.css'

const COLLAPSED_KEY = 'drawing-toolbar-collapsed'
/** A flyout stays this long after a choice, so that the second click of a double click still finds the tool. A key ends it. */
const CLOSE_AFTER_PICK_MS = 300

/**
 * Built once for the module, so that useMergedRef is handed the same function on every render.
 */
const buttonsAsOneStop = asOneStop('button')

/**
 * Accepts whatever a plain button accepts and passes it on to the IconButton, so callers can set
 * aria and data attributes directly.
 */
interface RailButtonProps extends ComponentProps<'button'> {
  icon: Glyph
  label: string
  /**
   * Falls back to the label when left out.
   */
  tooltip?: string
  badge?: ReactNode
}

/** The bar at the left of the charts, from which a tool is taken in hand. */
export function DrawingToolbar() {
  const { t } = useI18n()
  // Read once, at mount. Anything but a stored true, a missing value included, means expanded.
  const [isCollapsed, setCollapsed] = useState(() => readStoredJson(COLLAPSED_KEY) === true)
  const [showsObjects, setShowsObjects] = useState(false)
  // Kept apart from the merged ref because the panel of objects needs the bar's element too.
  const barRef = useRef<HTMLDivElement>(null)
  const ref = useMergedRef(barRef, buttonsAsOneStop)
  const toggle = () => {
    writeStoredJson(COLLAPSED_KEY, !isCollapsed)
    setCollapsed(!isCollapsed)
  }
  // Collapsing removes the inner buttons, and an open flyout with them. The favourites and the
  // panel of objects stand outside that condition and stay.
  return (
    <div
      ref={ref}
      className="drawing-toolbar"
      data-shortcut-scope="chart"
      data-guide-target="drawing-toolbar"
      data-collapsed={isCollapsed}
    >
      {!isCollapsed && (
        <div className="drawing-toolbar__buttons" data-shortcut-scope="chart">
          {TOOLBAR_GROUPS.map((group) =>
            group.id === 'cursor' ? (
              <CursorButton key={group.id} group={group} />
            ) : (
              <GroupButton key={group.id} group={group} />
            ),
          )}
          <SearchButton />
          <hr />
          <MagnetButton />
          <BulkButtons />
          <RailButton
            icon={Layers}
            label={t('configUi.drawing.manager.title')}
            aria-haspopup="dialog"
            aria-expanded={showsObjects}
            onClick={() => setShowsObjects(!showsObjects)}
          />
        </div>
      )}
      <RailButton
        icon={isCollapsed ? ChevronsRight : ChevronsLeft}
        label={t(isCollapsed ? 'configUi.drawing.expand' : 'configUi.drawing.collapse')}
        onClick={toggle}
      />
      <FavoriteToolsBar />
      {showsObjects && <DrawingObjectsPanel barRef={barRef} onClose={() => setShowsObjects(false)} />}
    </div>
  )
}

function CursorButton({ group }: { group: DrawingToolGroup }) {
  const { t } = useI18n()
  // Goes by group, so the button is lit for any tool of the cursor group, though a click takes the
  // cursor itself.
  const isActive = useDrawingsStore(({ currentTool }) => drawingToolGroupOf(currentTool) === 'cursor')
  return (
    <RailButton
      className="drawing-toolbar__cursor"
      icon={DRAWING_TOOL_ICONS.cursor}
      label={t(group.labelKey)}
      aria-pressed={isActive}
      data-guide-target="drawing-cursor"
      onClick={() => pickTool('cursor')}
    />
  )
}

function GroupButton({ group }: { group: DrawingToolGroup }) {
  const { t } = useI18n()
  const { id } = group
  const isActive = useDrawingsStore(({ currentTool }) => drawingToolGroupOf(currentTool) === id)
  // The stay flag is shared by all groups. With a kept trend line, only the group that holds it
  // shows the pin.
  const stays = useDrawingsStore(({ stayDrawingMode }) => stayDrawingMode) && isActive
  const isDisabled = useActiveDrawings(({ canDraw }) => !canDraw)
  const label = t(group.labelKey)
  // The double click has to be withheld here when drawing is impossible, since RailButton drops
  // only onClick from a disabled button.
  return (
    <DrawingToolFlyout
      icon={DRAWING_TOOL_ICONS[id]}
      label={label}
      tooltip={
        isDisabled ? t('configUi.drawing.derivedAxisUnsupported') : t('configUi.drawing.groupTooltip', { label })
      }
      badge={stays && <Pin className="drawing-toolbar__pin" size={8} aria-hidden />}
      aria-pressed={isActive}
      disabled={isDisabled}
      data-stays={stays}
      data-guide-target={id === 'trendLines' ? 'trendline-btn' : `drawing-${id}`}
      onDoubleClick={isDisabled ? undefined : () => toggleStayInGroup(id)}
      renderMenu={(onPicked) => (
        <div data-guide-target="drawing-tool-menu">
          <DrawingToolMenu group={group} onPicked={onPicked} />
        </div>
      )}
    />
  )
}

function SearchButton() {
  const { t } = useI18n()
  const isDisabled = useActiveDrawings(({ canDraw }) => !canDraw)
  // A dialog and not a menu, because the content has a text field beside its list of tools.
  return (
    <DrawingToolFlyout
      icon={Search}
      label={t('configUi.drawing.search')}
      popup="dialog"
      disabled={isDisabled}
      renderMenu={(onPicked) => <DrawingToolSearch onPicked={onPicked} />}
    />
  )
}

function MagnetButton() {
  const { t } = useI18n()
  const magnetMode = useDrawingsStore((state) => state.magnetMode)
  // The hint below the modes depends on the present mode: with the magnet off it tells how the key
  // enables it, otherwise how the key disables it.
  const renderMenu = (onPicked: () => void) => (
    <>
      {MAGNET_MODES.map((mode) => (
        <MenuItem
          key={mode}
          role="menuitemradio"
          aria-checked={mode === magnetMode}
          label={t(`configUi.drawing.magnetModes.${mode}`)}
          trailing={mode === magnetMode && <Icon icon={Check} size="sm" />}
          onClick={() => {
            // The mode changes before the flyout closes, so the check mark is seen to move to the
            // new choice.
            useDrawingsStore.getState().setMagnetMode(mode)
            onPicked()
          }}
        />
      ))}
      <MenuSeparator />
      <p className="drawing-toolbar__hint">
        {t(magnetMode === 'off' ? 'renderUi.magnet.ctrlHintEnable' : 'renderUi.magnet.ctrlHintDisable', {
          key: formatShortcutForDisplay('Ctrl'),
        })}
      </p>
    </>
  )
  return (
    <DrawingToolFlyout
      icon={Magnet}
      label={t('configUi.drawing.magnet')}
      aria-pressed={magnetMode !== 'off'}
      renderMenu={renderMenu}
    />
  )
}

function BulkButtons() {
  const { t } = useI18n()
  // Read without a selector, as three of its values are needed, so any change in this state
  // renders the buttons again.
  const { count, areAllLocked, areAllHidden } = useActiveDrawings()
  const isEmpty = count === 0
  return (
    <>
      <RailButton
        icon={Lock}
        label={t('configUi.drawing.lockAll')}
        aria-pressed={areAllLocked}
        disabled={isEmpty}
        onClick={toggleLockAll}
      />
      <RailButton
        icon={areAllHidden ? EyeOff : Eye}
        label={t('chartUi.drawing.hideAll')}
        aria-pressed={areAllHidden}
        disabled={isEmpty}
        onClick={toggleHideAll}
      />
      <RailButton
        icon={Trash2}
        label={t('configUi.drawing.deleteAll')}
        disabled={isEmpty}
        onClick={deleteAllDrawings}
      />
    </>
  )
}

/** A press on another button is a press outside this one's flyout, so at most one is open. */
function DrawingToolFlyout({
  renderMenu,
  popup = 'menu',
  ...look
}: RailButtonProps & { popup?: 'menu' | 'dialog'; renderMenu: (onPicked: () => void) => ReactNode }) {
  const { button, dropdown } = useDropdown()
  // One slot for the life of the component, created in the initializer so that later renders reuse
  // it. It holds the pending close.
  const [closing] = useState(() => new Slot())
  // Drops a pending close whenever the flyout opens or closes, and at unmount. Without it, a
  // flyout that is closed 100 ms after a choice and opened again at 200 ms would be shut by the
  // old timer at 300 ms.
  useEffect(() => () => closing.clear(), [closing, dropdown.isOpen])
  // flushSync commits the close before the callback returns. When a key ends the wait, the menu is
  // thus already out of the page as the key goes on; a batched update could come too late for
  // that.
  const closeSoon = () => closing.set(afterDelayOrKey(() => flushSync(dropdown.onClose), CLOSE_AFTER_PICK_MS))
  // The content is rendered only while open, so the search mounts anew each time, with an empty
  // field and the recent tools of that moment.
  return (
    <>
      <RailButton {...look} {...button} aria-haspopup={popup} />
      <DropdownPortal
        {...dropdown}
        role={popup}
        ariaLabel={look.label}
        className="ks-menu"
        placement="right-start"
        offsetPx={10}
        paddingPx={6}
        flipEnabled={false}
        autoFocus
      >
        {dropdown.isOpen && renderMenu(closeSoon)}
      </DropdownPortal>
    </>
  )
}

/**
 * onClick is taken out of the rest, or the spread further down would put it back over the guarded
 * handler.
 */
function RailButton({ icon, label, tooltip = label, badge, onClick, ...button }: RailButtonProps) {
  const glyph = (
    <>
      <Icon icon={icon} />
      {badge}
    </>
  )
  // The tooltip is off while the button's own popup is open, since both appear to the right of the
  // button.
  return (
    <Tooltip content={tooltip} placement="right" disabled={button['aria-expanded'] === true}>
      <IconButton icon={glyph} aria-label={label} onClick={button.disabled ? undefined : onClick} {...button} />
    </Tooltip>
  )
}
