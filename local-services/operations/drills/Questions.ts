import type { Turns } from '#local-services/http/turns.ts'
import type { MarketClock } from '#local-services/market/MarketClock.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { SERVICE_OWNER, type Documents } from '#local-services/operations/storage/Documents.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'
import type { DrillReview } from '#packages/core/wire/drills.ts'
import { symbolOf } from './dealQuestion.ts'
import { Question, type StoredQuestion } from './Question.ts'

const QUESTION_KIND = 'drillQuestion'
const MAX_QUESTIONS_AT_HAND = 32

/**
 * The questions that have been dealt, by the id of their session or of their challenge. Working out the bars of one takes
 * turns, so whoever needs them in a transaction waits for `open` before it.
 */
export class Questions {
  private readonly atHand = new LruMap<string, Question>(MAX_QUESTIONS_AT_HAND)

  constructor(
    private readonly market: SimulatedMarket,
    private readonly clock: MarketClock,
    private readonly documentsOf: (owner: string) => Documents,
  ) {}

  /** Returns undefined when there is no such question. `sessionId` names a session that shares it with others. */
  async open(id: string, turns: Turns, sessionId = id): Promise<Question | undefined> {
    const stored = this.atHand.get(id) ? undefined : this.stored(id)
    if (stored) this.atHand.set(id, await turns.run(Question.open(this.market, stored)))
    const question = this.atHand.get(id)
    if (question) this.atHand.set(sessionId, question)
    return question
  }

  /** Lets a new session use a question that is at hand. */
  share(id: string, sessionId: string): void {
    this.atHand.set(sessionId, this.get(id))
  }

  get(id: string): Question {
    const question = this.atHand.get(id)
    if (!question) throw new Error('The bars of this question have not been prepared.')
    return question
  }

  add(id: string, stored: StoredQuestion, question: Question): void {
    this.documentsOf(SERVICE_OWNER).put(QUESTION_KIND, id, stored)
    this.atHand.set(id, question)
  }

  /** What the question was about. */
  symbolOf(id: string): DrillReview['symbol'] | undefined {
    const stored = this.stored(id)
    return stored && (stored.symbol ?? this.findSymbol(stored.instrumentId))
  }

  /** By the present name, which older questions do not hold. */
  private findSymbol(instrumentId: string): DrillReview['symbol'] | undefined {
    const instrument = this.market.catalogueAt(this.clock.now()).find(instrumentId)
    return instrument && symbolOf(instrument)
  }

  private stored(id: string): StoredQuestion | undefined {
    return this.documentsOf(SERVICE_OWNER).get<StoredQuestion>(QUESTION_KIND, id)?.body
  }
}
