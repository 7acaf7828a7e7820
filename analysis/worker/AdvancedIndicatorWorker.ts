/*
 * Answers analysis requests inside the worker. Each request first brings the stored bars of its
 * scope up to date, then runs the engines on them and posts a result or an error under the same
 * `requestId`. A refined result can be posted as well, through a callback given to the engines.
 */
import { createBarColumns, sliceBars, writeBars, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import { NUMBERS_PER_BAR, unpackBars } from '#packages/core/bars/packedBars.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { AnalysisEngines } from './AnalysisEngines.ts'
import { DEFAULT_SCOPE, packResult, type AdvancedIndicatorReply, type AdvancedIndicatorRequest } from './messages.ts'

/** Room for this many further bars, so that a new bar seldom moves the series. */
const SPARE_BARS = 256

/** The worker's side of the pool. It keeps each chart's bars, so that a request brings only those that changed. */
export class AdvancedIndicatorWorker {
  private readonly engines = new AnalysisEngines('local-worker')
  private readonly storageByScope = new Map<string, BarColumns>()

  constructor(private readonly post: (reply: AdvancedIndicatorReply) => void) {}

  handleAdvancedRequest(request: AdvancedIndicatorRequest | null | undefined): void {
    // Without a `requestId` the page could not match a reply to its request, so none is sent.
    if (!request?.type || !request.requestId) return
    const { requestId, type: indicatorType, scope = DEFAULT_SCOPE } = request
    try {
      // The bars are taken inside the `try`, so that a failure to unpack them is also reported.
      const result = this.engines.calculate(request, this.takeBars(scope, request), scope, (refined) =>
        this.post({ requestId, type: 'refined', indicatorType, data: packResult(refined) }),
      )
      this.post({ requestId, type: 'result', indicatorType, data: packResult(result) })
    } catch (failure) {
      this.post({ requestId, type: 'error', indicatorType, message: messageOf(failure) })
    }
  }

  /**
   * Writes the received tail behind the first `keptBarCount` bars and returns just the bars in
   * use.
   */
  private takeBars(scope: string, { candles, keptBarCount, forgetScope }: AdvancedIndicatorRequest): BarColumns {
    if (forgetScope !== undefined) this.storageByScope.delete(forgetScope)
    const tail = unpackBars(candles, candles.length / NUMBERS_PER_BAR)
    const length = keptBarCount + tail.length
    // With nothing kept, the request carries the whole series, so the old storage is left out and
    // replaced.
    let storage = keptBarCount > 0 ? this.storageByScope.get(scope) : undefined
    // A first request with 1000 bars makes room for 1256, so the next 256 new bars are written in
    // place.
    if (!storage || storage.length < length) {
      const grown = createBarColumns(length + SPARE_BARS)
      if (storage) writeBars(grown, 0, storage)
      this.storageByScope.set(scope, (storage = grown))
    }
    writeBars(storage, keptBarCount, tail)
    // Cuts off the spare room, which would otherwise be analysed as bars.
    return sliceBars(storage, 0, length)
  }
}
