/*
 * Lists drawing tools as menu rows, each with a star and, unless it is a pointer tool, a pin. The
 * rows read the current tool, the pinned state and the favourites from the drawings store, and
 * keep no state of their own. A pick changes the tool first and then calls onPicked, which leaves
 * the closing to the owner of the flyout. The search shows its results through the same exported
 * section.
 */
import { Pin, Star } from 'lucide-react'
import type { KeyboardEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { MenuItem } from '#app/kit/menu/MenuItem.tsx'
import type { DrawingToolEntry, DrawingToolGroup } from '#chart/drawings/catalogue/drawingToolCatalog.ts'
import { drawingToolIcon } from '#features/drawings/drawingIcons.ts'
import { isPointerTool } from '#packages/core/drawings/DrawingRecord.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { drawingToolShortcutLabel } from '#state/drawings/toolShortcuts.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { pickTool } from './toolbarActions.ts'
import './DrawingToolMenu.css'

/**
 * The callback is handed down unchanged to the rows. One double click calls it three times, so it
 * must bear being repeated.
 */
interface Picking {
  /** A tool has been taken in hand. */
  onPicked: () => void
}

/** The tools of one group, as the content of a menu. */
export function DrawingToolMenu({ group, onPicked }: Picking & { group: DrawingToolGroup }) {
  const { t } = useI18n()
  return (
    <>
      {group.tools.length > 0 && <DrawingToolMenuSection tools={group.tools} onPicked={onPicked} />}
      {group.subGroups.map(({ titleKey, tools }) => (
        <DrawingToolMenuSection key={titleKey} title={t(titleKey)} tools={tools} onPicked={onPicked} />
      ))}
    </>
  )
}

export function DrawingToolMenuSection({
  title,
  tools,
  onPicked,
}: Picking & { title?: string; tools: DrawingToolEntry[] }) {
  // Worked out even when there is no title to mark, since a hook may not be called conditionally.
  const hasCurrent = useDrawingsStore(({ currentTool }) => tools.some(({ type }) => type === currentTool))
  return (
    <div role="group" aria-label={title} className="drawing-tools">
      {title && (
        <div className="drawing-tools__title" data-current={hasCurrent} aria-hidden>
          {title}
        </div>
      )}
      {tools.map((tool) => (
        <DrawingToolMenuItem key={tool.type} tool={tool} onPicked={onPicked} />
      ))}
    </div>
  )
}

function DrawingToolMenuItem({ tool: { type, labelKey }, onPicked }: Picking & { tool: DrawingToolEntry }) {
  const { t } = useI18n()
  const isCurrent = useDrawingsStore(({ currentTool }) => currentTool === type)
  // The store has one stay flag for all tools, so it counts for a row just when that row's tool is
  // current. The hook stands left of the && because it has to run on every render.
  const isPinned = useDrawingsStore(({ stayDrawingMode }) => stayDrawingMode) && isCurrent
  const isFavorite = useDrawingsStore(({ favoriteTools }) => favoriteTools.includes(type))
  const shortcut = useAppStore(({ customShortcuts }) => drawingToolShortcutLabel(type, customShortcuts))
  const label = t(labelKey)
  // A double click arrives as click, click, dblclick: two plain picks, then one with stays set,
  // which leaves the tool kept. The row must therefore outlive the first onPicked.
  const pick = (options?: { stays: boolean }) => {
    pickTool(type, options)
    onPicked()
  }

  return (
    <div className="drawing-tools__row" onKeyDown={moveAlongRow}>
      <MenuItem
        role="menuitemradio"
        aria-checked={isCurrent}
        title={t('configUi.common.toolStayDrawingTip', { label })}
        icon={<Icon icon={drawingToolIcon(type)} />}
        label={label}
        trailing={shortcut}
        onClick={() => pick()}
        onDoubleClick={() => pick({ stays: true })}
      />
      <IconButton
        role="menuitemcheckbox"
        data-beside-item
        size="sm"
        tabIndex={-1}
        icon={<Icon icon={Star} size="sm" />}
        aria-label={t(isFavorite ? 'configUi.common.toolFavoriteRemove' : 'configUi.common.toolFavoriteAdd', {
          label,
        })}
        aria-checked={isFavorite}
        onClick={() => useDrawingsStore.getState().toggleFavoriteTool(type)}
      />
      {!isPointerTool(type) && (
        <IconButton
          role="menuitemcheckbox"
          data-beside-item
          size="sm"
          tabIndex={-1}
          icon={<Icon icon={Pin} size="sm" />}
          aria-label={t(isPinned ? 'configUi.common.toolStayDrawingOff' : 'configUi.common.toolStayDrawingOn', {
            label,
          })}
          aria-checked={isPinned}
          onClick={() => (isPinned ? useDrawingsStore.getState().setStayDrawingMode(false) : pick({ stays: true }))}
        />
      )}
    </div>
  )
}

/** Up and down belong to the menu. Left and right reach a row's star and pin. */
function moveAlongRow({ key, target }: KeyboardEvent): void {
  // The event bubbles up from the focused control, whose siblings are the other controls of the
  // row. From the item, right leads to the star and then to the pin.
  const { nextElementSibling, previousElementSibling } = target as Element
  // Other keys give null and pass on untouched, and so does an arrow at either end of the row,
  // where there is no sibling.
  const neighbour = key === 'ArrowRight' ? nextElementSibling : key === 'ArrowLeft' ? previousElementSibling : null
  if (neighbour instanceof HTMLElement) neighbour.focus()
}
