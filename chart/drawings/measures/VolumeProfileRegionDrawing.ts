/*
 * Sums up the volume per price row for the bars and prices between two anchors, and paints the
 * rows with their guide lines inside that box. A projection works out the bar range and sets the
 * profile, through a cache; painting only reads it. New parameters therefore reach the computed
 * rows with the next projection, while colours and visibility are read at each paint. Extending to
 * the right widens both the box and the range of bars.
 */
import { BarRangeCache } from '#chart/drawings/figure/BarRangeCache.ts'
import { Figure, type Anchors } from '#chart/drawings/figure/Figure.ts'
import type { Pen } from '#chart/drawings/figure/Pen.ts'
import type { Probe } from '#chart/drawings/figure/Probe.ts'
import { boundsBetween, type DrawingBounds } from '#chart/drawings/model/geometry.ts'
import { formatDrawingPrice } from '#chart/drawings/model/labels/drawingTexts.ts'
import { lastKnownIndex, type ReadonlyViewport } from '#chart/engine/viewport/ReadonlyViewport.ts'
import { computeVolumeProfile, type VolumeProfileResult } from '#chart/engine/volume-profile/computeVolumeProfile.ts'
import { paintProfileRows, pocColorForTheme } from '#chart/engine/volume-profile/paintProfileRows.ts'
import {
  clampVolumeProfileParams,
  DEFAULT_VOLUME_PROFILE_PARAMS,
  type VolumeProfileParams,
} from '#packages/core/indicators/VolumeProfileParams.ts'

const REGION = { fillOpacity: 0.04, outlineOpacity: 0.5, dash: [4, 3] }
/**
 * A parameter opacity of 0.3 would still draw the guides at 0.75, and one of 0.9 at 0.9.
 */
const MIN_GUIDE_OPACITY = 0.75
const LABEL_INSET_PX = 10
/** The point of control often lies in the value area's outermost row. That edge's label then steps aside by this. */
const POC_LABEL_ROOM_PX = 36

/** The volume at each price of the bars and the price band that its box covers. The rows grow from its left edge. */
export class VolumeProfileRegionDrawing extends Figure {
  override readonly dependsOnBars = true
  vpResult: VolumeProfileResult | null = null

  private params = DEFAULT_VOLUME_PROFILE_PARAMS
  private readonly cache = new BarRangeCache<VolumeProfileResult>()

  constructor() {
    super('volumeProfileRegion')
  }

  /**
   * Hands out a copy, so that a caller's edits cannot get past the clamping in `setParams`.
   */
  getParams(): VolumeProfileParams {
    return { ...this.params }
  }

  setParams(changes: Partial<VolumeProfileParams>): void {
    this.params = clampVolumeProfileRegionParams({ ...this.params, ...changes })
  }

  override onProjected(): void {
    const [a, b] = this.points
    if (a && b && this.scene.viewport) this.updateVolumeProfile(this.scene.viewport, a.price, b.price)
  }

  override serializeExtra(): Record<string, unknown> {
    return { volumeProfileParams: this.getParams() }
  }

  override deserializeExtra({ volumeProfileParams }: Record<string, unknown>): void {
    // Stored values are of unknown shape, so they pass the same clamp as edited ones.
    this.params = clampVolumeProfileRegionParams(volumeProfileParams)
  }

  protected paint(pen: Pen, anchors: Anchors): void {
    const { vpResult: profile, params } = this
    const { viewport, chart, colors } = this.scene
    const box = this.boundsOf(anchors)
    pen.fillBox(box, { color: colors.secondaryText, opacity: REGION.fillOpacity })
    pen.use({ color: colors.secondaryText, opacity: REGION.outlineOpacity, dash: REGION.dash }).box(box)
    // With no profile, or one without volume, the box alone is painted. It can still be hit, since
    // hits go by the box.
    if (!viewport || !profile?.maxLevelVol) return
    const span = { baseX: box.minX, endX: box.maxX, isProminent: true }
    paintProfileRows({ ctx: pen.ctx, viewport, theme: chart.theme }, profile, params, span)
    this.paintGuides(pen, profile, box)
  }

  protected isHit(probe: Probe, anchors: Anchors): boolean {
    return probe.inBox(this.boundsOf(anchors))
  }

  protected override boundsOf([a, b]: Anchors): DrawingBounds {
    const { plot } = this.scene
    const box = boundsBetween(a, b)
    // The larger value wins, so a box whose anchor already lies beyond the plot's edge is not
    // shortened.
    return this.style.extendRight ? { ...box, maxX: Math.max(box.maxX, plot.x + plot.width) } : box
  }

  private updateVolumeProfile(viewport: ReadonlyViewport, ...prices: [number, number]): void {
    const bars = viewport.getAllCandles()
    const ends = [this.barOfAnchor(0), this.barOfAnchor(1)]
    // The anchors may come in either order. Ends of 20 and −3 start the range at 0.
    const start = Math.max(0, Math.min(...ends))
    // Infinity always loses to the last known bar, so an extended region ends there and never
    // counts bars past it.
    const end = Math.min(lastKnownIndex(viewport), this.style.extendRight ? Infinity : Math.max(...ends))
    const { rowCount, valueAreaPercent: valueAreaPct } = this.params
    // These values, joined, are the cache key. An option that affects the profile has to be in
    // here, or a result computed with its old value would be reused.
    const options = { minPrice: Math.min(...prices), maxPrice: Math.max(...prices), rowCount, valueAreaPct }
    const compute = () => computeVolumeProfile(bars, { ...options, start, end })
    // The negation also covers NaN. A box without height has no rows to fill.
    const isEmpty = this.lacksBars || !(start <= end && options.minPrice < options.maxPrice)
    this.vpResult = isEmpty ? null : this.cache.get(bars, start, end, Object.values(options).join(), compute)
  }

  private paintGuides(pen: Pen, { poc, vahPrice, valPrice }: VolumeProfileResult, { minX, maxX }: DrawingBounds): void {
    const { scene, params } = this
    const opacity = Math.max(params.opacity, MIN_GUIDE_OPACITY)
    const x = maxX - LABEL_INSET_PX
    if (params.showPOC) {
      const color = pocColorForTheme(scene.chart.theme)
      const y = scene.priceToY(poc)
      pen.use({ color, opacity, width: 1.5 }).horizontal(y, minX, maxX)
      // This label goes first and keeps its place. The value area's labels are the ones that give
      // way.
      pen.renderLabelWithBg('POC', { x, y }, { color, size: 10.5, weight: 700, align: 'right' })
    }
    if (!params.showValueArea) return
    const { valueAreaLineColor: color, valueAreaLineWidth: width, valueAreaLineStyle } = params
    pen.use({ color, opacity, width, dash: valueAreaLineStyle === 'dashed' ? [3, 2] : [] })
    for (const [name, price] of Object.entries({ VAH: vahPrice, VAL: valPrice })) {
      const y = scene.priceToY(price)
      // On a normal scale VAH is the upper line, on an inverted one VAL is. Each label thus stands
      // outside the value area, off the rows between the two lines.
      const isUpper = (name === 'VAH') !== scene.viewport!.getInvertScale()
      pen.horizontal(y, minX, maxX)
      const text = `${name} ${formatDrawingPrice(scene, price)}`
      const labelAt = (right: number) =>
        pen.renderLabelWithBg(text, { x: right, y: isUpper ? y - 10 : y + 10 }, { color, size: 10.5, align: 'right' })
      // The first try ends 10 px from the right edge, the second 46 px.
      if (!labelAt(x)) labelAt(x - POC_LABEL_ROOM_PX)
    }
  }
}

/** A region's rows may be as long as it is wide. */
function clampVolumeProfileRegionParams(given: unknown): VolumeProfileParams {
  return clampVolumeProfileParams(given, DEFAULT_VOLUME_PROFILE_PARAMS, { maxWidthPercent: 1 })
}
