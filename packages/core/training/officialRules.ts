// The rules of the day's questions, their boards and the leagues. The drill service goes by these figures, and the texts
// that explain the rules to players take theirs from here.
import { getEdition } from '#packages/core/markets/edition.ts'
import { BEIJING_TIME_ZONE, NEW_YORK_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import type { BoardPeriod } from '#packages/core/wire/drillHub.ts'

/** The day's questions. Each can be begun once, in their order. */
export const OFFICIAL_QUESTIONS = 3
/** In trading days. */
export const OFFICIAL_QUESTION_DAYS = 10

/** Who has lost more than this from a peak is not ranked for the week or the month. */
export const MAX_RANKED_DRAWDOWN = 0.3

/** With fewer ranked players, a period pays nothing. */
export const MIN_REWARDED_PLAYERS = 3
/** For the first, the second and the third. Points buy nothing. */
export const REWARD_POINTS: Readonly<Record<BoardPeriod, readonly number[]>> = {
  day: [30, 20, 10],
  week: [100, 60, 30],
  month: [300, 200, 100],
}

/** This part of a league's players moves up, and as many move down, rounded down. */
export const LEAGUE_MOVING_SHARE = 1 / 4

/** How often a player may let the personal statistics begin anew, in a calendar month. */
export const STATS_RESETS_A_MONTH = 1

/** For "steady", a day's question gained, and the account was never further below a peak than this. */
export const STEADY_DRAWDOWN = 0.02
/** For "sharpshooter", a day's question had at least so many trades, and each gained. */
export const SHARPSHOOTER_TRADES = 3
/** For "one_shot", a trade in a day's question earned so many times what it risked. */
export const ONE_SHOT_R = 3

/** Days of drills begin at midnight in this zone. */
export function drillEditionTimeZone(): string {
  return getEdition() === 'cn' ? BEIJING_TIME_ZONE : NEW_YORK_TIME_ZONE
}
