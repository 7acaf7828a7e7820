/*
 * Draws the equity curve on a canvas and finds the tooltip for a pointer position. Each drawing
 * returns its plot, which is kept in a ref, so pointer events are measured against the scale last
 * drawn. Points are numbered from the start of the curve but trades and times by the bars of the
 * run, and `barOffset` converts between the two.
 */
import { useCallback, useEffect, useRef, useState, type PointerEvent } from 'react'
import { readZoomFactor } from '#app/kit/zoom/readZoomFactor.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { BacktestTrade } from '#pine/backtest/BacktestResult.ts'
import { formatFigure, formatSignedPercent, type DisplayMode, type ReportFormat } from '#scripts/report/reportFormat.ts'
import {
  drawAxisLabel,
  drawLevel,
  extremesOf,
  faded,
  LABEL_GAP_PX,
  layOutPlot,
  MARGIN_PX,
  pointsToDraw,
  traceCurve,
  type Plot,
} from './plot.ts'
import { useCanvasRedraw, type Surface } from './useCanvasRedraw.ts'

export interface EquityCurve {
  equity: ArrayLike<number>
  initialCapital: number
  displayMode: DisplayMode
  format: ReportFormat
  trades: readonly BacktestTrade[]
  /** The bar of the run that the first point stands for. */
  barOffset: number
  /** The times of the run's bars. */
  barTimes: ArrayLike<number>
}

export interface EquityTooltip {
  /** The hovered point of the curve, in CSS px of the canvas. */
  x: number
  /**
   * Lies on the curve and not at the pointer, as does `x`.
   */
  y: number
  isInRightHalf: boolean
  /**
   * Set only when the pointer is close enough to the bar where a trade closed.
   */
  trade?: BacktestTrade
  valueStr: string
  dateStr: string
}

const LEVEL_SPACING_PX = 44
const TRADE_RADIUS_PX = 2.5
/** With less room than this for each trade, the dots would hide the curve. */
const TRADE_ROOM_PX = 5
/**
 * Horizontal distance only, so a trade can be picked from any height.
 */
const TRADE_SNAP_PX = 6

export function useEquityCanvas(curve: EquityCurve) {
  const canvasRef = useRef<HTMLCanvasElement>(null)
  // A ref and not state, because storing the plot after a drawing must not cause another render.
  const plotRef = useRef<Plot>(null)
  // Keeps the curve along with the tooltip, so that a tooltip made for an earlier curve can be
  // told apart and left out.
  const [hovered, setHovered] = useState<{ curve: EquityCurve; tooltip: EquityTooltip }>()
  const draw = useCallback((surface: Surface) => void (plotRef.current = drawEquity(surface, curve)), [curve])
  useCanvasRedraw(canvasRef, draw)

  const hide = () => setHovered(undefined)
  const isShown = hovered !== undefined
  // Leaving by touch does not hide the tooltip, so a press anywhere outside the canvas has to. The
  // listener exists only while a tooltip is held.
  useEffect(() => {
    if (!isShown) return undefined
    return listen(document, 'pointerdown', ({ target }) => target !== canvasRef.current && hide())
  }, [isShown])

  function show({ clientX, currentTarget }: PointerEvent): void {
    // The division by the zoom factor brings the pointer's distance into the CSS px in which the
    // plot is laid out.
    const x = (clientX - currentTarget.getBoundingClientRect().left) / readZoomFactor()
    if (plotRef.current) setHovered({ curve, tooltip: tooltipAt(x, plotRef.current, curve) })
  }

  // A new run may arrive under a resting pointer.
  const tooltip = hovered?.curve === curve ? hovered.tooltip : undefined
  return {
    canvasRef,
    tooltip,
    onPointerDown: show,
    onPointerMove: show,
    onPointerCancel: hide,
    // A finger leaves with the end of its tap, which is when its user begins to read.
    onPointerLeave: ({ pointerType }: PointerEvent) => pointerType !== 'touch' && hide(),
  }
}

function tooltipAt(x: number, plot: Plot, curve: EquityCurve): EquityTooltip {
  const { equity, barOffset, format } = curve
  let trade: BacktestTrade | undefined
  // Shrinks with each closer trade. Since equal distances also match, the later of two trades that
  // close on the same bar wins.
  let nearestPx = TRADE_SNAP_PX
  for (const candidate of curve.trades) {
    const distancePx = Math.abs(plot.xOf(candidate.exitBar - barOffset) - x)
    if (distancePx <= nearestPx) [trade, nearestPx] = [candidate, distancePx]
  }
  // A pointer in the margins is clamped to the first or last point. Over 101 points, a share of
  // 0.5 gives index 50.
  const share = clamp((x - plot.left) / (plot.right - plot.left), 0, 1)
  const index = trade ? trade.exitBar - barOffset : Math.round(share * (equity.length - 1))
  const value = equity[index]!
  // Undefined where the point has no bar, as with index 0 and an offset of -1; the date is then
  // left empty.
  const time = curve.barTimes[index + barOffset]
  return {
    x: plot.xOf(index),
    y: plot.yOf(value),
    isInRightHalf: share > 0.5,
    trade,
    valueStr:
      curve.displayMode === 'percent'
        ? formatSignedPercent(returnPercent(value, curve))
        : format.signedMoney(value - curve.initialCapital),
    dateStr: time ? format.fullTime(time) : '',
  }
}

function drawEquity(surface: Surface, curve: EquityCurve): Plot {
  const { ctx, color } = surface
  const { equity, initialCapital } = curve
  const extremes = extremesOf(equity)
  // The capital is always part of the range, so its dashed line stays inside the plot even if the
  // whole curve lies on one side of it.
  const [low, high] = [Math.min(extremes.lowest, initialCapital), Math.max(extremes.highest, initialCapital)]
  // For 9800 to 10400 this adds 30 on each side. A flat curve on the capital has no height, so 1%
  // of the capital is used, or 1 if that is zero too; otherwise the scale would divide by zero.
  const padding = (high - low) * 0.05 || Math.abs(initialCapital) * 0.01 || 1
  const scale = { count: equity.length, lowest: low - padding, highest: high + padding }

  // Levels are computed before the plot, because their widest label decides the left margin.
  const levels = levelsOf(curve, scale, Math.max(2, surface.height / LEVEL_SPACING_PX))
  const labelWidth = Math.max(...levels.map(({ label }) => ctx.measureText(label).width))
  const left = Math.max(MARGIN_PX.left, Math.ceil(labelWidth) + 2 * LABEL_GAP_PX)
  const plot = layOutPlot(surface, scale, { ...MARGIN_PX, left })
  for (const { value, label } of levels) {
    drawLevel(surface, plot, plot.yOf(value), color('border-subtle'))
    drawAxisLabel(surface, plot, plot.yOf(value), label, color('fg-muted'))
  }
  drawLevel(surface, plot, plot.yOf(initialCapital), color('border-strong'), [3, 3])
  drawDates(surface, plot, curve)
  drawGainsAndLosses(surface, plot, curve)
  // A plot 500 px wide shows dots for up to 100 trades, and none for 101.
  if (curve.trades.length * TRADE_ROOM_PX <= plot.right - plot.left) drawTrades(surface, plot, curve)
  return plot
}

/** Round values of the unit on show: percent of the capital, or money. */
function levelsOf(curve: EquityCurve, { lowest, highest }: { lowest: number; highest: number }, wanted: number) {
  const isPercent = curve.displayMode === 'percent' && curve.initialCapital > 0
  // A level is `origin` plus a multiple of `unit`. With a capital of 10000, one percent is 100 and
  // 0% lies at 10000.
  const [origin, unit] = isPercent ? [curve.initialCapital, curve.initialCapital / 100] : [0, 1]
  const rough = (highest - lowest) / unit / wanted
  const power = 10 ** Math.floor(Math.log10(rough))
  // Picks a step of 1, 2, 5 or 10 times a power of ten, at most a fifth below the ideal spacing.
  // From 9770 to 10430 with 5 levels wanted, `rough` is 1.32 percent, 1 is below 1.056, and so the
  // step is 2.
  const step = power * ([1, 2, 5].find((factor) => factor * power >= rough * 0.8) ?? 10)
  const decimals = clamp(-Math.floor(Math.log10(step)), 0, 8)
  // Counts in whole steps, so each level is a multiple of the step and rounding errors do not add
  // up. In the same example `first` is -1 and `count` is 4: -2, 0, 2 and 4 percent.
  const first = Math.ceil((lowest - origin) / unit / step)
  const count = Math.floor((highest - origin) / unit / step) - first + 1
  return Array.from({ length: count }, (_, i) => (first + i) * step).map((shown) => ({
    value: origin + shown * unit,
    label: formatFigure(shown, decimals) + (isPercent ? '%' : ''),
  }))
}

function drawDates({ ctx, color, height }: Surface, plot: Plot, curve: EquityCurve): void {
  // The left date belongs to the second point, as the first one stands for the bar before the
  // window. With an offset of 9 it is the date of bar 10.
  const ends = [
    { align: 'left', x: plot.left, bar: Math.max(0, curve.barOffset + 1) },
    { align: 'right', x: plot.right, bar: curve.barOffset + curve.equity.length - 1 },
  ] as const
  ctx.fillStyle = color('fg-muted')
  for (const { align, x, bar } of ends) {
    const time = curve.barTimes[bar]
    ctx.textAlign = align
    if (time) ctx.fillText(curve.format.time(time), x, (plot.bottom + height) / 2 + 1)
  }
}

/** One curve, coloured by the side of the capital that it is on. */
function drawGainsAndLosses({ ctx, color, width, height }: Surface, plot: Plot, curve: EquityCurve): void {
  const baseY = plot.yOf(curve.initialCapital)
  // Peaks are kept as well as lows, or thinning could cut off a short rise.
  const indexes = pointsToDraw(curve.equity, plot.right - plot.left, { keepHighest: true })
  const { line, area } = traceCurve(plot, curve.equity, indexes, baseY)
  // The border lies below the capital's line, or a flat start would look half like a loss.
  const borderY = baseY + 1
  for (const [tone, top, bottom] of [
    ['price-up-text', 0, borderY],
    ['price-down-text', borderY, height],
  ] as const) {
    // Clipping can only narrow the current region, so each band needs its own save and restore.
    // Without them the second band would be cut by the first and show next to nothing.
    ctx.save()
    ctx.beginPath()
    ctx.rect(0, top, width, bottom - top)
    ctx.clip()
    ctx.fillStyle = faded(color(tone), 10)
    ctx.fill(area)
    ctx.strokeStyle = color(tone)
    ctx.lineWidth = 1.25
    ctx.stroke(line)
    ctx.restore()
  }
}

function drawTrades({ ctx, color }: Surface, plot: Plot, { trades, equity, barOffset }: EquityCurve): void {
  const [win, loss] = [color('price-up-text'), color('price-down-text')]
  // Rings each dot in the background colour, which sets it off from the curve beneath.
  ctx.strokeStyle = color('bg-default')
  for (const { exitBar, netPnl } of trades) {
    // The trade must close on a bar that the curve covers, since the dot's height is read from
    // `equity` at this index.
    const index = exitBar - barOffset
    ctx.fillStyle = netPnl >= 0 ? win : loss
    ctx.beginPath()
    ctx.arc(plot.xOf(index), plot.yOf(equity[index]!), TRADE_RADIUS_PX, 0, 2 * Math.PI)
    ctx.fill()
    ctx.stroke()
  }
}

function returnPercent(value: number, { initialCapital }: EquityCurve): number {
  // From 10000 to 10400 is 4 percent. Without a positive capital there is no base to compare with,
  // so the result is 0.
  return initialCapital > 0 ? (value / initialCapital - 1) * 100 : 0
}
