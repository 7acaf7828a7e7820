/*
 * Gathers the drawing bar into a sheet: actions at the top, then the magnet modes, the tool groups
 * and the tools of the chosen group. The selected group id drives the lower part, and when it
 * matches no toolbar group the search takes its place. Picking a tool there closes the sheet
 * through the callback passed down. Opening the objects list replaces the whole content. Undo,
 * redo, lock, hide and delete sit in a separate row component that reads its own state and takes
 * the two extra buttons as children.
 */
import { Eye, EyeOff, Layers, Lock, Redo2, Search, Trash2, Undo2 } from 'lucide-react'
import { useState, type ComponentProps, type ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon, type Glyph } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { drawingToolGroupOf } from '#chart/drawings/catalogue/drawingToolCatalog.ts'
import { useActiveDrawings } from '#chart/host/drawings/commands/activeDrawings.ts'
import { DRAWING_TOOL_ICONS } from '#features/drawings/drawingIcons.ts'
import { DrawingObjectsTabs } from '#features/drawings/objects/DrawingObjectsPanel.tsx'
import { isPointerTool, MAGNET_MODES } from '#packages/core/drawings/DrawingRecord.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { useAppHistoryStore } from '#state/workspace/appHistory.ts'
import { DrawingToolMenu } from './DrawingToolMenu.tsx'
import { DrawingToolSearch } from './DrawingToolSearch.tsx'
import { deleteAllDrawings, toggleHideAll, toggleLockAll, TOOLBAR_GROUPS } from './toolbarActions.ts'
import './DrawingSheet.css'

/** All that the drawing bar offers, as the content of a sheet. Without a keyboard it is also the way to undo and redo. */
export function DrawingSheet({ onClose }: { onClose: () => void }) {
  const { t } = useI18n()
  const { currentTool, magnetMode, setMagnetMode } = useDrawingsStore()
  // Decides the lower part before the group does: with a derived axis a notice stands in for both
  // the tool menu and the search, while the actions and the magnet stay usable.
  const hasDerivedAxis = useActiveDrawings((active) => active.hasDerivedAxis)
  // Without a group the sheet shows the search.
  const [groupId, setGroupId] = useState(isPointerTool(currentTool) ? 'trendLines' : drawingToolGroupOf(currentTool))
  // Undefined for a null id and also for an id that is not among the toolbar groups, so both cases
  // lead to the search and show its button as pressed. The id starts from the tool in hand at
  // mount, with trendLines for a pointer tool, and afterwards changes only through the buttons.
  const group = TOOLBAR_GROUPS.find(({ id }) => id === groupId)
  // Only ever set to true here, so the way back from the objects is a new mount of the sheet.
  const [showsObjects, setShowsObjects] = useState(false)

  // Stands below all the hooks of this component, since they must run in the same order on every
  // render.
  if (showsObjects)
    return (
      <div className="drawing-sheet--objects">
        <DrawingObjectsTabs />
      </div>
    )
  return (
    <div className="drawing-sheet">
      <SheetActions onClose={onClose}>
        <SheetButton
          icon={Layers}
          aria-label={t('configUi.drawing.manager.title')}
          onClick={() => setShowsObjects(true)}
        />
        <SheetButton
          icon={Search}
          aria-label={t('configUi.drawing.search')}
          aria-pressed={!group}
          onClick={() => setGroupId(null)}
        />
      </SheetActions>
      <div className="drawing-sheet__magnet">
        <span>{t('configUi.drawing.magnet')}</span>
        <Segmented
          aria-label={t('configUi.drawing.magnet')}
          value={magnetMode}
          options={MAGNET_MODES.map((mode) => ({ value: mode, label: t(`configUi.drawing.magnetModes.${mode}`) }))}
          onChange={setMagnetMode}
        />
      </div>
      <div className="drawing-sheet__groups">
        {TOOLBAR_GROUPS.map(({ id, labelKey }) => (
          <SheetButton
            key={id}
            icon={DRAWING_TOOL_ICONS[id]}
            aria-label={t(labelKey)}
            aria-pressed={id === groupId}
            onClick={() => setGroupId(id)}
          />
        ))}
      </div>
      {hasDerivedAxis ? (
        <p>{t('configUi.drawing.derivedAxisUnsupported')}</p>
      ) : group ? (
        <div role="menu" aria-label={t(group.labelKey)} className="drawing-sheet__tools" data-sheet-no-drag>
          <DrawingToolMenu group={group} onPicked={onClose} />
        </div>
      ) : (
        <div className="drawing-sheet__tools" data-sheet-no-drag>
          <DrawingToolSearch offersFavorites onPicked={onClose} />
        </div>
      )}
    </div>
  )
}

/**
 * Kept apart from the sheet so that changes in the history or in the drawings' counts and flags
 * re-render this row. The children come after the delete button, at the end of the row.
 */
function SheetActions({ onClose, children }: { onClose: () => void; children: ReactNode }) {
  const { t } = useI18n()
  const { count, areAllLocked, areAllHidden } = useActiveDrawings()
  // Both selectors reduce the history to a boolean. Going from three steps done to four leaves the
  // row alone, while going from one to none disables undo.
  const canUndo = useAppHistoryStore(({ done }) => done.length > 0)
  const canRedo = useAppHistoryStore(({ undone }) => undone.length > 0)
  // Closes the sheet after deleting. Undo, redo, lock and hide keep it open, so that they can be
  // pressed repeatedly.
  const deleteAll = () => {
    deleteAllDrawings()
    onClose()
  }
  return (
    <div className="drawing-sheet__actions">
      <SheetButton
        icon={Undo2}
        aria-label={t('configUi.drawing.undo')}
        disabled={!canUndo}
        onClick={() => eventBus.emit('drawing:undo')}
      />
      <SheetButton
        icon={Redo2}
        aria-label={t('configUi.drawing.redo')}
        disabled={!canRedo}
        onClick={() => eventBus.emit('drawing:redo')}
      />
      <SheetButton
        icon={Lock}
        aria-label={t('configUi.drawing.lockAll')}
        aria-pressed={areAllLocked}
        disabled={count === 0}
        onClick={toggleLockAll}
      />
      <SheetButton
        icon={areAllHidden ? EyeOff : Eye}
        aria-label={t('chartUi.drawing.hideAll')}
        aria-pressed={areAllHidden}
        disabled={count === 0}
        onClick={toggleHideAll}
      />
      <SheetButton
        icon={Trash2}
        aria-label={t('configUi.drawing.deleteAll')}
        disabled={count === 0}
        onClick={deleteAll}
      />
      {children}
    </div>
  )
}

/**
 * Gives the actions and the tool groups the same large icon. The other props, such as the label
 * and the pressed state, pass straight through to the button.
 */
function SheetButton({ icon, ...button }: Omit<ComponentProps<typeof IconButton>, 'icon'> & { icon: Glyph }) {
  return <IconButton icon={<Icon icon={icon} size="lg" />} {...button} />
}
