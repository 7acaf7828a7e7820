import { adaptiveScriptColor, resolveThemeRoleColor, type ColorUsage } from '#chart/engine/color/themeColors.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import type { Rect, Surface } from '#chart/engine/frames/Surface.ts'
import { valueToY, type PanelScale } from '#chart/engine/panels/drawSubPanelYAxis.ts'
import { panelBarsOf, seriesOn, type PanelBars } from '#chart/engine/panels/panelBars.ts'
import { getScriptOutputsForPanel } from '#chart/engine/panels/scriptPanelKey.ts'
import { shownBarsOf } from '#chart/engine/series/derived/derivedAxis.ts'
import { crispLineMetrics, type CrispLineMetrics } from '#chart/engine/series/primitives/crispLineMetrics.ts'
import type { SeriesProjection } from '#chart/indicators/strokes/projectSeries.ts'
import { computeScriptSubPanelRange } from '#chart/indicators/strokes/scales/computeScriptSubPanelRange.ts'
import { drawnRange } from '#chart/indicators/strokes/seriesValues.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { Routed, ScriptOutputBatch, ScriptPlot } from '#packages/core/scripts/ScriptOutputBatch.ts'
import { canvasFont } from '#packages/core/theme/canvasFont.ts'
import { parseRgba } from '#packages/core/theme/colorText.ts'
import { mapBarSeries, mapPlot, type SeriesChange } from './mapSeries.ts'

/** CSS px. A script may name any number, and a y beyond this would overflow in the arithmetic of slopes. */
const MAX_Y = 1e12
const MONOSPACE_FAMILY = "'Courier New', Consolas, monospace"

type Layer = 'plotCandles' | 'shapes' | 'lines' | 'linefills' | 'boxes' | 'hlines' | 'bgcolors' | 'labels' | 'fills'
type PaneContent = Pick<ScriptOutputBatch, Layer> & { plots: readonly ScriptPlot[] }

type DrawnBars = Omit<PanelBars, 'sources'>

/** The price pane or one script panel, for one frame: what it holds, and where its bars and values lie. */
export interface Pane extends PaneContent, SeriesProjection {
  readonly context: PassContext
  readonly ctx: Surface
  readonly metrics: CrispLineMetrics
  readonly plot: Rect
  /** The distance from one bar to the next. */
  readonly stepPx: number
  readonly candleWidth: number
  readonly isMain: boolean
  /** A panel's. It has none while nothing in it has a value. */
  readonly scale?: PanelScale
}

export function mainPane(context: PassContext): Pane {
  const { viewport } = context
  const content = contentOf(context, context.scriptPlotOverlays, (outputs) =>
    outputs.filter(({ panel, scriptSubPanelKey }) => !panel && !scriptSubPanelKey),
  )
  return {
    ...content,
    ...placeOf(context, getPlotClipRect(viewport.getConfig()), drawnBarsOf(context)),
    isMain: true,
    yOf: (price) => clamp(viewport.priceToY(price), -MAX_Y, MAX_Y),
    isLinear: viewport.getScaleType() !== 'log',
  }
}

/** All that a panel holds shares one scale, so a line at 80 meets a plot of 80. */
export function subPane(context: PassContext, key: string, plot: Rect): Pane {
  const plots = context.scriptPlotSubPanels.filter(({ panelKey }) => panelKey === key).map((entry) => entry.plot)
  const bars = panelBarsOf(context)
  const given = contentOf(context, plots, (outputs) => getScriptOutputsForPanel(outputs, key))
  const content = bars.sources ? onElements(given, bars) : given
  const place = placeOf(context, plot, bars.sources ? bars : drawnBarsOf(context))
  // A script hides a plot to give the data window its value, or to fill the space beside it.
  const filled = new Set(content.fills.flatMap(({ plot1Id, plot2Id }) => [plot1Id, plot2Id]))
  const painted = { ...content, plots: content.plots.filter(({ id, hidden }) => !hidden || filled.has(id)) }
  const range = computeScriptSubPanelRange(painted, place.startIndex, place.endIndex)
  const inverted = context.viewport.getInvertScale()
  const scale = range ? { top: plot.y, height: plot.height, min: range.adjMin, max: range.adjMax, inverted } : undefined
  const yOf = (value: number) => (scale ? clamp(valueToY(scale, value), -MAX_Y, MAX_Y) : NaN)
  return { ...content, ...place, isMain: false, scale, yOf }
}

/** A script's colour as this theme shows it. Undefined for one that paints nothing. */
export function inkOf(pane: Pane, color: string | null | undefined, usage: ColorUsage, role?: string) {
  // Asked before the adaptation, which would give a fully transparent colour some opacity.
  if (!color || color === 'na' || color === 'transparent' || parseRgba(color)?.a === 0) return undefined
  const { theme } = pane.context
  return adaptiveScriptColor(theme, resolveThemeRoleColor(theme, color, role), usage)
}

/** Whether a text on this colour stands on it, rather than on the chart's ground. */
export function isOpaque(color: string): boolean {
  return (parseRgba(color)?.a ?? 1) >= 0.5
}

export function scriptFont(sizePx: number, family?: 'monospace'): string {
  return family ? `${sizePx}px ${MONOSPACE_FAMILY}` : canvasFont(sizePx)
}

/** Calls back for each run of bars in view for which `keyAt` gives the same text. Bars without one are left out. */
export function forEachRun(
  { startIndex, endIndex }: Pane,
  keyAt: (index: number) => string | null | undefined,
  visit: (first: number, last: number, key: string) => void,
): void {
  let first = startIndex
  let key = startIndex <= endIndex ? keyAt(startIndex) : null
  for (let index = startIndex + 1; index <= endIndex + 1; index++) {
    const next = index <= endIndex ? keyAt(index) : null
    if (next === key) continue
    if (key) visit(first, index - 1, key)
    first = index
    key = next
  }
}

function contentOf(
  context: PassContext,
  plots: readonly ScriptPlot[],
  pick: <Output extends Routed>(outputs: readonly Output[]) => Output[],
): PaneContent {
  return {
    plots,
    plotCandles: pick(context.scriptPlotCandles),
    lines: pick(context.scriptLines),
    linefills: pick(context.scriptLinefills),
    boxes: pick(context.scriptBoxes),
    hlines: pick(context.scriptHlines),
    bgcolors: pick(context.scriptBgcolors),
    labels: pick(context.scriptLabels),
    fills: context.scriptFills,
    // A script may put a shape on every bar of a long series, so only those in view are taken.
    shapes: pick(shapesInView(context)),
  }
}

function shapesInView(context: PassContext) {
  const { scriptShapes } = context
  const { start, end } = shownBarsOf(context)
  return scriptShapes.filter(({ barIndex }) => barIndex >= start && barIndex <= end)
}

/**
 * Gives each element of a derived chart type what the script said of the bar that completed it. Lines and boxes are left
 * out, as on the price pane.
 */
function onElements(content: PaneContent, bars: PanelBars): PaneContent {
  const sources = bars.sources!
  const change: SeriesChange = {
    column: (values) => seriesOn(bars, values),
    colors: (list) => sources.map((index) => list[index] ?? null),
  }
  const atElements = <Mark extends { barIndex: number }>(marks: readonly Mark[]) =>
    marks.flatMap((mark) => {
      const barIndex = sources.findIndex((index) => index >= mark.barIndex)
      return barIndex < 0 || mark.barIndex < sources[0]! ? [] : [{ ...mark, barIndex }]
    })
  return {
    ...content,
    ...mapBarSeries(content, change),
    plots: content.plots.map((plot) => mapPlot(plot, change)),
    shapes: atElements(content.shapes),
    labels: atElements(content.labels),
    lines: [],
    linefills: [],
    boxes: [],
  }
}

/** Scripts also draw on the empty slots after the last bar. */
function drawnBarsOf({ viewport }: PassContext): DrawnBars {
  const { startIndex, endIndex } = drawnRange(viewport)
  const startX = viewport.indexToX(startIndex)
  const stepPx = viewport.indexToX(startIndex + 1) - startX
  const xOf = (index: number) => startX + (index - startIndex) * stepPx
  return { start: startIndex, end: endIndex, stepPx, bodyPx: viewport.getCandleWidth(), xOf }
}

function placeOf(context: PassContext, plot: Rect, { start, end, stepPx, bodyPx, xOf }: DrawnBars) {
  const { ctx } = context
  const range = { startIndex: start, endIndex: end }
  return { context, ctx, metrics: crispLineMetrics(ctx), plot, ...range, stepPx, candleWidth: bodyPx, xOf }
}
