import { every, Turns } from '#local-services/http/turns.ts'
import type { Drills } from '#local-services/operations/drills/Drills.ts'
import { publishNotice } from '#local-services/operations/notices/notices.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { dateKeyOfDay, MINUTE_MS, type Day } from '#packages/core/markets/zones/days.ts'
import { MIN_REWARDED_PLAYERS, REWARD_POINTS } from '#packages/core/training/officialRules.ts'
import { BOARD_PERIODS } from '#packages/core/wire/drillHub.ts'
import { leagueOf, settleLeagueWeek, tierOf, zoneOf } from './leagues.ts'
import { lastDayOf, periodKeyOf, periodOf, type Period } from './periods.ts'
import type { Board } from './Standings.ts'

const log = createLogger('Drills')

/**
 * Closes days, weeks and months once they are over: each once, in order, and in one transaction, so that a service that
 * ends in between goes on where it was. Whoever reads or plays waits for `settle`, and so never meets a period that is
 * over but still open.
 */
export class Closings extends Owner {
  private closing: Promise<void> | undefined

  constructor(
    private readonly operations: Operations,
    private readonly drills: Drills,
  ) {
    super()
  }

  /** From now on, periods also close while nobody asks. */
  start(): void {
    const settle = () => void this.settle().catch((error: unknown) => log.error('A period could not be closed', error))
    this.own(every(MINUTE_MS, settle))
    settle()
  }

  async settle(): Promise<void> {
    const { calendar } = this.drills
    if (!this.closing) this.reopenDays()
    // A closing that began before midnight leaves out the day that has ended since.
    while (!this.isDisposed && calendar.closedThrough !== calendar.today - 1) {
      this.closing ??= this.closeEnded(calendar.closedThrough).finally(() => (this.closing = undefined))
      await this.closing
    }
  }

  /**
   * While the machine's clock ran ahead, days have closed that are still to come. Those that nobody has played come
   * again, since otherwise there would be no new question until the clock is where it was.
   */
  private reopenDays(): void {
    const { calendar, official, standings } = this.drills
    const { clockDay, closedThrough = -Infinity } = calendar
    // When the clock is only set back over midnight, the next day has begun early.
    if (closedThrough <= clockDay) return
    let day = clockDay
    while (day <= closedThrough && official.entriesOf(day).length > 0) day++
    if (day > closedThrough) return
    standings.forgetClosedDays()
    calendar.closeThrough(day - 1)
  }

  private async closeEnded(closedThrough: Day | undefined): Promise<void> {
    const { calendar, standings } = this.drills
    const { database } = this.operations
    const yesterday = calendar.clockDay - 1
    const turns = new Turns()
    // Before the first day there is nothing to close.
    for (let day = (closedThrough ?? yesterday - 1) + 1; day <= yesterday; day++) {
      await this.endAttempts(day, turns)
      for (const period of BOARD_PERIODS.map((kind) => periodOf(kind, day))) {
        if (lastDayOf(period) === day && !standings.isClosed(period)) database.transaction(() => this.close(period))
        if (turns.isOver) await turns.next()
        if (this.isDisposed) return
      }
      calendar.closeThrough(day)
    }
  }

  /** Attempts that still run are ended where they stand, and count. One that is lost holds nobody else up. */
  private async endAttempts(day: Day, turns: Turns): Promise<void> {
    const { calendar, official, sessions } = this.drills
    const { database, documentsOf } = this.operations
    // The last moment that still belongs to the day.
    const endedAt = calendar.startOf(day + 1) - 1
    for (const { userId, attempts } of official.entriesOf(day)) {
      const running = attempts.find(({ state }) => state === 'active')
      if (!running) continue
      const player = { userId, docs: documentsOf(userId) }
      const { sessionId } = running
      const isThere = await sessions.prepare(player, turns, sessionId)
      if (this.isDisposed) return
      if (!isThere) log.error(`An attempt of ${dateKeyOfDay(day)} is void, since its question is gone`, sessionId)
      database.transaction(() => {
        if (isThere) sessions.endWithDay(player, sessionId, endedAt)
        else official.voidAttempt(day, userId, sessionId)
      })
      if (turns.isOver) await turns.next()
    }
  }

  private close(period: Period): void {
    const board = this.drills.standings.close(period)
    this.grantRewards(board)
    if (period.kind === 'week') this.closeLeague(board)
    if (period.kind !== 'month') return
    for (const { userId } of board.ranked) {
      this.notify(userId, 'drill_board', period, { rank: board.ranks.get(userId)!, size: board.ranked.length })
    }
  }

  private grantRewards({ period, ranked }: Board): void {
    if (ranked.length < MIN_REWARDED_PLAYERS) return
    const periodKey = periodKeyOf(period)
    const id = `${period.kind}:${periodKey}`
    for (const [index, points] of REWARD_POINTS[period.kind].entries()) {
      const grantedAt = this.operations.now()
      const reward = { id, period: period.kind, periodKey, rank: index + 1, kind: 'points', points, grantedAt } as const
      this.drills.records.grant(ranked[index]!.userId, reward)
    }
  }

  private closeLeague(board: Board): void {
    const { calendar, profiles, standings } = this.drills
    const { documentsOf } = this.operations
    const { period, results } = board
    const [weekKey, startMs] = [periodKeyOf(period), calendar.startOf(period.firstDay)]
    const group = leagueOf(standings, board, period, (userId) => profiles.isOnBoards(userId))
    const size = group.members.length
    for (const [index, { userId }] of group.members.entries()) {
      const rank = index + 1
      const zone = zoneOf(group, rank, tierOf(documentsOf(userId)))
      this.drills.records.forget(userId)
      const { result, tierAfter } = settleLeagueWeek(documentsOf(userId), { weekKey, rank, size, zone })
      this.notify(userId, 'drill_league', period, { rank, size, result, tier: tierAfter })
    }
    for (const { userId, trades } of results.values()) {
      const hasLeft = (profiles.leftBoardsAt(documentsOf(userId)) ?? -Infinity) >= startMs
      if (trades > 0 && hasLeft && !profiles.isOnBoards(userId)) {
        settleLeagueWeek(documentsOf(userId), { weekKey, rank: null, size })
      }
    }
  }

  /** The page has the words, since the service does not know the reader's language. */
  private notify(userId: string, relatedType: string, period: Period, facts: object): void {
    const periodKey = periodKeyOf(period)
    const relatedId = `${period.kind}:${periodKey}`
    const metadata = { period: period.kind, periodKey, ...facts }
    publishNotice(this.operations, userId, { type: 'system', title: '', content: '', relatedType, relatedId, metadata })
  }
}
