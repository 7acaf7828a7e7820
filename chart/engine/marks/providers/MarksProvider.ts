interface MarkBase {
  /** The id must be unique among the marks of one query. */
  id: string
  color: string
}

/** A dot above or below a bar. Only its label can be clicked. */
export interface BarMark extends MarkBase {
  kind: 'bar'
  time: number
  position: 'above' | 'below'
  label?: string
  labelColor?: string
  /** Shown while the pointer is on the label. The first text is the heading. */
  tooltip?: readonly string[]
  onClick?(): void
}

/** A pill in the time axis. */
export interface TimescaleMark extends MarkBase {
  kind: 'timescale'
  time: number
  label: string
}

/** A shaded stretch of time. Its ends may come in either order. */
export interface RangeMark extends MarkBase {
  kind: 'range'
  startTime: number
  endTime: number
  opacity?: number
}

export interface HLineMark extends MarkBase {
  kind: 'hline'
  price: number
  width?: number
  style?: 'solid' | 'dashed' | 'dotted'
  label?: string
}

export type ChartMark = BarMark | TimescaleMark | RangeMark | HLineMark

export interface MarksSymbolInfo {
  code: string
  name: string
  market: string
  type: string
  session: string
  timezone: string
  minmov: number
  pricescale: number
  hasIntraday: boolean
  hasDaily: boolean
  supportedResolutions: readonly string[]
  volumePrecision: number
  dataStatus: 'streaming'
}

/** A source of marks, such as the entries of the Dragon-Tiger list. */
export interface MarksProvider {
  id: string
  name: string
  /** Marks of a higher priority place their labels first. The default is 0. */
  priority?: number
  defaultEnabled?: boolean
  /** Returns the marks between `from` and `to`, both included. */
  getMarks(symbol: MarksSymbolInfo, from: number, to: number, timeframe: string): Promise<readonly ChartMark[]>
  dispose?(): void
}
