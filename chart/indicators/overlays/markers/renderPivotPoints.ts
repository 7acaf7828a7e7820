/*
 * Draws horizontal pivot levels across the plot and a label for each at the left edge. The first
 * pass reads one price per level, strokes its line and records where it lies; only then does
 * `drawLabels` place the labels, because spacing them needs all positions at once. Lines stay at
 * their true price while labels may shift.
 */
import { GREEN, RED, visibleOnTheme } from '#chart/engine/color/indicatorColors.ts'
import { measureTextCached } from '#chart/engine/frames/measureTextCached.ts'
import { crispLineMetrics } from '#chart/engine/series/primitives/crispLineMetrics.ts'
import type { Overlay } from '#chart/indicators/overlays/Overlay.ts'
import type { PricePane } from '#chart/indicators/overlays/PricePane.ts'
import { drawLabelBox } from '#chart/indicators/strokes/drawLabelBox.ts'
import { lastValueIn } from '#chart/indicators/strokes/seriesValues.ts'
import { layoutValueTags, VALUE_TAG_HEIGHT } from '#chart/indicators/value-tags/layoutValueTags.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import { withAlpha } from '#packages/core/theme/colorText.ts'

/**
 * The names are the keys into the overlay's values and, in capitals, the start of the label. Their
 * order is also the drawing order.
 */
const LEVELS = [
  { name: 'pp', color: '#ff9800', dash: [] },
  { name: 'r1', color: RED, dash: [4, 2] },
  { name: 'r2', color: '#e53935', dash: [4, 2] },
  { name: 'r3', color: '#c62828', dash: [2, 2] },
  { name: 's1', color: GREEN, dash: [4, 2] },
  { name: 's2', color: '#00897b', dash: [4, 2] },
  { name: 's3', color: '#004d40', dash: [2, 2] },
]

const LABEL = { fontSizePx: 11, paddingPx: 10, leftInsetPx: 4, alpha: 0.8 }

interface Level {
  y: number
  text: string
  color: string
}

/** Draws the levels of the last bar in view across the whole plot. The instance's colours and styles are ignored. */
export function renderPivotPoints(pane: PricePane, { values }: Overlay): void {
  const { ctx, plot } = pane
  const metrics = crispLineMetrics(ctx)
  const { cssWidth, deviceWidth } = metrics.lineWidth(1)
  const levels: Level[] = []
  ctx.lineWidth = cssWidth
  for (const { name, color, dash } of LEVELS) {
    // One value stands for the whole view, so the levels change as the chart is scrolled to
    // another last bar.
    const price = lastValueIn(values[name], pane)
    const y = metrics.lineY(pane.yOf(price), deviceWidth)
    // Written as a negation so that NaN, which fails both comparisons, is skipped along with
    // levels outside the plot.
    if (!(y >= plot.y && y <= plot.y + plot.height)) continue
    levels.push({ y, text: `${name.toUpperCase()} ${pane.priceText(price)}`, color })
    // Only the line's colour is adapted to the theme; the label keeps the listed one as its
    // ground, under white text.
    ctx.strokeStyle = visibleOnTheme(color, pane.theme)
    // The dash stays set on the context, so it is set for every level, and the empty array makes
    // `pp` solid.
    ctx.setLineDash(dash)
    ctx.beginPath()
    ctx.moveTo(plot.x, y)
    ctx.lineTo(plot.x + plot.width, y)
    ctx.stroke()
  }
  drawLabels(pane, levels)
}

/** After a narrow bar the levels lie close together; their labels then stack as value tags do. */
function drawLabels({ ctx, plot, legend, theme }: PricePane, levels: readonly Level[]): void {
  // The space for labels starts below the legend, so a level drawn behind the legend has its label
  // pushed down.
  const centres = layoutValueTags(
    levels.map(({ y }) => y),
    { top: legend.y + legend.height, bottom: plot.y + plot.height },
    [],
  )
  const { fontSizePx } = LABEL
  ctx.font = canvasFont(fontSizePx, 500)
  levels.forEach(({ text, color }, k) => {
    const centre = centres[k]
    // A level without a centre loses its label but keeps its line.
    if (typeof centre !== 'number') return
    const width = measureTextCached(ctx, text) + LABEL.paddingPx
    const box = { x: plot.x + LABEL.leftInsetPx, y: centre - VALUE_TAG_HEIGHT / 2, width, height: VALUE_TAG_HEIGHT }
    drawLabelBox(ctx, box, text, {
      fontSizePx,
      radiusPx: VALUE_TAG_HEIGHT / 2,
      ground: theme.colors.background,
      fill: withAlpha(color, LABEL.alpha),
      textColor: '#fff',
    })
  })
}
