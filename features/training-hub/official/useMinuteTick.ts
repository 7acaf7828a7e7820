import { useEffect, useState } from 'react'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { drillEditionTimeZone } from '#packages/core/training/officialRules.ts'
import { pageVisibility } from '#services/live/pageSignals.ts'

/** A timer may fire a little early, and would then still see the old minute. */
const MARGIN_MS = 50

/** The time, told anew at each minute of the clock while the page is visible. For countdowns. */
export function useMinuteTick(enabled = true): number {
  return useEachMinute(itself, enabled)
}

/** The number of the official day, for what has to be read anew when the next one begins. */
export function useOfficialDay(): number {
  return useEachMinute(officialDayAt)
}

const itself = (nowMs: number) => nowMs

/** The day changes a minute late, because the service's clock may be a little behind. */
const officialDayAt = (nowMs: number) => zonedDay(nowMs - MINUTE_MS / 2, drillEditionTimeZone())

/** Renders anew only when `read` tells something else. */
function useEachMinute(read: (nowMs: number) => number, enabled = true): number {
  const [value, setValue] = useState(() => read(Date.now()))
  useEffect(() => {
    if (!enabled) return undefined
    const timer = new Timer()
    const tick = () => {
      timer.clear()
      if (pageVisibility.isPageHidden()) return
      const now = Date.now()
      setValue(read(now))
      timer.start(MINUTE_MS - (now % MINUTE_MS) + MARGIN_MS, tick)
    }
    tick()
    return releaseAll(() => timer.clear(), pageVisibility.onChange(tick))
  }, [enabled, read])
  return value
}
