import { useEffect, useState } from 'react'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'

/** Counts the seconds since the subject became what it is now, or since a given time. Without a subject it rests at 0. */
export function useElapsedSeconds(subject: unknown, startedAtMs?: number): number {
  const [seconds, setSeconds] = useState(0)
  const isCounting = subject !== undefined && subject !== false
  useEffect(() => {
    if (!isCounting) return undefined
    const startMs = startedAtMs ?? Date.now()
    const count = () => setSeconds(Math.max(0, Math.floor((Date.now() - startMs) / SECOND_MS)))
    count()
    const timer = setInterval(count, SECOND_MS)
    return () => clearInterval(timer)
  }, [isCounting, subject, startedAtMs])
  return isCounting ? seconds : 0
}
