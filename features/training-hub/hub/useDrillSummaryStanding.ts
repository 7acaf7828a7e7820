/*
 * Reads the drill summary while enabled and splits it into streak, day standing, league and
 * honors, each of which may be null. Every answer also goes to processDrillHonorNotices before the
 * state is set. A change of version starts another read, and the earlier values stay until its
 * answer arrives.
 */
import { useEffect, useState } from 'react'
import { loadDrillSummary } from '#features/training/session/drillFetch.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import type { HonorRecord, LeagueStanding } from '#packages/core/wire/drillHub.ts'
import { processDrillHonorNotices } from '#features/training-hub/honors/honorNotices.ts'
import { parseDayStanding, type DayStanding } from '#features/training-hub/model/dayStanding.ts'
import { countOf } from '#features/training-hub/model/fields.ts'
import { parseHonors } from '#features/training-hub/model/honors.ts'
import { parseLeagueStanding } from '#features/training-hub/model/leagues.ts'
import { readThroughOutage } from '#services/http/readThroughOutage.ts'

export interface Streak {
  current: number
  best: number
  /** Today already counts. */
  countedToday: boolean
}

interface SummaryStanding {
  streak: Streak | null
  standing: DayStanding | null
  league: LeagueStanding | null
  honors: HonorRecord[] | null
}

/**
 * One shared object, because the hook compares against it by reference. A fresh copy on each
 * render would never count as already reset.
 */
const NO_STANDING: SummaryStanding = { streak: null, standing: null, league: null, honors: null }

/** What the summary adds to the day's status. Without it, the hub shows less. `version` reads it anew. */
export function useDrillSummaryStanding(enabled: boolean, version: unknown): SummaryStanding {
  const [held, setHeld] = useState(NO_STANDING)
  // Resetting during the render keeps old values from being shown once the hook is disabled. The
  // comparison ends the cycle after one extra render.
  if (!enabled && held !== NO_STANDING) setHeld(NO_STANDING)
  useEffect(() => {
    if (!enabled) return undefined
    return readThroughOutage(loadDrillSummary, (summary) => {
      processDrillHonorNotices(summary)
      // The streak is read field by field, and only a literal true counts as countedToday.
      const { current, best, countedToday } = fieldsOf(summary['streak'])
      setHeld({
        streak: summary['streak']
          ? { current: countOf(current), best: countOf(best), countedToday: countedToday === true }
          : null,
        standing: parseDayStanding(summary['day']),
        league: parseLeagueStanding(summary['league']),
        honors: parseHonors(summary['honors']),
      })
    })
  }, [enabled, version])
  return held
}
