// The page's reads of bars, quotes and market-wide data. The client allows only known paths, adds the session's token,
// remembers replies of the market paths by their entity tags, and turns every failure into an `HttpError`.
import { t } from '#app/i18n/i18n.ts'
import { getDesktopBridge } from '#app/platform/bridge/desktopBridge.ts'
import { isIpcErrorReply, type DataKlineReply, type IpcErrorReply } from '#packages/core/desktop/HostBridge.ts'
import { HttpError, MAX_RETRY_AFTER_MS, parseRetryAfterMsValue } from '#packages/core/http/HttpError.ts'
import { createAbortError, delay, throwIfAborted, unlessAborted } from '#packages/core/lifetime/abort.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { DATA_ROUTES, type DataKlineMeta } from '#packages/core/wire/dataRoutes.ts'
import { currentAccessToken, currentSessionEpoch, currentUserId, isSignedIn } from '#services/auth/credentials.ts'
import { usesLentToken, whenLentTokenIsFresh } from '#services/auth/lentToken.ts'
import { isRefreshUnanswered, refreshAuthToken } from '#services/auth/refreshAuthToken.ts'
import { env } from '#services/config/env.ts'
import { isDesktopHost } from '#services/config/shell.ts'
import { buildAcceptLanguageHeaders } from '#services/http/operationsHeaders.ts'
import { addBarsOnTheWay } from './barsOnTheWay.ts'
import { findFirstPageTiming, timePhase } from './firstPageTiming.ts'
import { dataFetch } from '#services/http/reachability.ts'
import { fallbackCodeOf, readMarketErrorDetails } from './requestMarketData.ts'

type Method = 'GET' | 'POST'

/**
 * A path added here is both permitted for GET and read through `readMarketPath`, with its tagged
 * replies and account check.
 */
const MARKET_PATHS = [
  DATA_ROUTES.marketOverview,
  DATA_ROUTES.marketRank,
  DATA_ROUTES.rankCategories,
  DATA_ROUTES.plateMembers,
  '/v5/k/plate-heatmap',
]
const ALLOWED_PATHS: Record<Method, string[]> = {
  GET: [DATA_ROUTES.bars, DATA_ROUTES.marketQuotes, ...MARKET_PATHS],
  POST: [DATA_ROUTES.quotes, DATA_ROUTES.resonance, DATA_ROUTES.patterns, DATA_ROUTES.wyckoff, DATA_ROUTES.dailyCloses],
}
const PLACEHOLDER_ORIGIN = 'https://data.invalid'

const MAX_TAGGED_REPLIES = 64
const TAGGED_REPLY_LIFETIME_MS = DAY_MS
const RATE_LIMIT_CODES = ['rate_limited', 'too_many_requests']
/** How long bar reads pause after a rate limit that names no delay. */
const DEFAULT_COOLDOWN_MS = 1000
/** The desktop host asks for another try while it waits for the token of a session that has just begun. */
const MAX_HOST_RETRIES = 4
/**
 * A 401 naming a longer delay stands at once. With four retries, the waits add up to 4 seconds at
 * most.
 */
const MAX_HOST_RETRY_DELAY_MS = 1000

interface DataRequest {
  method: Method
  url: string
  address: URL
  body: unknown
  signal: AbortSignal | undefined
}

const taggedReplies = new LruMap<string, { etag: string; payload: unknown; at: number }>(MAX_TAGGED_REPLIES)
/**
 * Keyed by the payload object itself, so a copy of a payload has no record, and an entry can go
 * when its payload is collected. A fresh start therefore leaves this map alone.
 */
const metaByPayload = new WeakMap<object, DataKlineMeta>()
/**
 * A time of `Date.now`, shared by the bar reads of the page. Zero, like a past time, means no
 * pause.
 */
let barCooldownEndsAt = 0

onStartFresh(() => {
  taggedReplies.clear()
  barCooldownEndsAt = 0
})

export function getDataKlineJson(path: string, signal?: AbortSignal): Promise<unknown> {
  return fetchDataKlineJson('GET', path, undefined, signal)
}

export function postDataKlineJson(path: string, body: unknown, signal?: AbortSignal): Promise<unknown> {
  return fetchDataKlineJson('POST', path, body, signal)
}

/** Only the payloads of the market paths have this record. */
export function dataKlineMetaOf(payload: unknown): DataKlineMeta | null {
  return (isRecord(payload) && metaByPayload.get(payload)) || null
}

/** Returns the parsed path, or throws when it is not one of the service's for this method. */
export function assertDataKlinePath(path: string, method: Method): URL {
  // The leading slash rules out absolute URLs, but a path with two slashes also starts with one
  // and parses to a foreign origin, hence the origin check. `#` and `?` are sought in the raw text
  // because a bare `#` leaves no trace in the parsed `hash`.
  const address = path.startsWith('/') && URL.canParse(path, PLACEHOLDER_ORIGIN) && new URL(path, PLACEHOLDER_ORIGIN)
  const isAllowed =
    address &&
    address.origin === PLACEHOLDER_ORIGIN &&
    ALLOWED_PATHS[method].includes(address.pathname) &&
    !path.includes('#') &&
    (method === 'GET' || !path.includes('?'))
  if (isAllowed) return address
  throw new HttpError('Unsupported public Data path', { status: 400, code: 'INVALID_DATA_KLINE_PATH' })
}

export function dataKlineOrigin(): string {
  if (env.DATA_KLINE_URL) return env.DATA_KLINE_URL
  throw new HttpError('Data K-line origin is not configured', { status: 503, code: 'DATA_KLINE_URL_UNCONFIGURED' })
}

async function fetchDataKlineJson(method: Method, path: string, body: unknown, signal?: AbortSignal): Promise<unknown> {
  const address = assertDataKlinePath(path, method)
  // A pause that ends at 12000 leaves 500 at 11500, and that rest is what the error reports. At
  // exactly 12000 the rest is 0 and the read goes out.
  const retryAfterMs = barCooldownEndsAt - Date.now()
  if (address.pathname === DATA_ROUTES.bars && retryAfterMs > 0) {
    throw new HttpError(t('dataUi.market.rateLimited'), { status: 429, code: 'RATE_LIMITED', retryAfterMs })
  }
  throwIfAborted(signal)
  // The host's requests carry a token, so somebody who is signed out has to ask the service directly.
  if (method === 'GET' && isDesktopHost() && isSignedIn()) return readThroughHost(path, signal)
  // Built after the desktop branch, so reading through the host needs no configured service
  // origin. The path comes from the parsed address: what was checked is what is sent, with `..`
  // already resolved.
  const request = { method, url: dataKlineOrigin() + address.pathname + address.search, address, body, signal }
  try {
    // Without `await`, a rejection would pass by the `catch` below and reach the caller
    // unconverted.
    if (MARKET_PATHS.includes(address.pathname)) return await readMarketPath(request)
    const response = await sendAuthorized(request)
    // The body is not awaited yet: its promise must be registered while the bars are still
    // arriving, or `whenBarsOnTheWayAreHere` would have nothing to wait for.
    const text = response.text()
    if (address.pathname === DATA_ROUTES.bars) addBarsOnTheWay(text)
    return payloadOf(response, await text)
  } catch (error) {
    // An abort comes first, so that the caller gets its own abort and not a network error. `fetch`
    // reports a lost connection as a `TypeError`; other errors pass through unchanged.
    throwIfAborted(signal)
    throw error instanceof TypeError ? networkError() : error
  }
}

async function readThroughHost(path: string, signal?: AbortSignal): Promise<unknown> {
  const reply = await askHost(path, signal)
  if (isIpcErrorReply(reply)) {
    throw new HttpError(t('dataUi.kline.ipcChannelFailed'), { status: 503, code: 'DATA_KLINE_IPC_ERROR' })
  }
  if (reply.ok) {
    if (reply.meta && isRecord(reply.data)) metaByPayload.set(reply.data, reply.meta)
    return reply.data
  }
  const { status, code, message, retryAfterMs } = reply
  // A rate limit the host ran into also holds back bar reads that the page would send itself.
  if (status === 429) pauseBarReads(code, retryAfterMs)
  throw new HttpError(message, { status, code, retryAfterMs, isNetworkError: status === 0 })
}

async function askHost(path: string, signal?: AbortSignal) {
  const { dataKlineGetJson } = getDesktopBridge()
  if (!dataKlineGetJson) {
    throw new HttpError(t('dataUi.kline.ipcChannelUnavailable'), { status: 503, code: 'DATA_KLINE_IPC_UNAVAILABLE' })
  }
  for (let retries = 0; ; retries++) {
    const reply = await unlessAborted(dataKlineGetJson(path), signal)
    // Retries 0 to 3 may wait, so the host is asked five times at most and the fifth answer is
    // returned whatever it says.
    const delayMs = retries < MAX_HOST_RETRIES ? retryDelayOf(reply) : undefined
    if (delayMs === undefined) return reply
    await delay(delayMs, signal)
  }
}

/** Returns undefined for an answer that stands. */
function retryDelayOf(reply: DataKlineReply | IpcErrorReply): number | undefined {
  if (isIpcErrorReply(reply) || reply.ok || reply.status !== 401) return undefined
  const { retryAfterMs = 0 } = reply
  return retryAfterMs > 0 && retryAfterMs <= MAX_HOST_RETRY_DELAY_MS ? retryAfterMs : undefined
}

/** What these paths return depends on the account, so a reply that crosses a change of account is dropped. */
async function readMarketPath(request: DataRequest): Promise<unknown> {
  // A function, because the user is read again after the reply. The session epoch is compared too:
  // it catches a new session of the same user, which leaves the key as it was.
  const cacheKey = () => `${currentUserId() ?? ''}|${request.url}`
  const [key, generation] = [cacheKey(), currentSessionEpoch()]
  const stored = taggedReplies.get(key)
  // An entry past its lifetime is left in place but not used: no tag is sent, and the full reply
  // replaces it if it has a tag.
  const cached = stored && Date.now() - stored.at < TAGGED_REPLY_LIFETIME_MS ? stored : undefined

  const response = await sendAuthorized(request, cached?.etag)
  // The body is read before the check below, so a change of account during the download is noticed
  // as well.
  const text = await response.text()
  if (key !== cacheKey() || generation !== currentSessionEpoch()) throw createAbortError('The account changed.')

  // A 304 has no body, so the remembered payload is returned. Without a remembered one, the 304
  // goes to `payloadOf` and is refused, as it is not `ok`.
  const unchanged = response.status === 304 ? cached : undefined
  const payload = unchanged ? unchanged.payload : payloadOf(response, text)
  const etag = unchanged?.etag ?? response.headers.get('ETag')
  // Also runs after a 304, which renews `at`: the lifetime counts from the last confirmation, not
  // from the first download.
  if (etag) taggedReplies.set(key, { etag, payload, at: Date.now() })
  if (isRecord(payload)) metaByPayload.set(payload, freshnessOf(response.headers))
  return payload
}

/**
 * Sends at most twice. A first 401 can lead to one more try, and the second reply is returned
 * whatever its status.
 */
async function sendAuthorized(request: DataRequest, etag?: string): Promise<Response> {
  const { token, isRefreshed } = await resolveDataKlineToken(request)
  const response = await sendDataKlineRequest(request, token, etag)
  // `isRefreshed` also covers anonymous bar reads, which have no session to renew, so their 401
  // stands.
  if (response.status !== 401 || isRefreshed) return response
  if (usesLentToken()) {
    await whenLentTokenIsFresh(request.signal)
    return sendDataKlineRequest(request, token, etag)
  }
  // When the session has changed or was renewed meanwhile, the token at hand is the fresh one.
  const atHand = currentAccessToken()
  const freshToken = atHand && atHand !== token ? atHand : await refreshToken(request)
  return freshToken ? sendDataKlineRequest(request, freshToken, etag) : response
}

async function resolveDataKlineToken(request: DataRequest): Promise<{ token: string; isRefreshed: boolean }> {
  const atHand = trimmedText(currentAccessToken())
  if (atHand || usesLentToken()) return { token: atHand, isRefreshed: false }
  // The service returns daily and weekly bars to anybody who sends no token at all.
  if (!isSignedIn() && request.address.pathname === DATA_ROUTES.bars) return { token: '', isRefreshed: true }
  const token = isSignedIn() && (await refreshToken(request))
  if (token) return { token, isRefreshed: true }
  // No answer from the refresh says nothing about the session, so it must not be reported as
  // expired.
  if (isRefreshUnanswered()) throw networkError()
  throw new HttpError(t('dataUi.kline.sessionExpired'), { status: 401, code: 'DATA_KLINE_AUTH_REQUIRED' })
}

function refreshToken({ address, signal }: DataRequest): Promise<string | null> {
  const timing = findFirstPageTiming(address.searchParams.get('instrument_id'))
  return timePhase(timing, 'waitAuthMs', unlessAborted(refreshAuthToken(), signal))
}

function sendDataKlineRequest({ method, url, body, signal }: DataRequest, token: string, etag?: string) {
  const headers = {
    Accept: 'application/json',
    ...buildAcceptLanguageHeaders(),
    ...(etag && { 'If-None-Match': etag }),
    ...(token && { Authorization: `Bearer ${token}` }),
    ...(method === 'POST' && { 'Content-Type': 'application/json' }),
  }
  const text = method === 'POST' ? JSON.stringify(body) : undefined
  // `omit` keeps cookies out, leaving the bearer token as the credential. A redirect rejects with
  // a `TypeError` and so ends as a network error. `no-store` bypasses the HTTP cache, so a 304
  // reaches `readMarketPath`.
  return dataFetch(url, {
    method,
    headers,
    body: text,
    credentials: 'omit',
    redirect: 'error',
    cache: 'no-store',
    signal,
  })
}

function payloadOf(response: Response, text: string): unknown {
  const body = parseJson(text)
  if (!response.ok) throw refusalOf(response, body)
  // A successful reply that is no JSON was cut off on its way.
  if (body === undefined) throw networkError()
  return body
}

function refusalOf({ status, headers }: Response, body: unknown): HttpError {
  if (status === 401)
    return new HttpError(t('dataUi.kline.credentialInvalid'), { status, code: 'DATA_KLINE_UNAUTHORIZED' })
  if (status === 403) return new HttpError(t('dataUi.kline.forbidden'), { status, code: 'DATA_KLINE_FORBIDDEN' })
  const { message, code } = mapDataKlineErrorBody(body, status)
  if (status !== 429) return new HttpError(message, { status, code, body })

  // A positive delay in the body wins over the header: `{ retryAfterMs: 1500 }` gives 1500 even
  // beside `Retry-After: 2`.
  const inBody = isRecord(body) ? body['retryAfterMs'] : undefined
  const retryAfterMs =
    isFiniteNumber(inBody) && inBody > 0
      ? Math.min(inBody, MAX_RETRY_AFTER_MS)
      : parseRetryAfterMsValue(headers.get('Retry-After'))
  pauseBarReads(code, retryAfterMs)
  return new HttpError(message, { status, code, retryAfterMs, body })
}

function pauseBarReads(code: string, retryAfterMs: number | undefined): void {
  // The codes are listed in lower case, so `RATE_LIMITED` matches too. A 429 with another code
  // starts no pause.
  if (!RATE_LIMIT_CODES.includes(code.toLowerCase())) return
  // A later, shorter pause doesn't cut a running one: with an end at 12000, a delay of 1000 named
  // at 10500 gives 11500 and changes nothing. `||` also gives a delay of 0 the default.
  barCooldownEndsAt = Math.max(barCooldownEndsAt, Date.now() + (retryAfterMs || DEFAULT_COOLDOWN_MS))
}

/** On these routes, a plain error text is also the code when the reply has no other. */
function mapDataKlineErrorBody(body: unknown, status: number): { message: string; code: string } {
  const fallbackCode = (isRecord(body) && trimmedText(body['error'])) || fallbackCodeOf(status)
  return readMarketErrorDetails(body, `Data K-line request failed (${status})`, fallbackCode)
}

function freshnessOf(headers: Headers): DataKlineMeta {
  // A missing header gives `Number(null)`, which is 0, and unreadable text gives NaN; both become
  // null below.
  const fetchedAtMs = Number(headers.get('X-Data-Fetched-At'))
  return {
    stale: headers.get('X-Data-Stale') === 'true',
    fetchedAtMs: Number.isFinite(fetchedAtMs) && fetchedAtMs > 0 ? fetchedAtMs : null,
  }
}

function networkError(): HttpError {
  return new HttpError('Data K-line network request failed', { status: 0, code: 'NETWORK_ERROR', isNetworkError: true })
}
