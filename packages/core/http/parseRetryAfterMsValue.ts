import { clamp } from '#packages/core/math/clamp.ts'

export const MAX_RETRY_AFTER_MS = 30_000

/** Reads a "Retry-After" header, which holds seconds or a date. Anything else means no delay. */
export function parseRetryAfterMsValue(header: string | null | undefined, nowMs = Date.now()): number {
  const text = header?.trim() ?? ''
  const seconds = Number(text)
  // A negative number must not reach the date parser, which reads "-2099" as a year.
  const delayMs = Number.isFinite(seconds) ? seconds * 1000 : Date.parse(text) - nowMs
  return clamp(delayMs || 0, 0, MAX_RETRY_AFTER_MS)
}
