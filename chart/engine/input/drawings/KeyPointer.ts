import type { ChartContext } from '#chart/engine/assembly/ChartContext.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { endHover, processHover } from '#chart/engine/input/mouse/hover.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { hasDrawingTool } from './DrawingInput.ts'
import { finishPath } from './drawingPointer.ts'
import { pressDrawings } from './pressDrawings.ts'

/** CSS px. A key that is held repeats some thirty times a second. */
const ROW_HEIGHT_PX = 4

/**
 * Stands in for the mouse while somebody draws by keys. Without a drawing tool in hand, both operations return false.
 * Something else that needs a place on the chart can have the crosshair moved too.
 */
export class KeyPointer {
  /** The place before the magnet has moved the crosshair, which could otherwise never leave a price it snaps to. */
  private place: Point | undefined
  private shownAt: Point | undefined
  private pressedAt: Point | undefined

  constructor(
    private readonly context: ChartContext,
    private readonly needsPlace = () => false,
  ) {}

  /** Moves the crosshair. Past the plot's side it returns false too, so that the caller can scroll the chart. */
  step({ bars = 0, rows = 0 }): boolean {
    if (!hasDrawingTool(this.context.drawingManager) && !this.needsPlace()) return false
    const { viewport } = this.context
    const plot = getPlotClipRect(viewport.getConfig())
    const from = this.currentPlace() ?? { x: plot.x + plot.width / 2, y: plot.y + plot.height / 2 }
    const x = viewport.indexToX(viewport.xToIndex(from.x) + bars)
    if (x < plot.x || x > plot.x + plot.width) return false
    this.place = { x, y: clamp(from.y + rows * ROW_HEIGHT_PX, plot.y, plot.y + plot.height) }
    processHover(this.context, this.place)
    this.shownAt = this.context.mousePosition ?? undefined
    return true
  }

  /** Places a point at the crosshair. A second press at the same place finishes a path, as a double click does. */
  press(): boolean {
    const { context } = this
    if (!hasDrawingTool(context.drawingManager)) return false
    const place = this.currentPlace()
    if (!place) return this.step({})
    const isSecond = place === this.pressedAt && context.drawingManager?.getActiveDrawing()?.type === 'path'
    if (isSecond) finishPath(context)
    else pressDrawings(context, place)?.release()
    this.pressedAt = place
    if (!hasDrawingTool(context.drawingManager)) this.leave()
    return true
  }

  /** No mouse will take the crosshair away, whose bar the chart's figures would go on showing. The next drawing starts there. */
  private leave(): void {
    endHover(this.context)
    this.shownAt = undefined
  }

  /** The mouse may have moved the crosshair, or taken it away, since the last key. */
  private currentPlace(): Point | undefined {
    const { mousePosition } = this.context
    const isOwn = this.shownAt?.x === mousePosition?.x && this.shownAt?.y === mousePosition?.y
    if (!isOwn) this.place = mousePosition ? { x: mousePosition.x, y: mousePosition.y } : undefined
    this.shownAt = mousePosition ?? undefined
    return this.place
  }
}
