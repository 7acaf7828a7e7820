// What a script draws. A list "for each bar" is as long as the run's bars; numbers are NaN and colours null where the
// script gave none. `panel` is 0 in a result: the chart decides later where an output goes.
import type { Column } from '#packages/core/bars/BarColumns.ts'

export type BarColors = (string | null)[]

export type PinePlotStyle = 'line' | 'stepline' | 'histogram' | 'columns' | 'circles' | 'cross' | 'area' | 'linebr'
export type PineLineStyle = 'solid' | 'dashed' | 'dotted'
export type PineShapeLocation = 'abovebar' | 'belowbar' | 'top' | 'bottom' | 'absolute'
export type PineShapeSize = 'tiny' | 'small' | 'normal' | 'large' | 'huge'
export type PineShapeStyle =
  | 'triangleup'
  | 'triangledown'
  | 'circle'
  | 'cross'
  | 'diamond'
  | 'square'
  | 'flag'
  | 'arrowup'
  | 'arrowdown'
  | 'labelup'
  | 'labeldown'

/** How the script gave an x. In an output, x is always a bar index. */
export type PineXLocation = 'bar_index' | 'bar_time'

export interface PinePlotOutput {
  kind: 'plot'
  id: string
  values: Column
  colors: BarColors
  title: string
  /** The colour of the first call. */
  color: string
  linewidth: number
  style: PinePlotStyle
  panel: number
  forceOverlay?: true
  histbase: number
  histbaseExplicit?: true
  hidden?: true
  linestyle?: PineLineStyle
}

export interface PinePlotCandleOutput {
  kind: 'plotcandle'
  id: string
  title: string
  opens: Column
  highs: Column
  lows: Column
  closes: Column
  colors: BarColors
  wickColors: BarColors
  borderColors: BarColors
  panel: number
  forceOverlay?: true
  barStyle: 'candle' | 'ohlc'
}

export interface PineShapeOutput {
  kind: 'plotshape'
  conditions: boolean[]
  /** The prices are present only with the location "absolute". */
  prices?: Column
  title: string
  style: PineShapeStyle
  location: PineShapeLocation
  color: string
  colors: BarColors
  size: PineShapeSize
  text?: string
  textcolor?: string
  textcolors: BarColors
  panel: number
  forceOverlay?: true
}

export interface PineBgColorOutput {
  kind: 'bgcolor'
  colors: BarColors
  panel: number
  forceOverlay?: true
}

export interface PineBarColorOutput {
  kind: 'barcolor'
  colors: BarColors
}

/** The two ids name plots or horizontal lines. */
export interface PineFillOutput {
  kind: 'fill'
  plot1Id: string
  plot2Id: string
  color: string
  /** A bar without a colour takes `color`; one that the script left unpainted is "transparent". */
  colors: BarColors
  opacity: number
}

export interface PineHLineOutput {
  kind: 'hline'
  id: string
  price: number
  title: string
  color: string
  linestyle: PineLineStyle
  linewidth: number
  panel: number
}

export interface PineLineSegment {
  x1: number
  y1: number
  x2: number
  y2: number
  extend: string
}

/** The segments of a polyline have neither `width` nor `xloc`. */
export interface PineLineOutput extends PineLineSegment {
  kind: 'line'
  color: string
  lineStyle: PineLineStyle
  width?: number
  xloc?: PineXLocation
  forceOverlay?: true
}

export interface PineLinefillOutput {
  kind: 'linefill'
  line1: PineLineSegment
  line2: PineLineSegment
  color: string
  forceOverlay?: true
}

export interface PineBoxOutput {
  kind: 'box'
  left: number
  top: number
  right: number
  bottom: number
  borderColor: string
  bgColor: string
  borderWidth: number
  extend: string
  text?: string
  textColor: string
  textSize: string
  textHalign: string
  textValign: string
  textWrap: 'auto' | 'none'
  textFontFamily?: 'monospace'
  xloc: PineXLocation
  forceOverlay?: true
}

export interface PineLabelOutput {
  kind: 'label'
  barIndex: number
  price: number
  panel: number
  text: string
  color: string
  textColor: string
  style: string
  size: string
  tooltip?: string
  textFontFamily?: 'monospace'
  xloc: PineXLocation
  textHalign: 'left' | 'center' | 'right'
  textValign: 'top' | 'center' | 'bottom'
  forceOverlay?: true
}

export interface PineTableCellOutput {
  col: number
  row: number
  text: string
  bgColor: string
  textColor: string
}

export interface PineMergedArea {
  startCol: number
  startRow: number
  endCol: number
  endRow: number
}

export interface PineTableOutput {
  kind: 'table'
  /** A position such as "top_right". */
  position: string
  columns: number
  rows: number
  cells: PineTableCellOutput[]
  mergedCells?: PineMergedArea[]
  borderColor: string
  borderWidth: number
}
