/*
 * Draws the candles that scripts plot, either as open-high-low-close bars or as bodies with wicks.
 * Each value goes through one conversion to a crisp pixel row, so bodies, wicks and borders meet
 * exactly. Colours come from the script's lists for the bar, or else from the theme.
 */
import { withinReach } from '#chart/engine/series/primitives/barGeometry.ts'
import { inkOf, type Pane } from '#chart/indicators/scripts/Pane.ts'
import type { ScriptCandlePlot } from '#packages/core/scripts/ScriptOutputBatch.ts'

export function drawScriptPlotCandles(pane: Pane): void {
  for (const candles of pane.plotCandles) drawPlotCandleOHLC(pane, candles)
}

/** Rising candles are hollow, so that the chart's own show through. */
function drawPlotCandleOHLC(pane: Pane, candles: ScriptCandlePlot): void {
  const { ctx, metrics, candleWidth } = pane
  const { theme } = pane.context
  const { opens, highs, lows, closes } = candles
  // A candle width of 10 gives 4 px on either side of the centre, and a narrow candle still gets
  // 1.
  const half = Math.max(1, Math.floor(0.4 * candleWidth))
  const isBar = candles.barStyle === 'ohlc'
  const { cssWidth, deviceWidth } = metrics.lineWidth(isBar ? Math.max(1, Math.round(0.12 * candleWidth)) : 1)
  const yOf = (value: number) => metrics.lineY(withinReach(pane.yOf(value)), deviceWidth)
  const stroke = (x1: number, y1: number, x2: number, y2: number) => {
    ctx.beginPath()
    ctx.moveTo(x1, y1)
    ctx.lineTo(x2, y2)
    ctx.stroke()
  }
  const paint = (color: string) => inkOf(pane, color, 'line') ?? 'transparent'

  ctx.lineWidth = cssWidth
  // The lists may end before the visible range does.
  for (let index = pane.startIndex; index <= Math.min(pane.endIndex, closes.length - 1); index++) {
    // One missing value makes the sum NaN, which skips the whole candle.
    if (!Number.isFinite(opens[index]! + highs[index]! + lows[index]! + closes[index]!)) continue
    const isRising = closes[index]! >= opens[index]!
    const color = candles.colors[index] ?? (isRising ? theme.colors.bullish : theme.colors.bearish)
    const x = metrics.lineX(pane.xOf(index), deviceWidth)
    const openY = yOf(opens[index]!)
    const closeY = yOf(closes[index]!)
    const highY = yOf(highs[index]!)
    const lowY = yOf(lows[index]!)
    if (isBar) {
      ctx.strokeStyle = paint(color)
      stroke(x, highY, x, lowY)
      stroke(x - half, openY, x, openY)
      stroke(x, closeY, x + half, closeY)
      continue
    }
    const top = Math.min(openY, closeY)
    const height = Math.abs(closeY - openY)
    ctx.strokeStyle = paint(candles.wickColors[index] ?? color)
    // The wick is drawn in two parts, above and below the body, so that no line crosses a hollow
    // one.
    stroke(x, Math.min(highY, lowY), x, top)
    stroke(x, top + height, x, Math.max(highY, lowY))
    ctx.fillStyle = paint(color)
    if (!isRising) ctx.fillRect(x - half, top, 2 * half, height)
    ctx.strokeStyle = paint(candles.borderColors[index] ?? color)
    // A body this flat is a single line, as the two long sides of a rectangle would fall together.
    if (height <= 1) stroke(x - half, top, x + half, top)
    else ctx.strokeRect(x - half, top, 2 * half, height)
  }
}
