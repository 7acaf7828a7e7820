// What a chart draws for its scripts. Bar indexes count from the oldest bar on which the scripts ran.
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
  PineShapeLocation,
  PineShapeSize,
  PineShapeStyle,
  PineTableOutput,
} from './pineOutputs.ts'

/** Without either field an element is on the price pane. */
export interface Routed {
  panel?: number
  scriptSubPanelKey?: string
}

interface Themed {
  /** Names a colour of the chart's theme, such as "bullish", which takes the place of the element's own. */
  themeColorRole?: string
}

type Element<Output> = Omit<Output, 'kind' | 'panel'> & Routed

/** Without `colors`, every bar has the one `color`. */
type Colored<Output> = Omit<Element<Output>, 'colors'> & { colors?: BarColors }

export type ScriptPlot = Colored<PinePlotOutput>
export type ScriptFill = Colored<PineFillOutput>
export type ScriptCandlePlot = Element<PinePlotCandleOutput>
export type ScriptLine = Element<PineLineOutput> & Themed
type ScriptLinefill = Element<PineLinefillOutput>
export type ScriptBox = Element<PineBoxOutput>
export type ScriptHline = Element<PineHLineOutput>
type ScriptBgcolor = Element<PineBgColorOutput>
export type ScriptLabel = Omit<Element<PineLabelOutput>, 'xloc'> & Themed
export type ScriptTable = PineTableOutput

export interface ScriptShape extends Routed, Themed {
  barIndex: number
  title: string
  style: PineShapeStyle
  location: PineShapeLocation
  /** The price is used with the location "absolute". */
  price?: number
  color: string
  size: PineShapeSize
  text?: string
  textcolor?: string
  /** A marker that has one is drawn with a bubble that names the rule. */
  ruleName?: string
}

interface ScriptSubPanel {
  /** The panel's key. */
  type: string
  title: string
  result: IndicatorResult
  colors?: string[]
}

export interface ScriptOutputBatch {
  overlays: readonly IndicatorResult[]
  subPanels: readonly ScriptSubPanel[]
  plotOverlays: readonly ScriptPlot[]
  plotSubPanels: readonly { plot: ScriptPlot; panelKey: string }[]
  plotCandles: readonly ScriptCandlePlot[]
  shapes: readonly ScriptShape[]
  lines: readonly ScriptLine[]
  linefills: readonly ScriptLinefill[]
  boxes: readonly ScriptBox[]
  hlines: readonly ScriptHline[]
  bgcolors: readonly ScriptBgcolor[]
  fills: readonly ScriptFill[]
  labels: readonly ScriptLabel[]
  tables: readonly ScriptTable[]
  /** The colours for the chart's own bars. */
  barcolors: BarColors | null
}

/** The fills of a backtest, drawn on top of the strategy's own outputs. */
export type BacktestExecutionArtifacts = Pick<ScriptOutputBatch, 'shapes' | 'lines' | 'labels'>

export const EMPTY_SCRIPT_BATCH: ScriptOutputBatch = {
  overlays: [],
  subPanels: [],
  plotOverlays: [],
  plotSubPanels: [],
  plotCandles: [],
  shapes: [],
  lines: [],
  linefills: [],
  boxes: [],
  hlines: [],
  bgcolors: [],
  fills: [],
  labels: [],
  tables: [],
  barcolors: null,
}
