/*
 * Draws a review's trades, levels and holding times on a canvas over the chart. The chart callback
 * measures text, builds a scene in CSS pixels, and compares a key of the scene, size and colours
 * with the one last drawn. If they differ, it resizes the canvas, which also clears it, and paints
 * the scene from the bands up to the markers. Nothing here decides where things lie; the scene
 * builder does.
 */
import { useMemo, useRef } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { readZoomFactor } from '#app/kit/zoom/readZoomFactor.ts'
import { usePlaceOnChart } from '#features/training/plan/trainingViewportTicker.ts'
import { shownTimeframe } from '#features/training/review/drillReviewSession.ts'
import { reviewBucketOf } from '#features/training/review/reviewCursor.ts'
import { buildReviewTradeMarks } from '#features/training/review/reviewModel.ts'
import type { ActiveDrillReview } from '#state/workspace/replay/useDrillReviewStore.ts'
import { buildReviewOverlayScene, type ReviewScene } from './buildReviewOverlayScene.ts'

const TONES = {
  up: '--ks-ds-s-price-up',
  down: '--ks-ds-s-price-down',
  accent: '--ks-ds-s-accent',
  warning: '--ks-ds-s-warning',
  neutral: '--ks-ds-s-fg-muted',
  flat: '--ks-ds-s-fg-muted',
  ground: '--ks-ds-s-bg-canvas',
} as const

type Colors = Record<keyof typeof TONES, string>
const LEVEL_TONES = { entry: 'accent', stop: 'down', target: 'up' } as const

/** The trades, levels and holding times of a review, over the bars. */
export function ReviewOverlayCanvas({ active }: { active: ActiveDrillReview }) {
  const { t } = useI18n()
  const canvasRef = useRef<HTMLCanvasElement>(null)
  // A ref rather than state, since noting what was drawn must not cause another render.
  const drawnKey = useRef('')
  const { timeline, baseTimeframe, cursor } = active
  // Depends on the timeline alone, so moving the cursor does not rebuild the marks.
  const marks = useMemo(() => buildReviewTradeMarks(timeline), [timeline])

  usePlaceOnChart((chart) => {
    const canvas = canvasRef.current!
    const ctx = canvas.getContext('2d')!
    const style = getComputedStyle(canvas)
    const font = `500 ${style.getPropertyValue('--ks-ds-p-font-size-caption') || '11px'} ${style.fontFamily}`
    // Must precede the scene, whose label widths are measured with this context.
    ctx.font = font
    const scene = buildReviewOverlayScene(chart, {
      timeline,
      marks,
      cursor,
      bucketOf: reviewBucketOf(baseTimeframe, shownTimeframe()),
      widthOf: (text) => ctx.measureText(text).width,
      t,
    })
    const colors = colorsOf(style)
    const { width, height } = chart.controller.getViewport().getConfig()
    // The canvas holds device pixels while the scene is in CSS pixels. At a ratio of 1.5, a width
    // of 800 needs 1200 pixels.
    const ratio = devicePixelRatio * readZoomFactor()
    const key = [scene?.key, width, height, ratio, colors.up, colors.accent, colors.ground].join()
    if (key === drawnKey.current) return
    drawnKey.current = key
    // Assigning the size clears the canvas and resets the context, including scale, clip and font.
    // That is why the font is set again below, and why clips and scales do not pile up between
    // drawings.
    canvas.width = Math.max(1, Math.round(width * ratio))
    canvas.height = Math.max(1, Math.round(height * ratio))
    // Without a scene the canvas stays blank, as the resize has already wiped the old drawing.
    if (!scene) return
    ctx.scale(ratio, ratio)
    ctx.font = font
    drawReviewOverlay(ctx, scene, colors)
  })

  return <canvas ref={canvasRef} className="drill-review__overlay" aria-hidden />
}

function colorsOf(style: CSSStyleDeclaration): Colors {
  // Canvas cannot resolve CSS variables, so their computed values are read; an undefined one falls
  // back to the text colour.
  const colors = Object.entries(TONES).map(([tone, name]) => [tone, style.getPropertyValue(name) || style.color])
  return Object.fromEntries(colors) as Colors
}

function drawReviewOverlay(
  ctx: CanvasRenderingContext2D,
  { area, bands, levels, markers, connectors }: ReviewScene,
  colors: Colors,
): void {
  const { left, right, top, bottom } = area
  ctx.beginPath()
  ctx.rect(left, top, right - left, bottom - top)
  ctx.clip()
  ctx.textBaseline = 'middle'

  ctx.globalAlpha = 0.07
  for (const { x, width, tone } of bands) {
    ctx.fillStyle = colors[tone]
    ctx.fillRect(x, top, width, bottom - top)
  }

  ctx.textAlign = 'left'
  for (const { kind, x1, x2, y, pending, text, labelX, labelY } of levels) {
    const color = colors[LEVEL_TONES[kind]]
    strokeWay(
      ctx,
      [
        { x: x1, y },
        { x: x2, y },
      ],
      { color, alpha: pending ? 0.5 : 0.8, dash: [2, 4] },
    )
    // strokeWay leaves its own alpha behind, so text and fills after it must set theirs.
    ctx.globalAlpha = 1
    ctx.fillStyle = color
    // The 2 px are half of the 4 px by which the placement widens the label's box.
    ctx.fillText(text, labelX + 2, labelY)
  }

  for (const way of connectors) strokeWay(ctx, way, { color: colors.accent, alpha: 0.7, dash: [4, 4] })

  ctx.textAlign = 'center'
  for (const { x, y, tone, text, label } of markers) {
    const color = colors[tone]
    // The leader ends at the label's edge that faces the trade: the top one if the label lies
    // below, else the bottom one. Its x is the trade's, held within the label's width.
    const edge = label.y > y ? label.y : label.y + label.height
    const leaderX = Math.min(Math.max(x, label.x), label.x + label.width)
    strokeWay(
      ctx,
      [
        { x, y },
        { x: leaderX, y: edge },
      ],
      { color, alpha: 0.6, dash: [] },
    )
    ctx.globalAlpha = 1
    ctx.beginPath()
    ctx.roundRect(label.x, label.y, label.width, label.height, 4)
    ctx.fillStyle = colors.ground
    ctx.fill()
    ctx.globalAlpha = 0.5
    ctx.strokeStyle = color
    ctx.stroke()
    ctx.globalAlpha = 1
    ctx.fillStyle = color
    ctx.fillText(text, label.x + label.width / 2, label.y + label.height / 2)
    ctx.beginPath()
    ctx.arc(x, y, 3, 0, 2 * Math.PI)
    ctx.fill()
    ctx.strokeStyle = colors.ground
    ctx.stroke()
  }
}

interface LineStyle {
  color: string
  alpha: number
  dash: number[]
}

function strokeWay(
  ctx: CanvasRenderingContext2D,
  way: readonly { x: number; y: number }[],
  { color, alpha, dash }: LineStyle,
): void {
  ctx.globalAlpha = alpha
  ctx.strokeStyle = color
  ctx.setLineDash(dash)
  ctx.beginPath()
  // On an empty path the first lineTo only sets the starting point, so no moveTo is needed.
  for (const { x, y } of way) ctx.lineTo(x, y)
  ctx.stroke()
  // The dash pattern would otherwise carry over to the outlines of labels and dots.
  ctx.setLineDash([])
}
