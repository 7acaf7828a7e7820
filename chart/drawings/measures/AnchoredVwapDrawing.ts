/*
 * Computes a volume-weighted average price from one anchor bar on and draws it as a line, with
 * optional pairs of deviation lines around it. Each projection updates the series, then rewrites
 * the last value, the anchor's position and the screen lines. Painting, hit testing, bounds and
 * the axis tag only read that state, so they show what the latest projection left. Without a bar
 * for the anchor, or without any weight, the lines are emptied and the value is null.
 */
import { Figure, type Anchors } from '#chart/drawings/figure/Figure.ts'
import type { Pen } from '#chart/drawings/figure/Pen.ts'
import type { Probe } from '#chart/drawings/figure/Probe.ts'
import { boundsOfPoints, cornersOf, type DrawingBounds, type DrawingPoint } from '#chart/drawings/model/geometry.ts'
import { drawAxisPriceTag } from '#chart/drawings/model/labels/axisTags.ts'
import type { Surface } from '#chart/engine/frames/Surface.ts'
import { lastKnownIndex, type ReadonlyViewport } from '#chart/engine/viewport/ReadonlyViewport.ts'
import { distance, type Point } from '#packages/core/math/Point.ts'
import { AnchoredVwapSeries } from './AnchoredVwapSeries.ts'

const VWAP_COLOR = '#3b82f6'
const BAND = { fillOpacity: 0.06, lineOpacity: 0.55, dash: [4, 3] }

/** The volume-weighted average price from the anchor's bar to the last one that the user may know of. */
export class AnchoredVwapDrawing extends Figure {
  override readonly dependsOnBars = true

  private readonly series = new AnchoredVwapSeries()
  private lastValue: number | null = null
  /** The part in view: the VWAP, then the upper and the lower line of each band. The points are reused. */
  private readonly lines: Point[][] = []

  constructor() {
    super('anchoredVwap', 1)
    this.style = { ...this.style, lineColor: VWAP_COLOR, showLabel: true, vwapSource: 'hlc3', vwapBands: 0 }
  }

  getLastValue(): number | null {
    return this.lastValue
  }

  override onProjected(): void {
    const { viewport } = this.scene
    if (viewport && this.points[0]) this.updateFromViewport(viewport, this.points[0])
  }

  override hasAxisLabels(): boolean {
    return this.style.showLabel
  }

  override renderAxisLabels(ctx: Surface): void {
    if (this.lastValue !== null) drawAxisPriceTag(ctx, this, this.lastValue)
  }

  /**
   * The lines reach far beyond the single anchor, so the corners of each line's own bounds are
   * added to it.
   */
  override getVisualBounds(): DrawingBounds | null {
    const corners = this.lines.map(boundsOfPoints).flatMap((bounds) => (bounds ? cornersOf(bounds) : []))
    return boundsOfPoints([...this.points, ...corners])
  }

  protected paint(pen: Pen): void {
    const [line, ...bands] = this.lines
    if (!line) return
    if (bands.length > 0) {
      // The last two lines are the outermost pair. The upper one followed by the lower one
      // backwards gives one closed outline.
      pen.fill(bands.at(-2)!.concat(bands.at(-1)!.toReversed()), { opacity: BAND.fillOpacity })
      pen.use({ opacity: BAND.lineOpacity, dash: BAND.dash })
      for (const band of bands) pen.polyline(band)
    }
    // An anchor on the last known bar gives a single point, which a polyline could not show.
    if (line.length === 1) pen.disc(line[0]!, Math.max(1.5, this.style.lineWidth))
    else pen.useLineStyle().polyline(line)
  }

  protected isHit(probe: Probe, [handle]: Anchors): boolean {
    return distance(probe, handle) <= probe.reach || this.lines.some((line) => probe.onPolyline(line))
  }

  private updateFromViewport(viewport: ReadonlyViewport, anchor: DrawingPoint): void {
    const anchorIndex = this.barOfAnchor(0)
    const endIndex = lastKnownIndex(viewport)
    // Cleared before the early returns, so that no axis tag keeps an outdated price.
    this.lastValue = null
    // The negated form also turns away an index that is NaN.
    if (!(anchorIndex >= 0 && anchorIndex <= endIndex)) return void (this.lines.length = 0)

    // The series refills these same arrays, so they may be taken before the update.
    const { vwap, stdDev } = this.series
    this.series.update(viewport.getAllCandles(), anchorIndex, endIndex, this.style.vwapSource ?? 'hlc3')
    // Leading bars without weight are NaN. After the first finite value all later ones are finite
    // too, including the last.
    const firstValued = vwap.findIndex(Number.isFinite)
    if (firstValued < 0) return void (this.lines.length = 0)
    this.lastValue = vwap.at(-1)!
    // The handle sits on the line. The price at which the user pressed plays no part.
    this.computedPrice = vwap[firstValued]!
    anchor.x = viewport.indexToX(anchorIndex + firstValued)
    anchor.y = viewport.priceToY(this.computedPrice)

    // One bar more on either side lets the line run on to the plot's edges.
    const first = Math.max(anchorIndex + firstValued, Math.floor(viewport.getStartIndex()) - 1)
    const last = Math.min(endIndex, Math.ceil(viewport.getEndIndex()) + 1)
    this.lines.length = 1 + 2 * (this.style.vwapBands ?? 0)
    for (let k = 0; k < this.lines.length; k++) {
      // For k from 0 to 4 this gives 0, 1, −1, 2 and −2 deviations.
      const deviations = Math.ceil(k / 2) * (k % 2 === 1 ? 1 : -1)
      const line = (this.lines[k] ??= [])
      line.length = Math.max(0, last - first + 1)
      for (let bar = first; bar <= last; bar++) {
        const point = (line[bar - first] ??= { x: 0, y: 0 })
        point.x = viewport.indexToX(bar)
        point.y = viewport.priceToY(vwap[bar - anchorIndex]! + deviations * stdDev[bar - anchorIndex]!)
      }
    }
  }
}
