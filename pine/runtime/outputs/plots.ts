// The functions that hand a value for each bar to the chart. The first call fixes an output's looks; later calls only
// fill in values and colours.
import { clamp } from '#packages/core/math/clamp.ts'
import type {
  PineBgColorOutput,
  PineFillOutput,
  PineHLineOutput,
  PinePlotCandleOutput,
  PinePlotOutput,
} from '#packages/core/scripts/pineOutputs.ts'
import type { Track } from '#pine/interpreter/run/PlotOutputs.ts'
import { GRADIENT_ARGUMENT, RUN_WARNINGS } from '#pine/reading/findings.ts'
import {
  builtin,
  pure,
  type BuiltinCallContext,
  type PineBuiltin,
  type PineBuiltinHandler,
  type PineBuiltinTable,
} from '#pine/runtime/PineBuiltin.ts'
import { pineNum, pineStr } from '#pine/runtime/values/conversions.ts'
import type { PineArgument } from '#pine/runtime/values/PineValue.ts'
import { CallSiteOutputs } from './CallSiteOutputs.ts'
import {
  colorOf,
  flagOf,
  isHidden,
  LINE_STYLE_ALIASES,
  offsetOf,
  paramsOf,
  PLOT_STYLE_ALIASES,
  plotNumber,
  resolveAlias,
  textOf,
  withTransparencyAt,
} from './plotArguments.ts'
import { registerShapeFunctions } from './shapes.ts'

const DEFAULT_COLOR = '#2962FF'
/** The base colour of a plot whose first bar has none. */
const FALLBACK_PLOT_COLOR = '#2962ff'
const HLINE_COLOR = '#787b86'
const FILL_OPACITY = 0.5
const NO_PAINT = 'transparent'

const PLOT_PARAMS = paramsOf(
  'series title color linewidth style _ histbase offset _ _ _ display _ _ force_overlay linestyle',
)
const CANDLE_PARAMS = paramsOf('open high low close title color wickcolor _ _ bordercolor display _ _ force_overlay')
const BAR_PARAMS = paramsOf('open high low close title color _ _ display _ _ force_overlay')

type PlotTrack = Track<PinePlotOutput>

/** What the `plot` and `fill` calls of one run share. */
interface PlotMemory {
  /** The first plot of each title, and the last execution of a bar in which the title was used. */
  readonly titles: Map<string, { primary: PlotTrack; usedInExecution: number }>
  /** The last two plots that were written. */
  olderId: string | undefined
  newerId: string | undefined
}

/** `version` is that of the script: the positions of some arguments have changed. */
export function registerPlotOutputFunctions(version: number): PineBuiltinTable {
  const memory: PlotMemory = { titles: new Map(), olderId: undefined, newerId: undefined }
  return {
    plot: withTransparencyAt(
      6,
      version,
      builtin(PLOT_PARAMS, (context) => bindPlot(context, memory)),
    ),
    plotcandle: builtin(CANDLE_PARAMS, bindPlotCandle),
    plotbar: builtin(BAR_PARAMS, bindPlotBar),
    bgcolor: withTransparencyAt(
      1,
      version,
      builtin(paramsOf('color offset _ _ title display force_overlay'), bindBgColor),
    ),
    barcolor: builtin(
      ['color', '*', 'display'],
      ({ run }) =>
        (color, display) =>
          run.plots.addBarColor(isHidden(display) ? null : paintOf(color)),
    ),
    fill: fillFunction(memory),
    hline: builtin(paramsOf('price title color linestyle linewidth _ display'), bindHLine),
    na: pure(['x'], (value) => (value === undefined ? null : value === null)),
    ...registerShapeFunctions(version),
  }
}

/**
 * The first use of a title on a bar continues the plot that first had the title, so two branches that plot "Trend" in
 * turns make one line. A second use on the same bar gets a plot of its own.
 */
function bindPlot(context: BuiltinCallContext, memory: PlotMemory): PineBuiltinHandler {
  const { run } = context
  const outputs = new CallSiteOutputs<PlotTrack>(context, 'plot', 'Plot')
  let knownTitle: string | undefined
  let titleUse: ReturnType<PlotMemory['titles']['get']>

  const addPlot = (
    color: string | null,
    looks: Record<'linewidth' | 'style' | 'histbase' | 'display' | 'forceOverlay' | 'linestyle', PineArgument>,
  ) => {
    const { linewidth, style, histbase, display, forceOverlay, linestyle } = looks
    const track = run.plots.addPlot({
      id: outputs.id,
      title: outputs.title,
      color: color ?? FALLBACK_PLOT_COLOR,
      linewidth: pineNum(linewidth ?? 1),
      style: resolveAlias(PLOT_STYLE_ALIASES, style) ?? 'line',
      forceOverlay: flagOf(forceOverlay),
      histbase: pineNum(histbase),
      histbaseExplicit: histbase !== undefined || undefined,
      hidden: isHidden(display) || undefined,
      linestyle: resolveAlias(LINE_STYLE_ALIASES, linestyle),
    })
    const title = outputs.title.trim()
    if (track && title && !titleUse) memory.titles.set(title, (titleUse = { primary: track, usedInExecution: 0 }))
    return outputs.keep(track)
  }

  return (
    series,
    title,
    givenColor,
    linewidth,
    style,
    _trackPrice,
    histbase,
    offset,
    _join,
    _editable,
    _showLast,
    display,
    _format,
    _precision,
    forceOverlay,
    linestyle,
  ) => {
    if (Array.isArray(series)) run.events.warnAtCall(context.callSite, RUN_WARNINGS.tuplePlotted)
    const own = outputs.find(title)
    if (knownTitle !== outputs.title || !own) titleUse = memory.titles.get((knownTitle = outputs.title).trim())
    const color = colorOf(givenColor, DEFAULT_COLOR)
    const track =
      own ??
      (titleUse?.usedInExecution === run.executionCount ? undefined : titleUse?.primary) ??
      addPlot(color, { linewidth, style, histbase, display, forceOverlay, linestyle })
    if (titleUse) titleUse.usedInExecution = run.executionCount
    const slot = track ? track.claimSlot(offsetOf(offset)) : -1
    if (track && slot >= 0) {
      track.output.values[slot] = plotNumber(series)
      track.output.colors[slot] = color
    }
    memory.olderId = memory.newerId
    return (memory.newerId = track ? track.output.id : outputs.id)
  }
}

function bindPlotCandle(context: BuiltinCallContext): PineBuiltinHandler {
  const write = createCandleWriter(context, 'candle')
  return (
    open,
    high,
    low,
    close,
    title,
    color,
    wickcolor,
    editable,
    _showLast,
    bordercolor,
    display,
    _format,
    _precision,
    forceOverlay,
  ) => {
    const output = isHidden(display) ? undefined : write([open, high, low, close], title, color, forceOverlay)
    // A text in the place of `editable` is the border's colour.
    const border = bordercolor ?? (typeof editable === 'string' ? editable : color)
    if (output) {
      output.wickColors[context.run.barIndex] = textOf(wickcolor ?? color) ?? null
      output.borderColors[context.run.barIndex] = textOf(border) ?? null
    }
    return pineNum(close)
  }
}

function bindPlotBar(context: BuiltinCallContext): PineBuiltinHandler {
  const write = createCandleWriter(context, 'ohlc')
  return (open, high, low, close, title, color, _editable, _showLast, display, _format, _precision, forceOverlay) => {
    if (!isHidden(display)) write([open, high, low, close], title, color, forceOverlay)
    return pineNum(close)
  }
}

function createCandleWriter(context: BuiltinCallContext, barStyle: PinePlotCandleOutput['barStyle']) {
  const [prefix, defaultTitle] = barStyle === 'candle' ? ['plotcandle', 'Candle'] : ['plotbar', 'Bar']
  const outputs = new CallSiteOutputs<Track<PinePlotCandleOutput>>(context, prefix, defaultTitle)
  const add = (forceOverlay: PineArgument) =>
    context.run.plots.addPlotCandle({
      id: outputs.id,
      title: outputs.title,
      barStyle,
      forceOverlay: flagOf(forceOverlay),
    })
  return (
    [open, high, low, close]: PineArgument[],
    title: PineArgument,
    color: PineArgument,
    forceOverlay: PineArgument,
  ) => {
    const track = outputs.find(title) ?? outputs.keep(add(forceOverlay))
    if (!track) return undefined
    const { output } = track
    const slot = track.claimSlot(0)
    output.opens[slot] = plotNumber(open)
    output.highs[slot] = plotNumber(high)
    output.lows[slot] = plotNumber(low)
    output.closes[slot] = plotNumber(close)
    output.colors[slot] = textOf(color) ?? null
    return output
  }
}

/** A text in the place of the offset is the title. */
function bindBgColor(context: BuiltinCallContext): PineBuiltinHandler {
  const outputs = new CallSiteOutputs<Track<PineBgColorOutput>>(context, 'bgcolor', 'BgColor')
  return (color, offset, _editable, _showLast, title, display, forceOverlay) => {
    if (isHidden(display)) return
    const track =
      outputs.find(title ?? (typeof offset === 'string' ? offset : undefined)) ??
      outputs.keep(context.run.plots.addBgColor({ forceOverlay: flagOf(forceOverlay) }))
    const slot = track ? track.claimSlot(offsetOf(offset)) : -1
    if (track && slot >= 0) track.output.colors[slot] = paintOf(color)
  }
}

/**
 * Without two ids, the fill lies between the last two plots. All calls with one pair of ids colour one fill, so a call
 * without a colour leaves what another one has painted. A gradient is not drawn: its third argument is a price.
 */
function fillFunction(memory: PlotMemory): PineBuiltin {
  const fills = new Map<string, Track<PineFillOutput>>()
  return builtin(['plot1|hline1', 'plot2|hline2', 'color', '*', 'opacity', 'display'], ({ run, callSite }) => {
    const isGradient = callSite.names.some((name) => GRADIENT_ARGUMENT.test(name))
    let latest: { firstId: string; secondId: string; track: Track<PineFillOutput> } | undefined

    const open = (firstId: string, secondId: string, color: string, opacity: PineArgument) => {
      const [plot1Id, plot2Id] = [asOutputId(firstId), asOutputId(secondId)]
      const key = JSON.stringify([plot1Id, plot2Id])
      const fields = { plot1Id, plot2Id, color, opacity: clamp(pineNum(opacity ?? FILL_OPACITY), 0, 1) }
      const track = fills.get(key) ?? run.plots.addFill(fields)
      if (track) fills.set(key, track)
      return track && { firstId, secondId, track }
    }

    return (first, second, givenColor, opacity, display) => {
      if (isGradient || typeof givenColor === 'number') {
        return run.events.warnAtCall(callSite, RUN_WARNINGS.gradientFill)
      }
      if (isHidden(display)) return
      const hasIds = typeof first === 'string' && typeof second === 'string'
      const firstId = hasIds ? first : memory.olderId
      const secondId = hasIds ? second : memory.newerId
      if (firstId === undefined || secondId === undefined) return
      // An empty slot would be painted in the fill's base colour.
      const color = colorOf(givenColor, DEFAULT_COLOR) ?? NO_PAINT
      if (latest?.firstId !== firstId || latest.secondId !== secondId) latest = open(firstId, secondId, color, opacity)
      if (!latest) return
      const { colors } = latest.track.output
      const slot = latest.track.claimSlot(0)
      if (color !== NO_PAINT || colors[slot] === null) colors[slot] = color
    }
  })
}

/** The line keeps the price of its first call. */
function bindHLine(context: BuiltinCallContext): PineBuiltinHandler {
  const outputs = new CallSiteOutputs<PineHLineOutput>(context, 'hline', 'HLine')
  return (price, title, color, linestyle, linewidth, _editable, display) => {
    if (outputs.find(title)) return outputs.id
    const line = context.run.plots.addHLine({
      id: outputs.id,
      price: pineNum(price),
      title: outputs.title,
      // A fill still needs the hidden line's price.
      color: isHidden(display) ? NO_PAINT : (textOf(color) ?? HLINE_COLOR),
      linestyle: resolveAlias(LINE_STYLE_ALIASES, linestyle) ?? 'dashed',
      linewidth: pineNum(linewidth ?? 1),
    })
    outputs.keep(line)
    return outputs.id
  }
}

function asOutputId(text: string): string {
  return /^(?:plot|hline)_/.test(text) ? text : `plot_${text}`
}

/** `condition and color.red` gives false where it means no colour. */
function paintOf(color: PineArgument): string | null {
  return color === undefined || color === null || color === false ? null : pineStr(color)
}
