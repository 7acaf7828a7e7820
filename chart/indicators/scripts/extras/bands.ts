// Backgrounds, the fills between two series, and horizontal lines.
import { formatPrice } from '#chart/engine/context/priceFormat.ts'
import { measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import { overlaps, type Rect } from '#chart/engine/frames/Surface.ts'
import { withinReach } from '#chart/engine/series/primitives/barGeometry.ts'
import { forEachRun, inkOf, type Pane } from '#chart/indicators/scripts/Pane.ts'
import { drawLabelBox } from '#chart/indicators/strokes/drawLabelBox.ts'
import { valueAt } from '#chart/indicators/strokes/seriesValues.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { PineLineStyle } from '#packages/core/scripts/pineOutputs.ts'
import type { ScriptHline } from '#packages/core/scripts/ScriptOutputBatch.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import { colorWithAlpha, parseRgba, withAlpha } from '#packages/core/theme/colorText.ts'

/** No background is stronger, so that the candles stay the strongest thing. */
const MAX_BACKGROUND_OPACITY = 0.04
const HLINE_DASHES: Record<PineLineStyle, number[]> = { solid: [], dashed: [6, 3], dotted: [2, 2] }
/** What the script engine calls a line that the script has not named. */
const UNNAMED_HLINE = 'HLine'
const TAG_HEIGHT = 16

type Edge = (index: number) => number

export function drawScriptBgcolors(pane: Pane): void {
  const { ctx, plot } = pane
  const paint = (first: number, last: number, color: string) => {
    const ink = inkOf(pane, color, 'fill')
    if (!ink) return
    ctx.globalAlpha = Math.min(parseRgba(ink)?.a ?? 1, MAX_BACKGROUND_OPACITY)
    ctx.fillStyle = withAlpha(ink, 1)
    const left = slotEdge(pane, first)
    ctx.fillRect(left, plot.y, slotEdge(pane, last + 1) - left, plot.height)
  }
  for (const { colors } of pane.bgcolors) forEachRun(pane, (index) => colors[index], paint)
}

/** A fill of one colour is a band, broken where a value is missing. One whose colour changes is drawn bar by bar. */
export function drawScriptFills(pane: Pane): void {
  const { ctx, xOf } = pane
  for (const fill of pane.fills) {
    const [one, other] = [edgeOf(pane, fill.plot1Id), edgeOf(pane, fill.plot2Id)]
    if (!one || !other) continue
    const colorAt = (index: number) =>
      Number.isNaN(one(index) + other(index)) ? null : (fill.colors?.[index] ?? fill.color)
    const yOf = (edge: Edge, index: number) => withinReach(pane.yOf(edge(index)))

    forEachRun(pane, colorAt, (first, last, color) => {
      const ink = inkOf(pane, color, 'fill')
      if (!ink) return
      ctx.fillStyle = colorWithAlpha(ink, normalizeFillOpacity(fill.opacity))
      ctx.beginPath()
      if (fill.colors) {
        for (let index = first; index <= last; index++) {
          const [left, y] = [slotEdge(pane, index), yOf(one, index)]
          ctx.rect(left, y, slotEdge(pane, index + 1) - left, yOf(other, index) - y)
        }
      } else {
        for (let index = first; index <= last; index++) ctx.lineTo(xOf(index), yOf(one, index))
        for (let index = last; index >= first; index--) ctx.lineTo(xOf(index), yOf(other, index))
      }
      ctx.fill()
    })
  }
}

/** A value above 1 is a percentage. */
export function normalizeFillOpacity(opacity: number): number {
  return clamp(opacity > 1 ? opacity / 100 : opacity, 0, 1)
}

export function drawScriptHlines(pane: Pane): void {
  const { ctx, plot, metrics } = pane
  const tags: Rect[] = []
  for (const line of pane.hlines) {
    const ink = inkOf(pane, line.color, 'line')
    const { cssWidth, deviceWidth } = metrics.lineWidth(line.linewidth)
    const y = metrics.lineY(pane.yOf(line.price), deviceWidth)
    if (!ink || !(y >= plot.y && y <= plot.y + plot.height)) continue
    ctx.strokeStyle = ink
    ctx.lineWidth = cssWidth
    ctx.setLineDash(HLINE_DASHES[line.linestyle])
    ctx.beginPath()
    ctx.moveTo(plot.x, y)
    ctx.lineTo(plot.x + plot.width, y)
    ctx.stroke()
    drawHlineTag(pane, line, y, tags)
  }
}

/** The tag stands on its line, or hangs below one at the pane's top. One that would cover a tag in `drawn` is left out. */
function drawHlineTag(pane: Pane, { title, price, color }: ScriptHline, y: number, drawn: Rect[]): void {
  const { ctx, plot, context } = pane
  const priceText = pane.isMain ? formatPrice(context, price) : String(Number(price.toPrecision(6)))
  const text = title && title !== UNNAMED_HLINE ? title : priceText
  const font = canvasFont(12)
  const width = measureTextInFont(ctx, font, text) + 10
  const top = y - 2 - TAG_HEIGHT < plot.y - 2 ? y + 2 : y - 2 - TAG_HEIGHT
  const box = { x: plot.x + plot.width - 4 - width, y: top, width, height: TAG_HEIGHT }
  if (drawn.some((other) => overlaps(box, other))) return
  drawn.push(box)
  ctx.font = font
  drawLabelBox(ctx, box, text, {
    fontSizePx: 12,
    radiusPx: 3,
    fill: colorWithAlpha(inkOf(pane, color, 'fill')!, 0.18),
    textColor: colorWithAlpha(inkOf(pane, color, 'text')!, 0.9),
  })
}

/** The values of the plot or the horizontal line of this pane that has the id. */
function edgeOf({ plots, hlines, context }: Pane, id: string): Edge | undefined {
  const values = plots.find((plot) => plot.id === id)?.values
  if (values) return (index) => valueAt(values, index)
  const price = hlines.find((line) => line.id === id)?.price
  const barCount = context.viewport.getAllCandles().length
  return price === undefined ? undefined : (index) => (index < barCount ? price : NaN)
}

/** The left edge of a bar's slot, on a device pixel, so that neighbours neither overlap nor leave a gap. */
function slotEdge({ metrics, xOf, stepPx }: Pane, index: number): number {
  return metrics.edgeX(xOf(index) - stepPx / 2)
}
