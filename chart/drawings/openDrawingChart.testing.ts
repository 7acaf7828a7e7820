import { openHandledChart } from '#chart/engine/input/hands.testing.ts'
import type { TestChartOptions } from '#chart/engine/openTestChart.testing.ts'
import type { DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import type { Point } from '#packages/core/math/Point.ts'
import type { RecordedStep } from './history/UndoRecorder.ts'
import { DrawingManager } from './manager/DrawingManager.ts'
import { memorySettings } from './style/memorySettings.testing.ts'

/** A real chart with a mouse and fingers, whose drawing manager has joined after the first frame, as in the product. */
export function openDrawingChart(options?: TestChartOptions, settings = memorySettings()) {
  const opened = openHandledChart(options)
  const { context, mouse, settle } = opened
  const manager = new DrawingManager(context, settings)
  context.adoptPart('drawingManager', manager)
  settle()
  const steps: RecordedStep[] = []
  manager.onHistoryAction((_, step) => steps.push(step))

  function click(point: Point, keys?: MouseEventInit): void {
    mouse.move(point)
    mouse.down(point, keys)
    mouse.up()
  }

  return {
    ...opened,
    manager,
    /** The undo steps so far, the oldest first. */
    steps,
    click,
    /** Clicks each point with the tool in hand, and returns the new drawing. */
    draw: (tool: string, ...points: Point[]) => {
      manager.setCurrentTool(tool)
      for (const point of points) click(point)
      return manager.getDrawings().at(-1)!
    },
    /** The record of a trend line between two places of the canvas. */
    lineRecord: (id: string, from: Point, to: Point, more?: Partial<DrawingRecord>): DrawingRecord => {
      const points = [from, to].map((point) => manager.scene.pointUnder(point))
      return { id, type: 'trendLine', points: points.map(({ time, price }) => ({ time, price })), ...more }
    },
    /** The opacity, from 0 to 255, of the drawing layer at a place, once all frames are drawn. */
    inkAt: ({ x, y }: Point): number => {
      settle()
      const { canvas } = context.canvasManager.ensureLayer('drawing')
      const copy = new OffscreenCanvas(1, 1).getContext('2d')!
      copy.drawImage(canvas, -Math.floor(x * context.pixelRatio), -Math.floor(y * context.pixelRatio))
      return copy.getImageData(0, 0, 1, 1).data[3]!
    },
  }
}
