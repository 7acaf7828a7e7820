import type { KagiSegment } from '#chart/engine/series/kagi/buildKagiSegments.ts'
import { withinReach } from '#chart/engine/series/primitives/withinReach.ts'
import { strokeLine } from '#chart/engine/series/rules/lines/polyline.ts'
import type { SeriesDrawContext } from '#chart/engine/series/rules/SeriesDrawContext.ts'
import type { VisibleBars } from '#chart/engine/series/VisibleBars.ts'
import { PROVISIONAL_ALPHA } from './provisional.ts'

const WIDTH_PX = { breakthrough: 2.2, ordinary: 1.1 }

/** Each segment is an elbow: level from the bar where it started to the bar where it ended, then up or down. */
export function drawKagi(context: SeriesDrawContext, bars: VisibleBars): void {
  const segments = context.caches.kagiSegments(bars.first, bars.first + bars.length - 1)
  context.ctx.lineCap = 'round'
  const byLook = new Map<number, KagiSegment[]>()
  for (const segment of segments) {
    const alike = byLook.get(lookOf(segment))
    if (alike) alike.push(segment)
    else byLook.set(lookOf(segment), [segment])
  }
  for (const alike of byLook.values()) strokeElbows(context, alike)
}

function lookOf({ direction, breakthrough, provisional }: KagiSegment): number {
  return direction * (1 + Number(breakthrough) + 2 * Number(provisional))
}

/** All in the look of the first. */
function strokeElbows({ ctx, metrics, viewport, style }: SeriesDrawContext, segments: readonly KagiSegment[]): void {
  const { direction, breakthrough, provisional } = segments[0]!
  const widthPx = breakthrough ? WIDTH_PX.breakthrough : WIDTH_PX.ordinary
  const { deviceWidth } = metrics.lineWidth(widthPx)
  const xOf = (index: number) => metrics.lineX(withinReach(viewport.indexToX(index)), deviceWidth)
  const yOf = (price: number) => metrics.lineY(withinReach(viewport.priceToY(price)), deviceWidth)
  ctx.beginPath()
  for (const { startIndex, endIndex, fromPrice, toPrice } of segments) {
    const cornerX = xOf(endIndex)
    const cornerY = yOf(fromPrice)
    ctx.moveTo(xOf(startIndex), cornerY)
    ctx.lineTo(cornerX, cornerY)
    ctx.lineTo(cornerX, yOf(toPrice))
  }
  ctx.globalAlpha = provisional ? PROVISIONAL_ALPHA : 1
  strokeLine(ctx, direction === 1 ? style.bullishColor : style.bearishColor, widthPx)
}
