// What the market client and the business-events client have in common.
import type { Logger } from '#packages/core/logging/createLogger.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { fieldsOf, numericReading } from '#packages/core/records/readFields.ts'

export type StreamStatus = 'disconnected' | 'connecting' | 'connected' | 'failed'

/** What a client reports, once, when the service refuses it because the account has too many streams. */
export interface ConnectionLimitInfo {
  /** 0 when the service named no delay. */
  retryAfterMs: number
  detail?: string | undefined
  /** The body of the refusal, as it was sent. */
  payload?: unknown
}

/**
 * Where a client keeps its position between page loads. It must not throw: a position that cannot be stored lives in
 * memory only, which costs a replay at worst. Workers and Node processes have no store to give.
 */
export interface KeyValueStore {
  get(key: string): string | null
  set(key: string, value: string): unknown
  remove(key: string): unknown
}

/** Returns NaN for a failure that names no HTTP status. */
export function statusOf(failure: unknown): number {
  return numericReading(fieldsOf(failure)['status'])
}

export function retryAfterMsOf(failure: unknown): number {
  const { retryAfterMs } = fieldsOf(failure)
  return isFiniteNumber(retryAfterMs) ? Math.max(0, retryAfterMs) : 0
}

/**
 * Whether the account has too many streams. A service with too many requests of any kind also answers 429, and opens the
 * stream a little later.
 */
export function isConnectionLimit(failure: unknown): boolean {
  const { code } = fieldsOf(fieldsOf(fieldsOf(failure)['body'])['error'])
  return statusOf(failure) === 429 && !/^too_many_requests$/i.test(String(code))
}

export function connectionLimitOf(failure: unknown): ConnectionLimitInfo {
  const { message, body } = fieldsOf(failure)
  const detail = typeof message === 'string' && message ? message : undefined
  return { retryAfterMs: retryAfterMsOf(failure), detail, payload: body }
}

/** Spreads a delay over 80 % to 120 %, so that the clients of a restarted service do not all return at once. */
export function jitter(delayMs: number): number {
  return Math.round(delayMs * (0.8 + 0.4 * Math.random()))
}

/** Calls an owner's callback and logs what it throws. Otherwise it would end the stream, and be replayed for ever. */
export function callOwner<Value>(
  log: Logger,
  name: string,
  callback: ((value: Value) => void) | undefined,
  value: Value,
): void {
  try {
    callback?.(value)
  } catch (error) {
    log.error(`sse ${name} callback failed`, error)
  }
}
