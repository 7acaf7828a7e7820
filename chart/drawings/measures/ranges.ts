// The boxes that measure the price change, the time or both between their anchors.
import { formatTimeDiff } from '#app/i18n/time/dateTexts.ts'
import { BoxFigure } from '#chart/drawings/figure/BoxFigure.ts'
import type { Anchors } from '#chart/drawings/figure/Figure.ts'
import type { Pen } from '#chart/drawings/figure/Pen.ts'
import type { DrawingScene } from '#chart/drawings/model/DrawingScene.ts'
import { boundsBetween, midpointOf, type DrawingPoint } from '#chart/drawings/model/geometry.ts'
import { formatBarsAndTime, formatPriceMove, priceMoveColor } from '#chart/drawings/model/labels/drawingTexts.ts'

/**
 * The fill is faint, so whatever was painted beneath the box still shows through it.
 */
const FILL_OPACITY = 0.12

export class PriceRangeDrawing extends BoxFigure {
  protected readonly handles = 'anchors'

  constructor() {
    super('priceRange')
  }

  protected paint(pen: Pen, [from, to]: Anchors): void {
    // paintMove draws the box first and hands back its colour, so the label on top matches the
    // box.
    const color = paintMove(pen, this.scene, from, to)
    // The order of the anchors matters: from 100 to 110 is a move of +10, and the same box drawn
    // from 110 to 100 is one of -10.
    pen.renderLabelWithBg(formatPriceMove(this.scene, from.price, to.price), midpointOf(from, to), { color, size: 12 })
  }
}

export class DateRangeDrawing extends BoxFigure {
  protected readonly handles = 'anchors'

  constructor() {
    super('dateRange')
  }

  protected paint(pen: Pen, [from, to]: Anchors): void {
    // A span of time neither rises nor falls, so the colour does not depend on the prices.
    const color = this.scene.colors.secondaryText
    const box = boundsBetween(from, to)
    pen.fillBox(box, { color, opacity: FILL_OPACITY })
    // The dashed edges lie at the anchors' prices, which are not measured here. The edges at the
    // two times are stroked separately, without a dash pattern.
    pen
      .use({ color, dash: [4, 3] })
      .horizontal(from.y, from.x, to.x)
      .horizontal(to.y, from.x, to.x)
    pen.use({ color }).vertical(from.x, from.y, to.y).vertical(to.x, from.y, to.y)
    // The second anchor may lie left of the first: times 5000 and 2000 give 3000, not -3000.
    pen.renderLabelWithBg(formatTimeDiff(Math.abs(to.time - from.time)), midpointOf(from, to), { color, size: 12 })
  }
}

export class DateAndPriceRangeDrawing extends BoxFigure {
  protected readonly handles = 'corners'

  constructor() {
    super('dateAndPriceRange')
  }

  protected paint(pen: Pen, [from, to]: Anchors): void {
    const { scene } = this
    // Only the price line takes the colour of the move; the line for bars and time keeps the
    // secondary one.
    const color = paintMove(pen, scene, from, to)
    pen.valueBox(midpointOf(from, to), [
      { text: formatPriceMove(scene, from.price, to.price), color },
      { text: formatBarsAndTime(this.barCount, from, to), color: scene.colors.secondaryText },
    ])
  }
}

/** Paints the box in the colour of a rise or a fall, and returns that colour. */
function paintMove(pen: Pen, scene: DrawingScene, from: DrawingPoint, to: DrawingPoint): string {
  const color = priceMoveColor(scene, to.price - from.price)
  const box = boundsBetween(from, to)
  // The fill goes first, so that it does not tint the outline.
  pen.fillBox(box, { color, opacity: FILL_OPACITY }).use({ color }).box(box)
  return color
}
