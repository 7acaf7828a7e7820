/*
 * Puts league data into words: the season, the time until the week closes and the result of a past
 * week. The countdown takes two steps: countdownTo picks the unit from two timestamps, and
 * formatLeagueSettleIn turns its answer into a sentence. Clock and translator come from the
 * caller, so nothing here keeps state.
 */
import type { Translate } from '#app/i18n/i18n.ts'
import { HOUR_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import type { LeaguePage, LeagueResult, LeagueZone } from '#packages/core/wire/drillHub.ts'
import { leagueTierLabel } from '#features/training-hub/honors/honorTexts.ts'
import { normalizeLeagueTier, parseSeasonKey } from '#features/training-hub/model/leagues.ts'
import { formatPeriodLabel, parsePeriodKey } from '#features/training-hub/model/periods.ts'

export const LEAGUE_ZONE_LABEL_KEYS: Record<LeagueZone, string> = {
  promote: 'drillUi.league.zone.promote',
  stay: 'drillUi.league.zone.stay',
  demote: 'drillUi.league.zone.demote',
}

const HOURS_PER_DAY = 24
const MINUTES_PER_HOUR = 60

export interface Countdown {
  /** Days and hours, hours, minutes, or nothing any more. */
  kind: 'dh' | 'h' | 'm' | 'over'
  /**
   * Fields that the kind has no use for are 0.
   */
  d: number
  h: number
  m: number
}

export function countdownTo(endsAtMs: number, nowMs: number): Countdown {
  const leftMs = endsAtMs - nowMs
  // Hours are rounded down and minutes up, so 90 seconds are told as 2 minutes, and 0 minutes
  // cannot appear while time is left.
  const hours = Math.floor(leftMs / HOUR_MS)
  const m = Math.ceil(leftMs / MINUTE_MS)
  if (leftMs <= 0) return { kind: 'over', d: 0, h: 0, m: 0 }
  // With 53 hours left this gives 2 days and 5 hours.
  if (hours >= HOURS_PER_DAY)
    return { kind: 'dh', d: Math.floor(hours / HOURS_PER_DAY), h: hours % HOURS_PER_DAY, m: 0 }
  // One millisecond less than an hour has 0 full hours and is told as 60 minutes.
  return hours > 0 ? { kind: 'h', d: 0, h: hours, m: m % MINUTES_PER_HOUR } : { kind: 'm', d: 0, h: 0, m }
}

export function formatLeagueSeason(season: LeaguePage['season'] | undefined, t: Translate): string {
  // Without a season, or with a key that cannot be read, the result is an empty text, which the
  // head of the league page leaves out.
  const read = season && parseSeasonKey(season.key)
  return read ? t('drillUi.league.season', { ...read, week: season.weekNo, weeks: season.weeks }) : ''
}

export function formatLeagueSettleIn({ kind, d, h, m }: Countdown, t: Translate): string {
  switch (kind) {
    case 'dh':
      return t('drillUi.league.settleInDh', { d, h })
    case 'h':
      return t('drillUi.league.settleInH', { h })
    case 'm':
      return t('drillUi.league.settleInM', { m })
    case 'over':
      return t('drillUi.league.settling')
  }
}

export function formatLeagueResult({ result, tierAfter }: LeagueResult, t: Translate): string {
  return t(`drillUi.league.result.${result}`, { tier: leagueTierLabel(normalizeLeagueTier(tierAfter), t) })
}

/** The week, and the place in it. */
export function formatLeagueResultDetail({ weekKey, rank, size }: LeagueResult, t: Translate): string {
  const period = parsePeriodKey('week', weekKey)
  // A key that cannot be read is shown as it came.
  const week = period ? formatPeriodLabel(period, t) : weekKey
  return rank === null ? week : t('drillUi.league.result.detail', { week, rank, size })
}
