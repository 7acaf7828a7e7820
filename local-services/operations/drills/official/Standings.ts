import type { DrillProfiles } from '#local-services/operations/drills/players/DrillProfiles.ts'
import type { Database } from '#local-services/operations/storage/Database.ts'
import { SERVICE_OWNER, type Documents } from '#local-services/operations/storage/Documents.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'
import { BOARD_PERIODS } from '#packages/core/wire/drillHub.ts'
import type { DrillCalendar } from './DrillCalendar.ts'
import type { OfficialDays } from './OfficialDays.ts'
import { compareResults, excludedReasonOf, joinResults, type PeriodResult } from './PeriodResult.ts'
import { lastDayOf, parsePeriodKey, periodKeyOf, periodOf, type Period } from './periods.ts'

const CLOSED_KIND = 'drillClosed'
/** More than the days of a month, so that each is read once. */
const MAX_DAYS_AT_HAND = 64
/** Enough for everybody who pages through a board while others play on. */
const MAX_BOARDS_AT_HAND = 32

/** What is kept of a period that has closed. It never changes again. */
interface ClosedPeriod {
  /** In the order of their ranks. */
  ranked: PeriodResult[]
  others: PeriodResult[]
}

/** How everybody stands in one period, at one moment. */
export interface Board {
  period: Period
  /** Names this state of the board. */
  version: string
  isFinal: boolean
  ranked: readonly PeriodResult[]
  /** Also of those without a rank. */
  results: ReadonlyMap<string, PeriodResult>
  /** By user id, from 1. */
  ranks: ReadonlyMap<string, number>
}

interface Surroundings {
  database: Database
  documentsOf: (owner: string) => Documents
  official: OfficialDays
  profiles: DrillProfiles
  calendar: DrillCalendar
}

/** The boards of all periods. One that still runs is worked out from its days whenever something has changed. */
export class Standings {
  private readonly boards = new LruMap<string, Board>(MAX_BOARDS_AT_HAND)
  private readonly closedDays = new LruMap<Day, PeriodResult[]>(MAX_DAYS_AT_HAND)
  private readonly docs: Documents

  constructor(private readonly surroundings: Surroundings) {
    this.docs = surroundings.documentsOf(SERVICE_OWNER)
  }

  /** Changes with everything that a running board depends on. */
  get version(): string {
    const { official, profiles, calendar } = this.surroundings
    return [official.version, profiles.version, calendar.closedThrough].join('-')
  }

  /** `version` asks for an earlier state, which is only there for a while. */
  boardOf(period: Period, version = this.version): Board {
    const nameOf = (state: string) => `${period.kind} ${period.firstDay} ${state}`
    const known = this.boards.get(nameOf(version))
    if (known) return known
    const board = this.readClosed(period) ?? this.workOut(period)
    this.boards.set(nameOf(board.version), board)
    return board
  }

  /** The nearest closed period of the same kind, before or after this one, on whose board there is anybody. */
  nearestPlayed({ kind, firstDay }: Period, direction: 'before' | 'after'): Period | undefined {
    const prefix = `${kind}:`
    const keys = this.docs.keys(CLOSED_KIND).filter((key) => key.startsWith(prefix))
    const periods = keys.map((key) => parsePeriodKey(kind, key.slice(prefix.length))!)
    const isWanted = (period: Period) =>
      direction === 'before' ? period.firstDay < firstDay : period.firstDay > firstDay
    const distance = (period: Period) => Math.abs(period.firstDay - firstDay)
    return periods
      .filter(isWanted)
      .sort((a, b) => distance(a) - distance(b))
      .find((period) => this.boardOf(period).ranked.length > 0)
  }

  /** What everybody has done on a day. */
  resultsOf(day: Day): readonly PeriodResult[] {
    const known = this.closedDays.get(day)
    if (known) return known
    const results = this.readResults(day)
    if (this.surroundings.calendar.isClosed(day)) this.closedDays.set(day, results)
    return results
  }

  /** The same, from the database. */
  readResults(day: Day): PeriodResult[] {
    const closed = this.docs.get<ClosedPeriod>(CLOSED_KIND, closedKeyOf(periodOf('day', day)))?.body
    if (closed) return [...closed.ranked, ...closed.others]
    return this.surroundings.official.entriesOf(day).flatMap(({ result }) => result ?? [])
  }

  /** Days that had closed too early may have other results than before. */
  forgetClosedDays(): void {
    this.closedDays.clear()
  }

  /** Gives a player's places in what has closed of these days to another account, which keeps those that it has. */
  moveAll(days: readonly Day[], fromId: string, toId: string): void {
    const keys = new Set(days.flatMap((day) => BOARD_PERIODS.map((kind) => closedKeyOf(periodOf(kind, day)))))
    for (const key of keys) {
      const closed = this.docs.get<ClosedPeriod>(CLOSED_KIND, key)?.body
      if (!closed) continue
      const hasOwn = [...closed.ranked, ...closed.others].some(({ userId }) => userId === toId)
      const move = (results: readonly PeriodResult[]) =>
        results.flatMap((result) => {
          if (result.userId !== fromId) return result
          return hasOwn ? [] : { ...result, userId: toId }
        })
      this.docs.put(CLOSED_KIND, key, { ranked: move(closed.ranked), others: move(closed.others) })
    }
    this.surroundings.database.afterCommit(() => this.forgetClosedDays())
  }

  isClosed(period: Period): boolean {
    return this.docs.revisionOf(CLOSED_KIND, closedKeyOf(period)) !== undefined
  }

  /** Writes the present state down for good, and returns it. */
  close(period: Period): Board {
    const board = this.workOut(period)
    const others = [...board.results.values()].filter(({ userId }) => !board.ranks.has(userId))
    const closed: ClosedPeriod = { ranked: [...board.ranked], others }
    if (board.results.size > 0) this.docs.put(CLOSED_KIND, closedKeyOf(period), closed)
    return board
  }

  private readClosed(period: Period): Board | undefined {
    const closed = this.docs.get<ClosedPeriod>(CLOSED_KIND, closedKeyOf(period))?.body
    return closed && this.toBoard(period, closed.ranked, [...closed.ranked, ...closed.others])
  }

  private workOut(period: Period): Board {
    const { profiles, calendar } = this.surroundings
    const { kind, firstDay } = period
    const results = new Map<string, PeriodResult>()
    const lastDay = Math.min(lastDayOf(period), calendar.today)
    for (let day = firstDay; day <= lastDay; day++) {
      for (const result of this.resultsOf(day)) {
        const earlier = results.get(result.userId)
        results.set(result.userId, earlier ? joinResults(earlier, result) : result)
      }
    }
    const all = [...results.values()]
    const hasPlace = (result: PeriodResult) =>
      excludedReasonOf(result, kind) === null && profiles.isOnBoards(result.userId)
    return this.toBoard(period, all.filter(hasPlace).sort(compareResults), all)
  }

  private toBoard(period: Period, ranked: readonly PeriodResult[], all: readonly PeriodResult[]): Board {
    return {
      period,
      version: this.version,
      isFinal: lastDayOf(period) < this.surroundings.calendar.today,
      ranked,
      results: new Map(all.map((result) => [result.userId, result])),
      ranks: new Map(ranked.map(({ userId }, index) => [userId, index + 1])),
    }
  }
}

function closedKeyOf(period: Period): string {
  return `${period.kind}:${periodKeyOf(period)}`
}
