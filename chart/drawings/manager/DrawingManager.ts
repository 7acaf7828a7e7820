import { createDrawingByType } from '#chart/drawings/catalogue/createDrawingByType.ts'
import * as placing from '#chart/drawings/editing/placing.ts'
import * as pointer from '#chart/drawings/editing/pointer.ts'
import type { RecordedStep } from '#chart/drawings/history/UndoRecorder.ts'
import type { DrawingObject } from '#chart/drawings/model/DrawingObject.ts'
import { toDrawingRecord } from '#chart/drawings/model/drawingRecords.ts'
import type { OwnTimeframes } from '#chart/drawings/model/DrawingStyle.ts'
import type { DrawingScene } from '#chart/drawings/model/DrawingScene.ts'
import { alignSelected } from '#chart/drawings/selection/alignDrawings.ts'
import type { SelectionMode } from '#chart/drawings/selection/DrawingSelection.ts'
import * as picking from '#chart/drawings/selection/picking.ts'
import type { DrawingSettings } from '#chart/drawings/style/SavedByType.ts'
import type { MagnetSnapHint, ToolMagnetProfile } from '#chart/engine/input/snap/magnet.ts'
import type { DrawingsPart } from '#chart/engine/parts.ts'
import type { DrawingRecord, MagnetMode } from '#packages/core/drawings/DrawingRecord.ts'
import { Owner, type Release } from '#packages/core/lifetime/Owner.ts'
import * as bulk from './bulkEdits.ts'
import { DrawingBoard, type DrawingHost } from './DrawingBoard.ts'
import * as edits from './editsById.ts'
import * as exchange from './exchange.ts'
import { hasAnythingToPaint, renderDrawings, syncPixelCoordinates } from './renderDrawings.ts'

/**
 * The drawings of one chart: the tool in hand, the list and the selection. The chart feeds it the pointer and has it
 * paint its layer; everybody else changes drawings only through it, so that each change is one undo step, is painted,
 * and reaches `onDrawingContentChange`. The steps go to `onHistoryAction`, whose listener keeps the undo history. It
 * saves nothing but the tools' defaults.
 *
 * No operation throws on bad input: one that changes nothing returns false, 0, null or an empty list. This class is a
 * table of contents, and each operation is documented where it is carried out.
 */
export class DrawingManager extends Owner implements DrawingsPart {
  static readonly LEGACY_HIDDEN_TEXT_TOOLS = placing.LEGACY_HIDDEN_TEXT_TOOLS

  readonly #board: DrawingBoard
  #heldBackCount = 0

  readonly setCurrentTool = this.#on(placing.setCurrentTool)
  readonly finishActiveDrawing = this.#on(placing.finishActiveDrawing)
  readonly cancelActiveDrawing = this.#on(placing.cancelActiveDrawing)
  readonly getDrawingGuideInfo = this.#on(placing.getDrawingGuideInfo)
  readonly handleMouseDown = this.#on(pointer.handleMouseDown)
  readonly handleMouseMove = this.#on(pointer.handleMouseMove)
  readonly handleMouseUp = this.#on(pointer.handleMouseUp)
  readonly endEditing = this.#on(pointer.endEditing)
  readonly cancelEditing = this.#on(pointer.cancelEditing)

  readonly hitTest = this.#on(picking.hitTest)
  readonly hitTestAll = this.#on(picking.hitTestAll)
  readonly getDrawingSnapCandidates = this.#on(picking.getDrawingSnapCandidates)
  readonly beginMarquee = this.#on(picking.beginMarquee)
  readonly updateMarquee = this.#on(picking.updateMarquee)
  readonly commitMarquee = this.#on(picking.commitMarquee)
  readonly alignSelected = this.#on(alignSelected)

  readonly editById = this.#on(edits.editById)
  readonly setVisibleById = this.#on(edits.setVisibleById)
  readonly setLockedById = this.#on(edits.setLockedById)
  readonly updateMetadataById = this.#on(edits.updateMetadataById)
  readonly updateMetadataByIds = this.#on(edits.updateMetadataByIds)
  readonly updateStyleById = this.#on(edits.updateStyleById)
  readonly recolorById = this.#on(edits.recolorById)
  readonly resetStyleToFactoryDefault = this.#on(edits.resetStyleToFactoryDefault)
  readonly applyStyleTemplateById = this.#on(edits.applyStyleTemplateById)
  readonly saveStyleAsToolDefault = this.#on(edits.saveStyleAsToolDefault)
  readonly clearStyleDefaultIfMatches = this.#on(edits.clearStyleDefaultIfMatches)
  readonly updateTextById = this.#on(edits.updateTextById)
  readonly setEditingById = this.#on(edits.setEditingById)
  readonly updatePositionConfigById = this.#on(edits.updatePositionConfigById)
  readonly updatePointPriceById = this.#on(edits.updatePointPriceById)
  readonly updatePointBarIndexById = this.#on(edits.updatePointBarIndexById)
  readonly updateTrendAngleById = this.#on(edits.updateTrendAngleById)
  readonly updateFibLevelsById = this.#on(edits.updateFibLevelsById)
  readonly resetFibLevelsById = this.#on(edits.resetFibLevelsById)
  readonly bringToFront = this.#on(edits.bringToFront)
  readonly sendToBack = this.#on(edits.sendToBack)

  readonly deleteById = this.#on(bulk.deleteById)
  readonly deleteByIds = this.#on(bulk.deleteByIds)
  readonly deleteSelected = this.#on(bulk.deleteSelected)
  readonly clearAll = this.#on(bulk.clearAll)
  readonly removeDrawingsBySource = this.#on(bulk.removeDrawingsBySource)
  readonly setVisibleByIds = this.#on(bulk.setVisibleByIds)
  readonly setAllVisible = this.#on(bulk.setAllVisible)
  readonly setDrawingsVisibleBySource = this.#on(bulk.setDrawingsVisibleBySource)
  readonly setLockedByIds = this.#on(bulk.setLockedByIds)
  readonly setAllLocked = this.#on(bulk.setAllLocked)
  readonly duplicateSelected = this.#on(bulk.duplicateSelected)
  readonly copySelected = this.#on(bulk.copySelected)
  readonly pasteClipboard = this.#on(bulk.pasteClipboard)

  readonly importDrawings = this.#on(exchange.importDrawings)
  readonly exportPreviewDrawings = this.#on(exchange.exportPreviewDrawings)
  readonly setRemotePreviewDrawings = this.#on(exchange.setRemotePreviewDrawings)
  readonly addExternalDrawings = this.#on(exchange.addExternalDrawings)
  readonly addExternalDrawing = this.#on(exchange.addExternalDrawing)
  readonly changesHeldBack = this.#on(exchange.changesHeldBack)
  readonly restoreGlobalHistorySnapshot = this.#on(exchange.restoreGlobalHistorySnapshot)

  /** Until `endGesture`, edits of one kind are one undo step, as those that a press on a slider causes. */
  readonly beginGesture = this.#on(({ recorder }) => recorder.beginGesture())
  readonly endGesture = this.#on(({ recorder }) => recorder.endGesture())

  readonly syncPixelCoordinates = this.#on(syncPixelCoordinates)
  readonly hasAnythingToPaint = this.#on(hasAnythingToPaint)
  readonly render = this.#on(renderDrawings)

  constructor(host: DrawingHost, settings: DrawingSettings) {
    super()
    this.#board = this.own(new DrawingBoard(host, settings))
    this.setReplayMode(host.isReplay)
  }

  get scene(): DrawingScene {
    return this.#board.scene
  }

  getCurrentTool(): string {
    return this.#board.currentTool
  }

  switchTool(tool: string): void {
    this.#board.switchTool(tool)
  }

  setStayDrawingMode(stays: boolean): void {
    this.#board.stayDrawingMode = stays
  }

  setDefaultTimeframeScope(scope: 'all' | 'current'): void {
    this.#board.timeframeScope = scope
  }

  setOwnTimeframes(timeframes: OwnTimeframes): void {
    this.#board.ownTimeframes = timeframes
    this.#board.repaint()
  }

  /** New positions are sized by it. */
  setLotSize(lotSize: number): void {
    this.#board.lotSize = lotSize
  }

  getMagnetMode(): MagnetMode {
    return this.#board.magnetMode
  }

  setMagnetMode(mode: MagnetMode): void {
    this.#board.magnetMode = mode
  }

  getToolMagnetProfile(): ToolMagnetProfile | null {
    const { activeDrawing, drag, currentTool } = this.#board
    return (activeDrawing ?? drag?.drawings[0] ?? createDrawingByType(currentTool))?.magnetProfile ?? null
  }

  setMagnetSnapHint(hint: MagnetSnapHint | null): void {
    if (hint || this.#board.magnetSnapHint) this.#board.repaint()
    this.#board.magnetSnapHint = hint
  }

  isDerivedAxisHidden(): boolean {
    return this.#board.derivedAxisHidden
  }

  /** A chart type whose axis is not time shows no drawings. Returns whether that is a change. */
  setDerivedAxisHidden(isHidden: boolean): boolean {
    const board = this.#board
    if (board.derivedAxisHidden === isHidden) return false
    // This ends the writing of a text as well, which must still reach its drawing.
    this.endEditing()
    board.forgetUnless(() => false)
    board.derivedAxisHidden = isHidden
    board.notify()
    return true
  }

  /** Call this also when another start is chosen: what was drawn until then may tell what comes after it. */
  setReplayMode(isReplay: boolean): void {
    this.#board.replayMadeIds = isReplay ? new Set() : null
    this.followReplayCursor()
  }

  setReplayCursorProvider(provider: (() => number | null) | null): void {
    this.#board.replayCursorProvider = provider
    this.followReplayCursor()
  }

  /** Call this when the replay's cursor has moved, since other drawings may be held back now. */
  followReplayCursor(): void {
    const board = this.#board
    const { drawings, reachable } = board
    const heldBackCount = drawings.length - reachable.length
    if (heldBackCount === this.#heldBackCount) return
    this.#heldBackCount = heldBackCount
    const isReachable = new Set(reachable)
    board.forgetUnless((drawing) => isReachable.has(drawing))
    board.notify()
  }

  setPeekHiddenOnTimeframe(peeks: boolean): void {
    this.#board.peekHiddenOnTimeframe = peeks
  }

  /** Returns the drawings from bottom to top, without those that the chart type or a replay holds back. */
  getDrawings(): readonly DrawingObject[] {
    return this.#board.reachable
  }

  /** Returns the records of `getDrawings`, for lists. */
  getDrawingRecords(): DrawingRecord[] {
    return this.getDrawings().map(toDrawingRecord)
  }

  getDrawingById(id: string): DrawingObject | undefined {
    return this.#board.find(id)
  }

  /** Returns all drawings, to store them. Those that have not been edited give the very record they gave before. */
  exportDrawings(): DrawingRecord[] {
    return this.#board.serialize()
  }

  /** Advances with every call of the `onDrawingContentChange` listeners. */
  getRevision(): number {
    return this.#board.revision
  }

  /** The instrument that was named with the last import. */
  getInstrumentKey(): string {
    return this.#board.instrumentKey
  }

  getActiveDrawing(): DrawingObject | null {
    return this.#board.activeDrawing
  }

  getSelectedDrawing(): DrawingObject | null {
    return this.#board.selection.current
  }

  getSelectedDrawings(): readonly DrawingObject[] {
    return this.#board.selection.getSelected()
  }

  /** Without those that are hidden, also on the present timeframe only. */
  getShownSelection(): readonly DrawingObject[] {
    return this.#board.shownSelection
  }

  selectDrawing(drawing: DrawingObject | null, mode?: SelectionMode): void {
    this.#board.selection.select(drawing, mode)
  }

  getHoveredDrawing(): DrawingObject | null {
    return this.#board.hover?.drawing ?? null
  }

  getHoveredControlPoint(): { drawing: DrawingObject; index: number } | null {
    const { hover } = this.#board
    return hover && hover.index >= 0 ? hover : null
  }

  clearHover(): void {
    this.#board.setHover(null)
  }

  isDragging(): boolean {
    return this.#board.drag !== null
  }

  isDraggingControlPoint(): boolean {
    return (this.#board.drag?.handleIndex ?? -1) >= 0
  }

  isEditing(): boolean {
    return this.isDragging() || this.getActiveDrawing() !== null
  }

  isMarqueeActive(): boolean {
    return this.#board.marquee !== null
  }

  canPaste(): boolean {
    return this.#board.clipboard.length > 0
  }

  getBarIndexForTime(time: number): number | null {
    const index = this.scene.viewport?.timeToIndex(time) ?? NaN
    return Number.isFinite(index) ? index : null
  }

  countHiddenOnCurrentTimeframe(): number {
    const board = this.#board
    return this.getDrawings().filter((one) => board.isShownOnSomeTimeframe(one) && !board.isOnTimeframe(one)).length
  }

  hasCandleDependentDrawings(): boolean {
    return this.#someDrawing((drawing) => drawing.dependsOnBars)
  }

  /** The first time from which a shown drawing counts bars, and Infinity when none does. */
  getFirstCountedTime(): number {
    const counting = this.getDrawings().filter((drawing) => drawing.dependsOnBars && this.#board.isShown(drawing))
    return Math.min(...counting.flatMap(({ points }) => points.map(({ time }) => time)))
  }

  hasAxisPriceLabels(): boolean {
    return this.#someDrawing((drawing) => drawing.hasAxisLabels())
  }

  clearRemotePreviewDrawings(): void {
    this.setRemotePreviewDrawings([])
  }

  /** Makes one undo step of all that `work` does. When it throws, the drawings are put back and the error goes on. */
  runHistoryTransaction<Result>(label: string, work: () => Result): Result {
    this.#board.drag?.finish()
    return this.#board.recorder.runTransaction(label, work)
  }

  /** Lets what `work` does count to the last undo step, as the first text of a drawing counts to its placement. */
  amendLastStep(work: () => void): void {
    this.#board.recorder.runTransaction(null, work)
  }

  /** The listener is also called for each move of a drag or a placement. */
  onDrawingContentChange(listener: () => void): Release {
    return this.#board.contentListeners.add(listener)
  }

  onClipboardChange(listener: () => void): Release {
    return this.#board.clipboardListeners.add(listener)
  }

  onDrawingCreated(listener: (drawing: DrawingObject, origin: 'pointer' | 'external') => void): Release {
    return this.#board.createdListeners.add(listener)
  }

  onDragStateChange(listener: (isDragging: boolean) => void): Release {
    return this.#board.dragListeners.add(listener)
  }

  onSelectionChange(listener: (primary: DrawingObject | null) => void): Release {
    return this.#board.selection.addListener(listener)
  }

  onHistoryAction(listener: (label: string, step: RecordedStep) => void): Release {
    return this.#board.recorder.stepListeners.add(listener)
  }

  /** There is one listener at a time. It hears only the changes that the manager makes by itself. */
  onToolChange(listener: ((tool: string) => void) | null): void {
    this.#board.toolListener = listener
  }

  #someDrawing(test: (drawing: DrawingObject) => boolean): boolean {
    const { drawings, remotePreviewDrawings, activeDrawing } = this.#board
    return drawings.some(test) || remotePreviewDrawings.some(test) || (!!activeDrawing && test(activeDrawing))
  }

  #on<Args extends unknown[], Result>(operation: (board: DrawingBoard, ...args: Args) => Result) {
    return (...args: Args): Result => operation(this.#board, ...args)
  }
}
