import type { Point } from '#chart/engine/input/pointer/Pointer.ts'
import type { ReadonlyViewport } from '#chart/engine/viewport/ReadonlyViewport.ts'

/** A place on the canvas and what it stands for. `index` may name an empty slot. */
export interface ChartPoint extends Point {
  index: number
  time: number
  price: number
}

export function rebuildPointAt(viewport: ReadonlyViewport, x: number, y: number): ChartPoint {
  const index = viewport.xToIndex(x)
  return { x, y, index, time: viewport.indexToTime(index), price: viewport.yToPrice(y) }
}
