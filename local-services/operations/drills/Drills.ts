import { randomInt, randomUUID } from 'node:crypto'
import type { Turns } from '#local-services/http/turns.ts'
import type { MarketClock } from '#local-services/market/MarketClock.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { SERVICE_OWNER } from '#local-services/operations/storage/Documents.ts'
import { getEdition } from '#packages/core/markets/edition.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'
import { advanceTrainingRun, applyTrainingCommand } from '#packages/core/training/applyTrainingCommand.ts'
import { continueTrainingRun, createTrainingRun } from '#packages/core/training/createTrainingRun.ts'
import { redateEvent } from '#packages/core/training/rebaseTrainingRun.ts'
import { TrainingRefusal } from '#packages/core/training/TrainingMessage.ts'
import { summarizeTrainingRound } from '#packages/core/training/trainingRunMetrics.ts'
import type { CommandReceipt, TrainingEvent, TrainingRun, TrainingSource } from '#packages/core/training/TrainingRun.ts'
import { ADJUSTMENTS } from '#packages/core/wire/bars.ts'
import type {
  DrillAdvance,
  DrillBoard,
  DrillRecord,
  DrillReview,
  DrillRun,
  DrillSessionView,
  DrillStepRequest,
  DrillStepResult,
  DrillTimeframe,
} from '#packages/core/wire/drills.ts'
import { dealQuestion } from './dealQuestion.ts'
import { Question, type StoredQuestion } from './Question.ts'

const SESSION_KIND = 'drillSession'
const QUESTION_KIND = 'drillQuestion'
const MAX_QUESTIONS_AT_HAND = 32
const QUESTION_NUMBERS = 10_000
const DATA_REVISION = '1'

/**
 * What a user's documents hold of a session. While the question runs, all times in it are those that the user sees, and
 * the true ones are only in the service's own documents.
 */
interface StoredSession {
  id: string
  status: 'active' | 'finished'
  questionNo: number
  questionDays: number
  adjust: string
  run: DrillRun
  records: DrillRecord[]
  startedAt: number
  endedAt?: number
  finishReason?: string
}

interface Surroundings {
  market: SimulatedMarket
  clock: MarketClock
  documentsOf: (owner: string) => Documents
  now: () => number
}

interface Caller {
  userId: string
  docs: Documents
}

/** The drill sessions of all users. Every method belongs to the transaction of its request. */
export class Drills {
  private readonly questions = new LruMap<string, Question>(MAX_QUESTIONS_AT_HAND)

  constructor(private readonly surroundings: Surroundings) {}

  /** Reads a session's bars in turns. Every route waits for it, so that its transaction finds them at hand. */
  async prepare({ docs }: Caller, turns: Turns, id = this.findActive(docs)?.id): Promise<void> {
    if (id === undefined || this.questions.get(id)) return
    const stored = this.storedQuestion(id)
    if (stored) this.questions.set(id, await turns.run(Question.open(this.surroundings.market, stored)))
  }

  async deal(caller: Caller, turns: Turns, { board, days, adjust }: Wish): Promise<Dealt> {
    await this.prepare(caller, turns)
    const { market, clock } = this.surroundings
    // Clients call raw prices "none".
    const adjustment = ADJUSTMENTS.find((known) => known === adjust) ?? 'raw'
    const stored = await turns.run(dealQuestion(market, { board, days, adjustment, nowMs: clock.now() }))
    if (!stored) throw new Failure('drill_question_unavailable')
    return { stored, question: await turns.run(Question.open(market, stored)) }
  }

  start(caller: Caller, wish: Wish, { stored, question }: Dealt): DrillSessionView {
    const unfinished = this.findActive(caller.docs)
    if (unfinished) this.end(caller, unfinished, 'replaced')

    const { documentsOf, now } = this.surroundings
    const id = randomUUID()
    documentsOf(SERVICE_OWNER).put(QUESTION_KIND, id, stored)
    this.questions.set(id, question)
    const session = { id, questionNo: randomInt(1, QUESTION_NUMBERS), adjust: wish.adjust }
    const source = sourceOf(session, question)
    const run = createTrainingRun(id, caller.userId, source, question.startIndex, { mode: 'random' })
    return this.show(
      this.save(caller.docs, {
        ...session,
        status: 'active',
        questionDays: wish.days,
        run: withoutSource(run),
        records: [],
        startedAt: now(),
      }),
    )
  }

  active({ docs }: Caller): DrillSessionView | null {
    const session = this.findActive(docs)
    return session ? this.show(session) : null
  }

  state({ docs }: Caller, id: string): DrillSessionView {
    return this.show(this.find(docs, id))
  }

  step(caller: Caller, id: string, request: DrillStepRequest): DrillStepResult {
    const before = this.findRunning(caller.docs, id)
    // An advance has no sequence of its own. A tab that is behind would skip the bars that it has not shown.
    const isBehind = request.advance !== undefined && request.knownBars <= before.run.cursor
    if (isBehind || request.expectedRound !== before.records.length + 1) throw new Failure('drill_out_of_date')
    const question = this.questionOf(id)
    let run: TrainingRun = { ...before.run, source: sourceOf(before, question) }
    const receipts: CommandReceipt[] = []
    let rejected: DrillStepResult['rejected']
    for (const command of request.commands) {
      const refusal = attempt(() => (run = applyTrainingCommand(run, command).run))
      if (refusal) {
        rejected = { commandId: command.id, reason: refusal.reason }
        break
      }
      receipts.push(run.receipts[command.id]!)
    }
    const cursor = run.cursor
    if (request.advance && !rejected) run = advance(run, question, request.advance)

    const hasEnded = run.status === 'finished' && before.run.status === 'active'
    const isPlayedOut = run.status === 'finished' && run.cursor >= run.source.candles.length - 1
    let after: StoredSession = { ...before, run: withoutSource(run) }
    after = isPlayedOut ? this.close(caller.docs, after, 'played') : this.save(caller.docs, after)
    return {
      ...this.reply(before, after, request),
      receipts,
      ...(rejected && { rejected }),
      ...(hasEnded && { record: isPlayedOut ? after.records.at(-1)! : recordOf(after, question) }),
      advanced: run.cursor - cursor,
    }
  }

  next(
    caller: Caller,
    id: string,
    { knownBars, expectedRound }: Pick<DrillStepRequest, 'knownBars' | 'expectedRound'>,
  ) {
    const before = this.findRunning(caller.docs, id)
    if (expectedRound !== before.records.length) throw new Failure('drill_out_of_date')
    if (before.run.status === 'active') throw new Failure('drill_active')
    const question = this.questionOf(id)
    const source = sourceOf(before, question)
    const records = [...before.records, recordOf(before, question)]
    const run = continueTrainingRun({ ...before.run, source }, source, { rounds: records })!
    const after = this.save(caller.docs, { ...before, records, run: withoutSource(run) })
    return { ...this.reply(before, after, { knownBars }), receipts: [], advanced: 0 }
  }

  finish(caller: Caller, id: string, reason: string): DrillSessionView {
    return this.show(this.end(caller, this.findRunning(caller.docs, id), reason))
  }

  viewBars({ docs }: Caller, id: string, { timeframe, from = 0, isFuture }: ViewRequest) {
    const { status, run } = this.find(docs, id)
    const question = this.questionOf(id)
    if (isFuture && status === 'active') throw new Failure('drill_active')
    const bars = isFuture ? question.future(timeframe) : question.view(timeframe, run.cursor, status === 'active')
    return { items: bars.filter(({ time }) => time >= from) }
  }

  review({ docs }: Caller, id: string): DrillReview {
    const { status, questionNo, adjust, run, records, startedAt, endedAt, finishReason } = this.find(docs, id)
    if (status === 'active') throw new Failure('drill_active')
    const { instrument, trueBars, startIndex, priceScale, future } = this.reviewed(id)
    const { market, names, displaySymbol } = instrument
    return {
      id,
      status,
      questionNo,
      official: false,
      market,
      symbol: { name: getEdition() === 'cn' ? names.zh : names.en, code: displaySymbol, market },
      timeframe: '15m',
      adjust,
      priceScale,
      startIndex,
      finishReason,
      bars: { from: 0, items: [...trueBars] },
      run,
      futureBars: future,
      records,
      finishedAt: endedAt!,
      durationMs: endedAt! - startedAt,
    }
  }

  private reviewed(id: string) {
    const question = this.questionOf(id)
    const { instrument, trueBars, startIndex, priceScale } = question
    return { instrument, trueBars, startIndex, priceScale, future: question.future('15m') }
  }

  /** Settles what is open and ends the question. */
  private end({ docs }: Caller, session: StoredSession, reason: string): StoredSession {
    let run: TrainingRun = { ...session.run, source: sourceOf(session, this.questionOf(session.id)) }
    if (run.status === 'active') {
      const { sequence } = run
      const command = { id: `end-${randomUUID()}`, expectedSequence: sequence, type: 'finish', passive: true } as const
      run = applyTrainingCommand(run, command).run
    }
    return this.close(docs, { ...session, run: withoutSource(run) }, reason)
  }

  /** From here on, the session has its true dates. */
  private close(docs: Documents, session: StoredSession, finishReason: string): StoredSession {
    const question = this.questionOf(session.id)
    const trueTimes = new Map(question.shownBars.map(({ time }, index) => [time, question.trueBars[index]!.time]))
    const toTrueTime = (time: number) => trueTimes.get(time)!
    const withTrueTimes = (events: readonly TrainingEvent[]) => events.map((event) => redateEvent(event, toTrueTime))
    const records = [...session.records, recordOf(session, question)].map((record) => ({
      ...record,
      startTime: toTrueTime(record.startTime),
      endTime: toTrueTime(record.endTime),
      events: withTrueTimes(record.events),
    }))
    const { events, marks } = session.run
    const trueMarks = marks.map((mark) => ({ ...mark, time: toTrueTime(mark.time) }))
    const run = { ...session.run, events: withTrueTimes(events), marks: trueMarks }
    const endedAt = this.surroundings.now()
    return this.save(docs, { ...session, status: 'finished', run, records, endedAt, finishReason })
  }

  private reply(
    before: StoredSession,
    after: StoredSession,
    { knownBars, response }: Pick<DrillStepRequest, 'knownBars' | 'response'>,
  ): Pick<DrillStepResult, 'session' | 'delta' | 'rounds'> {
    const session = this.show(after, after.status === 'finished' ? 0 : knownBars)
    const { rounds } = session
    if (response !== 'delta' || after.status === 'finished') return { session, rounds }
    const { run, ...withoutRun } = session
    const { events, marks, receipts: _receipts, ...state } = run
    const [eventsBase, marksBase] = [before.run.events.length, before.run.marks.length]
    const appended = { appendEvents: events.slice(eventsBase), appendMarks: marks.slice(marksBase) }
    return { session: withoutRun, delta: { eventsBase, marksBase, state, ...appended }, rounds }
  }

  private show(session: StoredSession, knownBars = 0): DrillSessionView {
    const { id, status, questionNo, questionDays, adjust, run, records } = session
    const question = this.questionOf(id)
    const { instrument, priceScale, startIndex, shownBars, trueBars } = question
    const bars = status === 'active' ? shownBars : trueBars
    const from = Math.min(knownBars, run.cursor + 1)
    return {
      id,
      status,
      questionNo,
      market: instrument.market,
      assetType: instrument.type,
      timeframe: '15m',
      adjust,
      priceScale,
      startIndex,
      totalBars: bars.length,
      questionDays,
      official: false,
      bars: { from, items: bars.slice(from, run.cursor + 1) },
      run,
      rounds: records.map(({ roundNo: _roundNo, plan: _plan, events: _events, ...summary }) => summary),
    }
  }

  private save(docs: Documents, session: StoredSession): StoredSession {
    return docs.put(SESSION_KIND, session.id, session).body
  }

  private find(docs: Documents, id: string): StoredSession {
    const session = docs.get<StoredSession>(SESSION_KIND, id)
    if (!session) throw new Failure('drill_not_found')
    return session.body
  }

  private findRunning(docs: Documents, id: string): StoredSession {
    const session = this.find(docs, id)
    if (session.status === 'finished') throw new Failure('drill_finished')
    return session
  }

  private findActive(docs: Documents): StoredSession | undefined {
    const newest = docs.keys(SESSION_KIND).at(-1)
    const session = newest === undefined ? undefined : this.find(docs, newest)
    return session?.status === 'active' ? session : undefined
  }

  private questionOf(id: string): Question {
    const question = this.questions.get(id)
    if (!question) throw new Error('The bars of this question have not been prepared.')
    return question
  }

  private storedQuestion(id: string): StoredQuestion | undefined {
    return this.surroundings.documentsOf(SERVICE_OWNER).get<StoredQuestion>(QUESTION_KIND, id)?.body
  }
}

interface Wish {
  board: DrillBoard
  days: number
  adjust: string
}

interface Dealt {
  stored: StoredQuestion
  question: Question
}

export interface ViewRequest {
  timeframe: DrillTimeframe
  /** A bar's time as the user sees it. */
  from?: number | undefined
  isFuture: boolean
}

/** The run's bars while it is played. They include the future, which never leaves the service. */
function sourceOf(
  { questionNo, adjust }: Pick<StoredSession, 'questionNo' | 'adjust'>,
  question: Question,
): TrainingSource {
  const { instrument, shownBars, priceScale } = question
  const symbol = { code: `Q${questionNo}`, name: '', market: instrument.market, type: instrument.type }
  return { symbol, timeframe: '15m', candles: shownBars, priceScale, dataRevision: DATA_REVISION, adjust }
}

function withoutSource({ source: _source, ...run }: TrainingRun): DrillRun {
  return run
}

function recordOf(session: StoredSession, question: Question): DrillRecord {
  const run = { ...session.run, source: sourceOf(session, question) }
  const summary = summarizeTrainingRound(run, session.records)
  return { ...summary, roundNo: session.records.length + 1, plan: run.plan, events: run.events }
}

function advance(
  run: TrainingRun,
  question: Question,
  { count, until = '15m', stopOnEvent }: DrillAdvance,
): TrainingRun {
  if (run.status === 'finished') return run
  const eventCount = run.events.length
  let left = count
  return advanceTrainingRun(run, ({ cursor, events, source }) => {
    // Only an advance that begins at the last bar settles the round: until then, the user can still close by hand.
    if (cursor + 1 >= source.candles.length || (stopOnEvent && events.length > eventCount)) return true
    if (question.bucketOf(cursor, until) !== question.bucketOf(cursor + 1, until)) left--
    return left === 0
  })
}

function attempt(apply: () => void): TrainingRefusal | undefined {
  try {
    apply()
    return undefined
  } catch (error) {
    if (error instanceof TrainingRefusal) return error
    throw error
  }
}
