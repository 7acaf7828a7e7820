import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import type {
  BarColors,
  PineBgColorOutput,
  PineBoxOutput,
  PineFillOutput,
  PineHLineOutput,
  PineLabelOutput,
  PineLinefillOutput,
  PineLineOutput,
  PinePlotCandleOutput,
  PinePlotOutput,
  PineShapeOutput,
  PineTableOutput,
} from './pineOutputs.ts'
import type { PineScriptResult } from './PineScriptResult.ts'

/** An output with its place. Panel 0 is the price pane, which has no key. */
export type Placed<Output> = Output & { panel: number; scriptSubPanelKey?: string }

interface ScriptSubPanelResult {
  result: IndicatorResult
  /** The sub-panel's key. */
  type: string
  /** The script's title. */
  title?: string
}

/** The run of one script, or of several, made ready for a chart. Plot ids and sub-panel keys are unique among scripts. */
export interface ScriptChartOutput {
  /** For each script with plots on the price pane, one result that holds them all. */
  overlayResults: IndicatorResult[]
  subPanelResults: ScriptSubPanelResult[]
  overlayPlots: PinePlotOutput[]
  subPanelPlots: { plot: PinePlotOutput; panelKey: string }[]
  plotCandles: Placed<PinePlotCandleOutput>[]
  shapes: Placed<PineShapeOutput>[]
  lines: Placed<PineLineOutput>[]
  linefills: Placed<PineLinefillOutput>[]
  boxes: Placed<PineBoxOutput>[]
  hlines: Placed<PineHLineOutput>[]
  bgcolors: Placed<PineBgColorOutput>[]
  labels: Placed<PineLabelOutput>[]
  /** Null when no bar is coloured. */
  barcolors: BarColors | null
  fills: PineFillOutput[]
  tables: PineTableOutput[]
  rawResult: PineScriptResult
}

/** A later list wins on the bars where it has a colour. */
export function mergeBarColors(lists: readonly (BarColors | null)[]): BarColors | null {
  const present = lists.filter((list) => list !== null)
  if (present.length <= 1) return present[0] ?? null
  const length = Math.max(...present.map((list) => list.length))
  return Array.from({ length }, (_, bar) => present.findLast((list) => list[bar])?.[bar] ?? null)
}
