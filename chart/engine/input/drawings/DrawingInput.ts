import type { ChartPoint, UnfinishedDrawing } from '#chart/engine/input/snap/ChartPoint.ts'
import type { MagnetHost } from '#chart/engine/input/snap/magnet.ts'
import { isPointerTool } from '#packages/core/drawings/DrawingRecord.ts'

/** The part of a drawing that pointer input needs. */
export interface PointerDrawing extends UnfinishedDrawing {
  readonly locked: boolean
  readonly selected: boolean
  getId(): string
  hitTest(x: number, y: number, tolerancePx: number): boolean
  /** Returns the handle's index, or −1. */
  hitTestControlPoint(x: number, y: number, radiusPx: number): number
}

export interface SelectionOptions {
  cloneOnDrag?: boolean
  toggleSelection?: boolean
  addToSelection?: boolean
  cycleOverlaps?: boolean
  /** How close the press must be to a drawing and to a handle. It defaults to the distances for a mouse. */
  reach?: { bodyPx: number; handlePx: number }
}

/** What the magnet and Shift make of the pointer. It counts for the points that are placed and for dragged handles only. */
interface SnappedPointer {
  /** It defaults to the pointer's own place. */
  snapped?: Omit<ChartPoint, 'index'>
}

export type PressOptions = SelectionOptions & SnappedPointer
export type MoveOptions = SnappedPointer & { axisLock?: boolean }

/** The part of the drawing manager that mouse and touch input call. */
export interface DrawingInput extends MagnetHost {
  /** Returns the selected tool. The tools "cursor" and "crosshair" draw nothing. */
  getCurrentTool(): string

  /** Returns true when a drawing was hit or a point was placed. */
  handleMouseDown(pointer: ChartPoint, options?: PressOptions): boolean
  /** Returns true when anything changed. */
  handleMouseMove(pointer: ChartPoint, options?: MoveOptions): boolean
  handleMouseUp(): void
  isDragging(): boolean
  isDraggingControlPoint(): boolean

  /** Returns the drawing being created. */
  getActiveDrawing(): PointerDrawing | null
  finishActiveDrawing(): boolean
  getSelectedDrawing(): PointerDrawing | null
  getHoveredDrawing(): PointerDrawing | null
  getHoveredControlPoint(): { drawing: PointerDrawing; index: number } | null
  clearHover(): void
  hitTest(x: number, y: number, tolerancePx?: number): PointerDrawing | null
  selectDrawing(drawing: PointerDrawing | null, mode?: 'replace' | 'add' | 'toggle'): void

  beginMarquee(x: number, y: number): void
  updateMarquee(x: number, y: number): void
  commitMarquee(mode: 'intersect' | 'contain'): void
}

export const FINGER_REACH = { bodyPx: 14, handlePx: 18 }

export function hasDrawingTool(drawings: DrawingInput | undefined): boolean {
  return !isPointerTool(drawings?.getCurrentTool() ?? 'cursor')
}
