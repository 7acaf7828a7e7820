import { getScriptOutputsForPanel } from '#chart/engine/panels/scriptPanelKey.ts'
import { findOffset, shift, type Origin } from '#chart/indicators/manager/ResultPlacer.ts'
import type { BarColumns, Column } from '#packages/core/bars/BarColumns.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import type { BarColors, PineLineSegment } from '#packages/core/scripts/pineOutputs.ts'
import { EMPTY_SCRIPT_BATCH, type Routed, type ScriptOutputBatch } from '#packages/core/scripts/ScriptOutputBatch.ts'
import { mapBarSeries, mapPlot } from './mapSeries.ts'

/**
 * A batch together with the bars that it was made from. The chart may have loaded history or changed its series since,
 * so the batch is placed by the times of those bars, anew for each look at it.
 */
export class PlacedBatch {
  /** The batch's panels without any values, for a chart on which the batch has no place. */
  readonly emptyPanels: ScriptOutputBatch
  private readonly origin: Origin
  private placed: { key: string; batch: ScriptOutputBatch } | undefined

  constructor(
    readonly given: ScriptOutputBatch,
    { time, open }: Origin,
  ) {
    this.origin = { time, open }
    const subPanels = given.subPanels.map((panel) => ({ ...panel, result: { ...panel.result, values: {} } }))
    this.emptyPanels = { ...EMPTY_SCRIPT_BATCH, subPanels }
  }

  /** The same outputs under another name, which their panels show. */
  withTitle(title: string): PlacedBatch {
    if (this.given.subPanels.every((panel) => panel.title === title)) return this
    const subPanels = this.given.subPanels.map((panel) => ({ ...panel, title }))
    return new PlacedBatch({ ...this.given, subPanels }, this.origin)
  }

  /**
   * Returns the batch placed by the indexes of `bars`: the same object until these change. On another series only the
   * empty panels are left.
   */
  on(bars: BarColumns): ScriptOutputBatch {
    const offset = findOffset(this.origin, bars)
    if (offset === null) return this.emptyPanels
    const key = `${offset}|${bars.length}`
    if (this.placed?.key !== key) {
      const hasAllBars = offset + this.origin.time.length <= bars.length
      this.placed = { key, batch: placeBatch(this.given, { offset, barCount: bars.length, hasAllBars }) }
    }
    return this.placed.batch
  }
}

export function withoutSubPanels(batch: ScriptOutputBatch, keys: readonly string[]): ScriptOutputBatch {
  const outside = <Output extends Routed>(outputs: readonly Output[]) => {
    const inside = new Set(keys.flatMap((key) => getScriptOutputsForPanel(outputs, key)))
    return outputs.filter((output) => !inside.has(output))
  }
  const plotIds = batch.plotSubPanels.filter(({ panelKey }) => keys.includes(panelKey)).map(({ plot }) => plot.id)
  return {
    ...batch,
    subPanels: batch.subPanels.filter(({ type }) => !keys.includes(type)),
    plotSubPanels: batch.plotSubPanels.filter(({ panelKey }) => !keys.includes(panelKey)),
    fills: batch.fills.filter(({ plot1Id, plot2Id }) => !plotIds.includes(plot1Id) && !plotIds.includes(plot2Id)),
    hlines: outside(batch.hlines),
    bgcolors: outside(batch.bgcolors),
    labels: outside(batch.labels),
  }
}

interface Placement {
  /** Everything moves by so many bars. */
  offset: number
  /** Of the chart. Series and markers are cut off after the last bar. */
  barCount: number
  /** The chart reaches as far as the bars that the batch was made from, so labels after its last bar belong there. */
  hasAllBars: boolean
}

function placeBatch(batch: ScriptOutputBatch, { offset, barCount, hasAllBars }: Placement): ScriptOutputBatch {
  // A plot and its panel's result share one column. This map moves that column once, so that they still share it.
  const columns = new Map<Column, Column>()
  const column = (values: Column) => {
    if (!columns.has(values)) {
      const moved = shift(values, offset)
      columns.set(values, moved.length > barCount ? moved.subarray(0, barCount) : moved)
    }
    return columns.get(values)!
  }
  const colors = (list: BarColors): BarColors => {
    if (offset === 0 && list.length <= barCount) return list
    const moved =
      offset > 0 ? Array.from({ length: offset }, (): string | null => null).concat(list) : list.slice(-offset)
    return moved.slice(0, barCount)
  }
  const result = ({ type, values }: IndicatorResult) => ({
    type,
    values: Object.fromEntries(Object.entries(values).map(([name, series]) => [name, column(series)])),
  })
  const change = { column, colors }
  const segment = <Line extends PineLineSegment>(line: Line) => ({
    ...line,
    x1: line.x1 + offset,
    x2: line.x2 + offset,
  })
  const atBars = <Mark extends { barIndex: number }>(marks: readonly Mark[], end = barCount) =>
    marks
      .filter(({ barIndex }) => barIndex + offset < end)
      .map((mark) => (offset === 0 ? mark : { ...mark, barIndex: mark.barIndex + offset }))

  return {
    overlays: batch.overlays.map(result),
    subPanels: batch.subPanels.map((panel) => ({ ...panel, result: result(panel.result) })),
    plotOverlays: batch.plotOverlays.map((plot) => mapPlot(plot, change)),
    plotSubPanels: batch.plotSubPanels.map((entry) => ({ ...entry, plot: mapPlot(entry.plot, change) })),
    ...mapBarSeries(batch, change),
    shapes: atBars(batch.shapes),
    labels: atBars(batch.labels, hasAllBars ? Infinity : barCount),
    lines: batch.lines.map(segment),
    linefills: batch.linefills.map((fill) => ({ ...fill, line1: segment(fill.line1), line2: segment(fill.line2) })),
    boxes: batch.boxes.map((box) => ({ ...box, left: box.left + offset, right: box.right + offset })),
    barcolors: batch.barcolors && colors(batch.barcolors),
    hlines: batch.hlines,
    tables: batch.tables,
  }
}
