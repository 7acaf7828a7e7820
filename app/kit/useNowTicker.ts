import { useEffect, useState } from 'react'

/** The time in milliseconds, told anew in this rhythm. */
export function useNowTicker(intervalMs: number, { enabled = true } = {}): number {
  const [nowMs, setNowMs] = useState(Date.now)
  useEffect(() => {
    if (!enabled) return undefined
    const clock = setInterval(() => setNowMs(Date.now()), intervalMs)
    return () => clearInterval(clock)
  }, [intervalMs, enabled])
  return nowMs
}
