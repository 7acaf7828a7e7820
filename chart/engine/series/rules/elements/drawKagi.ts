import type { KagiSegment } from '#chart/engine/series/kagi/buildKagiSegments.ts'
import { withinReach } from '#chart/engine/series/primitives/withinReach.ts'
import type { SeriesDrawContext } from '#chart/engine/series/rules/SeriesDrawContext.ts'
import type { VisibleBars } from '#chart/engine/series/VisibleBars.ts'
import { PROVISIONAL_ALPHA } from './provisional.ts'

const WIDTH_PX = { breakthrough: 2.2, ordinary: 1.1 }

/** Each segment is an elbow: level from the bar where it started to the bar where it ended, then up or down. */
export function drawKagi(context: SeriesDrawContext, bars: VisibleBars): void {
  const { ctx, caches } = context
  const segments = caches.kagiSegments(bars.first, bars.first + bars.length - 1)
  ctx.lineCap = 'round'
  ctx.lineJoin = 'round'
  let drawnLooks = 0
  for (const segment of segments) {
    if (drawnLooks & lookOf(segment)) continue
    drawnLooks |= lookOf(segment)
    strokeElbowsLike(context, segment, segments)
  }
}

/** One bit for each of the eight looks. */
function lookOf({ direction, breakthrough, provisional }: KagiSegment): number {
  return 1 << ((direction === 1 ? 1 : 0) + (breakthrough ? 2 : 0) + (provisional ? 4 : 0))
}

function strokeElbowsLike(context: SeriesDrawContext, model: KagiSegment, segments: readonly KagiSegment[]): void {
  const { ctx, metrics, viewport, style } = context
  const look = lookOf(model)
  const widthPx = model.breakthrough ? WIDTH_PX.breakthrough : WIDTH_PX.ordinary
  const { deviceWidth } = metrics.lineWidth(widthPx)
  ctx.beginPath()
  for (const segment of segments) {
    if (lookOf(segment) !== look) continue
    const fromX = metrics.lineX(withinReach(viewport.indexToX(segment.startIndex)), deviceWidth)
    const toX = metrics.lineX(withinReach(viewport.indexToX(segment.endIndex)), deviceWidth)
    const fromY = metrics.lineY(withinReach(viewport.priceToY(segment.fromPrice)), deviceWidth)
    const toY = metrics.lineY(withinReach(viewport.priceToY(segment.toPrice)), deviceWidth)
    ctx.moveTo(fromX, fromY)
    ctx.lineTo(toX, fromY)
    ctx.lineTo(toX, toY)
  }
  // Only the last segment can be provisional, so nothing is drawn after it.
  if (model.provisional) ctx.globalAlpha = PROVISIONAL_ALPHA
  ctx.strokeStyle = model.direction === 1 ? style.bullishColor : style.bearishColor
  ctx.lineWidth = widthPx
  ctx.stroke()
}
