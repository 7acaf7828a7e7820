import { getEdition } from '#packages/core/markets/edition.ts'
import { BEIJING_TIME_ZONE, NEW_YORK_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'

// The rules of the day's question, its boards and its leagues. The drill service goes by these figures, and the texts
// that explain the rules to players take theirs from here.

/** The day's questions. Each can be begun once, in their order. */
export const OFFICIAL_QUESTIONS = 3
/** In trading days. */
export const OFFICIAL_QUESTION_DAYS = 10

export const BOARD_PERIODS = ['day', 'week', 'month'] as const
export type BoardPeriod = (typeof BOARD_PERIODS)[number]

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

/** In rising order. Everybody begins with the first. */
export const LEAGUE_TIERS = ['bronze', 'silver', 'gold', 'platinum', 'diamond', 'master'] as const
export type LeagueTier = (typeof LEAGUE_TIERS)[number]
/** This part of a league's players moves up, and as many move down, rounded down. */
export const LEAGUE_MOVING_SHARE = 1 / 4

/** How often a player may let the personal statistics begin anew, in a calendar month. */
export const STATS_RESETS_A_MONTH = 1

export type HonorKind = 'league' | 'champion' | 'skill' | 'streak' | 'milestone'

export interface HonorRule {
  kind: HonorKind
  /** The worst rank that earns it. */
  rank?: number
  /** What has to be reached for each of its levels. */
  levels?: readonly number[]
}

const HONORS = {
  season_league: { kind: 'league' },
  day_champion: { kind: 'champion', rank: 1 },
  week_champion: { kind: 'champion', rank: 1 },
  month_champion: { kind: 'champion', rank: 1 },
  month_top3: { kind: 'champion', rank: 3 },
  steady: { kind: 'skill' },
  sharpshooter: { kind: 'skill' },
  one_shot: { kind: 'skill' },
  practice_streak: { kind: 'streak', levels: [3, 7, 30, 100] },
  finished_questions: { kind: 'milestone', levels: [10, 50, 200, 1000] },
} as const satisfies Record<string, HonorRule>

export type HonorKey = keyof typeof HONORS
/** What players can earn, in the order in which it shows. */
export const HONOR_RULES: Readonly<Record<HonorKey, HonorRule>> = HONORS
export const HONOR_KEYS = Object.keys(HONORS) as HonorKey[]

/** "steady": the day's question gained, and was never further below a peak than this. */
export const STEADY_DRAWDOWN = 0.02
/** "sharpshooter": at least so many trades in the day's question, each with a gain. */
export const SHARPSHOOTER_TRADES = 3
/** "one_shot": a trade in the day's question that earned so many times what it risked. */
export const ONE_SHOT_R = 3

/** A tag says that at least `share` of a player's latest trades were of one sort. A player has one tag a dimension. */
export interface StyleTagRule {
  dimension: 'side' | 'pace' | 'care'
  share: number
}

const STYLE_TAGS = {
  bull: { dimension: 'side', share: 0.8 },
  bear: { dimension: 'side', share: 0.5 },
  /** Out again within a day. */
  quick: { dimension: 'pace', share: 0.7 },
  /** Held for several days. */
  patient: { dimension: 'pace', share: 0.5 },
  /** Entered with a stop. */
  guarded: { dimension: 'care', share: 0.8 },
} as const satisfies Record<string, StyleTagRule>

export type StyleTagKey = keyof typeof STYLE_TAGS
export const STYLE_TAG_RULES: Readonly<Record<StyleTagKey, StyleTagRule>> = STYLE_TAGS
export const STYLE_TAG_DAYS = 30
/** With fewer trades, nothing can be said about a player's style. */
export const STYLE_TAG_MIN_TRADES = 10

/** Days of drills begin at midnight in this zone. */
export function drillEditionTimeZone(): string {
  return getEdition() === 'cn' ? BEIJING_TIME_ZONE : NEW_YORK_TIME_ZONE
}
