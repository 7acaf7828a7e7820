// The page's requests to the data service's wrapped routes: the catalogue, reference datasets and the stream's
// subscriptions. Bars and quotes have a client of their own, `dataKlineClient.ts`.
import { HttpError, parseRetryAfterMsValue } from '#packages/core/http/HttpError.ts'
import { createAbortError, delay, throwIfAborted, unlessAborted } from '#packages/core/lifetime/abort.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { currentAccessToken, isSignedIn } from '#services/auth/credentials.ts'
import { usesLentToken, whenLentTokenIsFresh } from '#services/auth/lentToken.ts'
import { forceFreshAccessToken, isRefreshUnanswered, obtainAccessToken } from '#services/auth/refreshAuthToken.ts'
import { env } from '#services/config/env.ts'
import { dataFetch } from '#services/http/reachability.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { buildAcceptLanguageHeaders } from '#services/http/operationsHeaders.ts'

const DATA_OWNED_PREFIX = '/v5/'
const DEFAULT_TIMEOUT_MS = 15_000
/**
 * For figures that the service works out over many days. The first answer takes it seconds, and on a busy machine longer
 * than other requests may take.
 */
export const WORKED_OUT_TIMEOUT_MS = 60_000
const MIN_RATE_LIMIT_WAIT_MS = 250

/** Credentials come from the session alone, never from a caller. */
const FORBIDDEN_CALLER_HEADERS = [
  'Authorization',
  'Cookie',
  'Proxy-Authorization',
  'X-Auth-Token',
  'X-Data-Ticket',
  'X-Kestrune-Client-Surface',
]

const SHARED_HEADERS = {
  Accept: 'application/json',
  'X-Kestrune-Client-Version': env.APP_VERSION || 'unknown',
  'X-Kestrune-Realtime-Transport': 'sse',
  'X-Kestrune-Realtime-Cohort': 'web',
  'X-Kestrune-Realtime-Config-Version': 'embedded',
}

export interface MarketRequestOptions {
  signal?: AbortSignal | undefined
  timeoutMs?: number
  /** Names the request in messages, in place of its path. */
  errorLabel?: string
  clientSurface?: string
}

interface MarketAuthHeaders {
  headers: Record<string, string>
  /** The token was obtained for this request. */
  refreshed: boolean
}

/**
 * Returns the `data` of the reply. It tries once more after a rate limit, and once more with a fresh token after a
 * 401. Every failure is an `HttpError`, except the caller's own abort.
 */
export async function requestMarketData<Data = unknown>(
  path: string,
  init: RequestInit = {},
  options: MarketRequestOptions = {},
): Promise<Data> {
  const { signal: callerSignal, timeoutMs = DEFAULT_TIMEOUT_MS, errorLabel = path, clientSurface } = options
  throwIfAborted(callerSignal)
  if (!isDataOwnedPath(path)) {
    throw new HttpError('Market route has no public service owner', { status: 503, code: 'MARKET_ROUTE_OWNER_UNKNOWN' })
  }
  const url = dataMarketOrigin() + path
  const timeout = new AbortController()
  const timer = setTimeout(() => timeout.abort(new DOMException('The request timed out.', 'TimeoutError')), timeoutMs)
  const signal = callerSignal ? AbortSignal.any([callerSignal, timeout.signal]) : timeout.signal

  const buildHeaders = async (forceRefresh: boolean) =>
    marketRequestHeaders(init.headers, await buildMarketAuthHeaders(path, forceRefresh, signal), clientSurface)
  const send = (headers: Headers) => dataFetch(url, { ...init, headers, credentials: 'omit', signal })
  try {
    const headers = await buildHeaders(false)
    let response = await send(headers)
    if (response.status === 429) {
      await delay(Math.max(retryAfterMsOf(response), MIN_RATE_LIMIT_WAIT_MS), signal)
      response = await send(headers)
    }
    if (response.status === 401) response = await send(await buildHeaders(true))

    const body = parseJson(await response.text())
    if (!response.ok) throw marketReplyError(response, body, `Market Data V3 ${errorLabel} ${response.status}`)
    if (!isRecord(body)) throw new Error(`Market Data V3 ${errorLabel} request failed`)
    return ('success' in body ? body['data'] : body) as Data
  } catch (error) {
    if (error instanceof HttpError) throw error
    if (callerSignal?.aborted) throw createAbortError()
    if (timeout.signal.aborted) throw networkError('Market Data V3 request timed out', 408, 'REQUEST_TIMEOUT')
    if (error instanceof TypeError) throw networkError('Market Data V3 network request failed', 0, 'NETWORK_ERROR')
    throw new HttpError(messageOf(error) || `Market Data V3 ${errorLabel} request failed`)
  } finally {
    clearTimeout(timer)
  }
}

export function isDataOwnedPath(path: string): boolean {
  return path.startsWith(DATA_OWNED_PREFIX)
}

export function dataMarketOrigin(): string {
  if (env.DATA_MARKET_URL) return env.DATA_MARKET_URL
  throw new HttpError('Data market origin is not configured', { status: 503, code: 'DATA_MARKET_URL_UNCONFIGURED' })
}

/** It carries no credentials, so it also tells the truth to somebody whose session has ended. */
export function fetchDataReadiness(signal?: AbortSignal): Promise<Response> {
  const request = { credentials: 'omit', headers: { Accept: 'application/json' }, ...(signal && { signal }) } as const
  return dataFetch(dataMarketOrigin() + DATA_ROUTES.readiness, request)
}

/** A signed-out viewer sends no token, and neither does a window to whose requests the host adds it. A signed-in user who cannot get one fails. */
export async function buildMarketAuthHeaders(
  path: string,
  forceRefresh: boolean,
  signal?: AbortSignal | null,
): Promise<MarketAuthHeaders> {
  if (usesLentToken()) {
    if (forceRefresh) await whenLentTokenIsFresh(signal)
    return { headers: { ...SHARED_HEADERS }, refreshed: forceRefresh }
  }
  const atHand = forceRefresh ? '' : trimmedText(currentAccessToken())
  const obtain = forceRefresh ? forceFreshAccessToken : obtainAccessToken
  const token = atHand || (isSignedIn() && (await unlessAborted(obtain(), signal)))
  if (token) return { headers: { ...SHARED_HEADERS, Authorization: `Bearer ${token}` }, refreshed: !atHand }
  if (!isSignedIn()) return { headers: { ...SHARED_HEADERS }, refreshed: false }
  if (isRefreshUnanswered())
    throw networkError('No access token, because the service did not answer', 0, 'NETWORK_ERROR')
  throw isDataOwnedPath(path)
    ? new HttpError('Authentication is required for Data market access', { status: 401, code: 'AUTH_REQUIRED' })
    : new HttpError('Operations access token unavailable for authenticated session', {
        status: 503,
        code: 'ACCESS_TOKEN_UNAVAILABLE',
      })
}

/** The caller's headers with the language, a request identifier and the headers of `buildMarketAuthHeaders` on top. */
export function marketRequestHeaders(
  callerHeaders: HeadersInit | undefined,
  auth: MarketAuthHeaders,
  clientSurface?: string,
): Headers {
  const headers = new Headers(callerHeaders)
  for (const name of FORBIDDEN_CALLER_HEADERS) headers.delete(name)
  const unlessGiven = { ...buildAcceptLanguageHeaders(), 'X-Request-ID': newRequestId() }
  for (const [name, value] of Object.entries(unlessGiven)) if (!headers.has(name)) headers.set(name, value)
  if (clientSurface) headers.set('X-Kestrune-Client-Surface', clientSurface)
  for (const [name, value] of Object.entries(auth.headers)) headers.set(name, value)
  return headers
}

/** The failure that a refused reply stands for. `body` is the reply's parsed JSON, if it had any. */
export function marketReplyError(response: Response, body: unknown, fallbackMessage: string): HttpError {
  const { status } = response
  const { message, code } = readMarketErrorDetails(body, fallbackMessage, fallbackCodeOf(status))
  const retryAfterMs = status === 429 ? retryAfterMsOf(response) : 0
  return new HttpError(message, { status, code, retryAfterMs, body: isRecord(body) ? body : undefined })
}

export function readMarketErrorDetails(
  body: unknown,
  fallbackMessage: string,
  fallbackCode: string,
): { message: string; code: string } {
  const { error, message, code } = isRecord(body) ? body : ({} as Record<string, unknown>)
  const structured = isRecord(error) ? error : {}
  // Beside a message, a plain error text is the code.
  const errorAsCode = trimmedText(message) && trimmedText(error)
  return {
    message: trimmedText(structured['message']) || trimmedText(message) || trimmedText(error) || fallbackMessage,
    code: trimmedText(structured['code']) || trimmedText(code) || errorAsCode || fallbackCode,
  }
}

/** The code of a failure whose reply names none. */
export function fallbackCodeOf(status: number): string {
  return status === 404 ? 'NOT_FOUND' : status === 429 ? 'RATE_LIMITED' : 'HTTP_ERROR'
}

function retryAfterMsOf(response: Response): number {
  return parseRetryAfterMsValue(response.headers.get('Retry-After'))
}

function networkError(message: string, status: number, code: string): HttpError {
  return new HttpError(message, { status, code, isNetworkError: true })
}

/** Pages that are served without TLS have no `randomUUID`. */
function newRequestId(): string {
  return globalThis.crypto?.randomUUID?.() ?? `web-${Date.now()}-${Math.random().toString(16).slice(2)}`
}
