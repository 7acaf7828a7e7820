// What the buttons of the drawing bar do. They change the drawings store or send commands, and hold no chart.
import { t } from '#app/i18n/i18n.ts'
import { isKeyNewest } from '#app/kit/interaction/newestInput.ts'
import { notify } from '#app/kit/toast/notify.ts'
import {
  DRAWING_TOOL_GROUPS,
  drawingToolGroupOf,
  drawingToolsOfGroup,
  type DrawingToolGroupId,
} from '#chart/drawings/catalogue/drawingToolCatalog.ts'
import { useActiveDrawings } from '#chart/host/drawings/commands/activeDrawings.ts'
import { focusActiveChart } from '#chart/host/useChartStop.ts'
import { isPointerTool } from '#packages/core/drawings/DrawingRecord.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useDrawingsStore } from '#state/drawings/DrawingsStore.ts'
import { nextStep, undoAppHistory, useAppHistoryStore } from '#state/workspace/appHistory.ts'

const DRAWING_TOOLBAR_GROUP_ORDER: DrawingToolGroupId[] = [
  'cursor',
  'trendLines',
  'channels',
  'fibonacci',
  'shapes',
  'brushes',
  'text',
  'measurement',
  'patterns',
]

export const TOOLBAR_GROUPS = DRAWING_TOOLBAR_GROUP_ORDER.flatMap((id) =>
  DRAWING_TOOL_GROUPS.filter((group) => group.id === id),
)

const store = useDrawingsStore.getState

/** With `stays`, the tool is kept after each drawing. Picked by a key, it is used by keys too, and those act on the chart. */
export function pickTool(tool: string, { stays = false } = {}): void {
  store().selectDrawingTool(tool, { groupId: drawingToolGroupOf(tool) })
  if (stays) store().setStayDrawingMode(true)
  if (!isPointerTool(tool) && isKeyNewest()) focusActiveChart()
}

/** A double click on a group: it keeps the group's tool in hand, or stops keeping it. */
export function toggleStayInGroup(groupId: DrawingToolGroupId): void {
  const { currentTool, stayDrawingMode, lastToolByGroup, setStayDrawingMode } = store()
  if (drawingToolGroupOf(currentTool) === groupId) return setStayDrawingMode(!stayDrawingMode)
  const tools = drawingToolsOfGroup(groupId)
  const tool = tools.find(({ type }) => type === lastToolByGroup[groupId]) ?? tools[0]
  if (tool) pickTool(tool.type, { stays: true })
}

export function toggleLockAll(): void {
  const locked = !useActiveDrawings.getState().areAllLocked
  store().setLockDrawings(locked)
  eventBus.emit('drawing:setLock', { locked })
}

export function toggleHideAll(): void {
  const visible = useActiveDrawings.getState().areAllHidden
  store().setDrawingsVisible(visible)
  eventBus.emit('drawing:setVisibility', { visible })
}

/**
 * The toast goes with the next step of the history, since its Undo would then take back something else. So it would on
 * a chart that has left the instrument, and there it does nothing.
 */
export function deleteAllDrawings(): void {
  const { count } = useActiveDrawings.getState()
  if (count === 0) return
  eventBus.emit('drawing:deleteAll')
  const deletion = nextStep('undo')
  const undo = () => {
    // The command would first take back a line that has been begun since.
    if (nextStep('undo') === deletion) undoAppHistory()
  }
  const stopWatching = useAppHistoryStore.subscribe(() => notify.dismiss(toastId))
  const toastId = notify.success(t('configUi.drawing.deletedAll', { count }), {
    action: { label: t('configUi.drawing.undo'), onClick: undo },
    onClose: stopWatching,
  })
}
