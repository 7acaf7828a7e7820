import type { ChanLunParams } from '#packages/core/analysis/chanlun/chanLunParams.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { SessionInstrument } from '#packages/core/markets/sessions/SessionProfile.ts'
import type { ReplayProvider, StrategyRunConfig } from './strategy/StrategyRunConfig.ts'

/** Bars together with what it takes to tell when each of them closes. */
export interface PineBarSeries {
  bars: BarColumns
  /** A timeframe of the application ("1h", "1d") or a Pine period ("60", "D"). Without one it is guessed. */
  timeframe?: string
  instrument?: SessionInstrument
}

/** The charted instrument. Whatever is missing comes from the defaults of its market. */
export interface PineSymbolInfo {
  ticker?: string
  tickerId?: string
  prefix?: string
  type?: string
  description?: string
  mintick?: number
  market?: string
  sessionProfile?: string
}

export interface FinancialPoint {
  /** The day of the announcement, as YYYYMMDD or YYYY-MM-DD. */
  annDate: string
  value: number
}

/** Keyed in upper case by "FIELD:PERIOD" or by the field alone. Each list is in ascending order of date. */
export type FinancialData = Readonly<Record<string, readonly FinancialPoint[]>>

/** The last bar has just opened, is being updated, or is played as ticks made from its own prices. */
export type RealtimeLastBarMode = 'stream_new_bar' | 'stream_update' | 'ohlc_simulate'

export interface PineExecuteOptions {
  /** The values to use for inputs, by the input's title. */
  inputOverrides?: ReadonlyMap<string, number | string>
  symbolInfo?: PineSymbolInfo
  /** The chart's timeframe, written as in `PineBarSeries`. */
  timeframe?: string
  /** Bars that the caller holds for this run and that count against `MAX_AUXILIARY_BARS`, such as replay sub-bars. */
  auxiliaryBarReservation?: number
  /** Asked at most once for each symbol and Pine period. The bars may be finer, and are joined then. */
  getCrossSymbolCandles?: (symbol: string, period: string) => PineBarSeries | undefined
  /**
   * The charted instrument's bars of other timeframes, by the Pine period for which they are meant. Those of a coarser
   * period may be finer, and are joined. The chart's own period has bars from before the chart's first.
   */
  lowerTimeframeCandles?: Readonly<Record<string, PineBarSeries>>
  financialData?: FinancialData
  /** Returns a library's source. Without a resolver no import is loaded, not even a shipped library. */
  resolveImport?: (path: string) => string | null | undefined
  /** Without a mode the last bar is confirmed history. */
  realtimeLastBarMode?: RealtimeLastBarMode
  /** The parameters for the `chanlun.*` functions. */
  chanLunParams?: Partial<ChanLunParams>
  strategyConfig?: StrategyRunConfig
  /** This is used by strategies that declare `use_bar_magnifier`. */
  replayProvider?: ReplayProvider
}
