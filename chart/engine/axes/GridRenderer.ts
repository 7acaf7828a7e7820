/*
 * Computes one set of price ticks and one of time ticks in a render and takes both grid lines and
 * labels from them, so a label stands on its line unless the vertical lines follow an interval of
 * their own. Lines are drawn first, then the price labels, the time labels and the scale badge.
 * The boxes of the labels stay in two fields until the next render, or until labels drawn
 * elsewhere replace them.
 */
import { isLightTheme } from '#chart/engine/color/themeColors.ts'
import { timeAxisHeight } from '#chart/engine/frames/layout/panelSizes.ts'
import { KeptImage } from '#chart/engine/frames/KeptImage.ts'
import { RenderPass } from '#chart/engine/frames/RenderPass.ts'
import { percentBaseOf, timeAxisMarksOf } from '#chart/engine/series/derived/derivedAxis.ts'
import { withAlpha } from '#packages/core/theme/colorText.ts'
import { AXIS_LABEL_HALF_HEIGHT, axisFont, FIGURE_DROP_PX, type AxisLabel } from './AxisLabel.ts'
import { GridLineImage } from './GridLineImage.ts'
import { verticalGridLines } from './gridLines.ts'
import { generatePriceTicks, getPriceTickCount, type PriceTickSet } from './price/generatePriceTicks.ts'
import { layoutPriceLabels } from './price/priceLabels.ts'
import { drawScaleBadge, showsScaleBadge } from './price/scaleBadge.ts'
import { computeTimeTicks } from './time/computeTimeTicks.ts'
import type { TimeTick } from './time/TimeTick.ts'

const TIME_LABEL_INSET_PX = 5
const TEXT_ALPHA = { light: 0.96, dark: 0.94 }

/**
 * Draws the grid of the price pane and the labels of both axes. It remembers where the labels stand, so that the price
 * badge and the crosshair can blank those that they would cover.
 */
export class GridRenderer extends RenderPass {
  private readonly horizontalLine = new GridLineImage('horizontal')
  private readonly verticalLine = new GridLineImage('vertical')
  private readonly scaleBadge = new KeptImage()
  private priceLabels: readonly AxisLabel[] = []
  private timeLabels: readonly AxisLabel[] = []

  render(): void {
    const { context } = this
    const { ctx, viewport, theme, showGrid, showLabels } = context
    // Cleared before any return, so that an empty chart or hidden labels leave no old boxes behind
    // for callers of the getters.
    this.priceLabels = this.timeLabels = []
    if (!(showGrid || showLabels) || viewport.getAllCandles().length === 0) return

    const marks = timeAxisMarksOf(context)
    const priceTicks = this.computePriceTicks()
    const timeTicks = computeTimeTicks(context, marks)
    if (showGrid) {
      const ys = priceTicks.prices.map((price) => viewport.priceToY(price))
      this.horizontalLine.renderGridLines(context, ys)
      this.verticalLine.renderGridLines(context, verticalGridLines(context, timeTicks, marks))
    }
    if (!showLabels) return
    // Both axes use this colour. The badge sets its own fill style, so it has to come after them.
    ctx.fillStyle = withAlpha(theme.colors.textSecondary, TEXT_ALPHA[isLightTheme(theme) ? 'light' : 'dark'])
    this.renderPriceAxis(priceTicks)
    this.renderTimeAxis(timeTicks)
    if (showsScaleBadge(context)) drawScaleBadge(context, this.scaleBadge)
  }

  /** Returns the labels as they were last drawn. */
  getPriceAxisLabels(): readonly AxisLabel[] {
    return this.priceLabels
  }

  getTimeAxisLabels(): readonly AxisLabel[] {
    return this.timeLabels
  }

  /** Stores the labels that a render worker has drawn on this renderer's behalf. */
  adoptLabels(priceLabels: readonly AxisLabel[], timeLabels: readonly AxisLabel[]): void {
    this.priceLabels = priceLabels
    this.timeLabels = timeLabels
  }

  /**
   * Without a percent base the ticks fall back to even price steps. Off the percent scale, two
   * price decimals give a least step of 0.01, which keeps neighbouring labels from rounding to the
   * same text.
   */
  private computePriceTicks(): PriceTickSet {
    const { viewport, priceDecimals } = this.context
    const { minPrice, maxPrice } = viewport.getRange()
    const scaleType = viewport.getScaleType()
    return generatePriceTicks({
      minPrice,
      maxPrice,
      scaleType,
      targetCount: getPriceTickCount(viewport.getChartHeight()),
      percentBase: scaleType === 'percent' ? percentBaseOf(this.context) : null,
      minStep: 10 ** -priceDecimals,
    })
  }

  private renderPriceAxis(ticks: PriceTickSet): void {
    const { context } = this
    const { ctx } = context
    ctx.font = axisFont()
    ctx.textAlign = 'right'
    ctx.textBaseline = 'middle'
    this.priceLabels = layoutPriceLabels(context, ticks)
    // A box holds its top left corner, while the text is drawn from its right edge and middle. A
    // box with y 94 and height 12 puts the text at 100.75.
    for (const { text, x, y, width, height } of this.priceLabels)
      ctx.fillText(text, x + width, y + height / 2 + FIGURE_DROP_PX)
  }

  private renderTimeAxis(ticks: readonly TimeTick[]): void {
    const { ctx, viewport, mobile } = this.context
    const y = Math.round(viewport.getConfig().height - timeAxisHeight(mobile) + TIME_LABEL_INSET_PX)
    ctx.textAlign = 'center'
    ctx.textBaseline = 'top'
    // Two passes by weight set the font twice instead of once per label.
    for (const strong of [false, true]) {
      ctx.font = axisFont({ strong })
      for (const tick of ticks) if (tick.strong === strong) ctx.fillText(tick.text, tick.x, y)
    }
    const height = 2 * AXIS_LABEL_HALF_HEIGHT
    // Ticks hold the centre of a label and boxes its left edge: a tick at 100 with a width of 30
    // gives an x of 85.
    this.timeLabels = ticks.map(({ text, x, width }) => ({ text, x: x - width / 2, y, width, height }))
  }
}
