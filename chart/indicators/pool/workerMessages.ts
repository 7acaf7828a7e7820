import type { Candle } from '#packages/core/bars/Candle.ts'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/**
 * How many bar series a worker keeps, the least recently asked for going first. The pool follows the same rule to know
 * what each worker holds. Jobs arrive batch by batch, so a few are enough; each is 4.8 MB at 100,000 bars.
 */
export const HELD_SERIES_COUNT = 4

/** The form that the pool sends. */
export interface PackedIndicatorRequest {
  id: string
  type: string
  /** May be left out when the worker holds the bars of `signature`. */
  packedCandles?: Float64Array
  candleCount: number
  params: IndicatorParams
  symbol?: string
  /** Spares the worker the hashing, and makes it keep the bars for later requests. */
  signature?: string
}

export type PackedIndicatorReply = { id: string; /** Milliseconds. */ duration: number } & (
  | { success: true; result: IndicatorResult }
  | { success: false; error: string }
)

/** What the pool receives. A worker says first that its code has loaded. */
export type IndicatorWorkerMessage = PackedIndicatorReply | { type: 'loaded'; id?: undefined; success?: undefined }

export interface IndicatorWorkerRequest {
  requestId: string
  type: 'calculate'
  indicatorType: string
  params: IndicatorParams
  candles: Candle[]
  symbol?: string
  signature?: string
}

export type IndicatorWorkerReply = { requestId: string; indicatorType: string } & (
  | { type: 'result'; data: IndicatorResult }
  | { type: 'error'; message: string }
)
