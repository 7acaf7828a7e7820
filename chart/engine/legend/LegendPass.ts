import { RenderPass } from '#chart/engine/frames/RenderPass.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import { withAlpha } from '#packages/core/theme/colorText.ts'
import { drawMobileComparisonRows } from './drawMobileComparisonRows.ts'
import { legendItems, type LegendItem } from './legendItems.ts'
import { drawPill, LEGEND, legendAlphas, legendRow, type LegendRow } from './legendRow.ts'
import { getReadoutIndex } from './readouts/barReadouts.ts'
import { TextLine, type TextPiece } from './TextLine.ts'

/**
 * Draws the line at the top left with the prices of the bar under the pointer, or of the latest bar. The line never
 * wraps.
 */
export class LegendPass extends RenderPass {
  /** The rows that the comparisons took in the last frame. */
  comparisonRowCount = 0

  drawLegend(): void {
    const { context } = this
    this.comparisonRowCount = 0
    const index = getReadoutIndex(context)
    if (index < 0) return
    const row = legendRow(context, 0)
    const line = new TextLine(context.ctx, row.x0, row.maxX)
    const items = legendItems(context, index)
    // On a narrow chart the close matters more than the open.
    if (!this.quotesFit(items, line, row)) items.shift()

    const separators = this.layOut(items, line, row)
    drawPill(context, row, line.x)
    this.drawSeparators(separators, row)
    line.draw(row.centerY)
    if (context.mobile) this.comparisonRowCount = drawMobileComparisonRows(context, index)
  }

  private quotesFit(items: LegendItem[], line: TextLine, { x0, maxX, itemGap }: LegendRow): boolean {
    const pieces = items.filter(({ kind }) => kind === 'quote').flatMap((item, k) => this.piecesOf(item, k && itemGap))
    return x0 + line.widthOf(...pieces) <= maxX
  }

  /** Fills the line up to the first item that does not fit, and gives the x of each separator. */
  private layOut(items: LegendItem[], line: TextLine, { itemGap }: LegendRow): number[] {
    const { before, after } = LEGEND.separator
    const separators: number[] = []
    for (const [k, item] of items.entries()) {
      const isNewKind = k > 0 && items[k - 1]!.kind !== item.kind
      const separatorX = line.x + itemGap + before
      if (!line.add(...this.piecesOf(item, isNewKind ? itemGap + before + after : k && itemGap))) break
      if (isNewKind) separators.push(separatorX)
    }
    return separators
  }

  private piecesOf({ label, value, color, kind }: LegendItem, gap: number): TextPiece[] {
    const { textSecondary, textTertiary } = this.context.theme.colors
    const weight = kind === 'quote' || kind === 'change' ? 600 : 500
    return [
      { text: label, font: canvasFont(12, 500), color: kind === 'quote' ? textSecondary : textTertiary, gap },
      { text: value, font: canvasFont(12, weight), color, gap: label ? LEGEND.labelGap : 0, ticks: true },
    ]
  }

  private drawSeparators(separators: number[], { centerY }: LegendRow): void {
    const { ctx, theme } = this.context
    const { height } = LEGEND.separator
    ctx.fillStyle = withAlpha(theme.colors.textTertiary, legendAlphas(theme).separator)
    for (const x of separators) ctx.fillRect(Math.round(x), Math.round(centerY - height / 2), 1, height)
  }
}
