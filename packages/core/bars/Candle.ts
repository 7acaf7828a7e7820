/** "forming" is the live bar; "provisional" is sealed, but may still be revised. */
export type CandleFactState = 'forming' | 'provisional' | 'final' | 'corrected' | 'rejected'

export type LimitFlag = 'up' | 'down'

/** One bar. Times are epoch milliseconds; A-share volume is in shares and turnover in yuan. Long series are `BarColumns`. */
export interface Candle {
  /** The bar's start, unless `timeLabel` says otherwise. */
  time: number
  startTime?: number
  /** The time at which the bar ends. That moment is not part of the bar. */
  endTime?: number
  timeLabel?: 'open' | 'close' | 'unspecified'
  open: number
  high: number
  low: number
  close: number
  volume: number
  turnover?: number
  tradeCount?: number
  /** Open interest. */
  oi?: number
  /** Settlement price. */
  settle?: number

  /**
   * What the bar's change counts from. The service sends it where that isn't the close of the bar before, which is on
   * ex-dividend days with unadjusted prices. A chart fills it in for its own copies of all other bars.
   */
  prevClose?: number
  /** The earlier settlement of the contract that a main one stands for from this day on. */
  prevSettle?: number
  /** What the traded prices of a back-adjusted bar were multiplied by. */
  adjustmentFactor?: number

  /** A chart adds it to its own copies; it is never sent or stored. */
  limitFlag?: LimitFlag

  _factRevision?: number
  _factState?: CandleFactState
  _factOrigin?: string
  /** "cache" marks a bar that the page has built itself, until the service has it. */
  _factPlane?: 'history' | 'hot' | 'cache'
  _factUpdatedAt?: number
  _factLineageId?: string
  /** Time of the live quote that last patched the bar. */
  _quoteTimestamp?: number
  _degradedOhlc?: boolean
  _source?: string
  _volumeBaseline?: number
  _turnoverBaseline?: number
}
