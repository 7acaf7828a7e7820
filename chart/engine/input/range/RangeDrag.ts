import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import { Gesture } from '#chart/engine/input/gestures/Gesture.ts'
import { derivedSlotsOf } from '#chart/engine/series/derived/derivedAxis.ts'
import { lastKnownIndex } from '#chart/engine/viewport/ReadonlyViewport.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { describeBarRange, type BarRange } from './BarRange.ts'

interface RangeDragListener {
  onPreview(start: number, end: number): void
  onEnd(range: BarRange | null): void
}

/** The drag that selects the bars between the press and the pointer. */
export class RangeDrag extends Gesture {
  readonly cursor = 'crosshair'
  override readonly carriesCrosshair = true
  /** The anchor is a time rather than an index, because earlier bars may arrive during the drag. */
  private readonly anchorTime: number
  private lastX: number

  constructor(
    context: ChartContext,
    start: Point,
    private readonly listener: RangeDragListener,
  ) {
    super(context)
    this.anchorTime = context.viewport.indexToTime(this.barAt(start.x))
    this.lastX = start.x
    this.move(start)
  }

  move({ x }: Point): void {
    this.lastX = x
    this.listener.onPreview(...this.span())
  }

  protected override onRelease(): void {
    this.listener.onEnd(describeBarRange(this.context.viewport.getAllCandles(), ...this.span()))
  }

  protected override onCancel(): void {
    this.listener.onEnd(null)
  }

  private span(): [start: number, end: number] {
    const anchor = this.withinBars(this.context.viewport.timeToIndex(this.anchorTime))
    const last = this.barAt(this.lastX)
    return [Math.min(anchor, last), Math.max(anchor, last)]
  }

  /** Returns the bar at x. On a derived chart type it is the bar that completed the element there. */
  private barAt(x: number): number {
    const slots = derivedSlotsOf(this.context)
    if (!slots) return this.withinBars(this.context.viewport.xToIndex(x))
    return (slots.find((slot) => x < slot.x + slot.width / 2) ?? slots.at(-1)!).bar.sourceIndex
  }

  private withinBars(index: number): number {
    return clamp(index, 0, Math.max(0, lastKnownIndex(this.context.viewport)))
  }
}
