/*
 * Draws the plots of a script, choosing a painter by the plot's style. Most painters split the
 * visible bars into runs of one colour and paint each run as one path or with one fill, with
 * missing values ending a run. The area instead fills one shape over all visible values and then
 * adds the line on top. Heights are limited to a drawable reach before they get to the canvas, and
 * histograms first settle on what their columns stand.
 */
import { withinReach } from '#chart/engine/series/primitives/barGeometry.ts'
import { forEachRun, inkOf, type Pane } from '#chart/indicators/scripts/Pane.ts'
import { strokePath } from '#chart/indicators/strokes/Pen.ts'
import { extremesOf } from '#chart/indicators/strokes/scales/panelScales.ts'
import { strokeSeries } from '#chart/indicators/strokes/seriesLines.ts'
import { valueAt } from '#chart/indicators/strokes/seriesValues.ts'
import type { ScriptPlot } from '#packages/core/scripts/ScriptOutputBatch.ts'
import { colorWithAlpha } from '#packages/core/theme/colorText.ts'

const AREA_OPACITY = 0.07
/** The share of a histogram's values that must lie near the bars for it to count as one of prices. */
const PRICE_LIKE_SHARE = 0.6
const RESULT_COLOR = '#5b5ef4'

const STYLES: Record<ScriptPlot['style'], (pane: Pane, plot: ScriptPlot) => void> = {
  line: drawPlotLine,
  linebr: drawPlotLine,
  stepline: drawPlotStepline,
  histogram: drawPlotHistogramWithBase,
  columns: drawPlotHistogramWithBase,
  circles: drawPlotMarkers,
  cross: drawPlotMarkers,
  area: drawPlotArea,
}

export function drawScriptPlots(pane: Pane): void {
  for (const plot of pane.plots) if (!plot.hidden) STYLES[plot.style](pane, plot)
}

/** For a batch that has series for the price pane but no plots. */
export function drawScriptOverlayResults(pane: Pane): void {
  for (const { values } of pane.context.scriptOverlays) {
    for (const series of Object.values(values)) strokeSeries(pane.ctx, series, { color: RESULT_COLOR }, pane)
  }
}

/** Null where the plot has no value, or where the script gave the bar no colour. */
function colorAt({ values, colors, color }: ScriptPlot, index: number): string | null {
  if (Number.isNaN(valueAt(values, index))) return null
  // An undefined entry falls back to the plot's colour, while null stays null and leaves the bar
  // undrawn.
  return colors?.[index] === undefined ? color : colors[index]
}

function yAt(pane: Pane, { values }: ScriptPlot, index: number): number {
  return withinReach(pane.yOf(values[index]!))
}

/** Each segment has the colour of the bar at which it ends. Neighbours of one colour are one path. */
function drawPlotLine(pane: Pane, plot: ScriptPlot): void {
  const stroke = (first: number, last: number, color: string) => {
    const ink = inkOf(pane, color, 'line')
    if (!ink) return
    const { xOf, yOf, isLinear } = pane
    const pen = { color: ink, width: plot.linewidth, style: plot.linestyle }
    // Starting one bar early draws the segment that leads into the run. A run over bars 5 to 8
    // starts at 4; otherwise there would be a gap at each change of colour, and a run of one bar
    // would show nothing.
    strokeSeries(pane.ctx, plot.values, pen, { xOf, yOf, isLinear, startIndex: Math.max(0, first - 1), endIndex: last })
  }
  if (plot.colors) forEachRun(pane, (index) => colorAt(plot, index), stroke)
  else stroke(pane.startIndex, pane.endIndex, plot.color)
}

function drawPlotStepline(pane: Pane, plot: ScriptPlot): void {
  const { ctx, xOf, metrics } = pane
  const { cssWidth, deviceWidth } = metrics.lineWidth(plot.linewidth)
  const crispY = (index: number) => metrics.lineY(yAt(pane, plot, index), deviceWidth)
  const stroke = (first: number, last: number, color: string) => {
    const ink = inkOf(pane, color, 'line')
    if (!ink) return
    // Joins the run to the bar before it, unless that bar has no value.
    const from = Number.isNaN(valueAt(plot.values, first - 1)) ? first : first - 1
    let y = crispY(from)
    ctx.beginPath()
    ctx.moveTo(xOf(from), y)
    for (let index = from + 1; index <= last; index++) {
      const nextY = crispY(index)
      // Bars on the same level add no corner, but the last one is still drawn so that the line
      // reaches the end of the run.
      if (nextY === y && index < last) continue
      const x = metrics.lineX(xOf(index), deviceWidth)
      ctx.lineTo(x, y)
      // The line first runs level to the new bar at the old height; this then adds the upright and
      // keeps the new height for the next step.
      ctx.lineTo(x, (y = nextY))
    }
    strokePath(ctx, { color: ink, width: cssWidth })
  }
  forEachRun(pane, (index) => colorAt(plot, index), stroke)
}

function drawPlotMarkers(pane: Pane, plot: ScriptPlot): void {
  const { ctx, xOf } = pane
  const radius = Math.max(2, plot.linewidth + 1)
  const draw = (first: number, last: number, color: string) => {
    const ink = inkOf(pane, color, 'line')
    if (!ink) return
    ctx.beginPath()
    for (let index = first; index <= last; index++) {
      const x = xOf(index)
      const y = yAt(pane, plot, index)
      if (plot.style === 'cross') {
        traceCross(pane, x, y, radius)
      } else {
        // Moving to the start of the arc first keeps a line from joining this circle to the
        // previous one.
        ctx.moveTo(x + radius, y)
        ctx.arc(x, y, radius, 0, 2 * Math.PI)
      }
    }
    ctx.fillStyle = ink
    if (plot.style === 'cross') strokePath(ctx, { color: ink, width: plot.linewidth })
    else ctx.fill()
  }
  forEachRun(pane, (index) => colorAt(plot, index), draw)
}

/**
 * Only adds to the current path. The caller begins the path and strokes it.
 */
export function traceCross({ ctx }: Pane, x: number, y: number, radius: number): void {
  ctx.moveTo(x - radius, y - radius)
  ctx.lineTo(x + radius, y + radius)
  ctx.moveTo(x + radius, y - radius)
  ctx.lineTo(x - radius, y + radius)
}

function drawPlotArea(pane: Pane, plot: ScriptPlot): void {
  const { ctx, xOf } = pane
  const ink = inkOf(pane, plot.color, 'fill')
  let first = -1
  let last = -1
  ctx.beginPath()
  for (let index = pane.startIndex; index <= pane.endIndex; index++) {
    // Missing values are skipped, not treated as breaks, so the filled ground spans them.
    if (Number.isNaN(valueAt(plot.values, index))) continue
    if (first < 0) first = index
    last = index
    ctx.lineTo(xOf(index), yAt(pane, plot, index))
  }
  // Equal when there is no value at all (both -1) or just one. Neither the ground nor the line is
  // drawn then.
  if (first === last) return
  ctx.lineTo(xOf(last), baseY(pane, 0))
  ctx.lineTo(xOf(first), baseY(pane, 0))
  ctx.fillStyle = colorWithAlpha(ink ?? 'transparent', AREA_OPACITY)
  ctx.fill()
  drawPlotLine(pane, { ...plot, linestyle: 'solid' })
}

function drawPlotHistogramWithBase(pane: Pane, plot: ScriptPlot): void {
  const { ctx, xOf, metrics, candleWidth } = pane
  const width = Math.max(1, plot.style === 'columns' ? candleWidth * 0.8 : Math.max(plot.linewidth, candleWidth * 0.7))
  const { cssWidth, deviceWidth } = metrics.lineWidth(width)
  // Set only for a histogram that looks like prices on the price pane; otherwise all columns share
  // one base.
  const opens = pane.isMain && holdsPrices(pane, plot) ? pane.context.viewport.getAllCandles().open : undefined
  const commonBaseY = baseY(pane, plot.histbase)
  const draw = (first: number, last: number, color: string) => {
    ctx.fillStyle = inkOf(pane, color, 'fill') ?? 'transparent'
    for (let index = first; index <= last; index++) {
      const y = yAt(pane, plot, index)
      // Where a bar has no open, the column's own value is its base, which leaves a mark of the
      // minimum height of 1 px.
      const fromY = opens ? baseY(pane, opens[index] ?? plot.values[index]!) : commonBaseY
      const top = metrics.edgeY(Math.min(y, fromY))
      // Both ends are rounded before the subtraction, so columns with a common base end on the
      // same pixel.
      const height = Math.max(1, metrics.edgeY(Math.max(y, fromY)) - top)
      ctx.fillRect(metrics.lineX(xOf(index), deviceWidth) - cssWidth / 2, top, cssWidth, height)
    }
  }
  forEachRun(pane, (index) => colorAt(plot, index), draw)
}

/** Such a histogram stands on the bars' opens. From zero it would be a wall across the whole pane. */
function holdsPrices(pane: Pane, { values, histbaseExplicit }: ScriptPlot): boolean {
  // A base that the script has set itself is respected.
  if (histbaseExplicit) return false
  const { low, high } = pane.context.viewport.getAllCandles()
  const { min, max } = extremesOf([low, high], pane)
  // With lows down to 90 and highs up to 110 the margin is 20 / 4 = 5, so values from 85 to 115
  // count as near. The other two terms keep it above zero when prices hardly move or are zero.
  const margin = Math.max(max - min, 0.02 * Math.abs(max), 1e-9) / 4
  // The end is held at 0 because subarray counts a negative one from the back of the list.
  const inView = values.subarray(pane.startIndex, Math.max(0, pane.endIndex + 1)).filter(Number.isFinite)
  const near = inView.filter((value) => value >= min - margin && value <= max + margin)
  // Six near values out of ten are enough. With nothing in view the answer is no.
  return inView.length > 0 && near.length >= PRICE_LIKE_SHARE * inView.length
}

/** A logarithmic scale has no place for zero, which then lies below the pane. */
function baseY(pane: Pane, value: number): number {
  const y = pane.yOf(value)
  return Number.isNaN(y) ? pane.plot.y + pane.plot.height : withinReach(y)
}
