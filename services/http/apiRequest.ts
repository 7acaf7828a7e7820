// The one call into the operations service. A call belongs to the session in which it was made: it waits in the
// page's queue, is retried and survives an outdated token, but it is never sent once that session has been left.
import { t } from '#app/i18n/i18n.ts'
import { isSessionEndCode } from '#packages/core/accounts/errorCodes.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { delay, throwIfAborted } from '#packages/core/lifetime/abort.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { browserMarksHeaders } from '#services/auth/browserMarks.ts'
import {
  currentSessionEpoch,
  isAuthOperationCurrent,
  isCookieSessionActive,
  isSignedIn,
  joinAuthOperation,
  staleFailure,
} from '#services/auth/credentials.ts'
import { isRefreshInConflict, refreshAuthToken } from '#services/auth/refreshAuthToken.ts'
import { env } from '#services/config/env.ts'
import { resolveOperationsUrl } from '#services/config/resolveOperationsUrl.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { failureOfAnswer, isBusyFailure, toHttpError } from './failures.ts'
import {
  buildAcceptLanguageHeaders,
  operationsClientHeaders,
  operationsCredentialsMode,
  sessionHeaders,
} from './operationsHeaders.ts'
import { operationsFetch } from './reachability.ts'
import { requestScheduler, resolveRequestPriority, type RequestPriority } from './RequestScheduler.ts'

const MAX_READ_ATTEMPTS = 3
const RETRY_BASE_DELAY_MS = 300
/** A time-out is not among them: the caller has waited long enough, and the call holds one of the queue's slots. */
const RETRYABLE_STATUSES = [0, 502, 503, 504]
const MAX_AUTH_RETRIES = 1

declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    /** The service has no room for what it was to store. Most callers tell the user nothing, or not the reason. */
    'operations:no-room': { isDiskFull: boolean }
  }
}

const log = createLogger('Http')

export interface ApiRequestOptions {
  method?: 'GET' | 'HEAD' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
  /** Form data and text are sent as they are, anything else as JSON. */
  body?: unknown
  headers?: Record<string, string>
  /** The default priority depends on the path. */
  priority?: RequestPriority
  /** Runs the call at once, outside the queue. */
  skipThrottle?: boolean
  /** Keeps a failed GET or HEAD from being repeated. Other methods never are. */
  noRetry?: boolean
  /** With false the call belongs to no session: no token is added, and a 401 leads to no refresh. */
  requireAuth?: boolean
  /** The timeout applies to each attempt. */
  timeoutMs?: number
  signal?: AbortSignal
  cache?: RequestCache
  /** Lets the request outlive the page. */
  keepalive?: boolean
  /** Returns the whole success envelope in place of its data. */
  rawEnvelope?: boolean
  /** Set by the client itself when it repeats a call after a refresh. */
  _authRetryCount?: number
}

/**
 * Resolves to the data of the service's success envelope, unchecked. It rejects with an `HttpError`, or with an
 * "AbortError" when the caller's own signal fires.
 */
export function apiRequest<Data = unknown>(path: string, options: ApiRequestOptions = {}): Promise<Data> {
  const sessionEpoch = options.requireAuth !== false && isSignedIn() ? currentSessionEpoch() : undefined
  const call = () => attemptUntilDone<Data>(path, options, sessionEpoch)
  return options.skipThrottle
    ? call()
    : requestScheduler.enqueue(call, options.priority ?? resolveRequestPriority(path))
}

async function attemptUntilDone<Data>(path: string, options: ApiRequestOptions, sessionEpoch?: number): Promise<Data> {
  const { method = 'GET', noRetry, signal } = options
  const attempts = !noRetry && (method === 'GET' || method === 'HEAD') ? MAX_READ_ATTEMPTS : 1
  for (let attempt = 0; ; attempt++) {
    // The user may have changed during the wait, and what was meant for A must not be sent with B's token.
    if (sessionEpoch !== undefined && sessionEpoch !== currentSessionEpoch()) throw staleFailure()
    try {
      return await apiFetch<Data>(path, options)
    } catch (failure) {
      if (attempt + 1 >= attempts || !isRetryable(failure)) throw failure
    }
    await delay(RETRY_BASE_DELAY_MS * 2 ** attempt, signal)
  }
}

function isRetryable(failure: unknown): boolean {
  return failure instanceof HttpError && RETRYABLE_STATUSES.includes(failure.status) && !isBusyFailure(failure)
}

/** Makes one attempt outside the queue, repeating it once if the token turns out to be outdated. */
export async function apiFetch<Data = unknown>(path: string, options: ApiRequestOptions = {}): Promise<Data> {
  const { requireAuth = true, _authRetryCount = 0 } = options
  const request = buildRequest(path, options)
  const carriesSession = requireAuth && ('authorization' in request.headers || isCookieSessionActive())
  const operation = joinAuthOperation('refresh')

  const { response, body } = await send(path, request, options)
  if (response.ok) return unwrap(response, body, options) as Data

  const failure = failureOfAnswer(response, body)
  const { status, code } = failure
  // Too many wrong passwords say nothing about the load on the service.
  if (status === 429 && code !== 'TOO_MANY_ATTEMPTS') requestScheduler.report429(failure.retryAfterMs)
  if (code === 'DISK_FULL' || code === 'STORAGE_LIMIT_REACHED') {
    eventBus.emit('operations:no-room', { isDiskFull: code === 'DISK_FULL' })
  }

  // A late answer for a session that has been left must neither refresh nor end the new one.
  const concernsThisSession = () => carriesSession && isAuthOperationCurrent(operation)
  if (status === 401 && _authRetryCount < MAX_AUTH_RETRIES && concernsThisSession()) {
    log.warn('携带会话的请求收到 401，尝试刷新后重试', { path, status, code })
    if ((await refreshAuthToken()) && concernsThisSession()) {
      const { authorization: _outdated, ...headers } = withLowerCaseNames(options.headers)
      return apiFetch(path, { ...options, headers, _authRetryCount: _authRetryCount + 1 })
    }
  }
  if (isSessionEndCode(code) && concernsThisSession() && !isRefreshInConflict()) {
    eventBus.emit('auth:session-expired', { cause: code })
  }
  throw failure
}

function buildRequest(
  path: string,
  { method = 'GET', body, headers, requireAuth = true, cache, keepalive }: ApiRequestOptions,
) {
  const isJson = body !== undefined && !(body instanceof FormData)
  return {
    method,
    body: isJson && typeof body !== 'string' ? toJsonText(body) : (body as string | FormData | undefined),
    headers: withLowerCaseNames({
      Accept: 'application/json',
      ...(isJson && { 'Content-Type': 'application/json' }),
      ...operationsClientHeaders(),
      ...buildAcceptLanguageHeaders(),
      ...browserMarksHeaders(path),
      ...(requireAuth && sessionHeaders()),
      ...headers,
    }),
    credentials: operationsCredentialsMode(),
    cache,
    keepalive,
  }
}

function toJsonText(body: unknown): string {
  try {
    return JSON.stringify(body)
  } catch (failure) {
    log.error('The body of a request cannot be written as JSON', failure)
    throw new HttpError(t('residualUi.http.failedRetry'))
  }
}

/** `fetch` joins headers whose names differ only in case, where the later one is meant to win. */
function withLowerCaseNames(headers: Record<string, string> = {}): Record<string, string> {
  return Object.fromEntries(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value]))
}

/** The time-out covers the whole answer, since a connection can also stall in the middle of the body. */
async function send(path: string, request: RequestInit, { signal, timeoutMs = env.API_TIMEOUT }: ApiRequestOptions) {
  throwIfAborted(signal)
  const attempt = new AbortController()
  const timer = setTimeout(() => attempt.abort(new DOMException('The request timed out.', 'TimeoutError')), timeoutMs)
  const release = signal && listen(signal, 'abort', () => attempt.abort())
  try {
    const response = await operationsFetch(resolveOperationsUrl(path), { ...request, signal: attempt.signal })
    return { response, body: parseBody(await response.text(), response.status) }
  } catch (failure) {
    throwIfAborted(signal)
    throw toHttpError(attempt.signal.aborted ? attempt.signal.reason : failure)
  } finally {
    clearTimeout(timer)
    release?.()
  }
}

function parseBody(text: string, status: number): unknown {
  const body = text ? parseJson(text) : null
  if (body === undefined) throw new HttpError(t('residualUi.http.invalidResponse'), { status, code: 'INVALID_JSON' })
  return body
}

function unwrap(response: Response, body: unknown, { rawEnvelope }: ApiRequestOptions): unknown {
  requestScheduler.reportSuccess()
  if (!isRecord(body) || !('success' in body)) return body
  if (!body['success']) throw failureOfAnswer(response, body)
  return rawEnvelope ? body : (body['data'] ?? undefined)
}
