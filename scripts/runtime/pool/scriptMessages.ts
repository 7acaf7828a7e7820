// What the page and a script worker say to each other. A request holds everything that its run may ask for.
import type { PineBarSeries, PineExecuteOptions } from '#pine/PineExecuteOptions.ts'
import type { PackedScriptResult } from './packedScriptResult.ts'

export type ScriptLanguage = 'pine'

/** A series whose bars are written by `packBars`. Series with the same bars share one buffer. */
export type PackedSeries = Omit<PineBarSeries, 'bars'> & { bars: Float64Array }

/** The sub-bars of bar i are those from `starts[i]` to before `starts[i + 1]`. */
export interface PackedSubBars {
  bars: Float64Array
  starts: Uint32Array
}

type PageSideOptions = 'resolveImport' | 'getCrossSymbolCandles' | 'replayProvider' | 'lowerTimeframeCandles'

export interface ScriptWorkerConfig extends Omit<PineExecuteOptions, PageSideOptions> {
  /** Keyed by import path. */
  importedScripts: ReadonlyMap<string, string>
  /** Keyed by the timeframe as Pine writes it, such as "5". */
  lowerTimeframeCandles: ReadonlyMap<string, PackedSeries>
  /** Keyed by `crossSymbolKey`. Absent when the caller has no source of other symbols. */
  crossSymbolCandles?: ReadonlyMap<string, PackedSeries | undefined>
  replaySubBars?: PackedSubBars
}

export interface ScriptWorkerRequest {
  requestId: string
  type: 'execute'
  language: ScriptLanguage
  code: string
  candles: Float64Array
  config: ScriptWorkerConfig
}

export type ScriptWorkerReply =
  /** The first message of each worker. */
  | { type: 'loaded'; requestId?: undefined }
  | ({ requestId: string; type: 'result' } & PackedScriptResult)
  | { requestId: string; type: 'error'; message: string }

/** Without a period, the series is for all that the script asks of the symbol and nobody could tell before the run. */
export function crossSymbolKey(symbol: string, period = ''): string {
  return `${symbol.trim().toUpperCase()} ${period}`
}
