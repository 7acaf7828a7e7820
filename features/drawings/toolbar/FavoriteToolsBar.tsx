/*
 * Shows the favourite tools as a floating row of buttons while the store has the row switched on.
 * A click goes through pickTool, like a pick in the bar, so both show the same current tool. When
 * the active chart cannot be drawn on, the row stays but its buttons are disabled and their
 * tooltips say why.
 */
import { GripVertical } from 'lucide-react'
import { createPortal } from 'react-dom'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { usePanelDrag } from '#app/kit/interaction/usePanelDrag.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { findDrawingTool } from '#chart/drawings/catalogue/drawingToolCatalog.ts'
import { useActiveDrawings } from '#chart/host/drawings/commands/activeDrawings.ts'
import { drawingToolIcon } from '#features/drawings/drawingIcons.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { pickTool } from './toolbarActions.ts'

/** The starred tools, in a row that can be dragged over the charts. */
export function FavoriteToolsBar() {
  const { t } = useI18n()
  const favorites = useDrawingsStore((state) => state.favoriteTools)
  const currentTool = useDrawingsStore((state) => state.currentTool)
  const isSwitchedOn = useDrawingsStore((state) => state.showFavoriteToolbar)
  const canDraw = useActiveDrawings((active) => active.canDraw)
  // A stored favourite that the catalogue does not find is left out.
  const tools = favorites.flatMap((type) => findDrawingTool(type) ?? [])
  // Counts the tools that were found, not the stored favourites, so a row without buttons is never
  // shown.
  const isShown = isSwitchedOn && tools.length > 0
  // Must stay above the early return, because React needs the same hooks on every render.
  const { panelRef, dragStyle, handleDragStart } = usePanelDrag(isShown)
  if (!isShown) return null
  // Rendered into the body, so the bar's layout and clipping do not bind the row. React events
  // still bubble to the bar.
  return createPortal(
    <div
      ref={panelRef}
      className="drawing-favorites"
      data-shortcut-scope="chart"
      role="group"
      aria-label={t('configUi.drawing.favorites')}
      style={dragStyle}
      onPointerDown={handleDragStart}
    >
      <Icon icon={GripVertical} size="sm" />
      {tools.map(({ type, label }) => (
        <Tooltip key={type} content={canDraw ? label : t('configUi.drawing.derivedAxisUnsupported')}>
          <IconButton
            icon={<Icon icon={drawingToolIcon(type)} />}
            aria-label={label}
            aria-pressed={type === currentTool}
            disabled={!canDraw}
            onClick={canDraw ? () => pickTool(type) : undefined}
          />
        </Tooltip>
      ))}
    </div>,
    document.body,
  )
}
