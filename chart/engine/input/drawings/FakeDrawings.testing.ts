/*
 * Stands in for the drawing manager and for a single drawing, so that input code can be tested
 * without the real ones. Its methods are instance fields, so a test can replace an answer even
 * after the chart has been built. Commands are spies that record their arguments, and the other
 * answers describe an idle manager.
 */
import { vi } from 'vitest'
import type { DrawingsPart } from '#chart/engine/parts.ts'
import type { PointerDrawing } from './DrawingInput.ts'

/**
 * Strips the undefined that an optional member's type would carry, so that the rest can type a
 * spy.
 */
type Member<Name extends keyof DrawingsPart> = NonNullable<DrawingsPart[Name]>

/** A drawing manager without drawings. A test gives it the answers it needs, and looks at what it was told. */
export class FakeDrawings implements DrawingsPart {
  isEditing = () => false
  hasCandleDependentDrawings = () => false
  hasAxisPriceLabels = () => false
  setDerivedAxisHidden = () => false
  setReplayMode = vi.fn()
  setDefaultTimeframeScope = vi.fn()
  setPeekHiddenOnTimeframe = vi.fn()
  syncPixelCoordinates = vi.fn()
  hasAnythingToPaint = () => true
  render = vi.fn()
  dispose = vi.fn()

  getCurrentTool = () => 'cursor'
  getMagnetMode = () => 'off'
  setMagnetSnapHint = vi.fn()
  /**
   * False leaves the press to the chart, which with Shift turns it into a marquee.
   */
  handleMouseDown = vi.fn<Member<'handleMouseDown'>>(() => false)
  handleMouseMove = vi.fn<Member<'handleMouseMove'>>(() => false)
  handleMouseUp = vi.fn()
  isDragging = () => false
  isDraggingControlPoint = () => false
  getActiveDrawing: Member<'getActiveDrawing'> = () => null
  finishActiveDrawing = vi.fn(() => true)
  getSelectedDrawing: Member<'getSelectedDrawing'> = () => null
  getHoveredDrawing: Member<'getHoveredDrawing'> = () => null
  getHoveredControlPoint: Member<'getHoveredControlPoint'> = () => null
  hitTest: Member<'hitTest'> = () => null
  clearHover = vi.fn()
  selectDrawing = vi.fn()
  beginMarquee = vi.fn()
  updateMarquee = vi.fn()
  commitMarquee = vi.fn()
}

/** With one of its two points confirmed. */
export function fakeDrawing(given: Partial<PointerDrawing> = {}): PointerDrawing {
  return {
    type: 'trendLine',
    points: [{ x: 100, y: 100 }],
    locked: false,
    selected: false,
    getId: () => 'line',
    hitTest: () => false,
    // Handle indexes count as hits from 0 upwards, so -1 means none.
    hitTestControlPoint: () => -1,
    getConfirmedPointCount: () => 1,
    getRequiredPoints: () => 2,
    ...given,
  }
}
