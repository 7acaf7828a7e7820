// Some days allow several attempts at the official question. This reads them from today's record, where a value of the
// wrong type counts as absent.
import { isRecord } from '#packages/core/records/isRecord.ts'

const DAY_STATES = ['none', 'active', 'locked', 'open'] as const
/** A void attempt does not count. */
const ATTEMPT_STATES = ['active', 'locked', 'void'] as const

export interface OfficialAttempt {
  no: number
  /**
   * Empty when the record has none; the question is then looked up by its sequence number.
   */
  challengeId: string
  /**
   * Falls back to the attempt's position in the record, as the number does.
   */
  seq: number
  sessionId: string
  state: (typeof ATTEMPT_STATES)[number]
  equityReturn: number | null
  trades: number | null
}

export interface OfficialAttempts {
  max: number
  /**
   * The record's own figure goes first; without it this is the number of parsed items.
   */
  used: number
  remaining: number
  dayState: (typeof DAY_STATES)[number]
  currentSessionId: string | null
  nextChallengeId: string | null
  nextSeq: number | null
  /** In the order of their numbers. */
  items: OfficialAttempt[]
}

export interface RechallengeOffer {
  /** The attempt that counts now. */
  fromNo: number
  nextNo: number
  remaining: number
  currentReturn: number | null
}

type TodayRecord = Readonly<Record<string, unknown>>

/** Returns null for a day with a single attempt. */
export function parseOfficialAttempts(today: TodayRecord): OfficialAttempts | null {
  const block = today['attempts']
  if (!isRecord(block)) return null
  // A missing or malformed maximum reads as 1, and so as a day with a single attempt.
  const max = wholeOr(block['max'], 1)
  if (max <= 1) return null

  const items: OfficialAttempt[] = []
  for (const item of listOf(block['items'])) {
    // The default number is the position among the items kept so far, so dropped items leave no
    // gap in it.
    const attempt = isRecord(item) ? parseAttempt(item, items.length + 1) : null
    if (attempt) items.push(attempt)
  }
  // The lookups that search from the end rely on this order to find the latest attempt.
  items.sort((a, b) => a.no - b.no)
  const used = wholeOr(block['used'], items.length)
  return {
    max,
    used,
    remaining: wholeOr(block['remaining'], Math.max(0, max - used)),
    dayState: DAY_STATES.find((state) => state === block['dayState']) ?? 'none',
    currentSessionId: textOrNull(block['currentSessionId']),
    nextChallengeId: textOrNull(block['nextChallengeId']),
    nextSeq: numberOrNull(block['nextSeq']),
    items,
  }
}

/**
 * The locked attempt with the highest number, or null when there is none.
 */
export function lastLockedAttempt(attempts: OfficialAttempts | null): OfficialAttempt | null {
  return attempts?.items.findLast(({ state }) => state === 'locked') ?? null
}

/**
 * Passes over void attempts, so a running attempt is found as well as a locked one.
 */
export function latestCountedAttempt(attempts: OfficialAttempts | null): OfficialAttempt | null {
  return attempts?.items.findLast(({ state }) => state !== 'void') ?? null
}

/** The attempt that counts while a further one is running. */
export function activeRechallengeBase(attempts: OfficialAttempts | null): OfficialAttempt | null {
  // On a day in any other state no attempt is running on top of a locked one.
  return attempts?.dayState === 'active' ? lastLockedAttempt(attempts) : null
}

/**
 * Needs a locked attempt, a locked day, at least one attempt remaining and a known next question;
 * anything short of that gives null.
 */
export function rechallengeOffer(attempts: OfficialAttempts | null): RechallengeOffer | null {
  const counting = lastLockedAttempt(attempts)
  if (!attempts || !counting || attempts.dayState !== 'locked' || attempts.remaining <= 0) return null
  const { nextChallengeId, nextSeq, used, remaining } = attempts
  // Either of the two is enough to know the next question.
  if (nextChallengeId === null && nextSeq === null) return null
  // Without a sequence number the next attempt follows the used ones: 1 used gives number 2.
  return { fromNo: counting.no, nextNo: nextSeq ?? used + 1, remaining, currentReturn: counting.equityReturn }
}

/** Lays the length and the participants of the current attempt's question over those of the day. */
export function withCurrentAttemptQuestion<Today extends TodayRecord>(today: Today): Today {
  const attempts = parseOfficialAttempts(today)
  const questions = parseQuestions(today['questions'])
  // The day's record goes back as the same object when there is nothing to lay over it.
  if (!attempts || questions.length === 0) return today
  const current = currentQuestion(attempts, questions)
  // A length of 0 means unknown and keeps the day's value. The days are cleared instead of kept,
  // so that the day's count never stands beside another question's length.
  return {
    ...today,
    questionBars: current.questionBars || today['questionBars'],
    questionDays: current.questionDays ?? undefined,
    participants: current.participants ?? today['participants'],
  }
}

interface OfficialQuestion {
  challengeId: string
  seq: number
  questionBars: number
  questionDays: number | null
  participants: number | null
}

function parseQuestions(list: unknown): OfficialQuestion[] {
  const known = listOf(list).filter((item) => isRecord(item) && typeof item['challengeId'] === 'string')
  // The default sequence number counts just the questions that have an id, starting from 1.
  const questions = (known as Record<string, unknown>[]).map((item, index) => ({
    challengeId: item['challengeId'] as string,
    seq: wholeOr(item['seq'], index + 1),
    questionBars: wholeOr(item['questionBars'], 0),
    questionDays: numberOrNull(item['questionDays']),
    participants: numberOrNull(item['participants']),
  }))
  // The lowest sequence number comes first, which makes it the last resort when no question
  // matches.
  return questions.sort((a, b) => a.seq - b.seq)
}

/**
 * The running session's attempt decides, then the latest one that is not void, and before any
 * attempt the next question of the record. The list must not be empty, which the caller checks.
 */
function currentQuestion(attempts: OfficialAttempts, questions: OfficialQuestion[]): OfficialQuestion {
  const { currentSessionId, nextChallengeId, nextSeq, items } = attempts
  const running = currentSessionId === null ? undefined : items.find(({ sessionId }) => sessionId === currentSessionId)
  const attempt = running ?? latestCountedAttempt(attempts)
  const challengeId = attempt ? attempt.challengeId : nextChallengeId
  const seq = attempt ? attempt.seq : nextSeq
  const byId = questions.find((question) => question.challengeId === challengeId)
  // The id goes before the sequence number, which serves when the id is unknown in the list.
  return byId ?? questions.find((question) => question.seq === seq) ?? questions[0]!
}

function parseAttempt(item: Record<string, unknown>, defaultNo: number): OfficialAttempt | null {
  // Looking the state up in the known ones both rejects others and gives the value its narrow
  // type.
  const state = ATTEMPT_STATES.find((known) => known === item['state'])
  const { sessionId, challengeId } = item
  if (!state || typeof sessionId !== 'string') return null
  return {
    no: wholeOr(item['no'], defaultNo),
    challengeId: typeof challengeId === 'string' ? challengeId : '',
    seq: wholeOr(item['seq'], defaultNo),
    sessionId,
    state,
    equityReturn: numberOrNull(item['equityReturn']),
    trades: numberOrNull(item['trades']),
  }
}

function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : []
}

/**
 * Numbers written as text, NaN and the infinities all give null.
 */
function numberOrNull(value: unknown): number | null {
  return typeof value === 'number' && Number.isFinite(value) ? value : null
}

function wholeOr(value: unknown, fallback: number): number {
  const number = numberOrNull(value)
  // Cuts towards zero without rounding: 2.9 gives 2. The fallback is returned as it is.
  return number === null ? fallback : Math.trunc(number)
}

function textOrNull(value: unknown): string | null {
  // An empty text counts as absent, so that a check against null is enough for the callers.
  return typeof value === 'string' && value ? value : null
}
