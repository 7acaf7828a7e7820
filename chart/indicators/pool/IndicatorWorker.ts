/*
 * Checks an incoming message, calculates the indicator and posts the outcome. Two request forms
 * are told apart by their shape; they differ in how bars arrive and how the reply is laid out, but
 * share the engine and the copying of results. Packed requests may name bars by signature instead
 * of sending them, which works while this worker still holds them. Errors during the work become
 * replies, so the sender is not left waiting.
 */
import { IndicatorEngine } from '#chart/indicators/engine/IndicatorEngine.ts'
import { toBarColumns, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import { NUMBERS_PER_BAR, unpackBars } from '#packages/core/bars/packedBars.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'
import {
  HELD_SERIES_COUNT,
  type IndicatorWorkerReply,
  type IndicatorWorkerRequest,
  type PackedIndicatorReply,
  type PackedIndicatorRequest,
} from './workerMessages.ts'

const MAX_PACKED_BARS = 500_000

type PostReply = (reply: PackedIndicatorReply | IndicatorWorkerReply, transfer: ArrayBuffer[]) => void

/** The worker's side of the pool: one reply for each request of either form, none for anything else. */
export class IndicatorWorker {
  /**
   * Bars by signature, so that a later request can leave them out. The size comes from the module
   * that defines the messages, and a series pushed out must be sent again.
   */
  private readonly heldBars = new LruMap<string, BarColumns>(HELD_SERIES_COUNT)

  constructor(
    private readonly post: PostReply,
    private readonly engine = new IndicatorEngine(),
  ) {}

  receive(message: unknown): void {
    // The two checks cannot both pass, because a packed request may not have the type `calculate`.
    if (isPackedRequest(message)) this.answerPacked(message)
    else if (isRecordRequest(message)) this.answerRecord(message)
  }

  private answerPacked(request: PackedIndicatorRequest): void {
    const startMs = performance.now()
    const { id, type, params, symbol, signature } = request
    try {
      // Inside the `try` along with `post`, so bad bars, a failing calculator and a refused
      // transfer all end in the error reply.
      const { result, buffers } = copyForTransfer(
        this.engine.calculate(type, this.barsOf(request), params, symbol, signature),
      )
      this.post({ id, success: true, result, duration: performance.now() - startMs }, buffers)
    } catch (error) {
      this.post({ id, success: false, error: messageOf(error), duration: performance.now() - startMs }, [])
    }
  }

  private answerRecord({ requestId, indicatorType, candles, params, symbol, signature }: IndicatorWorkerRequest): void {
    try {
      // Malformed candles fail here, within the `try`, and are reported under the request's own
      // id.
      const bars = toBarColumns(candles)
      const { result, buffers } = copyForTransfer(this.engine.calculate(indicatorType, bars, params, symbol, signature))
      this.post({ requestId, type: 'result', indicatorType, data: result }, buffers)
    } catch (error) {
      this.post({ requestId, type: 'error', indicatorType, message: messageOf(error) }, [])
    }
  }

  private barsOf({ packedCandles, candleCount, signature }: PackedIndicatorRequest): BarColumns {
    // Bars that are sent but invalid do not fall back to held ones. The `!` rests on
    // `isPackedRequest`, which demands a signature when no bars come along.
    const bars = packedCandles ? unpackIfValid(packedCandles, candleCount) : this.heldBars.get(signature!)
    if (!bars) throw new Error('Invalid packed candle payload')
    // Stored before the calculation starts, so the bars stay held even if the calculator then
    // throws.
    if (signature) this.heldBars.set(signature, bars)
    return bars
  }
}

function isPackedRequest(message: unknown): message is PackedIndicatorRequest {
  if (!isRecord(message)) return false
  const { id, type, packedCandles, candleCount, params, signature } = message
  // Either the bars themselves or a signature to find them by. Other values, `null` included,
  // match neither case.
  const namesBars = packedCandles === undefined ? typeof signature === 'string' : packedCandles instanceof Float64Array
  const namesIndicator = typeof type === 'string' && type !== 'calculate' && isRecord(params)
  return typeof id === 'string' && typeof candleCount === 'number' && namesBars && namesIndicator
}

function isRecordRequest(message: unknown): message is IndicatorWorkerRequest {
  if (!isRecord(message)) return false
  return message.type === 'calculate' && typeof message.requestId === 'string' && Array.isArray(message.candles)
}

function unpackIfValid(packed: Float64Array, count: number): BarColumns | undefined {
  // A NaN count fails both comparisons and is refused. A longer buffer is accepted, and the
  // surplus is not read.
  const isValid = count >= 0 && count <= MAX_PACKED_BARS && packed.length >= count * NUMBERS_PER_BAR
  // A fraction is rounded down after the check: 2.5 asks for room for 2.5 bars and unpacks 2.
  return isValid ? unpackBars(packed, Math.floor(count)) : undefined
}

/**
 * Copies the series for transfer. Transferring a buffer empties it for the sender, and the worker's cache still needs
 * the originals.
 */
function copyForTransfer({ type, values }: IndicatorResult): { result: IndicatorResult; buffers: ArrayBuffer[] } {
  // `slice` gives each copy a buffer of its own, exactly as long as the series, where `subarray`
  // would share the cached one.
  const copies = Object.entries(values).map(([name, series]) => [name, series.slice()] as const)
  return { result: { type, values: Object.fromEntries(copies) }, buffers: copies.map(([, series]) => series.buffer) }
}
