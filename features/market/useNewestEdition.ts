import { useEffect, useEffectEvent } from 'react'
import { useByTheClock } from '#app/kit/useByTheClock.ts'
import { startVisibilityAwarePoll } from '#market-data/quotes/startVisibilityAwarePoll.ts'
import { isExchangeOpenOn } from '#packages/core/markets/calendars/tradingDays.ts'
import { HOUR_MS, MINUTE_MS, type Day } from '#packages/core/markets/zones/days.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { instantOnDay, zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'

const LATE_RETRY_MS = MINUTE_MS
/** What is missing for longer doesn't come: the exchange was closed on a day that the calendar has as open. */
const LONGEST_DELAY_MS = 2 * HOUR_MS

/**
 * When the newest edition of a list was due, in milliseconds. A list that is read anew whenever this changes follows the
 * editions, also when the page was away as one came out. The minutes are those of Beijing time at which they come out on
 * each trading day of the mainland, the earliest first.
 */
export function useNewestEdition(minutes: readonly number[]): number {
  return useByTheClock(() => newestEditionMs(minutes, Date.now()))
}

/**
 * Reads a list again and again while its newest edition is late. `shownAtMs` is when the shown one came out, or undefined
 * where nothing is shown or an older one was chosen.
 */
export function useLateEdition(newestMs: number, shownAtMs: number | undefined, readAgain: () => void): void {
  const isLate = shownAtMs !== undefined && shownAtMs < newestMs
  const read = useEffectEvent(readAgain)
  useEffect(() => {
    if (!isLate) return undefined
    return startVisibilityAwarePoll(() => {
      if (Date.now() - newestMs < LONGEST_DELAY_MS) read()
    }, LATE_RETRY_MS)
  }, [isLate, newestMs])
}

function newestEditionMs(minutes: readonly number[], nowMs: number): number {
  for (let day = zonedDay(nowMs, BEIJING_TIME_ZONE); ; day--) {
    const newest = editionsOn(day, minutes).findLast((timeMs) => timeMs <= nowMs)
    if (newest !== undefined) return newest
  }
}

function editionsOn(day: Day, minutes: readonly number[]): number[] {
  return isExchangeOpenOn('cn-stock', day) ? minutes.map((minute) => instantOnDay(day, minute, BEIJING_TIME_ZONE)) : []
}
