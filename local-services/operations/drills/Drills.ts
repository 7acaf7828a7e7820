/*
 * Builds the parts of the drills once and connects them, so that sessions, standings and closings
 * work on the same calendar, official days and questions. The order of construction follows their
 * dependencies, since each part takes the finished instances of those before it. Moving an account
 * goes through the same parts, from the profile to the records kept at hand.
 */
import type { MarketClock } from '#local-services/market/MarketClock.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import type { SigningKey } from '#local-services/operations/storage/SigningKey.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { DrillProfiles } from './players/DrillProfiles.ts'
import { DrillSessions } from './DrillSessions.ts'
import { Closings } from './official/Closings.ts'
import { DrillCalendar } from './official/DrillCalendar.ts'
import { keepHigherTier } from './official/leagues.ts'
import { OfficialDays } from './official/OfficialDays.ts'
import { Standings } from './official/Standings.ts'
import { Follows } from './players/Follows.ts'
import { PlayerRecords } from './players/PlayerRecords.ts'
import { Questions } from './Questions.ts'

/** Everything about drills that is stored or running, each part with its one owner. */
export class Drills extends Owner {
  readonly profiles: DrillProfiles
  readonly follows: Follows
  readonly records: PlayerRecords
  readonly questions: Questions
  readonly calendar: DrillCalendar
  readonly official: OfficialDays
  readonly sessions: DrillSessions
  readonly standings: Standings

  /**
   * The only part handed to `own`, which ties its lifetime to this object.
   */
  readonly closings: Closings

  constructor(
    private readonly operations: Operations,
    { clock, key }: { clock: MarketClock; key: SigningKey },
  ) {
    super()
    const { database, documentsOf, market, now, users } = operations
    this.profiles = new DrillProfiles(documentsOf, database, users)
    this.follows = new Follows(documentsOf, database)
    this.questions = new Questions(market, clock, documentsOf)
    this.calendar = new DrillCalendar(documentsOf, now)
    // Takes the same `questions` as the sessions do, so a challenge's question can be shared with
    // the session that plays it.
    this.official = new OfficialDays({ database, documentsOf, market, clock, key }, this.questions)
    this.records = new PlayerRecords(documentsOf, database, this.calendar)
    const { calendar, official, profiles, questions, records } = this
    this.sessions = new DrillSessions({ database, calendar, records, official, questions, market, clock, now })
    this.standings = new Standings({ database, calendar, official, profiles, documentsOf })
    // Comes last because it receives this whole object, whose other fields must be set by then.
    this.closings = this.own(new Closings(operations, this))
  }

  /**
   * Gives a player's name, follows, days and places on the boards to another account. What that one has itself stays, but
   * for a lower league. Call it inside a transaction, before the accounts' own documents move.
   */
  moveAll(fromId: string, toId: string): void {
    this.profiles.moveAll(fromId, toId)
    this.follows.moveAll(fromId, toId)
    // The official days move first, and what that move returns tells the standings what to move in
    // turn.
    this.standings.moveAll(this.official.moveAll(fromId, toId), fromId, toId)
    const { documentsOf } = this.operations
    keepHigherTier(documentsOf(fromId), documentsOf(toId))
    // Both accounts are forgotten, since one loses results and the other gains them.
    for (const userId of [fromId, toId]) this.records.forget(userId)
  }
}
