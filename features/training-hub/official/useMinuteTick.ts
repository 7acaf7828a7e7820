import { useEffect, useState } from 'react'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { pageVisibility } from '#services/live/pageSignals.ts'

/** A timer may fire a little early, and would then still see the old minute. */
const MARGIN_MS = 50

/** The time, told anew at each minute of the clock while the page is visible. For countdowns. */
export function useMinuteTick(enabled = true): number {
  const [nowMs, setNowMs] = useState(Date.now)
  useEffect(() => {
    if (!enabled) return undefined
    const timer = new Timer()
    const tick = () => {
      timer.clear()
      if (pageVisibility.isPageHidden()) return
      const now = Date.now()
      setNowMs(now)
      timer.start(MINUTE_MS - (now % MINUTE_MS) + MARGIN_MS, tick)
    }
    tick()
    return releaseAll(() => timer.clear(), pageVisibility.onChange(tick))
  }, [enabled])
  return nowMs
}
