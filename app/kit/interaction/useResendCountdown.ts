import { useCallback, useEffect, useState } from 'react'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'

/** The seconds until another one-time code may be asked for. */
export function useResendCountdown(seconds = 60): { remaining: number; start: () => void } {
  // The state is an object, so that restarting within the first second still counts as a change and resets the timer.
  const [count, setCount] = useState({ remaining: 0 })
  useEffect(() => {
    if (count.remaining <= 0) return undefined
    const timer = setTimeout(() => setCount({ remaining: count.remaining - 1 }), SECOND_MS)
    return () => clearTimeout(timer)
  }, [count])
  const start = useCallback(() => setCount({ remaining: seconds }), [seconds])
  return { remaining: count.remaining, start }
}
