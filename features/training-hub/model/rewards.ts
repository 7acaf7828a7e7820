/*
 * Reads the reward plan of a board and the rewards already given from data of unknown shape. Both
 * go through parsePrize, so a rank and its points are accepted on the same terms in either.
 * Entries that fail are left out singly, and the rest of the list stands.
 */
import { fieldsOf, isJsonObject, isOneOf, listOf } from '#packages/core/records/readFields.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { BOARD_PERIODS, type DrillReward } from '#packages/core/wire/drillHub.ts'
import { countOf, numberOrNull, placeOf, readUnique, textOf } from './fields.ts'

/** What the first places of a period are given. */
export interface RewardPlan {
  enabled: boolean
  minParticipants: number
  /** Days with a result that a place needs. 0 for no such condition. */
  minDays: number
  participants: number
  qualified: boolean
  /** By rank. */
  items: { rank: number; points: number }[]
  startsOn?: string
  reason?: string
  /** A date, while rewards have not begun. */
  notStartedUntil?: string
}

const NOT_STARTED = 'notStartedUntil:'

export function parseRewardBoard(value: unknown): RewardPlan | null {
  if (!isJsonObject(value)) return null
  // A boolean qualified is taken as it is. Otherwise it is worked out from the counts: 12
  // participants against a minimum of 10 qualify, and so do exactly 10.
  const { enabled, qualified, items } = value
  const [participants, minParticipants] = [countOf(value['participants']), countOf(value['minParticipants'])]
  const startsOn = dateOf(value['startsOn'])
  const reason = textOf(value['reason'])
  // "notStartedUntil:2026-07-01" yields "2026-07-01". If what follows the prefix is no date,
  // startsOn stands in, and any other reason gives an empty text. Empty texts are falsy, so the
  // spreads below leave their keys out altogether.
  const notStartedUntil = reason.startsWith(NOT_STARTED) ? dateOf(reason.slice(NOT_STARTED.length)) || startsOn : ''
  return {
    enabled: enabled === true,
    minParticipants,
    minDays: countOf(value['minDays']),
    participants,
    qualified: typeof qualified === 'boolean' ? qualified : participants >= minParticipants,
    items: readUnique(listOf(items), parsePrize, ({ rank }) => rank).sort((a, b) => a.rank - b.rank),
    ...(startsOn && { startsOn }),
    ...(reason && { reason }),
    ...(notStartedUntil && { notStartedUntil }),
  }
}

/** Rewards that have been given. Kinds that this page does not know are skipped. */
export function parseRewards(value: unknown): DrillReward[] {
  return readUnique(listOf(value), parseReward, ({ id }) => id)
}

function parseReward(value: unknown): DrillReward | null {
  const { id, period, periodKey, kind, grantedAt } = fieldsOf(value)
  const prize = parsePrize(value)
  // The kind is compared with the one literal that the page can show. A time that cannot be read
  // does not cost the user the reward: grantedAt becomes 0.
  if (!textOf(id) || !isOneOf(period, BOARD_PERIODS) || kind !== 'points' || !prize) return null
  return {
    id: textOf(id),
    period,
    periodKey: textOf(periodKey),
    kind,
    grantedAt: numberOrNull(grantedAt) ?? 0,
    ...prize,
  }
}

function parsePrize(value: unknown): { rank: number; points: number } | null {
  const { rank, points } = fieldsOf(value)
  const [place, amount] = [placeOf(rank), placeOf(points)]
  // Both have to be truthy, so a prize of 0 points is dropped just like one without a rank.
  return place && amount ? { rank: place, points: amount } : null
}

function dateOf(value: unknown): string {
  const text = textOf(value)
  // The pattern fixes the shape and dayOfDateKey has to find a day in it. Failure is an empty text
  // rather than null, which lets callers use || and a spread condition.
  return /^\d{4}-\d\d-\d\d$/.test(text) && !Number.isNaN(dayOfDateKey(text)) ? text : ''
}
