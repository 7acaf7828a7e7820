import { createDrawingByType } from '#chart/drawings/catalogue/createDrawingByType.ts'
import type { Snapshot } from '#chart/drawings/history/rebaseHistorySnapshot.ts'
import { UndoRecorder, type StepName } from '#chart/drawings/history/UndoRecorder.ts'
import { sizingForLot } from '#chart/drawings/measures/positionSizing.ts'
import type { DrawingObject } from '#chart/drawings/model/DrawingObject.ts'
import {
  hasUsablePoints,
  loadDrawingFromRecord,
  markEdited,
  toDrawingRecord,
  UnknownDrawing,
} from '#chart/drawings/model/drawingRecords.ts'
import { DrawingScene, type SceneSource } from '#chart/drawings/model/DrawingScene.ts'
import { isShownOnTimeframe, type OwnTimeframes } from '#chart/drawings/model/DrawingStyle.ts'
import type { DrawingPoint } from '#chart/drawings/model/geometry.ts'
import { DrawingSelection } from '#chart/drawings/selection/DrawingSelection.ts'
import { DrawingSpatialIndex } from '#chart/drawings/selection/DrawingSpatialIndex.ts'
import type { DrawingSettings } from '#chart/drawings/style/SavedByType.ts'
import { DrawingStyleDefaultsStore, FibLevelDefaultsStore } from '#chart/drawings/style/toolDefaults.ts'
import type { MagnetSnapHint } from '#chart/engine/input/snap/magnet.ts'
import type { DrawingRecord, MagnetMode } from '#packages/core/drawings/DrawingRecord.ts'
import { Listeners } from '#packages/core/lifetime/Listeners.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'

const log = createLogger('DrawingManager')

/** What the drawings need of their chart. The chart's context is one. */
export interface DrawingHost extends SceneSource {
  readonly isReplay: boolean
  readonly clock: { now(): number }
  readonly drawingLayer: NonNullable<SceneSource['drawingLayer']> & { requestPaint(): void }
}

/** A drag of whole drawings or of one handle, from the press to its end. */
export interface Drag {
  readonly drawings: readonly DrawingObject[]
  /** −1 when whole drawings are dragged. */
  readonly handleIndex: number
  /** Whole drawings follow the pointer, and a handle the place to which the magnet has moved it. */
  move(to: { pointer: DrawingPoint; snapped: DrawingPoint; axisLock: boolean }): void
  /** Keeps what was moved, as one undo step. */
  finish(): void
  /** Puts back what was moved. */
  cancel(): void
}

/**
 * The state of one chart's drawings, which the operations of the `DrawingManager` share. Every change of the list goes
 * through `edit`, `rearrange` or `restore`, which keep the records, the undo history and the picture in step.
 */
export class DrawingBoard extends Owner {
  /** The lowest first. The list is replaced, never changed in place. */
  drawings: readonly DrawingObject[] = []
  /** The drawing being placed. It joins the list when it is complete. */
  activeDrawing: DrawingObject | null = null
  /** What another chart is editing. They are painted in place of the drawings with their ids, and never hit or saved. */
  remotePreviewDrawings: readonly DrawingObject[] = []
  instrumentKey = ''
  /** Advances with every change, so that a caller can tell without exporting that there was none. */
  revision = 0

  currentTool = 'cursor'
  magnetMode: MagnetMode = 'off'
  stayDrawingMode = false
  timeframeScope: 'all' | 'current' = 'all'
  ownTimeframes: OwnTimeframes = []
  /** The smallest quantity of the instrument that can be traded. */
  lotSize = 1
  derivedAxisHidden = false
  peekHiddenOnTimeframe = false
  /** The drawings that were made in the present replay, or moved past its cursor there, and null outside one. */
  replayMadeIds: Set<string> | null = null
  replayCursorProvider: (() => number | null) | null = null

  drag: Drag | null = null
  hover: { drawing: DrawingObject; index: number } | null = null
  /** The last press that moved nothing. Another one in the same place picks the next drawing under it. */
  lastStationarySelection: (Point & { drawingId: string; at: number }) | null = null
  marquee: { x1: number; y1: number; x2: number; y2: number } | null = null
  magnetSnapHint: MagnetSnapHint | null = null
  clipboard: readonly DrawingRecord[] = []
  /** That of the instrument on which the clipboard was filled. */
  clipboardLotSize = 1

  readonly scene: DrawingScene
  readonly selection = this.own(new DrawingSelection())
  readonly spatialIndex = new DrawingSpatialIndex()
  readonly recorder: UndoRecorder
  readonly styleDefaults: DrawingStyleDefaultsStore
  readonly fibLevelDefaults: FibLevelDefaultsStore

  readonly contentListeners = new Listeners<[]>('drawing content', log)
  readonly clipboardListeners = new Listeners<[]>('drawing clipboard', log)
  readonly createdListeners = new Listeners<[drawing: DrawingObject, origin: 'pointer' | 'external']>(
    'drawing created',
    log,
  )
  readonly dragListeners = new Listeners<[isDragging: boolean]>('drawing drag', log)
  toolListener: ((tool: string) => void) | null = null

  private readonly reportedFailures = new Set<string>()

  constructor(
    readonly host: DrawingHost,
    settings: DrawingSettings,
  ) {
    super()
    this.scene = new DrawingScene(host)
    this.recorder = new UndoRecorder(this, () => host.clock.now())
    this.styleDefaults = this.own(new DrawingStyleDefaultsStore(settings))
    this.fibLevelDefaults = this.own(new FibLevelDefaultsStore(settings))
    this.selection.addListener(() => this.repaint())
    this.own(() => {
      const { contentListeners, clipboardListeners, createdListeners, dragListeners, recorder } = this
      for (const listeners of [
        contentListeners,
        clipboardListeners,
        createdListeners,
        dragListeners,
        recorder.stepListeners,
      ])
        listeners.clear()
      this.toolListener = null
    })
  }

  /**
   * The drawings that neither the chart type nor the replay holds back: the only ones that commands, counts and lists
   * know. Those that are hidden by their eye, or belong to other timeframes, are among them. What is stored, and passed
   * on to other charts, is all of `drawings`.
   */
  get reachable(): readonly DrawingObject[] {
    if (this.derivedAxisHidden) return []
    return this.replayMadeIds ? this.drawings.filter((drawing) => !this.liesAheadOfReplay(drawing)) : this.drawings
  }

  find(id: string): DrawingObject | undefined {
    return this.reachable.find((drawing) => drawing.id === id)
  }

  findAll(ids: readonly string[]): DrawingObject[] {
    const wanted = new Set(ids)
    return this.reachable.filter(({ id }) => wanted.has(id))
  }

  /** Whether the drawing is painted and can be hit. */
  isShown(drawing: DrawingObject): boolean {
    return this.isShownOnSomeTimeframe(drawing) && this.isOnTimeframe(drawing)
  }

  /** The selected drawings that can be seen. Those that were hidden stay selected, so that the same button shows them again. */
  get shownSelection(): readonly DrawingObject[] {
    return this.selection.getSelected().filter((drawing) => this.isShown(drawing))
  }

  /** What a change of the selection may reach. */
  get changeableSelection(): readonly DrawingObject[] {
    return this.shownSelection.filter(({ locked }) => !locked)
  }

  isShownOnSomeTimeframe(drawing: DrawingObject): boolean {
    return drawing.visible && !drawing.hasFailed && !this.derivedAxisHidden && !this.liesAheadOfReplay(drawing)
  }

  isOnTimeframe({ style }: DrawingObject): boolean {
    return isShownOnTimeframe(style.timeframeVisibility, this.host.currentTimeframe, this.ownTimeframes)
  }

  /** Lets a drawing that is hidden on the present timeframe show there too. */
  showOnTimeframe(drawing: DrawingObject): void {
    const timeframeVisibility = { ...drawing.style.timeframeVisibility, [this.host.currentTimeframe]: true }
    drawing.style = { ...drawing.style, timeframeVisibility }
  }

  /** A new drawing with the user's defaults. */
  createDrawing(type: string): DrawingObject | null {
    const drawing = createDrawingByType(type)
    if (!drawing) return null
    drawing.scene = this.scene
    drawing.updateConfig?.(sizingForLot(this.lotSize))
    this.styleDefaults.applyTo(drawing)
    this.fibLevelDefaults.applyTo(drawing)
    return drawing
  }

  /** The user's defaults play no part here, or a stored drawing would look different after they were changed. */
  load(record: DrawingRecord): DrawingObject {
    const drawing = (hasUsablePoints(record) && createDrawingByType(record.type)) || new UnknownDrawing(record.type)
    drawing.scene = this.scene
    loadDrawingFromRecord(drawing, record)
    this.project(drawing)
    return drawing
  }

  project(drawing: DrawingObject, options = { skipHeavy: false }): void {
    if (drawing.hasFailed || !this.scene.viewport) return
    try {
      drawing.project()
      drawing.onProjected?.(options)
    } catch (error) {
      this.reportFailure(drawing, error)
    }
  }

  /** Takes a drawing whose code has thrown off the chart, so that the others go on. Its record stays. */
  reportFailure(drawing: DrawingObject, error: unknown): void {
    drawing.hasFailed = true
    if (!this.reportedFailures.has(drawing.type)) log.error(`A drawing of type "${drawing.type}" failed.`, error)
    this.reportedFailures.add(drawing.type)
  }

  serialize(): DrawingRecord[] {
    return this.drawings.map(toDrawingRecord)
  }

  /** Applies a change to drawings as one undo step, and returns how many it really changed. */
  edit(drawings: readonly DrawingObject[], name: StepName, change: (drawing: DrawingObject) => void): number {
    if (drawings.length === 0) return 0
    this.drag?.finish()
    const before = this.serialize()
    const changed = drawings.filter((drawing) => {
      const old = drawing.serialize()
      change(drawing)
      this.project(drawing)
      return !isSameJson(old, drawing.serialize())
    })
    if (changed.length === 0) return 0
    for (const drawing of changed) {
      markEdited(drawing)
      this.keepInReplay(drawing)
    }
    this.recorder.record(name, before)
    this.notify()
    return changed.length
  }

  /** Adds, removes or reorders drawings as one undo step. Returns false when the list is the same. */
  rearrange(name: StepName, arrange: (drawings: readonly DrawingObject[]) => readonly DrawingObject[]): boolean {
    const drawings = arrange(this.drawings)
    if (drawings.length === this.drawings.length && drawings.every((one, i) => one === this.drawings[i])) return false
    this.drag?.finish()
    const before = this.serialize()
    const known = new Set(this.drawings)
    for (const drawing of drawings) if (!known.has(drawing)) this.replayMadeIds?.add(drawing.id)
    const kept = new Set(drawings)
    this.drawings = drawings
    this.remotePreviewDrawings = []
    this.spatialIndex.markDirty()
    this.recorder.record(name, before)
    this.forgetUnless((drawing) => kept.has(drawing))
    this.notify()
    return true
  }

  /** Replaces the list without an undo step. A drawing whose record is the same stays, with all it has computed. */
  restore(records: Snapshot, { rebuild } = { rebuild: false }): void {
    const unclaimed = new Map(rebuild ? [] : this.drawings.map((drawing) => [drawing.id, drawing]))
    this.drawings = records.map((record) => {
      const drawing = unclaimed.get(record.id)
      unclaimed.delete(record.id)
      return drawing && isSameJson(toDrawingRecord(drawing), record) ? drawing : this.load(record)
    })
    this.activeDrawing = null
    this.remotePreviewDrawings = []
    this.spatialIndex.markDirty()
    this.forgetUnless(() => false)
    this.notify()
  }

  /** Takes the selection and the hover from every drawing that fails the test. */
  forgetUnless(keeps: (drawing: DrawingObject) => boolean): void {
    if (this.hover && !keeps(this.hover.drawing)) this.setHover(null)
    this.selection.keepOnly(keeps)
  }

  /** Returns whether that is a change. */
  setHover(drawing: DrawingObject | null, index = -1): boolean {
    if ((this.hover?.drawing ?? null) === drawing && (this.hover?.index ?? -1) === index) return false
    if (this.hover) this.hover.drawing.hovered = false
    if (drawing) drawing.hovered = true
    this.hover = drawing && { drawing, index }
    this.repaint()
    return true
  }

  /** Call this when the manager changes the tool by itself. */
  switchTool(tool: string): void {
    this.currentTool = tool
    this.magnetSnapHint = null
    this.toolListener?.(tool)
  }

  notify(): void {
    this.revision++
    this.spatialIndex.markDirty()
    this.repaint()
    this.contentListeners.emit()
  }

  repaint(): void {
    this.host.drawingLayer.requestPaint()
  }

  /** Keeps an older drawing in sight that the user has just moved past the replay's cursor. */
  keepInReplay(drawing: DrawingObject): void {
    if (this.liesAheadOfReplay(drawing)) this.replayMadeIds?.add(drawing.id)
  }

  /** An older drawing with an anchor after the cursor would give the future away. */
  liesAheadOfReplay({ id, points }: Pick<DrawingRecord, 'id' | 'points'>): boolean {
    if (!this.replayMadeIds || this.replayMadeIds.has(id)) return false
    const cursorTime = this.replayCursorProvider?.() ?? null
    return cursorTime !== null && points.some(({ time }) => this.scene.barsBetween(cursorTime, time) > 0)
  }
}
