import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { Rect } from './Surface.ts'

const MAX_MERGE_GROWTH = 1.25

const log = createLogger('DirtyRegionTracker')

/**
 * Collects the rectangles of the main canvas that have changed since the last frame, in whole CSS px. Only a tick marks
 * rectangles; every other change makes the whole canvas dirty.
 */
export class DirtyRegionTracker {
  /** Past this share of the canvas, one full redraw is cheaper than clipping. */
  static readonly FULL_REDRAW_THRESHOLD = 0.6

  private regions: Rect[] = []
  private fullDirty = true
  private hasFreshMark = false
  private canvasWidth = 0
  private canvasHeight = 0

  setCanvasSize(width: number, height: number): void {
    if (!(width > 0 && height > 0) || (width === this.canvasWidth && height === this.canvasHeight)) return
    this.canvasWidth = width
    this.canvasHeight = height
    this.markFullDirty()
  }

  markDirty(region: Rect): void {
    if (this.fullDirty) return
    const x = Math.max(0, Math.floor(region.x))
    const y = Math.max(0, Math.floor(region.y))
    const width = Math.min(this.canvasWidth, Math.ceil(region.x + region.width)) - x
    const height = Math.min(this.canvasHeight, Math.ceil(region.y + region.height)) - y
    if (!(width > 0 && height > 0)) return
    this.hasFreshMark = true
    this.regions = mergeOverlaps([...this.regions, { x, y, width, height }])
  }

  markFullDirty(): void {
    this.fullDirty = true
    this.regions = []
  }

  /** Returns whether a rectangle has been marked since the last call. */
  takeFreshMark(): boolean {
    const { hasFreshMark } = this
    this.hasFreshMark = false
    return hasFreshMark
  }

  getDirtyRegions(): Rect[] {
    if (this.fullDirty) return [this.wholeCanvas()]
    const area = this.regions.reduce((sum, region) => sum + areaOf(region), 0)
    if (area <= this.canvasWidth * this.canvasHeight * DirtyRegionTracker.FULL_REDRAW_THRESHOLD)
      return [...this.regions]
    log.debug('脏区面积超过阈值，回退全量重绘')
    return [this.wholeCanvas()]
  }

  clear(): void {
    this.fullDirty = false
    this.hasFreshMark = false
    this.regions = []
  }

  private wholeCanvas(): Rect {
    return { x: 0, y: 0, width: this.canvasWidth, height: this.canvasHeight }
  }
}

function mergeOverlaps(regions: Rect[]): Rect[] {
  const merged: Rect[] = []
  for (const region of regions) {
    const index = merged.findIndex((other) => isWorthMerging(other, region))
    if (index < 0) merged.push(region)
    else merged[index] = enclose(merged[index]!, region)
  }
  return merged
}

/** The live bar's column crosses the price line's band at every tick; one box around both would be the whole chart. */
function isWorthMerging(a: Rect, b: Rect): boolean {
  return touches(a, b) && areaOf(enclose(a, b)) <= (areaOf(a) + areaOf(b)) * MAX_MERGE_GROWTH
}

function areaOf({ width, height }: Rect): number {
  return width * height
}

function touches(a: Rect, b: Rect): boolean {
  return a.x <= b.x + b.width && b.x <= a.x + a.width && a.y <= b.y + b.height && b.y <= a.y + a.height
}

function enclose(a: Rect, b: Rect): Rect {
  const x = Math.min(a.x, b.x)
  const y = Math.min(a.y, b.y)
  return {
    x,
    y,
    width: Math.max(a.x + a.width, b.x + b.width) - x,
    height: Math.max(a.y + a.height, b.y + b.height) - y,
  }
}
