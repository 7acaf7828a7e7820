// What can be earned in training. The service decides who has earned it, the page names and draws it.

export type HonorKind = 'league' | 'champion' | 'skill' | 'streak' | 'milestone'

export interface HonorRule {
  kind: HonorKind
  /** Of a streak or a milestone: the values at which it reaches its levels, which count from 1. */
  levels?: readonly number[]
  /** Earned with one of the first three places. Its tier is then the best place. */
  isRank?: boolean
}

/** In the order of an honour wall. */
export const HONORS = {
  month_champion: { kind: 'champion' },
  week_champion: { kind: 'champion' },
  day_champion: { kind: 'champion' },
  month_top3: { kind: 'champion', isRank: true },
  week_top3: { kind: 'champion', isRank: true },
  season_league: { kind: 'league' },
  practice_streak: { kind: 'streak', levels: [3, 7, 30, 100] },
  finished_questions: { kind: 'milestone', levels: [10, 50, 200, 1000] },
  steady: { kind: 'skill' },
  sharpshooter: { kind: 'skill' },
  one_shot: { kind: 'skill' },
} as const satisfies Record<string, HonorRule>

export type HonorKey = keyof typeof HONORS

/** How somebody trades. A player has at most one tag of each dimension. */
export const STYLE_TAGS = {
  patient: { dimension: 'tempo' },
  quick: { dimension: 'tempo' },
  runs_profits: { dimension: 'exit' },
  cuts_losses: { dimension: 'exit' },
  builds_up: { dimension: 'size' },
  full_size: { dimension: 'size' },
} as const

export type StyleTagKey = keyof typeof STYLE_TAGS
export const MAX_STYLE_TAGS = 3
