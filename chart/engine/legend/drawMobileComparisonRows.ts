/*
 * Lays out the comparisons that are not hidden, then draws them. Each becomes a dot, a name and a
 * change, appended to the last row until the next entry would pass maxX and a new row opens.
 * Drawing waits for the whole layout because a row's background reaches as far as its finished
 * text.
 */
import { withRealMinus } from '#packages/core/numbers/decimals.ts'
import { formatPercentLabel, percentSign } from '#app/i18n/numbers/percent.ts'
import type { ComparisonSeries } from '#chart/engine/bars/comparisons.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import { drawPill, LEGEND, legendRow, type LegendRow } from './legendRow.ts'
import { comparisonChangeAt } from './readouts/barReadouts.ts'
import { fitTextToWidth, TextLine, type TextPiece } from './TextLine.ts'

interface ComparisonRow {
  place: LegendRow
  line: TextLine
  dots: { x: number; color: string }[]
}

/**
 * Draws name and change of each comparison, wrapped below the legend, and returns the number of rows. On the desktop the
 * page shows them.
 */
export function drawMobileComparisonRows(context: PassContext, index: number): number {
  const { dot, gap } = LEGEND.comparison
  const rows: ComparisonRow[] = []
  for (const series of context.comparisonSeries) {
    if (series.hidden) continue
    const [name, change] = piecesOf(context, series, index)
    let row = rows.at(-1)
    // An existing row already holds an entry, so the test counts itemGap as well: 5 + 6 + 4 = 15
    // px before the name in phone sizes. A new row takes its first entry without this test,
    // however wide.
    if (!row || row.line.x + row.place.itemGap + dot + gap + row.line.widthOf(name, change) > row.place.maxX) {
      // Position 0 is the row of prices, so the first comparison row takes position 1, 25 px
      // lower.
      const place = legendRow(context, rows.length + 1)
      rows.push((row = { place, line: new TextLine(context.ctx, place.x0, Infinity), dots: [] }))
    }
    const lead = row.dots.length > 0 ? row.place.itemGap : 0
    // This must come before add, which moves line.x past the new text.
    row.dots.push({ x: row.line.x + lead + dot / 2, color: series.color })
    row.line.add({ ...name, gap: lead + dot + gap }, change)
  }
  for (const row of rows) drawRow(context, row)
  return rows.length
}

function piecesOf(
  { ctx, viewport, theme }: PassContext,
  series: ComparisonSeries,
  index: number,
): [TextPiece, TextPiece] {
  const { text, textSecondary, bullish, bearish } = theme.colors
  // The anchor is looked up with the visible range, so scrolling can alter the change. It is null
  // without a finite close or an anchor.
  const { changePct } = comparisonChangeAt(viewport.getVisibleRange(), series.aligned, index)
  const sign = percentSign(changePct)
  const font = canvasFont(12, 500)
  return [
    { text: fitTextToWidth(ctx, series.symbol.trim(), LEGEND.comparison.maxNameWidth, font), font, color: text },
    {
      text: withRealMinus(formatPercentLabel(changePct)),
      font: canvasFont(12, 600),
      color: sign === 0 ? textSecondary : sign > 0 ? bullish : bearish,
      gap: LEGEND.comparison.gap,
      ticks: true,
    },
  ]
}

function drawRow(context: PassContext, { place, line, dots }: ComparisonRow): void {
  const { ctx } = context
  // The background goes first, or it would tint the dots and the text.
  drawPill(context, place, line.x)
  for (const { x, color } of dots) {
    ctx.beginPath()
    ctx.arc(x, place.centerY, LEGEND.comparison.dot / 2, 0, 2 * Math.PI)
    ctx.fillStyle = color
    ctx.fill()
  }
  line.draw(place.centerY)
}
