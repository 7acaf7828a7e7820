/*
 * Fits a least-squares line to the closes between two anchors and draws it with bands around it.
 * Each projection goes through `onProjected`, which stores the result in `fit` in bars and prices.
 * Painting, hit testing and bounds then turn that one `fit` into pixels through `channelOf`, so
 * the three agree on where the channel lies. The arithmetic sits in `fitCloses`, which knows
 * nothing of the view.
 */
import { t } from '#app/i18n/i18n.ts'
import { BarRangeCache } from '#chart/drawings/figure/BarRangeCache.ts'
import { Figure, type Anchors } from '#chart/drawings/figure/Figure.ts'
import { LEGEND_ROW_PX, type Pen } from '#chart/drawings/figure/Pen.ts'
import type { Probe } from '#chart/drawings/figure/Probe.ts'
import { boundsBetween, boundsOfPoints, pointAlong, type DrawingBounds } from '#chart/drawings/model/geometry.ts'
import { formatDecimal } from '#chart/drawings/model/labels/drawingTexts.ts'
import { lastKnownIndex, type ReadonlyViewport } from '#chart/engine/viewport/ReadonlyViewport.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { Point } from '#packages/core/math/Point.ts'

/** The half width of the outer band, in CSS px. */
const BAND = { leastPx: 5, withoutFitPx: 20 }
const CAPTION_HEIGHT_PX = 14

/** A least-squares line through closes, in bars and prices, so that it holds in every view. */
interface RegressionFit {
  first: number
  last: number
  count: number
  firstPrice: number
  lastPrice: number
  /** The standard deviation of the residuals. */
  sigma: number
  /** Pearson's correlation. Its square is R². */
  r: number
}

/** The line that fits the closes between the two anchors' bars, with bands at one and two standard deviations. */
export class RegressionTrendDrawing extends Figure {
  override readonly dependsOnBars = true
  /** The outer band, in standard deviations. */
  readonly stdMultiplier = 2
  /**
   * Null until the first projection with a viewport and two points, and again whenever bars are
   * lacking. `channelOf` then falls back to a level band, and `paint` leaves out the labels.
   */
  fit: RegressionFit | null = null

  private readonly cache = new BarRangeCache<RegressionFit>()

  constructor() {
    super('regressionTrend')
  }

  /**
   * Without a viewport or a second point, the earlier `fit` stays as it is.
   */
  override onProjected(): void {
    if (this.scene.viewport && this.points.length >= 2) this.updateRegression(this.scene.viewport)
  }

  protected paint(pen: Pen, anchors: Anchors): void {
    const { left, right, outerPx } = this.channelOf(anchors)
    // The outer band spans two deviations, so half of it is one. The least outer width of 5 px
    // gives an inner one of 2.5 px.
    const innerPx = outerPx / this.stdMultiplier
    const edge = (offsetPx: number) => [left, right].map(({ x, y }) => ({ x, y: y + offsetPx })) as [Point, Point]
    // The lower edge is reversed so that the outline runs round the band. In plain order its sides
    // would cross.
    pen.fill([...edge(-outerPx), ...edge(outerPx).reverse()], { opacity: 0.08 })
    pen.fill([...edge(-innerPx), ...edge(innerPx).reverse()], { opacity: 0.06 })
    pen.useLineStyle().segment(left, right)
    pen
      .use({ opacity: 0.4, dash: [2, 3] })
      .segment(...edge(-innerPx))
      .segment(...edge(innerPx))
    pen
      .use({ dash: [4, 4] })
      .segment(...edge(-outerPx))
      .segment(...edge(outerPx))

    if (!this.fit) return

    // The text grows away from the line: a negative offset lies higher on the screen, so its label
    // stands on that point, and a positive one hangs from it.
    const label = (text: string, offsetPx: number, opacity = 1) => {
      const baseline = offsetPx < 0 ? 'bottom' : offsetPx > 0 ? 'top' : 'middle'
      pen.renderLabelWithBg(
        text,
        { x: right.x + 9, y: right.y + offsetPx },
        { size: 10, align: 'left', baseline, opacity },
      )
    }
    // Screen y grows downward, so +2σ has a negative offset unless the scale is inverted. With an
    // `outerPx` of 40 its label sits at −42, or at +42 when inverted.
    const upward = this.scene.viewport?.getInvertScale() ? 1 : -1
    label(t('renderUi.drawing.regressionLine'), 0)
    label(`+${this.stdMultiplier}σ`, upward * (outerPx + 2))
    label(`−${this.stdMultiplier}σ`, -upward * (outerPx + 2))
    label('+1σ', upward * (innerPx + 1), 0.6)
    label('−1σ', -upward * (innerPx + 1), 0.6)

    const { plot } = this.scene
    // A channel wholly above the plot gets no caption. The clamp below would otherwise pull one
    // into view for a channel that cannot be seen.
    if (Math.max(left.y, right.y) + outerPx < plot.y) return
    const captionY = Math.max(Math.min(left.y, right.y) - outerPx - 4, plot.y + LEGEND_ROW_PX + CAPTION_HEIGHT_PX)
    const { r, count } = this.fit
    pen.renderLabelWithBg(
      `${r >= 0 ? '↗' : '↘'} R²=${formatDecimal(r * r, 3)}  r=${formatDecimal(r, 3)}  n=${count}`,
      { x: (left.x + right.x) / 2, y: captionY },
      { size: 10, baseline: 'bottom', opacity: 0.8 },
    )
  }

  /**
   * The whole outer band can be hit, not just its lines. Anchors at one x can make the ratio 0/0,
   * and `|| 0` then takes the left end.
   */
  protected isHit(probe: Probe, anchors: Anchors): boolean {
    const { left, right, outerPx } = this.channelOf(anchors)
    const { y } = pointAlong(left, right, clamp((probe.x - left.x) / (right.x - left.x), 0, 1) || 0)
    return probe.betweenX(left.x, right.x) && probe.betweenY(y - outerPx, y + outerPx)
  }

  protected override boundsOf(anchors: Anchors): DrawingBounds | null {
    const { left, right, outerPx } = this.channelOf(anchors)
    const corners = [left, right].flatMap(({ x, y }) => [-outerPx, outerPx].map((dy) => ({ x, y: y + dy })))
    // The anchors are included because their prices have no part in the fit, so they may lie well
    // outside the band.
    return boundsOfPoints([...this.points, ...corners])
  }

  private updateRegression(viewport: ReadonlyViewport): void {
    if (this.lacksBars) return void (this.fit = null)
    const bars = viewport.getAllCandles()
    const ends = [this.barOfAnchor(0), this.barOfAnchor(1)]
    // Anchors beyond the known bars are cut back to them. If both lie past the end, say at 120 and
    // 130 with 110 the last known, `first` exceeds `last` and the fit counts no bars.
    const first = Math.max(0, Math.min(...ends))
    const last = Math.min(lastKnownIndex(viewport), Math.max(...ends))
    this.fit = this.cache.get(bars, first, last, '', () => fitCloses(bars.close, first, last))
  }

  /** The middle line from the left anchor's x to the right one's. It is straight on a log scale too. */
  private channelOf([a, b]: Anchors): { left: Point; right: Point; outerPx: number } {
    const { fit, scene } = this
    const { minX, maxX } = boundsBetween(a, b)
    // One bar gives no direction, and `start` and `end` would share an x, which `regYAtX` divides
    // by.
    if (!fit || fit.count < 2 || !scene.viewport) {
      const y = scene.priceToY((a.price + b.price) / 2)
      return { left: { x: minX, y }, right: { x: maxX, y }, outerPx: BAND.withoutFitPx }
    }
    const start = { x: scene.viewport.indexToX(fit.first), y: scene.priceToY(fit.firstPrice) }
    const end = { x: scene.viewport.indexToX(fit.last), y: scene.priceToY(fit.lastPrice) }
    // The ratio leaves 0 to 1 where an anchor lies beyond the fitted bars, which carries the line
    // on to it.
    const regYAtX = (x: number) => pointAlong(start, end, (x - start.x) / (end.x - start.x)).y
    // The width is measured at the first fitted price and used along the whole line, also where
    // the scale is not linear.
    const bandY = scene.priceToY(fit.firstPrice + fit.sigma * this.stdMultiplier)
    return {
      left: { x: minX, y: regYAtX(minX) },
      right: { x: maxX, y: regYAtX(maxX) },
      outerPx: Math.max(BAND.leastPx, Math.abs(start.y - bandY)),
    }
  }
}

/** Bars and closes are counted from the first of each. The plain sums lose all their digits far into a long history. */
export function fitCloses(closes: ArrayLike<number>, first: number, last: number): RegressionFit {
  // Both ends count, so 3 to 7 is five bars. A reversed range gives 0, and so does NaN.
  const count = Math.max(0, last - first + 1) || 0
  const base = closes[first] ?? 0
  // Bars measured from their middle add up to zero, so the slope can be found apart from the mean.
  const middle = (count - 1) / 2
  let sum = 0
  for (let i = 0; i < count; i++) sum += closes[first + i]! - base
  const mean = sum / count || 0

  let barSquares = 0
  let priceSquares = 0
  let products = 0
  for (let i = 0; i < count; i++) {
    const deviation = closes[first + i]! - base - mean
    barSquares += (i - middle) ** 2
    priceSquares += deviation ** 2
    products += (i - middle) * deviation
  }
  // Closes 10, 12, 11 give products of 1 over bar squares of 2, a slope of 0.5, and a line from
  // 10.5 to 11.5. A single bar gives 0/0, which becomes 0.
  const slope = products / barSquares || 0
  // What the slope leaves unexplained is `priceSquares - slope * products`. Rounding can bring it
  // just under zero, hence the `Math.max` before the root. Closes that are all equal have no
  // correlation, and `r` becomes 0.
  return {
    first,
    last,
    count,
    firstPrice: base + mean - slope * middle,
    lastPrice: base + mean + slope * middle,
    sigma: Math.sqrt(Math.max(0, priceSquares - slope * products) / count) || 0,
    r: products / Math.sqrt(barSquares * priceSquares) || 0,
  }
}
