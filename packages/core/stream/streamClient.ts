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

/** Where a client keeps its position between page loads. Workers and Node processes have none to give. */
export interface KeyValueStore {
  getItem(key: string): string | null
  setItem(key: string, value: string): void
  removeItem(key: string): void
}

/** Returns NaN for a failure that names no HTTP status. */
export function statusOf(failure: unknown): number {
  return numericReading(fieldsOf(failure)['status'])
}

export function retryAfterMsOf(failure: unknown): number {
  const { retryAfterMs } = fieldsOf(failure)
  return isFiniteNumber(retryAfterMs) ? Math.max(0, retryAfterMs) : 0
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

/** Returns null when there is no store, or when it refuses to be read. */
export function readStored(store: KeyValueStore | undefined, key: string): string | null {
  try {
    return store?.getItem(key) ?? null
  } catch {
    return null
  }
}

/** An empty value removes the key. */
export function writeStored(store: KeyValueStore | undefined, key: string, value: string | null): void {
  try {
    if (value) store?.setItem(key, value)
    else store?.removeItem(key)
  } catch {
    // The store is full or forbidden. The position then lives in memory only, which costs a replay at worst.
  }
}
