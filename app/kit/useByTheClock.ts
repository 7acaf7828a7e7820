import { useCallback, useSyncExternalStore } from 'react'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { pageVisibility } from '#services/live/pageSignals.ts'

const CHECK_MS = 5 * SECOND_MS

/**
 * Follows a text or number that changes with the time of day, also when the page was away meanwhile. The component renders
 * again only when it has changed.
 */
export function useByTheClock<Value extends string | number>(read: () => Value, periodMs = CHECK_MS): Value {
  const watch = useCallback(
    (onTick: () => void) => {
      const timer = setInterval(onTick, periodMs)
      return releaseAll(() => clearInterval(timer), pageVisibility.onChange(onTick))
    },
    [periodMs],
  )
  return useSyncExternalStore(watch, read)
}
