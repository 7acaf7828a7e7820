// The tags that drawings put on the price axis and the time axis. All lengths are CSS px.
import type { DrawingObject } from '#chart/drawings/model/DrawingObject.ts'
import type { AxisLabelLayout, DrawingScene } from '#chart/drawings/model/DrawingScene.ts'
import { coverOf, crowds } from '#chart/engine/axes/AxisLabel.ts'
import { barTimeText } from '#chart/engine/axes/time/barTimeText.ts'
import { asZeros, measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import type { Rect, Surface } from '#chart/engine/frames/Surface.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { drawingFont, formatDrawingPrice } from './drawingTexts.ts'
import { fillBox } from './labelBoxes.ts'

const TAG = { fontSize: 11, height: 20, inset: 7, radius: 4, edgeGap: 4, obstacleGap: 2 }

/** The tag keeps clear of the last price and of the tags painted before it. */
export function drawAxisPriceTag(ctx: Surface, drawing: DrawingObject, price: number): void {
  const { scene } = drawing
  const layout = scene.getAxisLabelLayout()
  if (!layout || !scene.viewport) return
  const obstacles = [...layout.obstacles, ...scene.axisTags]
  const top = findAxisTagTop(scene.priceToY(price), TAG.height, { ...layout, obstacles })
  if (top === null) return
  scene.axisTags.push({ top, bottom: top + TAG.height })
  const text = formatDrawingPrice(scene, price)
  const right = scene.viewport.getConfig().width - TAG.edgeGap
  drawTag(ctx, drawing, text, top, (width) => Math.max(TAG.edgeGap, right - width))
}

export function drawAxisDateTag(ctx: Surface, drawing: DrawingObject, { time, x }: { time: number; x: number }): void {
  const { viewport, plot, chart } = drawing.scene
  if (!viewport || !(x >= plot.x && x <= plot.x + plot.width)) return
  const { currentMarket, currentSymbolCode, currentTimeframe, trainingBlind } = chart
  // The line may be from another timeframe, and stands at the bar that holds its time.
  const barTime = viewport.indexToTime(viewport.timeToIndex(time))
  const text = barTimeText({ viewport, currentMarket, currentSymbolCode, currentTimeframe, trainingBlind }, barTime)
  const canvas = viewport.getConfig()
  drawTag(ctx, drawing, text.replaceAll('-', '/'), canvas.height - TAG.edgeGap - TAG.height, (width) =>
    Math.max(TAG.edgeGap, Math.min(x - width / 2, canvas.width - width - TAG.edgeGap)),
  )
}

/** Returns the free top nearest to `y`, the wanted one when none is free, and null for a `y` outside the pane. */
export function findAxisTagTop(y: number, height: number, { top, bottom, obstacles }: AxisLabelLayout): number | null {
  if (!(y >= top && y <= bottom) || bottom - top < height) return null
  const gap = TAG.obstacleGap
  const isFree = (at: number) =>
    at >= top && at <= bottom - height && !obstacles.some((o) => at < o.bottom + gap && at + height > o.top - gap)
  const wanted = clamp(y - height / 2, top, bottom - height)
  if (isFree(wanted)) return wanted
  const places = obstacles.flatMap((obstacle) => [obstacle.top - gap - height, obstacle.bottom + gap])
  return places.sort((a, b) => Math.abs(a - wanted) - Math.abs(b - wanted)).find(isFree) ?? wanted
}

function drawTag(ctx: Surface, drawing: DrawingObject, text: string, top: number, leftFor: (width: number) => number) {
  const font = drawingFont(TAG.fontSize, 500)
  const width = Math.ceil(measureTextInFont(ctx, font, asZeros(text)) + 2 * TAG.inset)
  const box = { x: drawing.alignToPixel(leftFor(width)), y: drawing.alignToPixel(top), width, height: TAG.height }
  blankTouchedLabels(ctx, drawing.scene, box)
  fillBox(ctx, box, drawing.scene.colors.panelBg, TAG.radius)
  ctx.fillStyle = ctx.strokeStyle = drawing.resolveColor(drawing.style.lineColor)
  ctx.lineWidth = 1
  ctx.stroke()
  ctx.font = font
  ctx.textAlign = 'center'
  ctx.textBaseline = 'middle'
  ctx.fillText(text, box.x + width / 2, box.y + TAG.height / 2 + 0.5)
}

/** The cover goes beneath what the layer already holds, or it would cut into a neighbouring tag. */
function blankTouchedLabels(ctx: Surface, { chart }: DrawingScene, tag: Rect): void {
  ctx.globalCompositeOperation = 'destination-over'
  ctx.fillStyle = chart.theme.colors.background
  for (const label of chart.drawingLayer?.getShownAxisLabels() ?? []) {
    if (!crowds(label, tag)) continue
    const { x, y, width, height } = coverOf(label)
    ctx.fillRect(x, y, width, height)
  }
  ctx.globalCompositeOperation = 'source-over'
}
