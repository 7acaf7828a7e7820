/*
 * Draws the fall from the peak as a red curve that hangs from a zero line at the top of a canvas.
 * The component memoizes a draw function and hands it to the shared redraw hook, which calls it
 * with a prepared surface. The drawing goes from back to front: levels, labels, then the shaded
 * area and its line.
 */
import { useCallback, useRef } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { themeModeOf } from '#app/kit/theme/themeIds.ts'
import { useThemeStore } from '#app/kit/theme/useThemeStore.ts'
import { formatPercent } from '#scripts/report/reportFormat.ts'
import {
  drawAxisLabel,
  drawLevel,
  extremesOf,
  faded,
  LABEL_GAP_PX,
  layOutPlot,
  pointsToDraw,
  traceCurve,
} from './plot.ts'
import { useCanvasRedraw, type Surface } from './useCanvasRedraw.ts'
import './curves.css'

const PILL = { paddingPx: 3, heightPx: 14, radiusPx: 2 }

/** `drawdown` is in percent, 0 or negative. */
export function DrawdownChart({ drawdown }: { drawdown: ArrayLike<number> }) {
  const { t } = useI18n()
  const isDark = useThemeStore((state) => themeModeOf(state.currentTheme) === 'dark')
  const canvasRef = useRef<HTMLCanvasElement>(null)
  // A changed function triggers a redraw, so it may change only with the data or with the switch
  // between dark and light.
  const draw = useCallback((surface: Surface) => drawDrawdown(surface, drawdown, isDark), [drawdown, isDark])
  useCanvasRedraw(canvasRef, draw)
  // One point has no width to spread over: the x scale divides by the count minus one. The return
  // stands after the hooks, which must run on each render.
  if (drawdown.length < 2) return null
  return (
    <div className="report-curve">
      <div className="report-curve__plot">
        <canvas ref={canvasRef} role="img" aria-label={t('scriptStudio.report.tabDrawdown')} />
      </div>
    </div>
  )
}

function drawDrawdown(surface: Surface, drawdown: ArrayLike<number>, isDark: boolean): void {
  const { ctx, color } = surface
  const deepest = extremesOf(drawdown).lowest
  // With no fall at all the lowest value is 0, and the y scale would divide by zero. The -1 gives
  // it a range from 0 to -1 instead.
  const plot = layOutPlot(surface, { count: drawdown.length, highest: 0, lowest: deepest || -1 })
  const danger = color('danger')
  const deepestY = plot.yOf(deepest)

  drawLevel(surface, plot, plot.top, color('border-default'))
  drawLevel(surface, plot, deepestY, faded(danger, 60), [3, 3])
  // Without any fall both labels would stand on the same spot.
  if (deepest < 0) drawAxisLabel(surface, plot, plot.top, '0%', color('fg-muted'))
  const label = formatPercent(deepest, 1)
  const pillWidth = ctx.measureText(label).width + 2 * PILL.paddingPx
  // The label ends `LABEL_GAP_PX` left of the plot, and the pill reaches one padding further on
  // both sides. With the plot at 54 and a label 30 wide, the text spans 18 to 48 and the pill 15
  // to 51.
  const pillLeft = plot.left - LABEL_GAP_PX + PILL.paddingPx - pillWidth
  ctx.fillStyle = faded(danger, 14)
  ctx.beginPath()
  ctx.roundRect(pillLeft, deepestY - PILL.heightPx / 2, pillWidth, PILL.heightPx, PILL.radiusPx)
  ctx.fill()
  drawAxisLabel(surface, plot, deepestY, label, danger)

  // The area closes along the top, where 0% lies, so the shade fills the space between zero and
  // the curve.
  const { line, area } = traceCurve(plot, drawdown, pointsToDraw(drawdown, plot.right - plot.left), plot.top)
  const shade = ctx.createLinearGradient(0, plot.top, 0, plot.bottom)
  shade.addColorStop(0, faded(danger, 4))
  shade.addColorStop(1, faded(danger, isDark ? 32 : 22))
  ctx.fillStyle = shade
  ctx.fill(area)
  ctx.strokeStyle = danger
  // The line is solid and 1 px wide because `drawLevel` left that width and cleared its dashes.
  ctx.stroke(line)
}
