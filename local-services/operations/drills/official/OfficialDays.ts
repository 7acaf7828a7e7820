import { randomInt, randomUUID } from 'node:crypto'
import { Turns } from '#local-services/http/turns.ts'
import type { MarketClock } from '#local-services/market/MarketClock.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import { dealQuestion, drawQuestionNo, type Draw } from '#local-services/operations/drills/dealQuestion.ts'
import type { DrillResult } from '#local-services/operations/drills/DrillResults.ts'
import { Question, type StoredQuestion } from '#local-services/operations/drills/Question.ts'
import type { Questions } from '#local-services/operations/drills/Questions.ts'
import type { Database } from '#local-services/operations/storage/Database.ts'
import { SERVICE_OWNER, type Documents } from '#local-services/operations/storage/Documents.ts'
import type { SigningKey } from '#local-services/operations/storage/SigningKey.ts'
import { dateKeyOfDay, dayOfDateKey, type Day } from '#packages/core/markets/zones/days.ts'
import { OFFICIAL_QUESTION_DAYS, OFFICIAL_QUESTIONS } from '#packages/core/training/officialRules.ts'
import type { OfficialToday } from '#packages/core/wire/drillHub.ts'
import { returnOf, type PeriodResult } from './PeriodResult.ts'

/** Forward-adjusted, so that no payout looks like a fall. */
export const OFFICIAL_ADJUSTMENT = 'qfq'
const DAY_KIND = 'drillDay'
const ENTRY_KIND = 'drillEntry/'

/** One of a day's questions. Its instrument is only in the service's own documents. */
export interface OfficialQuestion {
  challengeId: string
  /** From 1. */
  seq: number
  questionNo: number
  /** The last bar that shows when it opens. */
  startIndex: number
  /** How many bars have been played at the end of each trading day. */
  barsAtDayEnd: number[]
}

export type OfficialAttempt = OfficialToday['attempts']['items'][number]

/** What a player has done on a day's questions. */
export interface DayEntry {
  userId: string
  attempts: OfficialAttempt[]
  /** The practice that is running. */
  practice?: { challengeId: string; sessionId: string }
  /** Of the attempt that counts. */
  result?: PeriodResult
}

interface Surroundings {
  database: Database
  market: SimulatedMarket
  clock: MarketClock
  key: SigningKey
  documentsOf: (owner: string) => Documents
}

/** The questions of each day, and who has played them. */
export class OfficialDays {
  /** Rises with everything that a player does. It begins anywhere, so that no state from before a restart bears it. */
  version = randomInt(2 ** 40)
  private readonly dealing = new Map<Day, Promise<void>>()
  private readonly docs: Documents

  constructor(
    private readonly surroundings: Surroundings,
    private readonly questions: Questions,
  ) {
    this.docs = surroundings.documentsOf(SERVICE_OWNER)
  }

  /** Deals the day's questions when nobody has asked for them yet. They are then the same for everybody. */
  async prepare(day: Day): Promise<void> {
    if (this.read(day)) return
    const dealing = this.dealing.get(day) ?? this.deal(day).finally(() => this.dealing.delete(day))
    this.dealing.set(day, dealing)
    await dealing
  }

  questionsOf(day: Day): readonly OfficialQuestion[] {
    return this.read(day) ?? []
  }

  entryOf(day: Day, userId: string): DayEntry {
    return this.docs.get<DayEntry>(entryKindOf(day), userId)?.body ?? { userId, attempts: [] }
  }

  saveEntry(day: Day, entry: DayEntry): void {
    this.docs.put(entryKindOf(day), entry.userId, entry)
    this.surroundings.database.afterCommit(() => this.version++)
  }

  /** Writes down how an attempt has ended. The newest that is not void counts, also when it was worse. */
  endAttempt(day: Day, userId: string, result: DrillResult): void {
    const { sessionId, trades, path, startedAt, endedAt } = result
    const { attemptNo, state } = result.official!
    const entry = this.entryOf(day, userId)
    // It came with another account, and the player had their own on that day.
    if (!entry.attempts.some((attempt) => attempt.sessionId === sessionId)) return
    const attempts = entry.attempts.map((attempt) =>
      attempt.sessionId === sessionId
        ? { ...attempt, state, equityReturn: returnOf(result), trades: trades.length }
        : attempt,
    )
    const counting: PeriodResult = {
      userId,
      path,
      trades: trades.length,
      tradeReturns: trades.reduce((sum, { returnRate }) => sum + returnRate, 0),
      days: 1,
      durationMs: endedAt - startedAt,
      finishedAt: endedAt,
      attemptNo,
    }
    this.saveEntry(day, { ...entry, attempts, ...(state === 'locked' && { result: counting }) })
  }

  /** What the player has earned on the day before goes on counting. */
  voidAttempt(day: Day, userId: string, sessionId: string): void {
    const entry = this.entryOf(day, userId)
    const attempts = entry.attempts.map((attempt) =>
      attempt.sessionId === sessionId ? ({ ...attempt, state: 'void' } as const) : attempt,
    )
    this.saveEntry(day, { ...entry, attempts })
  }

  endPractice(day: Day, userId: string, sessionId: string): void {
    const { practice, ...entry } = this.entryOf(day, userId)
    if (practice?.sessionId === sessionId) this.saveEntry(day, entry)
  }

  entriesOf(day: Day): DayEntry[] {
    return this.docs.list<DayEntry>(entryKindOf(day)).map(({ body }) => body)
  }

  /** Gives a player's days to another account, which keeps those that it has itself. Returns them. */
  moveAll(fromId: string, toId: string): Day[] {
    const kinds = this.docs.kindsWith(fromId).filter((kind) => kind.startsWith(ENTRY_KIND))
    return kinds.map((kind) => {
      const day = dayOfDateKey(kind.slice(ENTRY_KIND.length))
      const entry = this.entryOf(day, fromId)
      this.docs.remove(kind, fromId)
      if (this.docs.revisionOf(kind, toId) === undefined) this.saveEntry(day, givenTo(toId, entry))
      return day
    })
  }

  private read(day: Day): OfficialQuestion[] | undefined {
    return this.docs.get<OfficialQuestion[]>(DAY_KIND, dateKeyOfDay(day))?.body
  }

  private async deal(day: Day): Promise<void> {
    const { market, clock, key } = this.surroundings
    // Nobody's leaving may end it, since others may be waiting for the same questions.
    const turns = new Turns()
    const dealt: { stored: StoredQuestion; question: Question }[] = []
    for (let seq = 1; seq <= OFFICIAL_QUESTIONS; seq++) {
      const wish = {
        board: 'all',
        days: OFFICIAL_QUESTION_DAYS,
        adjustment: OFFICIAL_ADJUSTMENT,
        nowMs: clock.now(),
      } as const
      const stored = await turns.run(dealQuestion(market, wish, drawFor(key, day, seq)))
      if (!stored) throw new Failure('drill_question_unavailable')
      dealt.push({ stored, question: await turns.run(Question.open(market, stored)) })
    }
    const questions = dealt.map(({ stored, question }, index): OfficialQuestion => {
      const [challengeId, seq] = [randomUUID(), index + 1]
      this.questions.add(challengeId, stored, question)
      const questionNo = drawQuestionNo(drawFor(key, day, seq, 'number'))
      return { challengeId, seq, questionNo, startIndex: question.startIndex, barsAtDayEnd: barsAtDayEnd(question) }
    })
    // Written last, so that a day that is there is complete.
    this.docs.put(DAY_KIND, dateKeyOfDay(day), questions)
  }
}

/** The entries of each day are a kind of their own, so that reading one day doesn't pass over all others. */
function entryKindOf(day: Day): string {
  return ENTRY_KIND + dateKeyOfDay(day)
}

function givenTo(userId: string, { result, ...entry }: DayEntry): DayEntry {
  return { ...entry, userId, ...(result && { result: { ...result, userId } }) }
}

/** Draws from the date and the installation's key, so that the source doesn't tell tomorrow's questions. */
function drawFor(key: SigningKey, day: Day, seq: number, purpose = 'instrument'): Draw {
  let count = 0
  return (limit) => {
    const text = key.sign('drillQuestion', [dateKeyOfDay(day), seq, purpose, count++].join('\n'))
    return Buffer.from(text, 'base64url').readUIntBE(0, 6) % limit
  }
}

function barsAtDayEnd(question: Question): number[] {
  const { startIndex, trueBars } = question
  const ends: number[] = []
  for (let index = startIndex + 1; index < trueBars.length; index++) {
    const isLast = index === trueBars.length - 1
    if (isLast || question.bucketOf(index, '1d') !== question.bucketOf(index + 1, '1d')) ends.push(index - startIndex)
  }
  return ends
}
