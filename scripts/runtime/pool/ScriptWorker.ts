/*
 * Runs one script for each "execute" message and posts back one reply with the same request id.
 * The packed bars and the config are first unpacked into the options that the engine expects, then
 * the engine runs in one go, and its result is packed for the way back. Data that the page would
 * look up on demand must already be in the message, because the callbacks given to the engine only
 * read from it.
 */
import { createChanLunReplay } from '#analysis/chanlun/ChanLunReplay.ts'
import { sliceBars, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import { NUMBERS_PER_BAR, unpackBars } from '#packages/core/bars/packedBars.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { PineEngine } from '#pine/engine/PineEngine.ts'
import type { PineExecuteOptions } from '#pine/PineExecuteOptions.ts'
import type { ReplayProvider } from '#pine/strategy/StrategyRunConfig.ts'
import { packScriptResult } from './packedScriptResult.ts'
import {
  crossSymbolKey,
  type PackedSeries,
  type PackedSubBars,
  type ScriptWorkerConfig,
  type ScriptWorkerReply,
  type ScriptWorkerRequest,
} from './scriptMessages.ts'

/** The worker's side of a run. A failure of the script is part of its result; an "error" is a failure of the worker. */
export class ScriptWorker {
  /**
   * Both the channel and the engine are passed in, so the logic also runs without a real worker.
   * One engine serves all the messages of an instance.
   */
  constructor(
    private readonly post: (reply: ScriptWorkerReply) => void,
    private readonly engine = new PineEngine({ createChanLunReplay }),
  ) {}

  receive(message: unknown): void {
    // Messages of other kinds are dropped without a reply.
    if (!isRecord(message) || message['type'] !== 'execute') return
    const { requestId, code, candles, config } = message as unknown as ScriptWorkerRequest
    try {
      if (!(candles instanceof Float64Array) || typeof code !== 'string') {
        throw new Error('Invalid input: candles must be an array and code must be a string')
      }
      const result = this.engine.execute(code, unpack(candles), optionsOf(config))
      // Packing and posting are inside the `try` too, so a result that can't be packed or copied
      // still ends in an "error" reply and the request isn't left waiting.
      this.post({ requestId, type: 'result', ...packScriptResult(result) })
    } catch (failure) {
      this.post({ requestId, type: 'error', message: messageOf(failure) })
    }
  }
}

function optionsOf(config: ScriptWorkerConfig): PineExecuteOptions {
  const { importedScripts, lowerTimeframeCandles, crossSymbolCandles, replaySubBars, ...plain } = config
  // The engine counts bars that come under several names once, and knows them by their identity.
  const unpacked = new Map<Float64Array, BarColumns>()
  // Series that share one array get the same unpacked object. Unpacking it for each name would
  // give equal bars with different identities, and the engine would count them twice.
  const seriesOf = (series: PackedSeries) => {
    const bars = unpacked.get(series.bars) ?? unpack(series.bars)
    unpacked.set(series.bars, bars)
    return { ...series, bars }
  }
  const getCrossSymbolCandles = (symbol: string, period: string) => {
    // Bars stored for the exact period come first, then those stored for the symbol alone.
    const key = [crossSymbolKey(symbol, period), crossSymbolKey(symbol)].find((name) => crossSymbolCandles?.has(name))
    if (!key) throw new Error(`Cross-symbol data for "${symbol}" was not materialized before Worker execution`)
    // A key that is present without a series gives that empty value back, unlike a missing key,
    // which throws above.
    const series = crossSymbolCandles!.get(key)
    return series && seriesOf(series)
  }
  return {
    ...plain,
    // Also when the page found no library: without a resolver the engine doesn't load the shipped ones either.
    resolveImport: (path) => importedScripts.get(path),
    lowerTimeframeCandles: Object.fromEntries(
      Array.from(lowerTimeframeCandles, ([period, series]) => [period, seriesOf(series)]),
    ),
    getCrossSymbolCandles: crossSymbolCandles && getCrossSymbolCandles,
    replayProvider: replaySubBars && replayProviderOf(replaySubBars),
  }
}

function replayProviderOf({ bars, starts }: PackedSubBars): ReplayProvider {
  const subBars = unpack(bars)
  // `starts` needs one entry more than there are chart bars, since each bar ends where the next
  // begins. With starts 0, 4, 8, bar 1 gets the sub-bars 4 to 7.
  return { getSubBars: (barIndex) => sliceBars(subBars, starts[barIndex]!, starts[barIndex + 1]!) }
}

/**
 * The number of bars isn't sent but follows from the length, so the array must hold whole bars.
 */
function unpack(packed: Float64Array): BarColumns {
  return unpackBars(packed, packed.length / NUMBERS_PER_BAR)
}
