/*
 * Connects the active chart's drawing manager with the rest of the page, in both directions.
 * Commands from the event bus and keyboard shortcuts become calls on the manager, mostly through
 * the HANDLERS table. What the manager reports goes back out into page stores, which screens
 * without a chart can read. One effect sets up the listeners and the publishing while the chart is
 * active, and releases them together when it stops being active or gets another manager.
 */
import { useCallback, useEffect, useSyncExternalStore } from 'react'
import { t } from '#app/i18n/i18n.ts'
import { useEscapeClose } from '#app/kit/focus/useEscapeClose.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { drawingToolGroupOf } from '#chart/drawings/catalogue/drawingToolCatalog.ts'
import type { DrawingManager } from '#chart/drawings/manager/DrawingManager.ts'
import { isPointerTool } from '#packages/core/drawings/DrawingRecord.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { useDrawingTemplatesStore } from '#state/drawings/DrawingTemplatesStore.ts'
import { TOOL_SHORTCUTS } from '#state/drawings/toolShortcuts.ts'
import { registerShortcut } from '#state/shortcuts/shortcutDispatcher.ts'
import {
  forgetActiveDrawings,
  useActiveDrawingRecords,
  useActiveDrawings,
  type DrawingCommands,
} from './activeDrawings.ts'
import { answerUndo } from './answerUndo.ts'

/**
 * Undo and redo are left out because answerUndo subscribes to them itself. With a handler here as
 * well, one event would be answered twice.
 */
type EditCommand = Exclude<keyof DrawingCommands, 'drawing:undo' | 'drawing:redo'>
/**
 * Ties each handler to the payload of its own event, so a command added to DrawingCommands without
 * an entry in HANDLERS fails to compile.
 */
type Handlers = {
  [Name in EditCommand]: (manager: DrawingManager, payload: DrawingCommands[Name]) => unknown
}

/**
 * An empty payload has a meaning here: `drawing:setLock` with {} unlocks all drawings, and
 * `drawing:setVisibility` with {} shows them all.
 */
const HANDLERS: Handlers = {
  'drawing:delete': (manager) => manager.deleteSelected(),
  'drawing:deleteAll': (manager) => manager.clearAll(),
  'drawing:copy': (manager) => manager.copySelected(),
  'drawing:paste': pasteDrawings,
  'drawing:setLock': (manager, { locked = false }) => manager.setAllLocked(locked),
  'drawing:setVisibility': (manager, { visible = true }) => manager.setAllVisible(visible),
  'drawing:toggleVisible': (manager, { id, visible }) => manager.setVisibleById(id, visible),
  'drawing:toggleLock': (manager, { id, locked }) => manager.setLockedById(id, locked),
  'drawing:deleteById': (manager, { id }) => manager.deleteById(id),
  'drawing:setVisibilityByIds': (manager, { ids, visible }) => manager.setVisibleByIds(ids, visible),
  'drawing:setLockByIds': (manager, { ids, locked }) => manager.setLockedByIds(ids, locked),
  'drawing:deleteByIds': (manager, { ids }) => manager.deleteByIds(ids),
  'drawing:updateMetadata': (manager, { id, ...patch }) => manager.updateMetadataById(id, patch),
  'drawing:updateMetadataByIds': (manager, { ids, groupName }) => manager.updateMetadataByIds(ids, { groupName }),
  'drawing:select'(manager, { id, additive, mode = additive ? 'add' : 'replace' }) {
    // A given mode wins over `additive`, which counts only while mode is undefined. An id that the
    // chart does not know leaves the selection as it was.
    const drawing = manager.getDrawingById(id)
    if (drawing) manager.selectDrawing(drawing, mode)
  },
  'drawing:bringToFront': (manager, { id }) => manager.bringToFront(id),
  'drawing:sendToBack': (manager, { id }) => manager.sendToBack(id),
  'drawing:align': (manager, { mode, ids }) => manager.alignSelected(mode, ids),
  'drawing:apply-composition': applyComposition,
  'action:cancel'(manager, request) {
    // The cancelling happens even when the emitter sent no request object; `handled` is then
    // simply not reported.
    if (cancel(manager) && request) request.handled = true
  },
}

/** While its chart is the active one, the manager answers the drawing commands and keys, and tells how it stands. */
export function useDrawingCommandEvents(manager: DrawingManager, isActiveChart: boolean): void {
  // A drawing that is being made takes its place among the open panels, of which Escape closes the newest.
  const subscribe = useCallback((listener: () => void) => manager.onDrawingContentChange(listener), [manager])
  // The snapshot is a boolean, so content changes during an edit re-render the component only when
  // editing starts or ends.
  const isEditing = useSyncExternalStore(subscribe, () => manager.isEditing())
  useEscapeClose(() => manager.cancelEditing(), isActiveChart && isEditing)
  useEffect(() => {
    if (!isActiveChart) return undefined
    const names = Object.keys(HANDLERS) as EditCommand[]
    // The cast is needed because the loop loses the link between a name and its payload type. It
    // holds as long as a handler is called with the payload of the event it is filed under.
    const commands = names.map((name) => eventBus.on(name, (payload) => HANDLERS[name](manager, payload as never)))
    // When one commit moves the active state from one chart to another, React runs the old chart's
    // cleanup before the new chart's effect. The stores are thus emptied first and filled
    // afterwards.
    return releaseAll(...commands, ...registerShortcuts(manager), answerUndo(manager), publishState(manager))
  }, [manager, isActiveChart])
}

/** Pastes what was copied, or says why the chart takes no drawings. */
export function pasteDrawings(manager: DrawingManager): void {
  if (manager.isDerivedAxisHidden()) notify.info(t('configUi.drawing.derivedAxisUnsupported'))
  else manager.pasteClipboard()
}

function areAllHidden(manager: DrawingManager): boolean {
  // `every` is true for an empty list, so without the length check a chart with no drawings would
  // count as hidden.
  return manager.getDrawings().length > 0 && manager.getDrawings().every(({ visible }) => !visible)
}

function registerShortcuts(manager: DrawingManager): Release[] {
  // Pointer tools can be picked on any chart. A drawing tool yields false while the derived axis
  // is hidden, and the current tool stays.
  const pick = (tool: string) =>
    (isPointerTool(tool) || !manager.isDerivedAxisHidden()) &&
    useDrawingsStore.getState().selectDrawingTool(tool, { groupId: drawingToolGroupOf(tool) })
  // The key for hiding shows the drawings only if all are hidden. With three drawings of which one
  // is hidden, the first press hides all three and the next shows all three.
  return [
    ...[...TOOL_SHORTCUTS].map(([tool, id]) => registerShortcut(id, () => pick(tool))),
    registerShortcut('DELETE', () => manager.deleteSelected()),
    registerShortcut('ESCAPE', () => cancel(manager)),
    registerShortcut('HIDE_ALL_DRAWINGS', () => manager.setAllVisible(areAllHidden(manager))),
  ]
}

function publishState(manager: DrawingManager): Release {
  const publishSelection = () => {
    const primary = manager.getSelectedDrawing()
    const others = manager.getSelectedDrawings().filter((drawing) => drawing !== primary)
    // The primary drawing goes last: with a, b and c selected and a as the primary, the store gets
    // [b, c, a].
    useDrawingsStore.getState().setSelection(primary ? [...others, primary].map(({ id }) => id) : [])
  }
  const publishSummary = () => {
    if (manager.isEditing()) return
    const drawings = manager.getDrawings()
    const summary = {
      count: drawings.length,
      areAllLocked: drawings.length > 0 && drawings.every(({ locked }) => locked),
      areAllHidden: areAllHidden(manager),
      canPaste: manager.canPaste(),
      canDraw: !manager.isDerivedAxisHidden(),
    }
    // A zustand setState with a new object notifies subscribers even if the values are equal, so
    // the summary is compared by content first.
    if (!isSameJson(summary, useActiveDrawings.getState())) useActiveDrawings.setState(summary)
    useActiveDrawingRecords.setState({ records: manager.getDrawingRecords() })
  }
  // The subscriptions below tell only of later changes, so the present state is published once by
  // hand.
  publishSelection()
  publishSummary()
  // The reset is itself one of the releases, so the summary and the records do not outlive the
  // chart's time as the active one.
  return releaseAll(
    manager.onSelectionChange(publishSelection),
    manager.onDrawingContentChange(publishSummary),
    manager.onClipboardChange(publishSummary),
    forgetActiveDrawings,
  )
}

/** Takes back one thing at a time: the edit, then the selection, then the tool. Returns false when none is left. */
function cancel(manager: DrawingManager): boolean {
  // With a drawing selected and a line tool in hand, the first call clears the selection and the
  // second goes back to the cursor.
  if (manager.cancelEditing()) return true
  if (manager.getSelectedDrawing()) manager.selectDrawing(null)
  else if (!isPointerTool(manager.getCurrentTool())) manager.switchTool('cursor')
  else return false
  return true
}

function applyComposition(manager: DrawingManager, { id, mode }: DrawingCommands['drawing:apply-composition']): void {
  const composition = useDrawingTemplatesStore.getState().getCompositionById(id)
  if (!composition) return
  const label = t(
    mode === 'replace' ? 'chartUi.indicatorHooks.replaceDrawingSet' : 'chartUi.indicatorHooks.appendDrawingSet',
  )
  // Clearing and adding share one history transaction, so that replacing a set counts as one step
  // under this label.
  manager.runHistoryTransaction(label, () => {
    if (mode === 'replace') manager.clearAll()
    // New ids let the same composition be applied twice without two drawings sharing an id.
    manager.addExternalDrawings(composition.drawings, { label, regenerateIds: true, selectAdded: true })
  })
}
