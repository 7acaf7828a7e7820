/*
 * Draws the smart money analysis from one result: bands and boxes as areas, levels and breaks as
 * lines, and a pill label for most of them. `render` filters items by the visible bars where their
 * extent allows it, and each drawing method turns indexes and prices into pixels. Gaps and order
 * blocks share `area`, which also decides whether they can be seen. Labels pass through the
 * layout's board or `placeBeside`, so the order of the calls in `render` is also the order in
 * which they ask for room.
 */
import { t } from '#app/i18n/i18n.ts'
import type { Rect } from '#chart/engine/frames/Surface.ts'
import { AnalysisLayout, type Side } from '#chart/indicators/analyses/AnalysisLayout.ts'
import { rectBetween } from '#chart/indicators/analyses/shapes.ts'
import type {
  SmcEqualLevel,
  SmcFairValueGap,
  SmcOrderBlock,
  SmcPivot,
  SmcPremiumDiscountZone,
  SmcResult,
  SmcStructure,
} from '#packages/core/analysis/SmcResult.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { colorWithAlpha } from '#packages/core/theme/colorText.ts'

/**
 * The keys are shown as they are when translated labels are switched off, so they are display text
 * as well as lookup names.
 */
const SMC_LABEL_KEYS = {
  BOS: 'indicatorsUi.smc.bos',
  CHoCH: 'indicatorsUi.smc.choch',
  FVG: 'indicatorsUi.smc.fvg',
  EQH: 'indicatorsUi.smc.eqh',
  EQL: 'indicatorsUi.smc.eql',
  HH: 'indicatorsUi.smc.hh',
  HL: 'indicatorsUi.smc.hl',
  LH: 'indicatorsUi.smc.lh',
  LL: 'indicatorsUi.smc.ll',
  Premium: 'indicatorsUi.smc.premium',
  Equilibrium: 'indicatorsUi.smc.equilibrium',
  Discount: 'indicatorsUi.smc.discount',
  'Strong High': 'indicatorsUi.smc.strongHigh',
  'Weak High': 'indicatorsUi.smc.weakHigh',
  'Strong Low': 'indicatorsUi.smc.strongLow',
  'Weak Low': 'indicatorsUi.smc.weakLow',
}

type SmcLabel = keyof typeof SMC_LABEL_KEYS

/** A premium or discount band takes this share of the zone's range. */
const BAND_SHARE = 0.05
/** Order blocks often lie on one another. In the full price colour they would outshine the candles. */
const AREA_TINT = 0.4
/**
 * A gap's box ends this far from its first bar, or at the plot's right edge if that comes sooner.
 * `render` relies on the same limit to skip old gaps.
 */
const FVG_MAX_WIDTH_PX = 120
/** CSS px between the labels of levels and the plot's right edge. */
const EDGE_INSET_PX = 6
const DASHED = [4, 3]

/**
 * `edge` styles the top and bottom lines, `bar` the strip on the left side. The widths and the
 * radius are in CSS px.
 */
interface AreaLook {
  radius: number
  fillAlpha: number
  edge: { alpha: number; width: number }
  bar: { alpha: number; width: number }
}

const AREAS = {
  gap: { radius: 3, fillAlpha: 0.2, edge: { alpha: 0.4, width: 0.75 }, bar: { alpha: 0.85, width: 2 } },
  internalBlock: { radius: 4, fillAlpha: 0.22, edge: { alpha: 0.4, width: 0.75 }, bar: { alpha: 0.45, width: 1.5 } },
  swingBlock: { radius: 4, fillAlpha: 0.3, edge: { alpha: 0.6, width: 1 }, bar: { alpha: 0.8, width: 2.5 } },
} satisfies Record<string, AreaLook>

/** Smart money: its zone, gaps, order blocks, equal levels, breaks and swings. Areas lie under the candles. */
export class SmcRenderer extends AnalysisLayout<SmcResult> {
  render(result: SmcResult): this {
    const span = (item: { startIndex: number; endIndex: number }) => [item.startIndex, item.endIndex] as const
    // The width limit of a gap, counted in bars at the current zoom. If 120 px hold 15 bars and
    // the view starts at bar 200, gaps from bar 185 on are drawn, since older ones end left of the
    // view.
    const gapBars = this.context.viewport.xToIndex(this.plot.x + FVG_MAX_WIDTH_PX) - this.view[0]
    if (result.premiumDiscountZone) this.renderPremiumDiscountZone(result.premiumDiscountZone)
    for (const gap of result.fairValueGaps) if (gap.startIndex >= this.view[0] - gapBars) this.renderFVG(gap)
    // Not filtered by span, because a block is drawn up to the plot's right edge however old it
    // is. `area` drops those that start beyond that edge.
    for (const block of result.orderBlocks) this.renderOrderBlock(block)
    for (const level of this.visible(result.equalHLs, span)) this.renderEqualHL(level)
    for (const structure of this.visible(result.structures, span)) this.renderStructure(structure)
    for (const swing of this.visible(result.swingPoints, ({ index }) => [index, index])) this.renderSwingPoint(swing)
    this.renderHLLine(result.strongHigh, 'Strong High')
    this.renderHLLine(result.weakHigh, 'Weak High')
    this.renderHLLine(result.strongLow, 'Strong Low')
    this.renderHLLine(result.weakLow, 'Weak Low')
    return this
  }

  private renderPremiumDiscountZone({ top, bottom, equilibrium, startIndex }: SmcPremiumDiscountZone): void {
    const { viewport, theme } = this.context
    // A zone that began left of the chart is drawn from x 0.
    const left = Math.max(viewport.indexToX(startIndex), 0)
    if (left >= this.plotRight) return
    // With a top of 110 and a bottom of 100 a band is 0.5 high: premium fills 110 to 109.5,
    // equilibrium 105.25 to 104.75 around a middle of 105, and discount 100.5 to 100.
    const band = (top - bottom) * BAND_SHARE
    // Takes prices, not pixels. The height is raised to at least 1 px, so a band stays visible
    // when the scale is squeezed.
    const fill = (from: number, to: number, color: string, alpha: number) => {
      const rect = rectBetween({ x: left, y: viewport.priceToY(from) }, { x: this.plotRight, y: viewport.priceToY(to) })
      this.box(
        { ...rect, height: Math.max(1, rect.height) },
        0,
        { fill: colorWithAlpha(color, AREA_TINT), alpha },
        this.fills,
      )
    }
    const { bullish, bearish, textSecondary } = theme.colors
    fill(top, top - band, bearish, 0.2)
    fill(equilibrium + band / 2, equilibrium - band / 2, textSecondary, 0.16)
    fill(bottom + band, bottom, bullish, 0.2)
    // Added at the top and subtracted at the bottom, so the two outer labels are shifted in
    // opposite directions.
    const inset = this.outward(false) * 12.5
    this.labelAtEdge('Premium', viewport.priceToY(top) + inset, bearish, 0.7)
    this.labelAtEdge('Equilibrium', viewport.priceToY(equilibrium), textSecondary, 0.7)
    this.labelAtEdge('Discount', viewport.priceToY(bottom) - inset, bullish, 0.7)
  }

  private renderFVG({ bias, top, bottom, startIndex }: SmcFairValueGap): void {
    const start = this.at(startIndex, top)
    const right = Math.min(start.x + FVG_MAX_WIDTH_PX, this.plotRight)
    const color = this.colorOf(bias === 1)
    const rect = this.area(start, { x: right, y: this.context.viewport.priceToY(bottom) }, color, AREAS.gap)
    // Without an area there is no middle line and no label either.
    if (!rect) return
    const middle = rect.y + rect.height / 2
    this.level(rect.x + 4, right - 2, middle, { stroke: color, alpha: 0.3, width: 0.5, dash: [2, 3] })
    const text = this.label('FVG')
    const { width, height } = this.pillSize(text)
    const box = { x: right - 6 - width, y: middle - height / 2, width, height }
    // The label is left out if the gap is narrower than the pill, or if the pill would begin left
    // of the plot.
    if (rect.width >= width && box.x >= this.plot.x) this.drawPillLabel(this.board.take(box), text, color, 0.8)
  }

  private renderOrderBlock({ bias, high, low, startIndex, isInternal }: SmcOrderBlock): void {
    const end = { x: this.plotRight, y: this.context.viewport.priceToY(low) }
    // The corner at `startIndex` has to be passed first, as `area` tests that point against the
    // plot's right edge.
    this.area(
      this.at(startIndex, high),
      end,
      this.colorOf(bias === 1),
      AREAS[isInternal ? 'internalBlock' : 'swingBlock'],
    )
  }

  private renderEqualHL({ type, price, startIndex, endIndex }: SmcEqualLevel): void {
    const [from, to] = [this.at(startIndex, price), this.at(endIndex, price)]
    // Lows take the bullish colour and highs the bearish one, as for swings and for strong and
    // weak levels.
    const color = this.colorOf(type === 'EQL')
    this.path([from, to], { stroke: color, alpha: 0.4, dash: [3, 3] })
    for (const end of [from, to]) this.dot(end, 2, { fill: color, alpha: 0.55 })
    this.labelBeside(type, { x: (from.x + to.x) / 2, y: from.y }, this.outward(type === 'EQH'), 6, color, 0.7)
  }

  private renderStructure({ type, bias, level, startIndex, endIndex, isInternal }: SmcStructure): void {
    const [from, to] = [this.at(startIndex, level), this.at(endIndex, level)]
    const stroke = this.colorOf(bias === 1)
    // Internal breaks are dashed and faint, the others solid and wider, so that the two kinds can
    // be told apart at the same price.
    this.path([from, to], isInternal ? { stroke, alpha: 0.35, dash: DASHED } : { stroke, alpha: 0.72, width: 1.5 })
    // A short upright tick closes the line at the bar of the break: 8 px long for an internal one,
    // 12 px otherwise.
    const tick = [-1, 1].map((side) => ({ x: to.x, y: to.y + side * (isInternal ? 4 : 6) }))
    this.path(tick, { stroke, alpha: 0.5 })
    const middle = { x: (from.x + to.x) / 2, y: from.y }
    this.labelBeside(type, middle, this.outward(bias === 1), 6, stroke, isInternal ? 0.55 : 0.8)
  }

  private renderSwingPoint({ type, index, price }: SmcPivot): void {
    const isHigh = type === 'HH' || type === 'LH'
    const [point, color] = [this.at(index, price), this.colorOf(!isHigh)]
    this.dot(point, 2.5, { fill: color, alpha: 0.45 })
    this.labelBeside(type, point, this.outward(isHigh), 8, color, 0.65)
  }

  private renderHLLine(pivot: SmcPivot | null, name: `${'Strong' | 'Weak'} ${'High' | 'Low'}`): void {
    // Only a pivot after the last visible bar is skipped. One before the view still matters,
    // because its line runs on to the right edge.
    if (!pivot || pivot.index > this.view[1]) return
    const { x, y } = this.at(pivot.index, pivot.price)
    // The name is the label and also selects the style: its first word sets the weight of the
    // line, its last word the colour.
    const isStrong = name.startsWith('Strong')
    const stroke = this.colorOf(name.endsWith('Low'))
    const paint = isStrong ? { stroke, alpha: 0.5, width: 1.5 } : { stroke, alpha: 0.22, dash: DASHED }
    this.level(Math.max(0, x), this.plotRight, y, paint)
    this.labelAtEdge(name, y, stroke, isStrong ? 0.85 : 0.55, isStrong ? 600 : 500)
  }

  /** Returns the rectangle, unless it is too low or starts beyond the plot. */
  private area(start: Point, end: Point, color: string, { radius, fillAlpha, edge, bar }: AreaLook): Rect | undefined {
    const rect = rectBetween(start, end)
    // The negated test also rejects a height of NaN.
    if (start.x >= this.plotRight || !(rect.height >= 1)) return undefined
    this.box(rect, radius, { fill: colorWithAlpha(color, AREA_TINT), alpha: fillAlpha }, this.fills)
    // The lines start after the rounded corner, by the length of the radius, and run straight to
    // the right end.
    for (const y of [start.y, end.y]) this.level(rect.x + radius, end.x, y, { stroke: color, ...edge })
    this.box({ ...rect, width: bar.width }, 0, { fill: color, alpha: bar.alpha }, this.fills)
    return rect
  }

  private labelBeside(name: SmcLabel, anchor: Point, side: Side, gap: number, color: string, alpha: number): void {
    const text = this.label(name)
    this.drawPillLabel(this.placeBeside(anchor, side, gap, this.pillSize(text)), text, color, alpha)
  }

  private labelAtEdge(name: SmcLabel, y: number, color: string, alpha: number, weight?: 500 | 600): void {
    // A level whose price is scrolled out of the plot gets no label. The negation also catches a y
    // of NaN.
    if (!(y >= this.plot.y && y <= this.plot.y + this.plot.height)) return
    const text = this.label(name)
    const { width, height } = this.pillSize(text)
    // Right-aligned: with the plot's right edge at 800 and a pill 50 wide, x is 744. The board may
    // move it from there.
    const box = this.board.takeNear({ x: this.plotRight - EDGE_INSET_PX - width, y: y - height / 2, width, height })
    this.drawPillLabel(box, text, color, alpha, weight)
  }

  /** White text needs a solid ground on a light chart. */
  private drawPillLabel(box: Rect | undefined, text: string, fill: string, alpha: number, weight?: 500 | 600): void {
    // On a light chart an internal break's label goes from 0.55 to 0.8, while one that is already
    // at 0.85 keeps its opacity.
    this.pill(
      box,
      text,
      { fill, alpha: this.context.theme.name === 'dark' ? alpha : Math.max(alpha, 0.8) },
      '#fff',
      weight,
    )
  }

  private label(name: SmcLabel): string {
    return this.context.smcParams.useChineseLabels ? t(SMC_LABEL_KEYS[name]) : name
  }

  private colorOf(isBullish: boolean): string {
    return this.context.theme.colors[isBullish ? 'bullish' : 'bearish']
  }
}
