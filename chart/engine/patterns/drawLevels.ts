/*
 * Draws the price levels of a selected structure as short horizontal lines, each with a translated
 * name and a formatted price to its right. Lines are stroked at once, while texts wait in the
 * label board for a place and are drawn later. A level outside the plot is left out.
 */
import { t } from '#app/i18n/i18n.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { formatPrice } from '#chart/engine/context/priceFormat.ts'
import { measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import { drawText, LABEL } from '#chart/engine/marks/labels/drawLabels.ts'
import type { LabelBoard } from '#chart/engine/marks/labels/LabelBoard.ts'
import { beginHairline } from '#chart/engine/series/primitives/beginHairline.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'

/**
 * Counted in bars, so the length in pixels follows the zoom: a line from bar 40 ends at the x of
 * bar 52.
 */
const LENGTH_BARS = 12
/** The lengths of a level's text, in CSS px. */
const TEXT = { gap: 3, lift: 1, height: 12 }

/** A price that the selected structure points to. */
export interface Level {
  nameKey: string
  price: number
  color: string
  dash: readonly number[]
}

/** Draws short lines from a bar to the right, each with its name and price. */
export function drawLevels(
  context: PassContext,
  labels: LabelBoard,
  fromIndex: number,
  levels: readonly Level[],
): void {
  const { ctx, viewport, theme } = context
  const { plot } = labels
  const [left, right] = [viewport.indexToX(fromIndex), viewport.indexToX(fromIndex + LENGTH_BARS)]
  if (right < plot.x || left > plot.x + plot.width) return
  const font = canvasFont(LABEL.fontSize)
  for (const { nameKey, price, color, dash } of levels) {
    const y = viewport.priceToY(price)
    // Written as a negation so that a NaN y is skipped too.
    if (!(y >= plot.y && y <= plot.y + plot.height)) continue
    ctx.strokeStyle = color
    beginHairline(ctx, { dash }).horizontal(y, left, right)
    ctx.stroke()

    const text = `${t(nameKey)} ${formatPrice(context, price)}`
    const width = measureTextInFont(ctx, font, text)
    // The text sits just above the line: at y 100 its box spans 87 to 99. Without a free box, the
    // line stays unnamed.
    const box = labels.takeNear({ x: right + TEXT.gap, y: y - TEXT.lift - TEXT.height, width, height: TEXT.height })
    if (!box) continue
    labels.drawLater(() => {
      ctx.globalAlpha = 1
      drawText(ctx, text, box.x, box.y + box.height / 2, { font, color, halo: theme.colors.background })
    })
  }
}
