import { createLogger } from '#packages/core/logging/createLogger.ts'
import type { Rect } from './Surface.ts'

/** "viewport" says that the whole view has changed, however small the rectangle. */
export type DirtySource = 'viewport' | 'price_update' | 'crosshair' | 'indicator' | 'drawing'

/** In whole CSS px once the tracker holds it. */
export interface DirtyRegion extends Rect {
  source: DirtySource
}

const MAX_MERGE_GROWTH = 1.25

const log = createLogger('DirtyRegionTracker')

/** Collects what has changed since the last frame. */
export class DirtyRegionTracker {
  /** Past this share of the canvas, one full redraw is cheaper than clipping. */
  static readonly FULL_REDRAW_THRESHOLD = 0.6

  private regions: DirtyRegion[] = []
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

  markDirty(region: DirtyRegion): void {
    if (this.fullDirty) return
    const x = Math.max(0, Math.floor(region.x))
    const y = Math.max(0, Math.floor(region.y))
    const width = Math.min(this.canvasWidth, Math.ceil(region.x + region.width)) - x
    const height = Math.min(this.canvasHeight, Math.ceil(region.y + region.height)) - y
    if (!(width > 0 && height > 0)) return
    this.hasFreshMark = true
    this.regions = mergeOverlaps([...this.regions, { x, y, width, height, source: region.source }])
  }

  markFullDirty(): void {
    this.fullDirty = true
    this.regions = []
  }

  /** Whether a rectangle was marked since this was last asked. */
  takeFreshMark(): boolean {
    const { hasFreshMark } = this
    this.hasFreshMark = false
    return hasFreshMark
  }

  getDirtyRegions(): DirtyRegion[] {
    if (this.fullDirty) return [this.wholeCanvas()]
    const area = this.regions.reduce((sum, region) => sum + areaOf(region), 0)
    if (area <= this.canvasWidth * this.canvasHeight * DirtyRegionTracker.FULL_REDRAW_THRESHOLD)
      return [...this.regions]
    log.debug('脏区面积超过阈值，回退全量重绘')
    return [this.wholeCanvas()]
  }

  /** One rectangle around all others. */
  merge(): DirtyRegion {
    return this.regions.length > 0 ? this.regions.reduce(enclose) : this.wholeCanvas()
  }

  isDirty(): boolean {
    return this.fullDirty || this.regions.length > 0
  }

  clear(): void {
    this.fullDirty = false
    this.hasFreshMark = false
    this.regions = []
  }

  private wholeCanvas(): DirtyRegion {
    return { x: 0, y: 0, width: this.canvasWidth, height: this.canvasHeight, source: 'viewport' }
  }
}

function mergeOverlaps(regions: DirtyRegion[]): DirtyRegion[] {
  const merged: DirtyRegion[] = []
  for (const region of regions) {
    const index = merged.findIndex((other) => isWorthMerging(other, region))
    if (index < 0) merged.push(region)
    else merged[index] = enclose(merged[index]!, region)
  }
  return merged
}

/** The live bar's column crosses the price line's band at every tick; one box around both would be the whole chart. */
function isWorthMerging(a: DirtyRegion, b: DirtyRegion): boolean {
  return touches(a, b) && areaOf(enclose(a, b)) <= (areaOf(a) + areaOf(b)) * MAX_MERGE_GROWTH
}

function areaOf({ width, height }: Rect): number {
  return width * height
}

function touches(a: Rect, b: Rect): boolean {
  return a.x <= b.x + b.width && b.x <= a.x + a.width && a.y <= b.y + b.height && b.y <= a.y + a.height
}

function enclose(a: DirtyRegion, b: DirtyRegion): DirtyRegion {
  const x = Math.min(a.x, b.x)
  const y = Math.min(a.y, b.y)
  return {
    x,
    y,
    width: Math.max(a.x + a.width, b.x + b.width) - x,
    height: Math.max(a.y + a.height, b.y + b.height) - y,
    source: b.source === 'viewport' ? b.source : a.source,
  }
}
