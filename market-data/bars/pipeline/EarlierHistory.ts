import { BAR_SIZES, MAX_CANDLES_PER_ENTRY } from '#market-data/bars/options.ts'
import type { RequestPriority } from '#market-data/bars/RequestThrottler.ts'
import type { Series } from '#market-data/bars/Series.ts'
import { delay, isAbortError, throwIfAborted, unlessAborted } from '#packages/core/lifetime/abort.ts'
import { MAX_BARS_PER_PAGE } from '#packages/core/wire/bars.ts'
import type { EarlierCandlesResult, EarlierProgress } from './fetchEarlier.ts'
import type { KlineFetchPipeline } from './KlineFetchPipeline.ts'

/** A read that begins so soon after the last one means that the user is scrolling fast. */
const ESCALATION_WINDOW_MS = 1000
const MAX_ESCALATION_LEVEL = 3
const PREFETCH_PAGES = 2

export interface EarlierOptions {
  requestPriority?: RequestPriority | undefined
  /** The caller's signal ends the read itself, not just the caller's wait for it. */
  prefetch?: boolean
  onProgress?: ((progress: EarlierProgress) => void) | undefined
}

export interface EnsureEarlierOptions {
  signal?: AbortSignal | undefined
  /** How many bars the chart shows. A page fills it at least once. */
  visibleCount?: number | undefined
  requestPriority?: RequestPriority | undefined
  onProgress?: ((progress: EarlierProgress & { pageBars: number }) => void) | undefined
}

interface EarlierHistorySession {
  escalationLevel: number
  lastCompletedAt: number
}

interface PageInFlight {
  beforeMs: number
  countBack: number
  result: Promise<EarlierCandlesResult>
}

/**
 * Pages back through history. A series reads one page at a time, and callers who want the same page share the read.
 * Pages grow while the user keeps scrolling, and the next two are fetched into memory before they are asked for.
 */
export class EarlierHistory {
  /** The pages being loaded, by request key. */
  private readonly inflightLoadMoreRequests = new Map<string, PageInFlight>()
  /** These two maps are keyed by `seriesKeyOf`. */
  private readonly earlierHistorySessions = new Map<string, EarlierHistorySession>()
  private readonly earlierHistoryPrefetchControllers = new Map<string, AbortController>()

  constructor(private readonly pipeline: KlineFetchPipeline) {}

  async getEarlierCandles(
    series: Series,
    page: { beforeMs: number; countBack: number },
    signal: AbortSignal | undefined,
    options: EarlierOptions,
  ): Promise<EarlierCandlesResult> {
    try {
      throwIfAborted(signal)
      for (let running; (running = this.inflightLoadMoreRequests.get(series.requestKey));) {
        this.pipeline.caches.memory.recordDedup()
        // The running read may be a prefetch, which ends when another chart leaves the series. This caller then goes on.
        const result = await unlessAborted(
          running.result.catch(() => undefined),
          signal,
        )
        if (result && running.beforeMs === page.beforeMs && running.countBack === page.countBack) return result
      }
      return await unlessAborted(this.startRead(series, page, signal, options), signal)
    } catch (error) {
      if (isAbortError(error)) return abortedResult()
      throw error
    }
  }

  async ensureEarlierHistory(
    series: Series,
    beforeMs: number,
    { signal, visibleCount = 0, requestPriority = 'urgent', onProgress }: EnsureEarlierOptions,
  ): Promise<EarlierCandlesResult & { pageBars: number }> {
    const key = seriesKeyOf(series)
    const session = this.earlierHistorySessions.get(key)
    const level = session && Date.now() - session.lastCompletedAt <= ESCALATION_WINDOW_MS ? session.escalationLevel : 0
    const pageBars = Math.min(
      Math.max(BAR_SIZES.earlierPage * 2 ** level, Math.ceil(visibleCount) || 0),
      MAX_BARS_PER_PAGE,
    )

    onProgress?.({ phase: 'loading', pageBars })
    const result = await this.getEarlierCandles(series, { beforeMs, countBack: pageBars }, signal, {
      requestPriority,
      onProgress: (progress) => progress.phase === 'retrying' && onProgress?.({ ...progress, pageBars }),
    })
    const escalationLevel = result.status === 'ok' ? Math.min(MAX_ESCALATION_LEVEL, level + 1) : 0
    this.earlierHistorySessions.set(key, { escalationLevel, lastCompletedAt: Date.now() })
    if (result.nextTime) void this.scheduleEarlierHistoryPrefetch(series, result.nextTime, pageBars)
    return { ...result, pageBars }
  }

  /** Ends the prefetches of the series whose `seriesKeyOf` passes the test. */
  clearPrefetches(matches: (seriesKey: string) => boolean): void {
    for (const [key, controller] of this.earlierHistoryPrefetchControllers) {
      if (!matches(key)) continue
      controller.abort()
      this.earlierHistoryPrefetchControllers.delete(key)
    }
  }

  private startRead(
    series: Series,
    page: { beforeMs: number; countBack: number },
    callerSignal: AbortSignal | undefined,
    { requestPriority: priority = 'high', prefetch, onProgress }: EarlierOptions,
  ): Promise<EarlierCandlesResult> {
    const { lifetime } = this.pipeline
    const signal = prefetch && callerSignal ? AbortSignal.any([lifetime, callerSignal]) : lifetime
    const result = this.pipeline
      .fetchEarlier({ series, ...page, signal, priority, onProgress })
      .finally(() => this.inflightLoadMoreRequests.delete(series.requestKey))
    this.inflightLoadMoreRequests.set(series.requestKey, { ...page, result })
    return result
  }

  private async scheduleEarlierHistoryPrefetch(
    series: Series,
    firstBeforeMs: number,
    countBack: number,
  ): Promise<void> {
    const key = seriesKeyOf(series)
    const controllers = this.earlierHistoryPrefetchControllers
    if (controllers.has(key)) return
    const controller = new AbortController()
    controllers.set(key, controller)
    // The chart draws the page that it has just been given first.
    await delay(0)
    const options = { requestPriority: 'low', prefetch: true } as const
    let beforeMs: number | undefined = firstBeforeMs
    for (let page = 0; page < PREFETCH_PAGES && beforeMs && this.hasRoomBefore(series, beforeMs); page++) {
      beforeMs = (await this.getEarlierCandles(series, { beforeMs, countBack }, controller.signal, options)).nextTime
    }
    if (controllers.get(key) === controller) controllers.delete(key)
  }

  /** A prefetched page that the memory could not take would only be read a second time. */
  private hasRoomBefore({ requestKey }: Series, beforeMs: number): boolean {
    const candles = this.pipeline.caches.memory.get(requestKey)?.candles ?? []
    return candles.length < MAX_CANDLES_PER_ENTRY && beforeMs >= (candles[0]?.time ?? Infinity)
  }
}

/** Names a series whatever its adjustment, as a chart does when it leaves one. */
export function seriesKeyOf({ cacheKey, period }: Series): string {
  return `${cacheKey}:${period}`
}

export function abortedResult(): EarlierCandlesResult {
  return { candles: [], status: 'aborted', reason: 'aborted' }
}
