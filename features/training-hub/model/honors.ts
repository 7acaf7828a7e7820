/*
 * Reads honours out of an untyped answer and decides how they are shown: whether one is earned,
 * and in which tone. HONORS supplies the known keys, their order on the wall and the rule of each.
 * The functions for display look that rule up by key and judge tier or count by its kind, so they
 * rely on keys that parseHonors has already checked.
 */
import { fieldsOf, isOneOf, listOf } from '#packages/core/records/readFields.ts'
import { HONORS, type HonorKey, type HonorRule } from '#packages/core/training/honors.ts'
import {
  BOARD_PERIODS,
  type HonorBadgeRecord,
  type HonorPeriod,
  type HonorRecord,
} from '#packages/core/wire/drillHub.ts'
import { countOf, numberOrNull, placeOf, readUnique, textOf } from './fields.ts'
import { normalizeLeagueTier } from './leagues.ts'

export type HonorTone = 'gold' | 'silver' | 'bronze' | 'neutral'

/**
 * Serves as the list of valid keys and as the sort order, so moving an entry in HONORS also moves
 * it on the wall.
 */
const HONOR_KEYS = Object.keys(HONORS) as HonorKey[]
/**
 * An honour may belong to a season as well, which is no period of a board.
 */
const PERIODS = [...BOARD_PERIODS, 'season'] as const
/** The first level of a streak has no metal yet. */
const LEVEL_TONES: readonly HonorTone[] = ['neutral', 'bronze', 'silver', 'gold']
const PLACE_TONES: readonly HonorTone[] = ['gold', 'silver', 'bronze']

export function ruleOf(key: HonorKey): HonorRule {
  return HONORS[key]
}

/** In the order of a wall, the first of each key. */
export function parseHonors(value: unknown): HonorRecord[] {
  // A later record with the same key is dropped even if it tells more. The list is a new one, so
  // sorting it in place leaves the answer as it was.
  const honors = readUnique(listOf(value), parseHonor, ({ key }) => key)
  return honors.sort((a, b) => HONOR_KEYS.indexOf(a.key) - HONOR_KEYS.indexOf(b.key))
}

function parseHonor(value: unknown): HonorRecord | null {
  const { key, periods, progress, ...fields } = fieldsOf(value)
  if (!isOneOf(key, HONOR_KEYS)) return null
  const steps = fieldsOf(progress)
  // Without a value reached there is no progress at all; with one, next may still be null.
  const reached = numberOrNull(steps['value'])
  return {
    key,
    tier: placeOf(fields['tier']),
    count: countOf(fields['count']),
    current: fields['current'] === true,
    lastAt: numberOrNull(fields['lastAt']) ?? 0,
    leagueTier: normalizeLeagueTier(fields['leagueTier']),
    streakCurrent: countOf(fields['streakCurrent']),
    streakBest: countOf(fields['streakBest']),
    progress: reached === null ? null : { value: reached, next: numberOrNull(steps['next']) },
    periods: listOf(periods).flatMap((item) => parsePeriod(item) ?? []),
  }
}

function parsePeriod(value: unknown): HonorPeriod | null {
  const { period, periodKey, rank, tier, count } = fieldsOf(value)
  // An unknown period drops this one item, and the honour stays.
  if (!isOneOf(period, PERIODS)) return null
  return {
    period,
    periodKey: textOf(periodKey),
    rank: placeOf(rank),
    tier: placeOf(tier),
    count: placeOf(count),
  }
}

/** An honour that is still to be earned only shows how far it is. */
export function isHonorObtained({ key, tier, count, leagueTier }: HonorBadgeRecord): boolean {
  const { kind } = ruleOf(key)
  if (kind === 'league') return leagueTier !== null
  // A streak or milestone is earned with its first tier, since placeOf has turned anything below 1
  // into null. The remaining kinds go by how often they were won.
  return kind === 'streak' || kind === 'milestone' ? tier !== null : count > 0
}

export function honorTone({ key, tier }: Pick<HonorBadgeRecord, 'key' | 'tier'>): HonorTone {
  const { kind, isRank } = ruleOf(key)
  // Places after the third still get bronze: placeTone knows no tone for 10, and the fallback
  // steps in.
  if (isRank) return placeTone(tier) ?? 'bronze'
  if (kind === 'champion') return 'gold'
  if (kind !== 'streak' && kind !== 'milestone') return 'neutral'
  // Tier 1 is neutral, 2 bronze and 4 gold. A tier of 7 is held at 4 and stays gold, and a missing
  // one counts as 1.
  return LEVEL_TONES[Math.min(tier ?? 1, LEVEL_TONES.length) - 1]!
}

/** Gold, silver and bronze for the first three. */
export function placeTone(rank: number | null | undefined): HonorTone | undefined {
  // Both 0 and null give undefined, and so does 4, which reads past the end of the list.
  return rank ? PLACE_TONES[rank - 1] : undefined
}
