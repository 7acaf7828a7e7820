// Edits of one drawing. Each is one undo step, and returns false when there is no such drawing or nothing changed.
import { createDrawingByType } from '#chart/drawings/catalogue/createDrawingByType.ts'
import { step, type StepName } from '#chart/drawings/history/UndoRecorder.ts'
import type { DrawingObject } from '#chart/drawings/model/DrawingObject.ts'
import {
  mergeDrawingStyle,
  readFibLevels,
  sanitizeDrawingStyle,
  type DrawingStyle,
  type FibLevel,
} from '#chart/drawings/model/DrawingStyle.ts'
import { slopeDegrees } from '#chart/drawings/model/geometry.ts'
import { recolor } from '#chart/drawings/style/drawingColor.ts'
import type { SavedByType } from '#chart/drawings/style/SavedByType.ts'
import type { DrawingAnchor, DrawingMetadata } from '#packages/core/drawings/DrawingRecord.ts'
import { distance } from '#packages/core/math/Point.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import type { DrawingBoard } from './DrawingBoard.ts'

const FOLDS = { folds: true }
/**
 * Requests closer than this to the present angle are dropped: asking for 45 degrees when the line
 * stands at 45.0004 changes nothing.
 */
const SAME_ANGLE_DEGREES = 0.001

/** For a change that only one tool knows, such as the settings of a volume profile. */
export function editById(
  board: DrawingBoard,
  id: string,
  name: StepName,
  change: (drawing: DrawingObject) => void,
): boolean {
  return board.edit(board.findAll([id]), name, change) > 0
}

export function setVisibleById(board: DrawingBoard, id: string, visible: boolean): boolean {
  return editById(board, id, step('toggleDrawingVisibility'), (drawing) => (drawing.visible = visible))
}

export function setLockedById(board: DrawingBoard, id: string, locked: boolean): boolean {
  return editById(board, id, step('toggleDrawingLock'), (drawing) => (drawing.locked = locked))
}

export function updateMetadataById(board: DrawingBoard, id: string, patch: DrawingMetadata): boolean {
  return updateMetadataByIds(board, [id], patch)
}

export function updateMetadataByIds(board: DrawingBoard, ids: readonly string[], patch: DrawingMetadata): boolean {
  // The merge is shallow. Keys missing from the patch keep their value, and a nested object in the
  // patch replaces the old one whole.
  const merge = (drawing: DrawingObject) => {
    const metadata = { ...drawing.metadata, ...patch }
    // Missing metadata is compared as an empty object, so an empty patch does not give such a
    // drawing metadata.
    if (!isSameJson(metadata, drawing.metadata ?? {})) drawing.metadata = metadata
  }
  // The presence of the key decides the step's name, not its value: { name: undefined } is a
  // rename, { groupName: 'A' } a regrouping, and a patch with both is a rename.
  return board.edit(board.findAll(ids), step('name' in patch ? 'renameDrawing' : 'regroupDrawing'), merge) > 0
}

export function updateStyleById(board: DrawingBoard, id: string, patch: Partial<DrawingStyle>): boolean {
  return editById(board, id, step('editDrawingStyle', FOLDS), (drawing) => {
    drawing.style = mergeDrawingStyle(drawing.style, patch)
    // Of the style's values, just these two trigger a new fit of the text. The test is against
    // undefined, so turning wrapping off with false counts too.
    if (patch.fontSize !== undefined || patch.textWrap !== undefined) drawing.makeRoomForText?.()
  })
}

export function recolorById(board: DrawingBoard, id: string, color: string): boolean {
  return editById(board, id, step('editDrawingStyle', FOLDS), (drawing) => recolor(drawing, color))
}

/** Also forgets the saved default of the drawing's tool. The timeframes on which the drawing shows stay. */
export function resetStyleToFactoryDefault(board: DrawingBoard, id: string): boolean {
  // The type is needed twice below, for the factory drawing and for the saved default, so an
  // unknown id ends here before either is touched.
  const type = board.find(id)?.type
  if (!type) return false
  const inStep = editById(board, id, step('resetDrawingStyle', FOLDS), (drawing) => {
    // Read before the whole style is replaced, or the drawing would take over the factory's
    // timeframes. When it is undefined, the spread below adds no key.
    const { timeframeVisibility } = drawing.style
    const factory = createDrawingByType(type)
    if (factory) drawing.style = { ...factory.style, ...(timeframeVisibility && { timeframeVisibility }) }
  })
  const { styleDefaults: defaults } = board
  // Comes after the edit because it needs to know whether a step was made. It runs even when the
  // drawing already had the factory look: the saved default goes, but then no undo entry is
  // recorded.
  changeDefault(board, { defaults, type, inStep }, () => defaults.clear(type))
  return inStep
}

export function applyStyleTemplateById(
  board: DrawingBoard,
  id: string,
  style: Partial<DrawingStyle>,
  text?: string,
): boolean {
  return editById(board, id, step('editDrawingStyle'), (drawing) => {
    // Values that the sanitized template leaves out keep what the drawing has.
    drawing.style = { ...drawing.style, ...sanitizeDrawingStyle(style) }
    // Text goes only to a drawing that already has a text. An empty string counts as one on both
    // sides, so a template can also clear it.
    if (text !== undefined && drawing.text !== undefined) drawing.text = text
    drawing.makeRoomForText?.()
  })
}

export function saveStyleAsToolDefault(board: DrawingBoard, id: string): void {
  const drawing = board.find(id)
  if (drawing) board.styleDefaults.save(drawing.type, drawing.style)
}

export function clearStyleDefaultIfMatches(board: DrawingBoard, type: string, style: Partial<DrawingStyle>): void {
  // Clears only when the saved default equals the sanitized style. A tool whose default has since
  // become another one keeps it.
  if (isSameJson(board.styleDefaults.get(type), sanitizeDrawingStyle(style))) board.styleDefaults.clear(type)
}

export function updateTextById(board: DrawingBoard, id: string, text: string): boolean {
  return editById(board, id, step('editDrawingText', FOLDS), (drawing) => {
    // Undefined marks a drawing without text, which must not gain one here. Unchanged text also
    // leaves the label and the layout alone.
    if (drawing.text === undefined || drawing.text === text) return
    drawing.text = text
    // The AI's label would take the place of the text that the user has removed.
    if (!text.trim() && drawing.metadata) drawing.metadata = { ...drawing.metadata, aiLabel: undefined }
    drawing.makeRoomForText?.()
  })
}

/** Marks the drawing as open in the inline editor. That is no edit, and records no step. */
export function setEditingById(board: DrawingBoard, id: string, isEditing: boolean): void {
  const drawing = board.find(id)
  if (!drawing || drawing.isEditing === isEditing) return
  drawing.isEditing = isEditing
  board.notify()
}

export function updatePositionConfigById(board: DrawingBoard, id: string, patch: Record<string, unknown>): boolean {
  return editById(board, id, step('editPositionParams', FOLDS), (drawing) => drawing.updateConfig?.(patch))
}

export function updatePointPriceById(board: DrawingBoard, id: string, index: number, price: number): boolean {
  // NaN and infinite prices are refused before an edit begins.
  return Number.isFinite(price) && changeAnchor(board, id, index, { price })
}

export function updatePointBarIndexById(board: DrawingBoard, id: string, index: number, bar: number): boolean {
  // Anchors hold times, not bar numbers. A bar of 12.4 becomes 12, and that index is turned into
  // its time. Without a viewport there is no time, and the result is false.
  const time = Number.isFinite(bar) ? board.scene.viewport?.indexToTime(Math.round(bar)) : undefined
  return time !== undefined && Number.isFinite(time) && changeAnchor(board, id, index, { time })
}

/** Turns the second anchor about the first. The angle is that on the screen, counterclockwise. */
export function updateTrendAngleById(board: DrawingBoard, id: string, degrees: number): boolean {
  return editById(board, id, step('adjustTrendAngle', FOLDS), ({ type, locked, points, scene }) => {
    const [first, second] = points
    // A locked line is left as it is, and so is one whose second anchor is not there yet.
    if (type !== 'trendAngle' || locked || !first || !second) return
    const length = distance(first, second)
    const current = slopeDegrees(first, second)
    // Both tests are negated so that NaN ends here as well, since any comparison with it is false.
    // Anchors on the same pixel have no direction to turn.
    if (!(length >= 1e-6) || !(Math.abs(current - degrees) >= SAME_ANGLE_DEGREES)) return
    const radians = (degrees * Math.PI) / 180
    // Screen y grows downwards, hence the minus. With a length of 100 and 30 degrees, the target
    // lies 86.6 px to the right of the first anchor and 50 px above it.
    const onBar = scene.pointUnder({ x: first.x + length * Math.cos(radians), y: first.y - length * Math.sin(radians) })
    // The anchor has moved sideways onto a bar. Its height follows, so that the angle is the one that was asked for.
    const isSteep = Math.abs(Math.tan(radians)) > length || onBar.x === first.x
    // If the bar found lies 90 px to the right instead of 86.6, the height becomes 90 * tan 30°,
    // about 52 px. For a steep line one pixel sideways would shift the height by more than the
    // line's length, which at 100 px begins near 89.4 degrees. On the first anchor's own bar the
    // formula would give height zero and collapse the line. Both cases keep the point as found.
    const turned = isSteep
      ? onBar
      : scene.pointUnder({ x: onBar.x, y: first.y - (onBar.x - first.x) * Math.tan(radians) })
    // The sum is finite only if time and price both are, so one test covers the two.
    if (Number.isFinite(turned.time + turned.price)) points[1] = turned
  })
}

/** The levels also become the default of the drawing's tool. */
export function updateFibLevelsById(board: DrawingBoard, id: string, levels: readonly FibLevel[]): boolean {
  // The empty object lets an unknown id fall through to the same exit as a drawing without levels.
  const { type, fibLevels } = board.find(id) ?? {}
  if (!type || !fibLevels) return false
  const name = step('adjustFibLevels', FOLDS)
  const inStep = editById(board, id, name, (drawing) => (drawing.fibLevels = readFibLevels(levels)))
  const { fibLevelDefaults: defaults } = board
  // The default is saved even if the drawing already had these levels. Undo covers it only when
  // the edit made a step.
  changeDefault(board, { defaults, type, inStep }, () => defaults.save(type, levels))
  return inStep
}

/** Returns the factory's levels, or null for a drawing without levels. The tool's saved levels are forgotten. */
export function resetFibLevelsById(board: DrawingBoard, id: string): FibLevel[] | null {
  const drawing = board.find(id)
  const levels = drawing?.fibLevels && createDrawingByType(drawing.type)?.fibLevels
  if (!drawing || !levels) return null
  const { type } = drawing
  const inStep = board.edit([drawing], step('resetFibLevels'), () => (drawing.fibLevels = readFibLevels(levels))) > 0
  const { fibLevelDefaults: defaults } = board
  changeDefault(board, { defaults, type, inStep }, () => defaults.clear(type))
  // The levels come back even when the drawing already had them and no step was made. Null means
  // that there is nothing to reset, not that nothing changed.
  return levels
}

export function bringToFront(board: DrawingBoard, id: string): boolean {
  // Drawings are painted in list order, so the last one lies on top of the others.
  return reorder(board, id, (drawing, others) => [...others, drawing])
}

export function sendToBack(board: DrawingBoard, id: string): boolean {
  return reorder(board, id, (drawing, others) => [drawing, ...others])
}

/** Changes the default of a tool. Where an edit has made a step, undoing that also puts the old default back. */
function changeDefault<Value>(
  { recorder }: DrawingBoard,
  { defaults, type, inStep }: { defaults: SavedByType<Value>; type: string; inStep: boolean },
  change: () => void,
): void {
  // Both values are read from the store around the change, so redo restores what the store really
  // held and not what was passed in.
  const before = defaults.get(type)
  change()
  const after = defaults.get(type)
  if (!inStep) return
  recorder.recordSetting({ undo: () => defaults.restore(type, before), redo: () => defaults.restore(type, after) })
}

function reorder(
  board: DrawingBoard,
  id: string,
  join: (one: DrawingObject, others: DrawingObject[]) => DrawingObject[],
) {
  const drawing = board.find(id)
  const others = board.drawings.filter((other) => other !== drawing)
  // For an unknown id the check on the drawing stops before any step is begun.
  return !!drawing && board.rearrange(step('adjustDrawingOrder'), () => join(drawing, others))
}

function changeAnchor(board: DrawingBoard, id: string, index: number, change: Partial<DrawingAnchor>): boolean {
  return editById(board, id, step('adjustDrawingAnchor', FOLDS), (drawing) => {
    // An index without an anchor moves nothing. Otherwise the change replaces one coordinate and
    // the spread keeps the other, so a new price leaves the time alone. Both functions passed on
    // return their input unchanged.
    const anchor = drawing.points[index]
    const stay = (value: number) => value
    if (anchor) drawing.moveAnchor(index, { ...anchor, ...change }, stay, stay)
  })
}
