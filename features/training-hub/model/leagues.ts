/*
 * Turns league data of unknown shape into typed values, and works out from them how a group splits
 * into zones and tiers. The parse functions take each object apart and check it field by field, so
 * a bad field becomes null or a fallback, while an entry that lacks what identifies it is dropped.
 * parseLeaguePage builds the whole page and shares parseLeagueResult with the list of past
 * results. zonesOf and mixedTiers then work on the parsed members, and zonesOf goes by position in
 * the array rather than by the rank field, so the order of the members has to be kept.
 */
import { fieldsOf, isOneOf, listOf } from '#packages/core/records/readFields.ts'
import {
  LEAGUE_TIERS,
  type LeaguePage,
  type LeagueResult,
  type LeagueStanding,
  type LeagueTier,
  type LeagueZone,
} from '#packages/core/wire/drillHub.ts'
import { countOf, nameOf, numberOrNull, placeOf, readUnique, textOf } from './fields.ts'

export type LeagueMember = NonNullable<LeaguePage['group']>['members'][number]

const RESULTS = ['up', 'down', 'stay', 'excluded'] as const
/**
 * The order here is also the order in which zonesOf returns its sections.
 */
const ZONES = ['promote', 'stay', 'demote'] as const
/**
 * Anchored at both ends, so "2026-Q5" or a key with more text around it gives null in
 * parseSeasonKey.
 */
const SEASON_KEY = /^(\d{4})-Q([1-4])$/

export function normalizeLeagueTier(value: unknown): LeagueTier | null {
  return isOneOf(value, LEAGUE_TIERS) ? value : null
}

/** "2026-Q2" */
export function parseSeasonKey(key: string): { year: number; quarter: number } | null {
  const match = SEASON_KEY.exec(key)
  return match && { year: Number(match[1]), quarter: Number(match[2]) }
}

/** The first result of each week. */
export function parseLeagueResults(value: unknown): LeagueResult[] {
  return readUnique(listOf(value), parseLeagueResult, ({ weekKey }) => weekKey)
}

function parseLeagueResult(value: unknown): LeagueResult | null {
  const { weekKey, result, tierBefore, tierAfter, rank, size } = fieldsOf(value)
  const week = textOf(weekKey)
  // Week and result are what make an entry usable, so without either the whole entry is dropped.
  // An unknown tier only leaves that one field null.
  if (!week || !isOneOf(result, RESULTS)) return null
  // Kept apart from null so that a missing rank is not shown as a number. A fraction is rounded
  // down, 3.7 to 3.
  const place = numberOrNull(rank)
  return {
    weekKey: week,
    result,
    tierBefore: normalizeLeagueTier(tierBefore),
    tierAfter: normalizeLeagueTier(tierAfter),
    rank: place === null ? null : Math.floor(place),
    size: countOf(size),
  }
}

/** Null for somebody without a tier. */
export function parseLeagueStanding(value: unknown): LeagueStanding | null {
  const { tier: named, groupRank, groupSize, zone, points } = fieldsOf(value)
  const tier = normalizeLeagueTier(named)
  if (!tier) return null
  return {
    tier,
    groupRank: placeOf(groupRank),
    groupSize: placeOf(groupSize),
    zone: isOneOf(zone, ZONES) ? zone : null,
    points: countOf(points),
  }
}

export function parseLeaguePage(value: unknown): LeaguePage {
  const { tier, seasonBestTier, season, week, group, lastResult } = fieldsOf(value)
  const { key, weekNo, weeks } = fieldsOf(season)
  const endsAt = numberOrNull(fieldsOf(week)['endsAt'])
  const { members, promoteCount, demoteCount, size } = fieldsOf(group)
  // Members that parseMember turns down become an empty array, which flatMap removes. A group left
  // with no players is null below, and a size of 0 gives way to the number of players kept.
  const players = listOf(members).flatMap((member) => parseMember(member) ?? [])
  return {
    tier: normalizeLeagueTier(tier),
    seasonBestTier: normalizeLeagueTier(seasonBestTier),
    season: textOf(key) ? { key: textOf(key), weekNo: countOf(weekNo), weeks: countOf(weeks) } : null,
    week: endsAt === null ? null : { endsAt },
    group:
      players.length > 0
        ? {
            members: players,
            promoteCount: countOf(promoteCount),
            demoteCount: countOf(demoteCount),
            size: countOf(size) || players.length,
          }
        : null,
    lastResult: parseLeagueResult(lastResult),
  }
}

/**
 * A place is required, since a row without one cannot be ranked. An unknown tier falls back to
 * bronze because a member has to have one, and isMe takes nothing but a real true.
 */
function parseMember(value: unknown): LeagueMember | null {
  const { userId, name, avatar, rank, tier, points, days, isMe } = fieldsOf(value)
  const place = placeOf(rank)
  if (!place) return null
  return {
    userId: nameOf(userId),
    name: nameOf(name),
    avatar: textOf(avatar) || null,
    rank: place,
    tier: normalizeLeagueTier(tier) ?? 'bronze',
    points: countOf(points),
    days: countOf(days),
    isMe: isMe === true,
  }
}

export interface ZoneSection {
  zone: LeagueZone
  members: LeagueMember[]
}

/**
 * The group as it would be divided now. Nobody leaves the highest tier upwards, nor the lowest one downwards. A zone
 * without anybody is left out.
 */
export function zonesOf({ members, promoteCount, demoteCount }: NonNullable<LeaguePage['group']>): ZoneSection[] {
  // With 10 members, 3 to promote and 2 to demote, indexes 0 to 2 rise, 3 to 7 stay and 8 to 9
  // fall. Promotion is tested first, so in a group too small for both counts the overlap rises.
  // The tier is each member's own, since a group can mix them.
  const zoneAt = (index: number, tier: LeagueTier): LeagueZone => {
    if (index < promoteCount) return tier === LEAGUE_TIERS.at(-1) ? 'stay' : 'promote'
    return index >= members.length - demoteCount && tier !== LEAGUE_TIERS[0] ? 'demote' : 'stay'
  }
  const sections = ZONES.map((zone) => ({
    zone,
    members: members.filter(({ tier }, index) => zoneAt(index, tier) === zone),
  }))
  return sections.filter((section) => section.members.length > 0)
}

/** The lowest and the highest tier of a group whose members hold several. */
export function mixedTiers(members: readonly LeagueMember[]): { from: LeagueTier; to: LeagueTier } | null {
  // Relies on LEAGUE_TIERS running from lowest to highest. Without members, Math.min and Math.max
  // give infinities, both lookups are undefined and the result is null, as it is when all hold the
  // same tier.
  const levels = members.map(({ tier }) => LEAGUE_TIERS.indexOf(tier))
  const [from, to] = [LEAGUE_TIERS[Math.min(...levels)], LEAGUE_TIERS[Math.max(...levels)]]
  return from && to && from !== to ? { from, to } : null
}
