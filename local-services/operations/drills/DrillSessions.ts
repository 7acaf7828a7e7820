/*
 * Carries a drill session from its first bar to its review. A question is dealt for the player or
 * shared from the day's official ones, a session is stored with a training run, commands and
 * advances change that run, and closing it writes the result. Stored sessions hold no bars:
 * whatever plays or closes one rejoins its run with the candles of the question kept under the
 * session's id. That question must therefore be opened asynchronously, by `prepare` or `deal`,
 * before the synchronous methods use it. Personal and official sessions take the same path, but
 * are saved under different kinds and closed differently.
 */
import { randomInt, randomUUID } from 'node:crypto'
import type { Turns } from '#local-services/http/turns.ts'
import type { MarketClock } from '#local-services/market/MarketClock.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Database } from '#local-services/operations/storage/Database.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { advanceTrainingRun, applyTrainingCommand } from '#packages/core/training/applyTrainingCommand.ts'
import { continueTrainingRun, createTrainingRun } from '#packages/core/training/createTrainingRun.ts'
import type { DrillProfile } from '#packages/core/training/drillProfile.ts'
import { OFFICIAL_QUESTION_DAYS } from '#packages/core/training/officialRules.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import { TrainingRefusal } from '#packages/core/training/TrainingMessage.ts'
import { summarizeTrainingRound } from '#packages/core/training/trainingRunMetrics.ts'
import type { CommandReceipt, TrainingRun, TrainingSource } from '#packages/core/training/TrainingRun.ts'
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
import { joinPaths, pathOf, roughPathOf, type AccountPath } from './AccountPath.ts'
import { dealQuestion, drawQuestionNo } from './dealQuestion.ts'
import { describeReview, describeView, inTrueDates } from './describeSession.ts'
import { addResult } from './DrillResults.ts'
import type { DrillCalendar } from './official/DrillCalendar.ts'
import { OFFICIAL_ADJUSTMENT, type OfficialDays } from './official/OfficialDays.ts'
import type { PlayerRecords } from './players/PlayerRecords.ts'
import { Question, type StoredQuestion } from './Question.ts'
import type { Questions } from './Questions.ts'
import { OFFICIAL_SESSION, PERSONAL_SESSION, type StoredSession } from './StoredSession.ts'

/**
 * Goes into each source that `sourceOf` builds, so a run that is rejoined with its bars gets the
 * same revision that it began with.
 */
const DATA_REVISION = '1'

/**
 * The index and the query in `ownerOf` take the same text, because a partial index only serves a
 * query whose condition implies its own.
 */
const IS_SESSION = `kind IN ('${PERSONAL_SESSION}', '${OFFICIAL_SESSION}')`
/**
 * Covers the key without the owner, for the one lookup that knows a session's id but not its
 * account.
 */
const INDEX = `CREATE INDEX IF NOT EXISTS drillSessions ON docs (key) WHERE ${IS_SESSION}`

interface Surroundings {
  database: Database
  market: SimulatedMarket
  clock: MarketClock
  now: () => number
  questions: Questions
  official: OfficialDays
  calendar: DrillCalendar
  records: PlayerRecords
}

interface Caller {
  userId: string
  docs: Documents
}

/** The drill sessions of all users. Every method belongs to the transaction of its request. */
export class DrillSessions {
  constructor(private readonly surroundings: Surroundings) {
    surroundings.database.define(INDEX)
  }

  /**
   * Reads a session's bars in turns. Every route waits for it, so that its transaction finds them at hand. Resolves to
   * whether there is such a session with a question.
   */
  async prepare({ docs }: Pick<Caller, 'docs'>, turns: Turns, id = this.findActive(docs)?.id): Promise<boolean> {
    const { questions } = this.surroundings
    const session = id === undefined ? undefined : findSession(docs, id)
    // Without an id given and without an active personal session there is nothing to open, which
    // is an answer and not a failure.
    if (id === undefined || !session) return false
    if (await questions.open(id, turns)) return true
    // `startOfficial` ties a session to the challenge's question by `share` instead of adding one
    // of its own. When nothing opens under the session's id, the question is therefore sought
    // under the challenge's, and the session's id is passed along.
    const challengeId = session.official?.challengeId
    return challengeId !== undefined && (await questions.open(challengeId, turns, id)) !== undefined
  }

  /**
   * The asynchronous half of beginning a personal session. It draws the question and reads its
   * bars in turns, so that `start` can do the rest synchronously within its transaction.
   */
  async deal(caller: Caller, turns: Turns, { board, days, adjust }: Wish): Promise<Dealt> {
    // `start` ends the session that is still active, and ending one needs its question, so that
    // must be at hand as well.
    await this.prepare(caller, turns)
    const { market, clock } = this.surroundings
    // Clients call raw prices "none".
    const adjustment = ADJUSTMENTS.find((known) => known === adjust) ?? 'raw'
    const stored = await turns.run(dealQuestion(market, { board, days, adjustment, nowMs: clock.now() }, randomInt))
    if (!stored) throw new Failure('drill_question_unavailable')
    return { stored, question: await turns.run(Question.open(market, stored)) }
  }

  /**
   * Keeps to one active personal session per user. The one before is settled and gets its result
   * with the reason "replaced", before the new one is stored as the newest.
   */
  start(caller: Caller, wish: Wish, { stored, question }: Dealt): DrillSessionView {
    const unfinished = this.findActive(caller.docs)
    if (unfinished) this.end(caller, unfinished, 'replaced')

    const id = randomUUID()
    // Must come before `open`, which looks the question up by this id.
    this.surroundings.questions.add(id, stored, question)
    const { days: questionDays, adjust } = wish
    return this.open(caller, { id, questionNo: drawQuestionNo(randomInt), questionDays, adjust })
  }

  /**
   * Begins the player's next attempt, or practice on a question that the player has already had. A repeat gets the same
   * session.
   */
  startOfficial(caller: Caller, challengeId: string): DrillSessionView {
    const { official, calendar, questions } = this.surroundings
    const day = calendar.today
    const entry = official.entryOf(day, caller.userId)
    const { attempts, practice } = entry
    const question = official.questionsOf(day).find((candidate) => candidate.challengeId === challengeId)
    // Only an attempt that is still active or the practice held at present is resumed. A challenge
    // whose attempt has ended matches neither and goes on to become practice.
    const running = attempts.find(({ state }) => state === 'active')
    const begun = [running, practice].find((session) => session?.challengeId === challengeId)
    if (begun) {
      // `state` needs the question under the session's id, so the two are tied again first.
      questions.share(challengeId, begun.sessionId)
      return this.state(caller, begun.sessionId)
    }
    // Attempts go in the order of `seq`, and a running one blocks the next. With two ended
    // attempts the limit is 3: question 3 is the next attempt, 1 and 2 are practice, 4 is refused.
    // If the second is still running the limit is 2, so question 3 is refused as well.
    if (!question || question.seq > attempts.length + (running ? 0 : 1))
      throw new Failure('drill_challenge_unavailable')

    const id = randomUUID()
    questions.share(challengeId, id)
    const { seq, questionNo } = question
    const isPractice = seq <= attempts.length
    // The entry holds one practice, so a new one takes the place of the last, and only the newest
    // can be resumed. Attempts are appended, which keeps their count equal to the highest `seq`
    // begun.
    official.saveEntry(
      day,
      isPractice
        ? { ...entry, practice: { challengeId, sessionId: id } }
        : { ...entry, attempts: [...attempts, { ...NEW_ATTEMPT, no: seq, seq, challengeId, sessionId: id }] },
    )
    // Practice is stored with `official` but without `attempt`. `isPractice` and `close` tell the
    // two apart by that alone.
    return this.open(caller, {
      id,
      questionNo,
      questionDays: OFFICIAL_QUESTION_DAYS,
      adjust: OFFICIAL_ADJUSTMENT,
      official: { day, challengeId, ...(!isPractice && { attempt: { attemptNo: seq, state: 'active' } }) },
    })
  }

  /**
   * Expects the question to be tied to the session's id already. The run is created with its bars,
   * since the training code needs them, and saved without.
   */
  private open(caller: Caller, session: NewSession): DrillSessionView {
    const question = this.questionOf(session.id)
    const source = sourceOf(session, question)
    const run = createTrainingRun(session.id, caller.userId, source, question.startIndex, { mode: 'random' })
    const startedAt = this.surroundings.now()
    const opened: StoredSession = { ...session, status: 'active', run: withoutSource(run), records: [], startedAt }
    return this.show(this.save(caller.docs, opened))
  }

  /**
   * Looks at personal sessions alone. An official attempt in progress is found by `running`.
   */
  active({ docs }: Caller): DrillSessionView | null {
    const session = this.findActive(docs)
    return session ? this.show(session) : null
  }

  /** What the user can go on with, but for practice. */
  running({ userId, docs }: Caller): StoredSession[] {
    // The official attempt comes before the personal session, and whichever of them is missing is
    // dropped from the list.
    const { calendar, official } = this.surroundings
    const attempt = official.entryOf(calendar.today, userId).attempts.find(({ state }) => state === 'active')
    return [attempt && findSession(docs, attempt.sessionId), this.findActive(docs)].filter((session) => !!session)
  }

  /** An attempt whose session is gone can't go on, and would keep its player from the rest of the day. */
  voidLostAttempt({ userId, docs }: Caller, day: Day): void {
    const { official } = this.surroundings
    const attempt = official.entryOf(day, userId).attempts.find(({ state }) => state === 'active')
    if (attempt && !findSession(docs, attempt.sessionId)) official.voidAttempt(day, userId, attempt.sessionId)
  }

  state({ docs }: Caller, id: string): DrillSessionView {
    return this.show(this.find(docs, id))
  }

  /**
   * Applies the commands in order, then the advance, and saves once. A run that finishes here ends
   * only its round: the session stays active for `next`, unless the bars have run out too, in
   * which case it is closed.
   */
  step(caller: Caller, id: string, request: DrillStepRequest): DrillStepResult {
    const before = this.findRunning(caller.docs, id)
    // An advance has no sequence of its own. A tab that is behind would skip the bars that it has not shown.
    const isBehind = request.advance !== undefined && request.knownBars <= before.run.cursor
    // The cursor is the index of the current bar, so a tab that is up to date knows one bar more
    // than that number: at cursor 40, 41 known bars pass and 40 are refused. The round is counted
    // from one, so with two records the request must expect round 3.
    if (isBehind || request.expectedRound !== before.records.length + 1) throw new Failure('drill_out_of_date')
    const question = this.questionOf(id)
    let run: TrainingRun = { ...before.run, source: sourceOf(before, question) }
    const receipts: CommandReceipt[] = []
    let rejected: DrillStepResult['rejected']
    for (const command of request.commands) {
      // The assignment happens only once the command has been accepted, so after a refusal `run`
      // still holds the state left by the command before it.
      const refusal = attempt(() => (run = applyTrainingCommand(run, command).run))
      if (refusal) {
        rejected = { commandId: command.id, reason: refusal.reason }
        // Later commands may build on the refused one, so they are not tried. Those already
        // accepted stay applied and are saved below.
        break
      }
      receipts.push(run.receipts[command.id]!)
    }
    // Taken after the commands, so that `advanced` counts only the bars of the advance.
    const cursor = run.cursor
    if (request.advance && !rejected) run = advance(run, question, request.advance)

    // True only in the step in which the round ends, so its record is reported once and not again
    // by later requests.
    const hasEnded = run.status === 'finished' && before.run.status === 'active'
    // With 200 candles the last index is 199, so a round that finishes there leaves nothing for
    // another one.
    const isPlayedOut = run.status === 'finished' && run.cursor >= run.source.candles.length - 1
    let after: StoredSession = { ...before, run: withoutSource(run) }
    // `close` saves the session itself and appends the last record, which the reply then takes
    // from there. Otherwise the record is only computed for the reply, and `next` or `close`
    // stores it later.
    after = isPlayedOut ? this.close(caller, after, 'played') : this.save(caller.docs, after)
    return {
      ...this.reply(before, after, request),
      receipts,
      ...(rejected && { rejected }),
      ...(hasEnded && { record: isPlayedOut ? after.records.at(-1)! : recordOf(after, question) }),
      advanced: run.cursor - cursor,
    }
  }

  /**
   * Stores the record of the round that has ended and continues the same question with a new one.
   */
  next(
    caller: Caller,
    id: string,
    { knownBars, expectedRound }: Pick<DrillStepRequest, 'knownBars' | 'expectedRound'>,
  ) {
    const before = this.findRunning(caller.docs, id)
    if (expectedRound !== before.records.length) throw new Failure('drill_out_of_date')
    // Goes by the run, whose end is the end of a round. The session itself is still active here.
    if (before.run.status === 'active') throw new Failure('drill_active')
    const question = this.questionOf(id)
    const source = sourceOf(before, question)
    const records = [...before.records, recordOf(before, question)]
    const run = continueTrainingRun({ ...before.run, source }, source, { rounds: records })!
    // Built from `before`, because its marks belong to the round that has just ended and its
    // records do not include that round yet.
    const path = playedPathOf(before)
    const after = this.save(caller.docs, { ...before, records, path, run: withoutSource(run) })
    return { ...this.reply(before, after, { knownBars }), receipts: [], advanced: 0 }
  }

  finish(caller: Caller, id: string, reason: string): DrillSessionView {
    return this.show(this.end(caller, this.findRunning(caller.docs, id), reason))
  }

  viewBars({ docs }: Caller, id: string, { timeframe, from = 0, isFuture }: ViewRequest) {
    const session = this.find(docs, id)
    const question = this.questionOf(id)
    // What follows the question would give its outcome away, so it is refused until the session
    // has finished.
    if (isFuture && session.status === 'active') throw new Failure('drill_active')
    // While the instrument and dates are hidden, the bars are asked for in their shown form. The
    // filter below then compares `from` with those same times.
    const isShown = !this.isDisclosed(session)
    const bars = isFuture ? question.future(timeframe, isShown) : question.view(timeframe, session.run.cursor, isShown)
    return { items: bars.filter(({ time }) => time >= from) }
  }

  /**
   * A finished official session can be reviewed while its day is still open, but in hidden form
   * until the day has closed.
   */
  review({ docs }: Caller, id: string): DrillReview {
    const session = this.find(docs, id)
    if (session.status === 'active') throw new Failure('drill_active')
    return describeReview(session, this.questionOf(id), { isHidden: !this.isDisclosed(session) })
  }

  /** The account whose session it is. */
  ownerOf(id: string): string {
    // Documents are otherwise read for a known account. Here only the id is known, so the table is
    // searched across owners, and rows marked as gone count as not found.
    const sql = `SELECT owner FROM docs WHERE ${IS_SESSION} AND key = ? AND NOT gone`
    const row = this.surroundings.database.get<{ owner: string }>(sql, id)
    if (!row) throw new Failure('drill_not_found')
    return row.owner
  }

  /** What others may see of a finished session, whose run would name the player's account. */
  reviewForOthers(docs: Documents, id: string, { showSymbols, publicId = '' }: DrillProfile): DrillReview {
    const session = this.find(docs, id)
    // All three cases fail just like an unknown id, so the answer does not reveal that such a
    // session exists.
    const isSecret = session.status === 'active' || !this.isDisclosed(session) || isPractice(session)
    if (isSecret) throw new Failure('drill_not_found')
    // Disclosure has been checked above, so here the player's own profile decides whether the
    // instrument is shown.
    const review = describeReview(session, this.questionOf(id), { isHidden: !showSymbols })
    return { ...review, run: { ...review.run, owner: publicId } }
  }

  /** Ends an attempt whose day is over where it stands. Its question must be at hand. */
  endWithDay(caller: Caller, id: string, endedAt: number): void {
    const session = this.find(caller.docs, id)
    // A session that has finished already is left as it is, so a repeated call changes nothing.
    if (session.status === 'active') this.end(caller, session, 'day_closed', endedAt)
  }

  /** Settles what is open and ends the question. */
  private end(caller: Caller, session: StoredSession, reason: string, endedAt?: number): StoredSession {
    let run: TrainingRun = { ...session.run, source: sourceOf(session, this.questionOf(session.id)) }
    // Between two rounds the run has finished while the session is active. Nothing is open then,
    // and the session is closed directly.
    if (run.status === 'active') {
      const { sequence } = run
      // The sequence is read from the run itself, so the command cannot be out of date, and the
      // random id keeps it from coinciding with an earlier command's receipt.
      const command = { id: `end-${randomUUID()}`, expectedSequence: sequence, type: 'finish', passive: true } as const
      run = applyTrainingCommand(run, command).run
    }
    return this.close(caller, { ...session, run: withoutSource(run) }, reason, endedAt)
  }

  /**
   * The last step of every session, reached from `step` when the bars run out and from `end`
   * otherwise. The run must have finished by then, since its last round is summed up here.
   */
  private close(
    { userId, docs }: Caller,
    session: StoredSession,
    finishReason: string,
    endedAt = this.surroundings.now(),
  ): StoredSession {
    const { official, records: playerRecords } = this.surroundings
    // The results kept at hand for this user are about to be outdated.
    playerRecords.forget(userId)
    const question = this.questionOf(session.id)
    const records = [...session.records, recordOf(session, question)]
    // Must be given `session` and not `ended`: the last round is still counted by the run's marks,
    // and records that already include it could count it twice.
    const path = playedPathOf(session)
    const ended: StoredSession = { ...session, status: 'finished', records, path, endedAt, finishReason }
    // A cursor that still stands on the starting bar means that no bar was ever played. Such a
    // question is marked void whatever the reason for its end.
    const isUnplayed = ended.run.cursor === question.startIndex
    if (!ended.official) {
      addResult(docs, ended, isUnplayed)
      // A personal session is disclosed as soon as it finishes, so it is stored with its true
      // dates. Official ones below are saved as they were shown.
      return this.save(docs, { ...ended, ...inTrueDates(ended, question) })
    }
    const { attempt, day } = ended.official
    // Practice only clears its place in the day's entry. It writes no result, so it does not enter
    // the statistics.
    if (!attempt) {
      official.endPractice(day, userId, ended.id)
      return this.save(docs, ended)
    }
    // The state goes into the session before `addResult` copies it, and `countedResults` leaves
    // out an official result by that state, so no separate void mark is passed.
    const state = isUnplayed ? 'void' : 'locked'
    const closed = { ...ended, official: { ...ended.official, attempt: { ...attempt, state } } } as const
    official.endAttempt(day, userId, addResult(docs, closed))
    return this.save(docs, closed)
  }

  /** Whether the player may know the instrument and the dates. Others may still be playing an official question. */
  private isDisclosed({ status, official }: StoredSession): boolean {
    return status === 'finished' && (!official || this.surroundings.calendar.isClosed(official.day))
  }

  private reply(
    before: StoredSession,
    after: StoredSession,
    { knownBars, response }: Pick<DrillStepRequest, 'knownBars' | 'response'>,
  ): Pick<DrillStepResult, 'session' | 'delta' | 'rounds'> {
    // Closing can change how bars are shown, so a finished session is described as if the client
    // knew none of them.
    const session = this.show(after, after.status === 'finished' ? 0 : knownBars)
    const { rounds } = session
    // A delta is sent only on request and while the session is active.
    if (response !== 'delta' || after.status === 'finished') return { session, rounds }
    const { run, ...withoutRun } = session
    const { events, marks, receipts: _receipts, ...state } = run
    // The lengths before the step are where the client's lists end. With 12 events before and 15
    // after, the base is 12 and the last three are sent.
    const [eventsBase, marksBase] = [before.run.events.length, before.run.marks.length]
    const appended = { appendEvents: events.slice(eventsBase), appendMarks: marks.slice(marksBase) }
    return { session: withoutRun, delta: { eventsBase, marksBase, state, ...appended }, rounds }
  }

  private show(session: StoredSession, knownBars?: number): DrillSessionView {
    return describeView(session, this.questionOf(session.id), { isHidden: !this.isDisclosed(session), knownBars })
  }

  /**
   * Whether `official` is present decides the kind, so a session must keep that field for life, or
   * it would be stored a second time under the other kind.
   */
  private save(docs: Documents, session: StoredSession): StoredSession {
    return docs.put(session.official ? OFFICIAL_SESSION : PERSONAL_SESSION, session.id, session).body
  }

  private find(docs: Documents, id: string): StoredSession {
    const session = findSession(docs, id)
    if (!session) throw new Failure('drill_not_found')
    return session
  }

  /**
   * Goes by the session and not by its run, so one that waits between two rounds passes. `next`
   * depends on that.
   */
  private findRunning(docs: Documents, id: string): StoredSession {
    const session = this.find(docs, id)
    if (session.status === 'finished') throw new Failure('drill_finished')
    return session
  }

  /**
   * Only the newest key is looked at. This relies on `keys` listing the oldest first and on
   * `start` ending the active session before it adds another.
   */
  private findActive(docs: Documents): StoredSession | undefined {
    const newest = docs.keys(PERSONAL_SESSION).at(-1)
    const session = newest === undefined ? undefined : this.find(docs, newest)
    return session?.status === 'active' ? session : undefined
  }

  /**
   * Reads synchronously, so it relies on the question having been opened, added or shared under
   * this id beforehand.
   */
  private questionOf(id: string): Question {
    return this.surroundings.questions.get(id)
  }
}

/**
 * Begins as active, the state by which `startOfficial`, `running` and `voidLostAttempt` find the
 * attempt in progress.
 */
const NEW_ATTEMPT = { state: 'active', equityReturn: null, trades: null } as const

type NewSession = Pick<StoredSession, 'id' | 'questionNo' | 'questionDays' | 'adjust' | 'official'>
interface Wish {
  board: DrillBoard
  days: number
  /**
   * In the client's own words. `deal` maps it to a known adjustment, or to raw if there is none,
   * while the session keeps it unchanged.
   */
  adjust: string
}

/**
 * Handed from `deal` to `start`, so that no bars have to be read within the transaction.
 */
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
  // A question numbered 17 appears as "Q17". The instrument's real code and name stay out of the
  // source, so nothing derived from the run can carry them.
  const symbol = { code: `Q${questionNo}`, name: '', market: instrument.market, type: instrument.type }
  return { symbol, timeframe: '15m', candles: shownBars, priceScale, dataRevision: DATA_REVISION, adjust }
}

function isPractice({ official }: StoredSession): boolean {
  return official !== undefined && !official.attempt
}

/** What the account has gone through up to now. */
function playedPathOf({ path, records, run }: StoredSession): AccountPath {
  // Without a stored path, as in a first round, `roughPathOf` makes one from the records. The
  // marks of the current round are joined to its end.
  return joinPaths(path ?? roughPathOf(records), pathOf(run.marks))
}

/**
 * Keeps the bars, future ones included, out of storage and replies. The source has to be joined
 * again before the training code takes the run.
 */
function withoutSource({ source: _source, ...run }: TrainingRun): DrillRun {
  return run
}

/**
 * Must be called before the round's own record is appended: with two earlier records this one
 * becomes round 3, and the summary is given only those two.
 */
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
  // Between rounds an advance does nothing, and the step reports no bars advanced.
  if (run.status === 'finished') return run
  // Events from before the advance do not count, so `stopOnEvent` reacts only to what happens on
  // the way.
  const eventCount = run.events.length
  let left = count
  return advanceTrainingRun(run, ({ cursor, events, source }) => {
    // Only an advance that begins at the last bar settles the round: until then, the user can still close by hand.
    if (cursor + 1 >= source.candles.length || (stopOnEvent && events.length > eventCount)) return true
    // Counts completed bars of the `until` timeframe. If bars 4 to 7 form one of them, an advance
    // of one from bar 5 stops at 7, where the next bar belongs to another bucket, and an advance
    // from 7 runs to the end of the following one.
    if (question.bucketOf(cursor, until) !== question.bucketOf(cursor + 1, until)) left--
    return left === 0
  })
}

function attempt(apply: () => void): TrainingRefusal | undefined {
  try {
    apply()
    return undefined
  } catch (error) {
    // A refusal is an answer to the player. Anything else is passed on, so the request fails
    // instead of saving a half-applied step.
    if (error instanceof TrainingRefusal) return error
    throw error
  }
}

function findSession(docs: Documents, id: string): StoredSession | undefined {
  return (docs.get<StoredSession>(PERSONAL_SESSION, id) ?? docs.get<StoredSession>(OFFICIAL_SESSION, id))?.body
}
