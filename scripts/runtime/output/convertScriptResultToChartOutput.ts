/*
 * Turns the raw result of a script run into what the chart draws, sorted by pane. Plot ids are
 * first made unique to the script, then plots and the other outputs are assigned to panel 0, the
 * price pane, or to a numbered sub-panel. Both paths use the same panel rule and the same panel
 * keys, so a line and a plot meant for one sub-panel meet there. The outputs of several scripts
 * can then be joined list by list, while bar colours are merged bar by bar.
 */
import { scriptSubPanelKeyOf } from '#chart/engine/panels/scriptPanelKey.ts'
import type { Column } from '#packages/core/bars/BarColumns.ts'
import { AVAILABLE_INDICATORS } from '#packages/core/indicators/indicatorMeta.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import type { PinePlotOutput, PineShapeOutput } from '#packages/core/scripts/pineOutputs.ts'
import { defaultScriptMeta, emptyScriptResult, type PineScriptResult } from '#packages/core/scripts/PineScriptResult.ts'
import { mergeBarColors, type Placed, type ScriptChartOutput } from '#packages/core/scripts/ScriptChartOutput.ts'

/**
 * Stands in where no plot title names a built-in indicator, and for sub-panels that hold no plots
 * at all.
 */
const FALLBACK_INDICATOR_TYPE = 'MA'

interface ScriptIdentity {
  scriptId: string
  scriptTitle?: string
  overlay: boolean
}

interface Placeable {
  kind: string
  panel?: number
  forceOverlay?: true
}

/** Gives each output of a run its pane, and each sub-panel a result from which the chart can lay it out. */
export function convertScriptResultToChartOutput(result: PineScriptResult, scriptId: string): ScriptChartOutput {
  const script = { scriptId, scriptTitle: result.meta.title || undefined, overlay: result.meta.overlay }
  // Ids are changed before anything is placed, so that the fills still point at the plots and
  // hlines that the chart gets.
  const { plots, hlines, fills } = namespacePlotIds(scriptId, result)
  const split = splitScriptPlotsByPanel(script, plots)
  // The renamed hlines replace those of the result here. With the old ones, a fill bound to an
  // hline would find no partner.
  const { subPanels, ...artifacts } = assignScriptArtifactsToPanels(script, { ...result, hlines })
  // A panel with plots already has its result from the split. The one built from the other outputs
  // is dropped for it, so each panel key has one result.
  const hasNoPlots = ({ type }: { type: string }) => !split.subPanelResults.some((panel) => panel.type === type)
  return {
    ...split,
    ...artifacts,
    subPanelResults: [...split.subPanelResults, ...subPanels.filter(hasNoPlots)],
    barcolors: mergeBarColors(result.barcolors.map((output) => output.colors)),
    fills,
    tables: result.tables,
    rawResult: result,
  }
}

export function createEmptyScriptChartOutput(): ScriptChartOutput {
  return convertScriptResultToChartOutput(emptyScriptResult(defaultScriptMeta('')), '')
}

/** Several scripts' outputs as one, in their order. It has no raw result of its own. */
export function mergeScriptChartOutputs(outputs: readonly ScriptChartOutput[]): ScriptChartOutput {
  // The empty output supplies the names of the lists to join, so a new list field of the
  // conversion is merged without a change here. Without outputs the lists stay empty.
  const merged = createEmptyScriptChartOutput()
  // These two are taken out because they can't be joined end to end: one is a single object, the
  // other has a colour for each bar.
  const { rawResult, barcolors: _, ...lists } = merged
  for (const name of Object.keys(lists) as (keyof typeof lists)[]) {
    Object.assign(merged, { [name]: outputs.flatMap<unknown>((output) => output[name]) })
  }
  return { ...merged, rawResult, barcolors: mergeBarColors(outputs.map((output) => output.barcolors)) }
}

/** The built-in indicator that one of the titles names, as a whole word. The catalogue's order decides among several. */
export function pickKnownIndicatorType(titles: readonly string[]): string | null {
  // Lower-cases the text, turns each run of other characters into one space and pads both ends. "
  // macd line " then contains " macd ", while " smash " doesn't contain " ma ".
  const words = (text: string) =>
    ` ${text
      .toLowerCase()
      .replace(/[^a-z\d]+/g, ' ')
      .trim()} `
  const texts = titles.map(words)
  // A name without Latin letters or digits shrinks to two spaces, as an empty title does. Without
  // the first test the two would match.
  const isNamed = (alias: string) => words(alias).trim() !== '' && texts.some((text) => text.includes(words(alias)))
  return AVAILABLE_INDICATORS.find(({ type, name }) => isNamed(type) || isNamed(name))?.type ?? null
}

function namespacePlotIds(scriptId: string, { plots, hlines, fills }: PineScriptResult) {
  // Encoding turns a colon in the script's id into %3A, so the first "::" always ends that id.
  // Fills go through the same function, since they refer to plots and hlines by id.
  const unique = (id: string) => `${encodeURIComponent(scriptId)}::${id}`
  return {
    plots: plots.map((plot) => ({ ...plot, id: unique(plot.id) })),
    hlines: hlines.map((hline) => ({ ...hline, id: unique(hline.id) })),
    fills: fills.map((fill) => ({ ...fill, plot1Id: unique(fill.plot1Id), plot2Id: unique(fill.plot2Id) })),
  }
}

function resolvePanel({ panel = 0, forceOverlay }: Placeable, script: ScriptIdentity): number {
  // Forcing onto the price pane beats an explicit panel number. After that a number above 0 counts
  // as given, and 0 or less means the script's default: 0 for an overlay, 1 otherwise.
  if (forceOverlay) return 0
  return panel > 0 ? panel : script.overlay ? 0 : 1
}

function splitScriptPlotsByPanel(script: ScriptIdentity, plots: readonly PinePlotOutput[]) {
  const placed = plots.map((plot) => ({ ...plot, panel: resolvePanel(plot, script) }))
  const plotsOf = (panel: number) => placed.filter((plot) => plot.panel === panel)
  const overlayPlots = plotsOf(0)
  // The set keeps the order of first use, so the sub-panels follow the order in which the script's
  // plots first reach them.
  const groups = [...new Set(placed.map((plot) => plot.panel))]
    .filter((panel) => panel > 0)
    .map((panel) => ({ panelKey: scriptSubPanelKeyOf(script.scriptId, panel), plots: plotsOf(panel) }))
  return {
    overlayPlots,
    overlayResults: overlayPlots.length > 0 ? [resultOfPlots(overlayPlots)] : [],
    subPanelPlots: groups.flatMap(({ panelKey, plots }) => plots.map((plot) => ({ plot, panelKey }))),
    subPanelResults: groups.map(({ panelKey, plots }) => ({
      result: resultOfPlots(plots),
      type: panelKey,
      title: script.scriptTitle,
    })),
  }
}

/** Series keep the order of their plots, so none may have a name that a record would move or lose. */
function resultOfPlots(plots: readonly PinePlotOutput[]): IndicatorResult {
  const values = new Map<string, Column>()
  for (const [index, { title, values: column }] of plots.entries()) {
    // A record lists keys such as "20" before all others, which would break the order of the
    // series. Titles that are empty, only digits or already taken become "Plot#" and the plot's
    // place in this group, counted from 1.
    let name = /^\d*$/.test(title) || values.has(title) ? `Plot#${index + 1}` : title
    // The substitute may itself be the title of an earlier plot, so it grows until it is free:
    // "Plot#3" becomes "Plot#3#".
    while (values.has(name)) name += '#'
    values.set(name, column)
  }
  const type = pickKnownIndicatorType(plots.map((plot) => plot.title)) ?? FALLBACK_INDICATOR_TYPE
  // `Object.fromEntries` defines own properties, so a plot titled "__proto__" stays a series. A
  // plain assignment would set the record's prototype and lose it.
  return { type, values: Object.fromEntries(values) }
}

/** Places the outputs that are no plots. A sub-panel's series are the values that it must have room for. */
function assignScriptArtifactsToPanels(script: ScriptIdentity, result: PineScriptResult) {
  // Filled as a side effect of `place`, so it may be read only after all the kinds of output below
  // have been placed.
  const seriesByPanel = new Map<string, Map<string, Column>>()
  const place = <Output extends Placeable>(
    outputs: readonly Output[] | undefined,
    describe: (output: Output, number: number) => [name: string, values: Column | number[]],
  ) =>
    (outputs ?? []).map((output, index): Placed<Output> => {
      const panel = resolvePanel(output, script)
      if (panel === 0) return { ...output, panel }
      const key = scriptSubPanelKeyOf(script.scriptId, panel)
      // The number counts through the whole list of one kind, including outputs on the price pane.
      // If the first line lies there, the second is still "Line#2" in its sub-panel.
      const [name, values] = describe(output, index + 1)
      const series = seriesByPanel.get(key) ?? new Map<string, Column>()
      seriesByPanel.set(key, series.set(name, Array.isArray(values) ? Float64Array.from(values) : values))
      return { ...output, panel, scriptSubPanelKey: key }
    })

  // Each kind names the values that its sub-panel's scale has to cover, such as both ends of a
  // line. Background colours have no values, so 0 and 1 give the panel a range.
  const placed = {
    plotCandles: place(result.plotCandles, ({ title, closes }, n) => [title || `Candle#${n}`, closes]),
    shapes: place(result.shapes, (shape, n) => [shape.title || `Shape#${n}`, seriesOfShape(shape)]),
    lines: place(result.lines, ({ y1, y2 }, n) => [`Line#${n}`, [y1, y2]]),
    linefills: place(result.linefills, ({ line1, line2 }, n) => [
      `Linefill#${n}`,
      [line1.y1, line1.y2, line2.y1, line2.y2],
    ]),
    boxes: place(result.boxes, ({ top, bottom }, n) => [`Box#${n}`, [top, bottom]]),
    hlines: place(result.hlines, ({ title, price }, n) => [title || `HLine#${n}`, [price]]),
    bgcolors: place(result.bgcolors, (_, n) => [`BgColor#${n}`, [0, 1]]),
    labels: place(result.labels, ({ text, price }, n) => [text || `Label#${n}`, [price]]),
  }
  const subPanels = Array.from(seriesByPanel, ([type, series]) => {
    return {
      result: { type: FALLBACK_INDICATOR_TYPE, values: Object.fromEntries(series) },
      type,
      title: script.scriptTitle,
    }
  })
  return { ...placed, subPanels }
}

/**
 * Shapes at absolute positions use their own prices. Others have none, so they count as 1 on bars
 * where the condition holds and NaN elsewhere: true, false, true gives 1, NaN, 1.
 */
function seriesOfShape({ location, prices, conditions }: PineShapeOutput): Column {
  if (location === 'absolute' && prices) return prices
  return new Float64Array(conditions.length).map((_, bar) => (conditions[bar] ? 1 : NaN))
}
