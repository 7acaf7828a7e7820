import type { BarColors, PineFillOutput, PinePlotOutput } from '#packages/core/scripts/pineOutputs.ts'
import { mergeBarColors, type ScriptChartOutput } from '#packages/core/scripts/ScriptChartOutput.ts'
import {
  EMPTY_SCRIPT_BATCH,
  type ScriptFill,
  type ScriptOutputBatch,
  type ScriptPlot,
} from '#packages/core/scripts/ScriptOutputBatch.ts'
import { plotshapeConditionsToMarks } from './plotshapeConditionsToMarks.ts'

/** What a chart draws of one run. A list that the output lacks counts as empty. */
export function toScriptBatch(output: Partial<ScriptChartOutput>, title?: string): ScriptOutputBatch {
  const { subPanelResults = [], subPanelPlots = [], overlayPlots = [], shapes = [], fills = [] } = output
  const plotSubPanels = subPanelPlots.map(({ plot, panelKey }) => ({ plot: toPlot(plot), panelKey }))
  return {
    overlays: output.overlayResults ?? [],
    subPanels: subPanelResults.map(({ type, result, title: ownTitle }) => {
      const colors = plotSubPanels.filter(({ panelKey }) => panelKey === type).map(({ plot }) => plot.color)
      // The series of a panel without plots only made room, and are no values for its title to read out.
      const values = colors.length > 0 ? result.values : {}
      return { type, title: title ?? ownTitle ?? '', result: { type: result.type, values }, colors }
    }),
    plotOverlays: overlayPlots.map(toPlot),
    plotSubPanels,
    plotCandles: output.plotCandles ?? [],
    shapes: plotshapeConditionsToMarks(shapes),
    lines: output.lines ?? [],
    linefills: output.linefills ?? [],
    boxes: output.boxes ?? [],
    hlines: output.hlines ?? [],
    bgcolors: output.bgcolors ?? [],
    fills: fills.map(toFill),
    labels: output.labels ?? [],
    tables: output.tables ?? [],
    barcolors: Array.isArray(output.barcolors) ? output.barcolors : null,
  }
}

/** The batches must count by the same bars. A later one's bar colours win where it has any. */
export function mergeScriptBatches(batches: readonly ScriptOutputBatch[]): ScriptOutputBatch {
  const { barcolors: _, ...lists } = EMPTY_SCRIPT_BATCH
  for (const name of Object.keys(lists) as (keyof typeof lists)[]) {
    Object.assign(lists, { [name]: batches.flatMap<unknown>((batch) => batch[name]) })
  }
  return { ...lists, barcolors: mergeBarColors(batches.map((batch) => batch.barcolors)) }
}

/** A plot that keeps its colour loses the list: it is drawn as one path, and far less is copied to the render worker. */
function toPlot(plot: PinePlotOutput): ScriptPlot {
  const color = onlyColorOf(plot.colors, (index) => !Number.isNaN(plot.values[index]))
  if (color === undefined) return plot
  return { ...plot, colors: undefined, color: color ?? 'transparent' }
}

function toFill(fill: PineFillOutput): ScriptFill {
  const color = onlyColorOf(fill.colors, (index) => fill.colors[index] !== null)
  return color === undefined ? fill : { ...fill, colors: undefined, color: color ?? fill.color }
}

/** Undefined when the bars that count have several colours, or when none counts. */
function onlyColorOf(colors: BarColors, counts: (index: number) => boolean): string | null | undefined {
  let only: string | null | undefined
  for (let index = 0; index < colors.length; index++) {
    if (colors[index] === only || !counts(index)) continue
    if (only !== undefined) return undefined
    only = colors[index]
  }
  return only
}
