// Asks the data service how an instrument is voted on several timeframes.
import { isTimeframeSupported } from '#market-data/instruments/isTimeframeSupported.ts'
import type { ResonanceSignal } from '#packages/core/analysis/resonanceVerdict.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { fieldsOf, isOneOf } from '#packages/core/records/readFields.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { postDataKlineJson } from '#services/data/dataKlineClient.ts'

const CACHE_LIFETIME_MS = 60_000
const SIGNALS = ['bullish', 'bearish', 'neutral'] as const

export interface ResonanceTimeframeScan {
  timeframe: string
  signal: ResonanceSignal
  /**
   * 0 goes with an unsupported or failed scan. A valid signal without a finite score gets 50.
   */
  score: number
  unsupported?: boolean
  error?: string
}

interface SharedRequest {
  answer: Promise<Record<string, unknown>>
  controller: AbortController
  /**
   * The number of callers still waiting. The request is aborted when it falls to 0.
   */
  askers: number
}

const log = createLogger('ResonanceScan')
const cache = new Map<string, { ts: number; scan: ResonanceTimeframeScan }>()
const inFlight = new Map<string, SharedRequest>()
/** The service has said that it does not offer the vote, so this page asks no more. */
let isServiceOff = false

onStartFresh(() => {
  cache.clear()
  inFlight.clear()
  isServiceOff = false
})

/** Returns one scan for each timeframe. A failure is a scan with an `error`; after an abort, ignore the result. */
export async function scanResonanceTimeframes(
  symbol: StockInfo,
  timeframes: readonly string[],
  signal: AbortSignal,
  { force = false } = {},
): Promise<ResonanceTimeframeScan[]> {
  const keyOf = (timeframe: string) => [symbol.code, symbol.market, timeframe].join('|')
  // `force` skips the reading of the cache, not the writing. An unsupported timeframe is answered
  // here and never sent to the service.
  const known = timeframes.map((timeframe) => {
    const cached = force ? undefined : cache.get(keyOf(timeframe))
    if (cached && Date.now() - cached.ts < CACHE_LIFETIME_MS) return cached.scan
    return isTimeframeSupported(symbol, timeframe)
      ? undefined
      : parseResonanceTimeframe(timeframe, { unsupported: true })
  })
  const missing = timeframes.filter((_, i) => !known[i])
  // If nothing may be asked, the entries stay empty and each missing timeframe becomes a failed
  // scan. The check for an abort matters because a signal that is already aborted fires no event,
  // so `joinRequest` would never count this asker out.
  const canAsk = missing.length > 0 && !isServiceOff && symbol.instrumentId && !signal.aborted
  const entries = canAsk ? await joinRequest(symbol, missing, signal) : {}
  return timeframes.map((timeframe, i) => {
    const scan = known[i] ?? parseResonanceTimeframe(timeframe, entries[timeframe])
    // Only what the service answered is cached. After a failed request there are no entries, so
    // the next scan asks again. Timeframes taken from the cache keep their old time and do not
    // live longer by being read.
    if (entries[timeframe]) cache.set(keyOf(timeframe), { ts: Date.now(), scan })
    return scan
  })
}

/** Equal questions share a request. It ends when its last asker has left, and nobody joins it after that. */
async function joinRequest(
  symbol: StockInfo,
  timeframes: string[],
  signal: AbortSignal,
): Promise<Record<string, unknown>> {
  // The timeframes are joined in the given order, so `1d,1w` and `1w,1d` are different questions.
  const key = [symbol.code, symbol.market, `srv:${timeframes.join()}`].join('|')
  const controller = new AbortController()
  // The right side of `??` runs only when no request is under way, so a joining caller sends
  // nothing and its own controller goes unused.
  const request = inFlight.get(key) ?? {
    controller,
    askers: 0,
    answer: fetchResonanceScan(symbol, timeframes, controller.signal),
  }
  // Compares identities, because a request that ends late could otherwise delete a newer one
  // stored under the same key.
  const forget = () => inFlight.get(key) === request && inFlight.delete(key)
  const leave = () => {
    // With two askers, the first to leave brings the count to 1 and the request goes on. The
    // second brings it to 0, and the request is forgotten before it is aborted, so that no new
    // caller can find it.
    if (--request.askers > 0) return
    forget()
    request.controller.abort()
  }
  inFlight.set(key, request)
  request.askers++
  signal.addEventListener('abort', leave, { once: true })
  // `fetchResonanceScan` catches its failures and returns no entries, so the clean-up below needs
  // no `finally`.
  const entries = await request.answer
  signal.removeEventListener('abort', leave)
  forget()
  return entries
}

/** Returns the entries by timeframe, or none, which the caller shows as errors. */
async function fetchResonanceScan(
  { code, instrumentId }: StockInfo,
  timeframes: string[],
  signal: AbortSignal,
): Promise<Record<string, unknown>> {
  try {
    const reply = await postDataKlineJson(
      DATA_ROUTES.resonance,
      { items: [{ symbol: code, instrumentId }], timeframes },
      signal,
    )
    const entries = fieldsOf(fieldsOf(fieldsOf(reply)['results'])[code])['timeframes']
    // Thrown into the `catch` below, so a reply without a result is logged and handled like a
    // failed request.
    if (!entries) throw new Error('resonance response missing result')
    return fieldsOf(entries)
  } catch (error) {
    // Once set, it stays set until `onStartFresh` resets it. Other failures, such as a status of
    // 500, leave the service open to the next scan.
    isServiceOff ||= error instanceof HttpError && (error.status === 404 || error.status === 501)
    if (isServiceOff) log.info('The data service does not offer resonance, so this page asks no more.')
    else if (!signal.aborted) log.warn(`The scan of ${code} on ${timeframes.join()} failed.`, error)
    return {}
  }
}

function parseResonanceTimeframe(timeframe: string, entry: unknown): ResonanceTimeframeScan {
  const { unsupported, error, signal, score } = fieldsOf(entry)
  const blank = { timeframe, signal: 'neutral' as const, score: 0 }
  if (unsupported) return { ...blank, unsupported: true }
  // An unknown signal counts as a failure too. An error that is not text is replaced by 'failed',
  // so the field is always a string.
  if (error || !isOneOf(signal, SIGNALS)) return { ...blank, error: typeof error === 'string' ? error : 'failed' }
  return { timeframe, signal, score: isFiniteNumber(score) ? score : 50 }
}
