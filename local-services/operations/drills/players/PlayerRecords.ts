import { countedResults, listResults, type DrillResult } from '#local-services/operations/drills/DrillResults.ts'
import type { DrillCalendar } from '#local-services/operations/drills/official/DrillCalendar.ts'
import { leagueWeeksOf } from '#local-services/operations/drills/official/leagues.ts'
import { periodBefore, periodKeyOf, periodOf } from '#local-services/operations/drills/official/periods.ts'
import type { Database } from '#local-services/operations/storage/Database.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'
import type {
  BoardPeriod,
  DrillReward,
  DrillSummary,
  HonorBadgeRecord,
  HonorRecord,
} from '#packages/core/wire/drillHub.ts'
import { honorsOf, practiceStreakOf } from './honors.ts'

const REWARD_KIND = 'drillReward'
const MAX_PLAYERS_AT_HAND = 1000
/** Ten thousand results take some 10 MB. */
const MAX_RESULTS_AT_HAND = 5

interface PlayerRecord {
  honors: HonorRecord[]
  rewards: DrillReward[]
  streak: DrillSummary['streak']
}

/**
 * What players have earned. It is worked out from their results, and kept until the next one or the next day, because a
 * board shows fifty players at once.
 */
export class PlayerRecords {
  private readonly atHand = new LruMap<string, PlayerRecord & { day: Day }>(MAX_PLAYERS_AT_HAND)

  /** A player's page asks for them several times, and parsing thousands holds up everybody. */
  private readonly results = new LruMap<string, readonly DrillResult[]>(MAX_RESULTS_AT_HAND)

  constructor(
    private readonly documentsOf: (owner: string) => Documents,
    private readonly database: Database,
    private readonly calendar: DrillCalendar,
  ) {}

  of(userId: string): PlayerRecord {
    const day = this.calendar.today
    const known = this.atHand.get(userId)
    if (known?.day === day) return known
    const docs = this.documentsOf(userId)
    const results = countedResults(this.resultsOf(userId))
    const rewards = docs.list<DrillReward>(REWARD_KIND).map(({ body }) => body)
    const closedKey = (kind: BoardPeriod) => periodKeyOf(periodBefore(periodOf(kind, day)))
    const closedKeys = { day: closedKey('day'), week: closedKey('week'), month: closedKey('month') }
    const facts = { results, rewards, weeks: leagueWeeksOf(docs), today: day, closedKeys }
    const record = { day, honors: honorsOf(facts), rewards, streak: practiceStreakOf(facts) }
    this.atHand.set(userId, record)
    return record
  }

  /** Of the player's own questions, the oldest first. */
  resultsOf(userId: string): readonly DrillResult[] {
    const known = this.results.get(userId)
    if (known) return known
    // It may complete hundreds of older results, and to bring each to the disk by itself would hold up everybody.
    const results = this.database.transaction(() => listResults(this.documentsOf(userId)))
    this.results.set(userId, results)
    return results
  }

  /** What shows beside a name. */
  badgesOf(userId: string): HonorBadgeRecord[] {
    return this.of(userId)
      .honors.filter(({ count }) => count > 0)
      .map(({ periods: _periods, streakBest: _best, progress: _progress, ...badge }) => badge)
  }

  rewardDaysOf(userId: string): number {
    return this.of(userId).rewards.filter(({ period }) => period === 'day').length
  }

  grant(userId: string, reward: DrillReward): void {
    this.documentsOf(userId).put(REWARD_KIND, reward.id, reward)
    this.forget(userId)
  }

  /** Call it with every new result of a player. */
  forget(userId: string): void {
    this.database.afterCommit(() => {
      this.atHand.delete(userId)
      this.results.delete(userId)
    })
  }
}
