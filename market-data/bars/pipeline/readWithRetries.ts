import { t } from '#app/i18n/i18n.ts'
import type { Series } from '#market-data/bars/Series.ts'
import { createMarketDataError, MarketDataError } from '#market-data/facade/MarketDataError.ts'
import { isCanonicalInstrumentId } from '#market-data/instruments/instrumentLookup.ts'
import { resolveInstrumentId } from '#market-data/instruments/resolveInstrument.ts'
import { delay, throwIfAborted } from '#packages/core/lifetime/abort.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { sourceIntervalOf } from '#packages/core/markets/timeframes/baseTimeframeOf.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { lowerText, trimmedText } from '#packages/core/records/trimmedText.ts'

const HISTORY_TOPICS = ['market:history']
const WARMING_DELAYS_MS = [500, 1000, 1000, 1000, 1500, 1500, 1500]
const WARMING_BUDGET_MS = 8000
const NETWORK_RETRY_DELAY_MS = 1500
/** With the second that the database may take, the user gets bars or a message within ten seconds. */
const DEADLINE_MS = 9000

interface RetryOptions {
  signal: AbortSignal
  /** Whether a failed connection is tried a second time. */
  retriesNetwork?: boolean
  /** False for a reader that has something else to show while the service prepares the series. */
  waitsForWarming?: boolean
  /** Called before each wait. `attempt` counts from 1. */
  onWait?: (attempt: number, delayMs: number) => void
}

/** Repeats a read while the service is still preparing the series. `read` gets the number of failed attempts. */
export async function readWithRetries<Page>(
  series: Series,
  read: (signal: AbortSignal, failedAttempts: number) => Promise<Page>,
  options: RetryOptions,
): Promise<Page> {
  const deadline = new AbortController()
  const timer = setTimeout(() => deadline.abort(), DEADLINE_MS)
  const signal = AbortSignal.any([options.signal, deadline.signal])
  const startedAt = Date.now()
  let isWarming = false
  try {
    for (let failedAttempts = 0; ; failedAttempts++) {
      try {
        return await read(signal, failedAttempts)
      } catch (error) {
        if (!(error instanceof MarketDataError)) throw error
        isWarming = error.code === 'KLINE_WARMING'
        const delayMs = delayAfter(error, failedAttempts, options)
        if (!delayMs || Date.now() - startedAt + delayMs > WARMING_BUDGET_MS) throw error
        options.onWait?.(failedAttempts + 1, delayMs)
        await waitForHistoryReady(
          delayMs,
          signal,
          await instrumentIdOf(series, signal),
          sourceIntervalOf(series.period),
        )
      }
    }
  } catch (error) {
    if (!deadline.signal.aborted || options.signal.aborted) throw error
    throw isWarming
      ? createMarketDataError('KLINE_WARMING', t('dataUi.pipeline.klineWarmingRetry'))
      : createMarketDataError('NETWORK_ERROR', t('residualUi.http.timeout'))
  } finally {
    clearTimeout(timer)
  }
}

/** Waits for the delay, or less when the service announces that the series' history is ready. */
export async function waitForHistoryReady(
  delayMs: number,
  signal: AbortSignal,
  instrumentId: string | undefined,
  interval: string,
): Promise<void> {
  if (!instrumentId || typeof window === 'undefined') return delay(delayMs, signal)
  const announced = new AbortController()
  const release = releaseAll(
    subscribeToHistory(),
    listen(window, 'ws:history-message', ({ detail }: CustomEvent<unknown>) => {
      if (announcesHistory(detail, instrumentId, interval)) announced.abort()
    }),
  )
  await delay(delayMs, AbortSignal.any([signal, announced.signal]))
    .catch(() => throwIfAborted(signal))
    .finally(release)
}

/** Most reads never wait, so the stream's code loads with the first that does. Without it a wait takes its whole time. */
function subscribeToHistory(): Release {
  let release: Release | undefined
  let isOver = false
  const subscribe = ({ realtimeDataManager }: typeof import('#market-data/live/realtimeDataManager.ts')) => {
    if (isOver) return
    realtimeDataManager.subscribeTopics(HISTORY_TOPICS)
    release = () => realtimeDataManager.unsubscribeTopics(HISTORY_TOPICS)
  }
  import('#market-data/live/realtimeDataManager.ts').then(subscribe, () => {})
  return () => {
    isOver = true
    release?.()
  }
}

function announcesHistory(notice: unknown, instrumentId: string, interval: string): boolean {
  const payload = isRecord(notice) && notice['type'] === 'history:ready' && notice['payload']
  if (!isRecord(payload)) return false
  return lowerText(payload['instrumentId']) === lowerText(instrumentId) && trimmedText(payload['interval']) === interval
}

function delayAfter(
  { code }: MarketDataError,
  failedAttempts: number,
  { retriesNetwork, waitsForWarming = true }: RetryOptions,
): number | undefined {
  if (code === 'KLINE_WARMING') return waitsForWarming ? WARMING_DELAYS_MS[failedAttempts] : undefined
  return code === 'NETWORK_ERROR' && retriesNetwork && failedAttempts === 0 ? NETWORK_RETRY_DELAY_MS : undefined
}

/** Without the identifier the wait only lacks its early end, so a failure here is left to the next attempt. */
async function instrumentIdOf({ symbol }: Series, signal: AbortSignal): Promise<string | undefined> {
  if (isCanonicalInstrumentId(symbol.instrumentId)) return symbol.instrumentId
  return resolveInstrumentId(symbol, signal).catch(() => undefined)
}
