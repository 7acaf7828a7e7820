/*
 * Opens event streams on two services and posts the subscribe request for one of them. All three
 * go through one sending step, which reads the origin and the token afresh, adds the client
 * labels, and turns a failed fetch into a network error. The callers then judge the status: a good
 * answer is handed on, and a bad one is thrown with the message and wait time found in it. Nothing
 * is remembered between requests.
 */
import { HttpError, parseHttpErrorBody, parseRetryAfterMsValue } from '#packages/core/http/HttpError.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import type { OperationsEventsQuery } from '#packages/core/wire/events.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'

/** For the subscribe request. The streams' own clients watch over them. */
const MARKET_TIMEOUT_MS = 12_000
const LABEL_PATTERN = /^[A-Za-z0-9._-]{1,64}$/

type Owner = 'data' | 'operations'
/**
 * The sending step spreads the headers, which works for a plain record; a Headers object would
 * spread to nothing.
 */
type PlainRequest = Omit<RequestInit, 'headers'> & { headers: Record<string, string> }

export interface MainMarketPollingTransportOptions {
  resolveOperationsUrl: () => string
  resolveDataUrl: () => string
  getAccessToken: () => string | null
  clientVersion: string
  configVersion: string
  cohort: string
  fetch: typeof fetch
}

/** The requests of the relay's two streams. Every failure is an `HttpError`, except the caller's own abort. */
export class MainMarketPollingTransport {
  constructor(private readonly options: MainMarketPollingTransportOptions) {}

  openMarketSse(path: string, signal: AbortSignal): Promise<Response> {
    return this.requestStream('data', path, signal)
  }

  openEventsSse({ after, limit, topics }: OperationsEventsQuery, signal: AbortSignal): Promise<Response> {
    const query = new URLSearchParams({ after: String(after), limit: String(limit), ...(topics && { topics }) })
    return this.requestStream('operations', `${OPERATIONS_ROUTES.events}?${query}`, signal)
  }

  /** Resolves with the data of the service's answer. */
  async subscribeMarketSse(path: string, body: unknown, signal: AbortSignal): Promise<unknown> {
    // The time limit has its own signal, so send can tell it from the caller's abort: a timeout
    // becomes a network error, while the caller's abort is passed on as it came.
    const timeout = new AbortController()
    const timer = setTimeout(() => timeout.abort(new Error('request timeout')), MARKET_TIMEOUT_MS)
    const init = {
      method: 'POST',
      body: JSON.stringify(body),
      headers: { Accept: 'application/json', 'Content-Type': 'application/json' },
      signal: AbortSignal.any([signal, timeout.signal]),
    }
    const response = await this.send('data', path, init, signal).finally(() => clearTimeout(timer))
    const payload = parseJson(await response.text())
    // An answer of { success: true, data: 5 } yields 5. Other good answers are returned whole.
    if (response.ok) return isRecord(payload) && payload['success'] === true ? payload['data'] : payload
    const { code, message } = errorDetails(payload)
    throw failureOf(response, { code, message, body: isRecord(payload) ? payload : undefined })
  }

  private async requestStream(owner: Owner, path: string, signal: AbortSignal): Promise<Response> {
    const response = await this.send(owner, path, { headers: { Accept: 'text/event-stream' }, signal }, signal)
    // A stream without a body can't be read, so even a good status such as 204 ends as
    // SSE_OPEN_FAILED.
    if (response.ok && response.body) return response
    const { message, body } = parseHttpErrorBody(await response.text().catch(() => ''))
    throw failureOf(response, { code: 'SSE_OPEN_FAILED', message, body })
  }

  /** The data service is asked a second time after a 401, since the token may have been renewed meanwhile. */
  private async send(owner: Owner, path: string, init: PlainRequest, callerSignal: AbortSignal): Promise<Response> {
    const { resolveOperationsUrl, resolveDataUrl, fetch: send } = this.options
    const origin = owner === 'data' ? resolveDataUrl() : resolveOperationsUrl()
    const url = origin.trim().replace(/\/+$/, '') + path
    // Builds the headers on each call, so the second attempt carries whatever token is there by
    // then.
    const attempt = () => send(url, { ...init, headers: { ...init.headers, ...this.ownHeaders() } })
    try {
      const response = await attempt()
      if (response.status !== 401 || owner !== 'data') return response
      // Drops the unread body of the refused answer, so that it doesn't hold on to its connection
      // during the next request.
      await response.body?.cancel()
      // Awaited here so that a rejection still reaches the catch. A second 401 is returned as it
      // is.
      return await attempt()
    } catch (failure) {
      // A missing token throws an HttpError with status 401 from within the attempt, and must not
      // be turned into a network error.
      if (callerSignal.aborted || failure instanceof HttpError) throw failure
      throw new HttpError(messageOf(failure) || 'network error', {
        status: 0,
        code: 'NETWORK_ERROR',
        isNetworkError: true,
      })
    }
  }

  private ownHeaders(): Record<string, string> {
    const { clientVersion, cohort, configVersion } = this.options
    return {
      Authorization: `Bearer ${this.getAccessToken()}`,
      'X-Kestrune-Client-Version': telemetryLabel(clientVersion, 'unknown'),
      'X-Kestrune-Realtime-Transport': 'sse',
      'X-Kestrune-Realtime-Cohort': telemetryLabel(cohort, 'electron-release'),
      'X-Kestrune-Realtime-Config-Version': telemetryLabel(configVersion, 'embedded'),
    }
  }

  private getAccessToken(): string {
    const token = trimmedText(this.options.getAccessToken())
    if (token) return token
    throw new HttpError('Operations access token unavailable', { status: 401, code: 'AUTH_REQUIRED' })
  }
}

/** A header can't hold any text. */
function telemetryLabel(value: string, fallback: string): string {
  // '1.4.2 ' is sent as '1.4.2', while a label with an inner space, or with 65 characters, gives
  // way to the fallback.
  const label = value.trim()
  return LABEL_PATTERN.test(label) ? label : fallback
}

/**
 * An error that is a string is the message itself. An error object gives its own code and message,
 * and without one the top-level message is used.
 */
function errorDetails(value: unknown): { code: string; message: string } {
  const { error, message } = fieldsOf(value)
  if (typeof error === 'string') return { code: 'HTTP_ERROR', message: error }
  const { code, message: own } = isRecord(error) ? error : { code: undefined, message }
  return { code: typeof code === 'string' ? code : 'HTTP_ERROR', message: typeof own === 'string' ? own : '' }
}

function failureOf(
  { status, headers }: Response,
  { message, code, body }: { message: string; code: string; body: unknown },
): HttpError {
  const retryAfterMs = parseRetryAfterMsValue(headers.get('Retry-After'))
  return new HttpError(message || `HTTP ${status}`, { status, code, retryAfterMs, body })
}
