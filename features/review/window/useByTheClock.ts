import { useCallback, useSyncExternalStore } from 'react'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'

const CHECK_MS = 5 * SECOND_MS

/** Follows a text or number that changes with the time of day. The component renders again only when it has changed. */
export function useByTheClock<Value extends string | number>(read: () => Value, periodMs = CHECK_MS): Value {
  const watch = useCallback(
    (onTick: () => void) => {
      const timer = setInterval(onTick, periodMs)
      return () => clearInterval(timer)
    },
    [periodMs],
  )
  return useSyncExternalStore(watch, read)
}
