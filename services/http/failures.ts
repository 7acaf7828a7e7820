import { t } from '#app/i18n/i18n.ts'
import { HttpError, parseRetryAfterMsValue } from '#packages/core/http/HttpError.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'

const MAX_BODY_RETRY_AFTER_MS = 60_000
const BUSY_CODE = /RATE_LIMIT|TOO_MANY|BUSY/i

/** Turns whatever an attempt threw into a failure with a text for the user. */
export function toHttpError(failure: unknown): HttpError {
  if (failure instanceof HttpError) return failure
  if (failure instanceof DOMException && failure.name === 'TimeoutError') {
    return new HttpError(t('residualUi.http.timeout'), { status: 408, code: 'REQUEST_TIMEOUT', isNetworkError: true })
  }
  // This is all that `fetch` tells of a request that got no answer.
  if (failure instanceof TypeError) {
    return new HttpError(t('residualUi.http.network'), { status: 0, code: 'NETWORK_ERROR', isNetworkError: true })
  }
  return new HttpError(t('residualUi.http.failedRetry'))
}

/** Returns the failure that an answer describes: one with a failed status, or an envelope that denies success. */
export function failureOfAnswer({ ok, status, headers }: Response, body: unknown): HttpError {
  const fallback = ok ? t('residualUi.http.failed') : t('residualUi.http.failedStatus', { status })
  const code = extractApiErrorCode(body)
  // Shown wherever something was to be saved, so it must be in the page's language, which the service may not know.
  const isAccountFull = code === 'STORAGE_LIMIT_REACHED'
  return new HttpError(isAccountFull ? t('residualUi.http.accountFull') : extractApiErrorMessage(body, fallback), {
    status,
    code,
    retryAfterMs: parseRetryAfterMsValue(headers.get('Retry-After')) || retryDelayOf(body),
    body: isRecord(body) ? body : undefined,
  })
}

export function extractApiErrorMessage(body: unknown, fallback: string): string {
  if (!isRecord(body)) return fallback
  const { error, message } = body
  return trimmedText(isRecord(error) && error['message']) || trimmedText(message) || trimmedText(error) || fallback
}

export function extractApiErrorCode(body: unknown): string | undefined {
  if (!isRecord(body)) return undefined
  const { error, code } = body
  return trimmedText(isRecord(error) && error['code']) || trimmedText(code) || undefined
}

/** Whether a service said that it is busy or rate limited. Repeating such a call at once only makes that worse. */
export function isBusyFailure(failure: unknown): boolean {
  return failure instanceof HttpError && (failure.status === 429 || BUSY_CODE.test(failure.code))
}

export function hasErrorCode(failure: unknown, code: string): boolean {
  return failure instanceof HttpError && failure.code === code
}

function retryDelayOf(body: unknown): number {
  const delayMs = isRecord(body) && body['retryAfterMs']
  return typeof delayMs === 'number' && delayMs > 0 ? Math.min(delayMs, MAX_BODY_RETRY_AFTER_MS) : 0
}
