/*
 * Lays out drawing tools as a grid of labelled buttons, each with two gestures. A press hands the
 * type to the caller, which decides what picking means, while a hold toggles the star in the
 * drawings store directly.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { usePressOrHold } from '#app/kit/touch/usePressOrHold.ts'
import { triggerHaptic } from '#app/platform/phone/triggerHaptic.ts'
import type { DrawingToolEntry } from '#chart/drawings/catalogue/drawingToolCatalog.ts'
import { drawingToolIcon } from '#features/drawings/drawingIcons.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import './DrawingToolGrid.css'

interface DrawingToolGridProps {
  tools: readonly DrawingToolEntry[]
  onSelect: (type: string) => void
}

/** A press takes the tool in hand. A long one stars it, or takes its star away. */
export function DrawingToolGrid({ tools, onSelect }: DrawingToolGridProps) {
  return (
    <div className="drawing-grid">
      {tools.map((tool) => (
        <ToolButton key={tool.type} tool={tool} onSelect={onSelect} />
      ))}
    </div>
  )
}

function ToolButton({
  tool: { type, labelKey },
  onSelect,
}: { tool: DrawingToolEntry } & Pick<DrawingToolGridProps, 'onSelect'>) {
  const { t } = useI18n()
  // This selector and the next return plain booleans, so a change of tool or of stars re-renders
  // only the buttons whose own answer changed.
  const isCurrent = useDrawingsStore(({ currentTool }) => currentTool === type)
  const isFavorite = useDrawingsStore(({ favoriteTools }) => favoriteTools.includes(type))
  // The first callback is the press and the second the hold. Only the hold writes to the store
  // from here, and it does not call onSelect.
  const press = usePressOrHold(
    () => onSelect(type),
    () => {
      triggerHaptic('select')
      // Read at the time of the hold, as an action needs no subscription.
      useDrawingsStore.getState().toggleFavoriteTool(type)
    },
  )
  return (
    <Button
      variant="ghost"
      size="sm"
      icon={<Icon icon={drawingToolIcon(type)} size="lg" />}
      aria-pressed={isCurrent}
      data-favorite={isFavorite}
      {...press}
    >
      {t(labelKey)}
    </Button>
  )
}
