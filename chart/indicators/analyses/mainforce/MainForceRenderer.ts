/*
 * Draws each visible phase of the main force analysis as a tinted price band with a labelled pill,
 * and adds a disclaimer if the plot is high enough. Bar indexes and prices become a rectangle
 * first, which then serves the hit area, the fills, the edge lines and the pill. Colours come from
 * the theme's look, and their opacity is scaled by the zone's confidence. The note and the pills
 * share one board that hands out room for labels.
 */
import { t } from '#app/i18n/i18n.ts'
import { formatPrice } from '#chart/engine/context/priceFormat.ts'
import { contains } from '#chart/engine/frames/Surface.ts'
import { AnalysisLayout, MIN_PLOT_HEIGHT_FOR_NOTES } from '#chart/indicators/analyses/AnalysisLayout.ts'
import { rectBetween } from '#chart/indicators/analyses/shapes.ts'
import { headedLines } from '#chart/indicators/analyses/tooltip.ts'
import {
  buildMainForceDetails,
  MAIN_FORCE_ACTION_KEYS,
  type MainForceAction,
  type MainForceResult,
  type MainForceZone,
} from '#packages/core/analysis/MainForceResult.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'

/** A phase is no direction, so none has a price colour. All are light enough for dark text. */
const MAIN_FORCE_ACTION_COLORS_DARK: Record<MainForceAction, string> = {
  accumulation: '#8fb7ec',
  probe: '#6fc0d6',
  shakeout: '#b4b9c4',
  rally: '#d6a245',
  distribution: '#d097d8',
}

/** All are dark enough for white text. */
const MAIN_FORCE_ACTION_COLORS_LIGHT: Record<MainForceAction, string> = {
  accumulation: '#265e9f',
  probe: '#0b6580',
  shakeout: '#555c69',
  rally: '#855800',
  distribution: '#8f3a9c',
}

/**
 * Factors for every opacity of a zone, so that a less certain one looks fainter. In the dark look
 * a low confidence turns the pill's 0.8 into 0.6.
 */
const MAIN_FORCE_CONFIDENCE_WEIGHTS = { high: 1, medium: 0.88, low: 0.75 }

/** From the plot's bottom to the top of the note. The product's watermark stands below it. */
const DISCLAIMER_RISE_PX = 58

/**
 * Keyed by the theme's name. `fill`, `edge`, `bar` and `pill` are opacities before the confidence
 * factor; the two widths are CSS px.
 */
const LOOKS = {
  dark: {
    colors: MAIN_FORCE_ACTION_COLORS_DARK,
    fill: 0.13,
    edge: 0.19,
    edgeWidth: 0.5,
    bar: 0.75,
    barWidth: 2.5,
    pill: 0.8,
    text: 'rgba(20,20,30,0.95)',
  },
  light: {
    colors: MAIN_FORCE_ACTION_COLORS_LIGHT,
    fill: 0.09,
    edge: 0.275,
    edgeWidth: 1,
    bar: 0.85,
    barWidth: 3,
    pill: 0.92,
    text: '#fff',
  },
}

/** The zones of a large operator's phases, and the note that they are an estimate. */
export class MainForceRenderer extends AnalysisLayout<MainForceResult> {
  render({ zones }: MainForceResult): this {
    // The note comes before the zones, so it asks the board for room ahead of their pills.
    if (this.plot.height >= MIN_PLOT_HEIGHT_FOR_NOTES) this.renderDisclaimer()
    for (const zone of this.visible(zones, ({ startIndex, endIndex }) => [startIndex, endIndex])) this.renderZone(zone)
    return this
  }

  private renderZone(zone: MainForceZone): void {
    const { context } = this
    const rect = rectBetween(this.at(zone.startIndex, zone.highPrice), this.at(zone.endIndex, zone.lowPrice))
    // Registered before the height check below, so a zone too flat to be painted still has its hit
    // area. The texts are built only when the tooltip is asked for.
    this.hitAreas.push({
      costAt: (pointer) => (contains(rect, pointer) ? 0 : Infinity),
      tooltip: () => headedLines(buildMainForceDetails(zone, t, (price) => formatPrice(context, price))),
    })
    // Written as a negation so that a height of NaN, for which every comparison is false, also
    // stops here.
    if (!(rect.height >= 1)) return

    const look = LOOKS[context.theme.name]
    const [color, weight] = [look.colors[zone.action], MAIN_FORCE_CONFIDENCE_WEIGHTS[zone.confidence]]
    const edge = { stroke: color, alpha: look.edge * weight, width: look.edgeWidth }
    this.box(rect, 4, { fill: color, alpha: look.fill * weight }, this.fills)
    // The same rectangle narrowed to a strip, which marks the zone's left edge. It goes into
    // `fills` after the tint and shares its left side.
    this.box({ ...rect, width: look.barWidth }, 0, { fill: color, alpha: look.bar * weight }, this.fills)
    for (const y of [rect.y, rect.y + rect.height]) this.level(rect.x, rect.x + rect.width, y, edge)

    const text = `${t(MAIN_FORCE_ACTION_KEYS[zone.action])} ${zone.score}`
    const box = this.board.takeNear({ x: rect.x + 6, y: rect.y + 5, ...this.pillSize(text) })
    this.pill(box, text, { fill: color, alpha: look.pill * weight }, look.text)
  }

  private renderDisclaimer(): void {
    const { plot } = this
    const { backgroundTertiary, textSecondary } = this.context.theme.colors
    // One font both measures and writes the text, otherwise the box would not match its width.
    const [text, font] = [t('indicatorsUi.mainforce.disclaimer'), canvasFont(10)]
    const box = this.board.takeNear({
      x: plot.x + 6,
      y: plot.y + plot.height - DISCLAIMER_RISE_PX,
      width: this.widthOf(text, font) + 10,
      height: 20,
    })
    // Without free room the note is left out.
    if (!box) return
    this.box(box, 3, { fill: backgroundTertiary, alpha: 0.85 }, this.labels)
    this.write(box, text, { font, color: textSecondary })
  }
}
