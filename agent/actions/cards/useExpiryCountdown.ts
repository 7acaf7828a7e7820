/*
 * Turns a deadline into the milliseconds left through a chain of single timeouts: each stores a
 * new `now`, which runs the effect again.
 */
import { useEffect, useState } from 'react'
import { clamp } from '#packages/core/math/clamp.ts'
import { MINUTE_MS, SECOND_MS } from '#packages/core/markets/zones/days.ts'

/** Within it the countdown ticks every second, and asks for attention. */
export const FINAL_WINDOW_MS = MINUTE_MS
const RELAXED_CHECK_MS = 30 * SECOND_MS
const SHORTEST_CHECK_MS = 50

/** The clock of a deadline. Without one, nothing ever expires. */
export function useExpiryCountdown(expiresAt: string | undefined): { remainingMs?: number; expired: boolean } {
  const deadlineMs = expiresAt === undefined ? NaN : Date.parse(expiresAt)
  const [now, setNow] = useState(Date.now)
  const remainingMs = deadlineMs - now
  useEffect(() => {
    const leftMs = deadlineMs - now
    // NaN fails this comparison too, so a missing or unreadable deadline sets no timer.
    if (!(leftMs > 0)) return
    // With 70 s left the next check comes after 10 s, just as the final window begins.
    const checkMs =
      leftMs <= FINAL_WINDOW_MS
        ? Math.min(SECOND_MS, leftMs)
        : clamp(leftMs - FINAL_WINDOW_MS, SHORTEST_CHECK_MS, RELAXED_CHECK_MS)
    const timer = setTimeout(() => setNow(Date.now()), Math.max(SHORTEST_CHECK_MS, checkMs))
    return () => clearTimeout(timer)
  }, [deadlineMs, now])
  return Number.isNaN(remainingMs) ? { expired: false } : { remainingMs, expired: remainingMs <= 0 }
}
