/*
 * Paints the watched player's trades and the start line on a canvas over the chart. For each
 * placement it reads colors and font from CSS, has the positions worked out in CSS px, and
 * compares a key of the outcome with the last one painted. Only a new key leads to a repaint,
 * which sizes the canvas, scales it to device pixels and draws. The layout measures its labels
 * with this canvas's context, so font and layout depend on each other's order.
 */
import { useRef } from 'react'
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { readZoomFactor } from '#app/kit/zoom/readZoomFactor.ts'
import { plotAreaOf, usePlaceOnChart } from '#features/training/plan/trainingViewportTicker.ts'
import { dateKeyOfDay } from '#packages/core/markets/zones/days.ts'
import { marketTimeZoneForMarket } from '#packages/core/markets/zones/marketTimeZone.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import {
  LABEL_HEIGHT,
  layoutContestWatchMarkers,
  MARKER_HALF_WIDTH,
  type WatchMarkersLayout,
} from './layoutContestWatchMarkers.ts'
import type { ContestWatch, ContestWatchMarker, WatchedRange } from './useContestWatchStore.ts'

const START_LINE_DASH = [3, 4]

interface Colors {
  up: string
  down: string
  muted: string
  background: string
}

/** The trades of the watched player, over the bars. */
export function ContestWatchMarkerCanvas({ watch, shown }: { watch: ContestWatch; shown: WatchedRange }) {
  const { t } = useI18n()
  const canvasRef = useRef<HTMLCanvasElement>(null)
  // The key of what the canvas shows now. A ref, since a change of it must not render the
  // component again.
  const drawnKey = useRef('')
  // Days are counted in the time zone of the symbol's market, not in that of the user.
  const zone = marketTimeZoneForMarket(watch.symbol.market)

  usePlaceOnChart((chart) => {
    const canvas = canvasRef.current!
    const ctx = canvas.getContext('2d')!
    const style = getComputedStyle(canvas)
    const read = (name: string) => style.getPropertyValue(`--ks-ds-s-${name}`) || 'currentColor'
    const colors = {
      up: read('price-up'),
      down: read('price-down'),
      muted: read('fg-muted'),
      background: read('bg-default'),
    }
    const font = `500 ${style.getPropertyValue('--ks-ds-p-font-size-caption') || '12px'} ${style.fontFamily}`
    // Must be set before the layout, because measureText uses the current font for the label
    // widths.
    ctx.font = font
    const area = plotAreaOf(chart)
    const { controller } = chart
    const viewport = controller.getViewport()
    const view = {
      xOfBar: (index: number) => controller.slotOfBar(index).x,
      priceToY: (price: number) => viewport.priceToY(price),
      getAllCandles: () => viewport.getAllCandles(),
    }
    const layout =
      area &&
      layoutContestWatchMarkers(view, area, {
        markers: shown.markers,
        labelOf: (marker) => contestWatchMarkerLabel(marker, t),
        widthOf: (text) => ctx.measureText(text).width,
        startDay: watch.startDay,
        dayOf: (time) => dateKeyOfDay(zonedDay(time, zone)),
      })
    const { width, height } = viewport.getConfig()
    // Canvas pixels per CSS px. At a ratio of 1.5, a width of 800 gives a canvas of 1200.
    const ratio = devicePixelRatio * readZoomFactor()
    const key = [layout?.key, width, height, ratio, colors.up, colors.down, font].join()
    if (key === drawnKey.current) return
    // Noted even without a layout, so that an emptied canvas is not emptied again on the next
    // call.
    drawnKey.current = key
    // Setting the size clears the canvas and resets its whole state, including scale, clip and
    // font. That is why no clearRect is needed, and why scale and font are set again below.
    canvas.width = Math.max(1, Math.round(width * ratio))
    canvas.height = Math.max(1, Math.round(height * ratio))
    if (!layout) return
    ctx.scale(ratio, ratio)
    ctx.font = font
    drawContestWatchMarkers(ctx, layout, colors, t('contestUi.watch.startLine'))
  })

  return <canvas ref={canvasRef} className="contest-watch__markers" aria-hidden />
}

/** "Buy 12.50 · 30% · closed" */
function contestWatchMarkerLabel({ side, price, weight, positionClosed }: ContestWatchMarker, t: Translate): string {
  // A weight of 0.3 reads as 30%. A missing or zero weight leaves its part out, separator
  // included.
  return [
    `${t(`miscUi.training.chartMark.${side}`)} ${price.toFixed(2)}`,
    weight && weight > 0 ? `${Math.round(weight * 100)}%` : '',
    positionClosed ? t('contestUi.watch.closedSuffix') : '',
  ]
    .filter(Boolean)
    .join(' · ')
}

/**
 * Expects a context that was just reset and scaled. It sets a clip without taking it back, which
 * the next change of size does.
 */
function drawContestWatchMarkers(
  ctx: CanvasRenderingContext2D,
  { area: { left, right, top, bottom }, markers, startLineX }: WatchMarkersLayout,
  colors: Colors,
  startLineText: string,
): void {
  // Keeps lines, triangles and labels off the axes around the plot.
  ctx.beginPath()
  ctx.rect(left, top, right - left, bottom - top)
  ctx.clip()
  ctx.textBaseline = 'middle'

  if (startLineX !== null) {
    const x = Math.round(startLineX) + 0.5
    ctx.strokeStyle = ctx.fillStyle = colors.muted
    ctx.globalAlpha = 0.6
    ctx.setLineDash(START_LINE_DASH)
    strokeLine(ctx, x, top, x, bottom)
    // Dash and opacity go back to normal, since the markers are stroked with the same context.
    ctx.setLineDash([])
    ctx.globalAlpha = 1
    ctx.textAlign = 'left'
    ctx.fillText(startLineText, x + 4, top + 10)
  }

  ctx.textAlign = 'center'
  for (const { side, x, tipY, baseY, priceY, labelX, labelY, labelWidth, text } of markers) {
    const color = side === 'buy' ? colors.up : colors.down
    ctx.strokeStyle = ctx.fillStyle = color
    ctx.globalAlpha = 0.9
    ctx.lineWidth = 1.5
    // A short tick at the price of the trade. The triangle stands apart from it, next to the bar.
    strokeLine(ctx, x - MARKER_HALF_WIDTH, priceY, x + MARKER_HALF_WIDTH, priceY)
    ctx.globalAlpha = 1
    ctx.lineWidth = 1
    ctx.beginPath()
    ctx.moveTo(x, tipY)
    ctx.lineTo(x - MARKER_HALF_WIDTH, baseY)
    ctx.lineTo(x + MARKER_HALF_WIDTH, baseY)
    ctx.fill()

    // A plate in the background color keeps the text readable over the bars. Later markers cover
    // earlier ones.
    ctx.fillStyle = colors.background
    ctx.fillRect(labelX, labelY, labelWidth, LABEL_HEIGHT)
    ctx.globalAlpha = 0.5
    // Half a pixel inwards, so that the border lies wholly on the plate.
    ctx.strokeRect(labelX + 0.5, labelY + 0.5, labelWidth - 1, LABEL_HEIGHT - 1)
    ctx.globalAlpha = 1
    // The plate changed the fill, so the color of the side is set again for the text.
    ctx.fillStyle = color
    ctx.fillText(text, labelX + labelWidth / 2, labelY + LABEL_HEIGHT / 2)
  }
}

function strokeLine(ctx: CanvasRenderingContext2D, x1: number, y1: number, x2: number, y2: number): void {
  ctx.beginPath()
  ctx.moveTo(x1, y1)
  ctx.lineTo(x2, y2)
  ctx.stroke()
}
