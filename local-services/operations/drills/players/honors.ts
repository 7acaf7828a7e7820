import type { DrillResult, TradeFacts } from '#local-services/operations/drills/DrillResults.ts'
import { seasonOf } from '#local-services/operations/drills/official/periods.ts'
import { dateKeyOfDay, dayOfDateKey, type Day } from '#packages/core/markets/zones/days.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { HONORS, type HonorKey, type HonorRule } from '#packages/core/training/honors.ts'
import {
  drillEditionTimeZone,
  ONE_SHOT_R,
  SHARPSHOOTER_TRADES,
  STEADY_DRAWDOWN,
} from '#packages/core/training/officialRules.ts'
import {
  LEAGUE_TIERS,
  type BoardPeriod,
  type DrillReward,
  type DrillSummary,
  type HonorPeriod,
  type HonorRecord,
  type LeagueResult,
} from '#packages/core/wire/drillHub.ts'

/** What a player's honours follow from. Each list has the oldest first. */
export interface PlayerFacts {
  results: readonly DrillResult[]
  rewards: readonly DrillReward[]
  weeks: readonly (LeagueResult & { settledAt: number })[]
  today: Day
  /** The keys of the periods that closed last. */
  closedKeys: Readonly<Record<BoardPeriod, string>>
}

type Earned = Partial<Omit<HonorRecord, 'key'>>

/** What has been earned of each honour. Nothing is written down, since it all follows from the same facts. */
const EARNED: Record<HonorKey, (facts: PlayerFacts, rule: HonorRule) => Earned | undefined> = {
  month_champion: (facts) => placesIn(facts, 'month', 1),
  week_champion: (facts) => placesIn(facts, 'week', 1),
  day_champion: (facts) => placesIn(facts, 'day', 1),
  month_top3: (facts) => placesIn(facts, 'month', 3),
  week_top3: (facts) => placesIn(facts, 'week', 3),
  season_league: bestLeagues,
  practice_streak: longestStreak,
  finished_questions: finishedQuestions,
  steady: (facts) => feats(facts, ({ path }) => Number(path.value > 1 && path.drawdown <= STEADY_DRAWDOWN)),
  sharpshooter: (facts) =>
    feats(facts, ({ trades }) => Number(trades.length >= SHARPSHOOTER_TRADES && trades.every(isGain))),
  one_shot: (facts) =>
    feats(facts, ({ trades }) => trades.filter(({ realizedR }) => (realizedR ?? 0) >= ONE_SHOT_R).length),
}

/** Those that are earned, and those on the way to a first level. */
export function honorsOf(facts: PlayerFacts): HonorRecord[] {
  return (Object.keys(HONORS) as HonorKey[]).flatMap((key) => {
    const earned = EARNED[key](facts, HONORS[key])
    return earned ? [{ key, ...NOTHING, ...earned }] : []
  })
}

const NOTHING: Omit<HonorRecord, 'key'> = {
  tier: null,
  count: 0,
  current: false,
  lastAt: 0,
  leagueTier: null,
  streakCurrent: 0,
  periods: [],
  streakBest: 0,
  progress: null,
}

/** Places count where they were rewarded, so that nobody becomes champion alone. */
function placesIn({ rewards, closedKeys }: PlayerFacts, period: BoardPeriod, worstRank: number): Earned | undefined {
  const places = rewards.filter((reward) => reward.period === period && reward.rank <= worstRank)
  const newest = places.at(-1)
  if (!newest) return undefined
  return {
    count: places.length,
    tier: worstRank > 1 ? Math.min(...places.map(({ rank }) => rank)) : null,
    current: newest.periodKey === closedKeys[period],
    lastAt: newest.grantedAt,
    periods: places.map(({ periodKey, rank }) => ({ ...NO_PERIOD, period, periodKey, rank })).reverse(),
  }
}

const NO_PERIOD = { rank: null, tier: null, count: null }

/** The best tier of each season. Everybody has the first one, so it is no honour. */
function bestLeagues({ weeks, today }: PlayerFacts): Earned | undefined {
  const seasons = new Map<string, { level: number; reachedAt: number }>()
  for (const { weekKey, tierBefore, tierAfter, settledAt } of weeks) {
    const season = seasonOf(dayOfDateKey(weekKey)).key
    // Who moves down in the first week has still begun in the higher one.
    const level = Math.max(...[tierBefore, tierAfter].map((tier) => LEAGUE_TIERS.indexOf(tier!)))
    if (level > (seasons.get(season)?.level ?? 0)) seasons.set(season, { level, reachedAt: settledAt })
  }
  const newest = [...seasons].at(-1)
  if (!newest) return undefined
  const [season, { level, reachedAt }] = newest
  return {
    count: seasons.size,
    leagueTier: LEAGUE_TIERS[level]!,
    current: season === seasonOf(today).key,
    lastAt: reachedAt,
    periods: [...seasons]
      .map(([periodKey, best]): HonorPeriod => ({ ...NO_PERIOD, period: 'season', periodKey, tier: best.level + 1 }))
      .reverse(),
  }
}

/** Every day on which a question was finished, with the time of the first. */
function practiceDays(results: readonly DrillResult[]): Map<Day, number> {
  const days = new Map<Day, number>()
  for (const { endedAt } of results) {
    const day = zonedDay(endedAt, drillEditionTimeZone())
    if (!days.has(day)) days.set(day, endedAt)
  }
  return days
}

/** `reachedAt` holds, for each length that a streak has ever had, when it was first reached. */
function followStreaks({ results, today }: Pick<PlayerFacts, 'results' | 'today'>) {
  const reachedAt: number[] = []
  let [length, lastDay] = [0, NaN]
  for (const [day, at] of [...practiceDays(results)].sort(([a], [b]) => a - b)) {
    length = day === lastDay + 1 ? length + 1 : 1
    lastDay = day
    reachedAt[length] ??= at
  }
  const isAlive = lastDay >= today - 1
  return { current: isAlive ? length : 0, best: Math.max(0, reachedAt.length - 1), reachedAt, lastDay }
}

/** A streak lives on until a whole day has passed without a question. */
export function practiceStreakOf(facts: Pick<PlayerFacts, 'results' | 'today'>): DrillSummary['streak'] {
  const { current, best, lastDay } = followStreaks(facts)
  return { current, best, countedToday: lastDay === facts.today }
}

function longestStreak(facts: PlayerFacts, { levels = [] }: HonorRule): Earned {
  const { current, best, reachedAt } = followStreaks(facts)
  return {
    ...levelsOf(levels, best, (value) => reachedAt[value]!),
    streakCurrent: current,
    streakBest: best,
    progress: { value: current, next: levels.find((level) => level > best) ?? null },
    current: current > 0,
  }
}

function finishedQuestions({ results }: PlayerFacts, { levels = [] }: HonorRule): Earned {
  const { length } = results
  return {
    ...levelsOf(levels, length, (value) => results[value - 1]!.endedAt),
    progress: { value: length, next: levels.find((level) => level > length) ?? null },
  }
}

function levelsOf(levels: readonly number[], value: number, reachedAt: (value: number) => number): Earned {
  const reached = levels.filter((level) => level <= value)
  if (reached.length === 0) return {}
  return { tier: reached.length, count: 1, lastAt: reachedAt(reached.at(-1)!) }
}

/** What can be done again on every day, with one of its questions. */
function feats({ results, today }: PlayerFacts, countIn: (result: DrillResult) => number): Earned | undefined {
  const days = new Map<Day, number>()
  let [lastAt, total] = [0, 0]
  for (const result of results) {
    const count = result.official ? countIn(result) : 0
    if (!result.official || count === 0) continue
    days.set(result.official.day, (days.get(result.official.day) ?? 0) + count)
    lastAt = result.endedAt
    total += count
  }
  if (total === 0) return undefined
  const periods = [...days].map(([day, count]): HonorPeriod => ({
    ...NO_PERIOD,
    period: 'day',
    periodKey: dateKeyOfDay(day),
    count,
  }))
  return { count: total, current: days.has(today), lastAt, periods: periods.reverse() }
}

function isGain({ returnRate }: TradeFacts): boolean {
  return returnRate > 0
}
