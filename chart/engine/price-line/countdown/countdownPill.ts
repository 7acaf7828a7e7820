import { FIGURE_DROP_PX, type AxisLabel } from '#chart/engine/axes/AxisLabel.ts'
import { instrumentOf } from '#chart/engine/context/ChartState.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { asZeros, measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import type { Rect, Surface } from '#chart/engine/frames/Surface.ts'
import type { VerticalSpan } from '#chart/engine/parts.ts'
import { latestCandleBox } from '#chart/engine/series/primitives/latestCandleBox.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import { computeBarCountdown, formatBarCountdownText, type BarCountdown } from './BarCountdown.ts'

/** The pill's sizes in CSS px. `badgeShare` is a share of the badge's width. */
const PILL = { height: 13, minWidth: 28, badgeShare: 0.85, padding: 5, gap: 2, radius: 2 }
const FILLS = { bar: 'rgba(45, 50, 60, 0.68)', session_wait: 'rgba(60, 70, 85, 0.72)' }
const TEXT_COLOR = 'rgba(229, 231, 235, 0.78)'

interface CountdownPill extends AxisLabel {
  textWidth: number
  fill: string
}

/**
 * Places the countdown above the price badge, or below it where the pane ends. A text that would reach over the latest
 * candle is shortened.
 */
export function layoutCountdownPill(
  context: PassContext,
  badge: Rect,
  bounds: VerticalSpan,
): CountdownPill | undefined {
  const countdown = countdownOf(context)
  if (countdown.phase === 'hidden') return undefined
  const candle = latestCandleBox(context.viewport)
  const pill = placePill(context, countdown, badge, bounds)
  return candle && pill.x < candle.x + candle.width
    ? placePill(context, countdown, badge, bounds, { isShort: true })
    : pill
}

function placePill(
  context: PassContext,
  countdown: Exclude<BarCountdown, { phase: 'hidden' }>,
  badge: Rect,
  bounds: VerticalSpan,
  length?: { isShort: boolean },
): CountdownPill {
  const text = formatBarCountdownText(countdown, length)
  const textWidth = measureTextInFont(context.ctx, canvasFont(10, 500), asZeros(text))
  const width = Math.max(
    PILL.minWidth,
    Math.floor(PILL.badgeShare * badge.width),
    Math.ceil(textWidth) + 2 * PILL.padding,
  )
  const spare = badge.width - width
  const x = badge.x + (spare < 0 ? spare : Math.floor(spare / 2))
  const above = badge.y - PILL.gap - PILL.height
  const below = badge.y + badge.height + PILL.gap
  const y = above >= bounds.top ? above : below + PILL.height <= bounds.bottom ? below : bounds.top
  return { text, textWidth, fill: FILLS[countdown.phase], x, y, width, height: PILL.height }
}

export function drawBarCountdownPill(ctx: Surface, pill: CountdownPill): void {
  const { x, y, width, height } = pill
  ctx.fillStyle = pill.fill
  ctx.beginPath()
  ctx.roundRect(x, y, width, height, PILL.radius)
  ctx.fill()
  ctx.font = canvasFont(10, 500)
  ctx.fillStyle = TEXT_COLOR
  ctx.textAlign = 'left'
  ctx.textBaseline = 'middle'
  ctx.fillText(pill.text, x + (width - pill.textWidth) / 2, y + height / 2 + FIGURE_DROP_PX)
}

/**
 * Returns what a chart's pill shows now. The engine keeps no timer for it: the host asks for a frame when the text
 * changes.
 */
export function countdownOf(context: PassContext): BarCountdown {
  const { currentTimeframe: timeframe, isReplay, hideBarCountdown, clock } = context
  return computeBarCountdown(
    { ...instrumentOf(context), timeframe, isReplay: isReplay || hideBarCountdown },
    clock.dateNow(),
  )
}
