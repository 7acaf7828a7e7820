// Which failures the market client tries again, and how long it waits before it does.
import { HttpError } from '#packages/core/http/HttpError.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { jitter, statusOf } from '#packages/core/stream/streamClient.ts'

export const RECONNECT_BASE_MS = 3000
export const RECONNECT_MAX_MS = 30_000
const SUBSCRIBE_RETRY_BASE_MS = 2000
const SUBSCRIBE_RETRY_MAX_MS = 60_000
const MAX_DOUBLINGS = 10
const RETRYABLE_CLIENT_STATUSES = [408, 425, 429]

export function nextReconnectDelay(attempt: number, baseMs = RECONNECT_BASE_MS): number {
  return Math.min(baseMs * 2 ** attempt, RECONNECT_MAX_MS)
}

export function nextSubscribeRetryDelay(attempt: number): number {
  const nominalMs = SUBSCRIBE_RETRY_BASE_MS * 2 ** clamp(attempt, 0, MAX_DOUBLINGS)
  // At the cap the delay is spread downward only, or half of all clients would wait exactly as long.
  if (nominalMs >= SUBSCRIBE_RETRY_MAX_MS) return Math.round(SUBSCRIBE_RETRY_MAX_MS * (0.8 + 0.2 * Math.random()))
  return Math.min(jitter(nominalMs), SUBSCRIBE_RETRY_MAX_MS)
}

/** Whether the service no longer knows the connection that a subscribe request named. */
export function isClosedConnectionSubscribeError(failure: unknown): boolean {
  const { code } = fieldsOf(failure)
  const text = `${typeof code === 'string' ? code : ''} ${failure instanceof Error ? failure.message : ''}`
  return code === 'unknown_connection' || /unknown connection|connection is closed/i.test(text)
}

export function isRetryableSubscribeError(failure: unknown): boolean {
  const status = statusOf(failure)
  if (fieldsOf(failure)['isNetworkError'] === true) return true
  if (status >= 500 || RETRYABLE_CLIENT_STATUSES.includes(status)) return true
  return !(status >= 400 || failure instanceof HttpError)
}
