import type { DrawingManager } from '#chart/drawings/manager/DrawingManager.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { registerShortcut } from '#state/shortcuts/shortcutDispatcher.ts'
import { redoAppHistory, undoAppHistory } from '#state/workspace/appHistory.ts'

/**
 * Makes the buttons and keys for undo and redo work, whatever the active chart shows. An edit of its drawings that is
 * under way is the last thing the user did, so it is what an undo takes back.
 */
export function answerUndo(drawings?: DrawingManager): Release {
  const undo = () => drawings?.cancelEditing() || undoAppHistory() !== undefined
  const redo = () => !drawings?.isEditing() && redoAppHistory() !== undefined
  return releaseAll(
    eventBus.on('drawing:undo', undo),
    eventBus.on('drawing:redo', redo),
    registerShortcut('UNDO', undo),
    registerShortcut('REDO', redo),
  )
}
