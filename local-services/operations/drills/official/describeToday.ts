/*
 * Puts together what one user sees of a day's official questions. `describeToday` takes the dealt
 * questions and the user's attempts from `official`, and picks the question to show from those
 * attempts. `dayStateOf` sums the attempts up in one word, and `progressOf` opens the stored
 * session of a running attempt to count its bars.
 */
import type { Drills } from '#local-services/operations/drills/Drills.ts'
import { OFFICIAL_SESSION, type StoredSession } from '#local-services/operations/drills/StoredSession.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { dateKeyOfDay, type Day } from '#packages/core/markets/zones/days.ts'
import { OFFICIAL_QUESTION_DAYS, OFFICIAL_QUESTIONS } from '#packages/core/training/officialRules.ts'
import type { OfficialToday } from '#packages/core/wire/drillHub.ts'
import type { DayEntry, OfficialQuestion } from './OfficialDays.ts'
import { returnOf } from './PeriodResult.ts'
import { periodOf } from './periods.ts'

/** The questions of `day` must have been prepared. Midnight may have passed since. */
export function describeToday(
  { official, standings }: Drills,
  { userId, docs }: { userId: string; docs: Documents },
  day: Day,
): OfficialToday {
  // Kept beside `questions`, which drops the `startIndex` that `progressOf` needs. They must be in
  // the order of `seq`, from 1 on, since `seq - 1` serves as their index.
  const dealt = official.questionsOf(day)
  const begun = official.entriesOf(day).map(({ attempts }) => attempts.length)
  // Questions are begun in order, so two attempts mean questions 1 and 2. Players with 3, 1 and 2
  // attempts give 3, 2 and 1 participants.
  const questions = dealt.map(({ challengeId, seq, barsAtDayEnd }) => ({
    challengeId,
    seq,
    questionBars: barsAtDayEnd.at(-1)!,
    questionDays: OFFICIAL_QUESTION_DAYS,
    participants: begun.filter((count) => count >= seq).length,
  }))

  const { attempts: items, practice, result } = official.entryOf(day, userId)
  const running = items.find(({ state }) => state === 'active')
  const next = running ? undefined : questions[items.length]
  // Void attempts are passed over: after a locked and a void one, the first still counts, while
  // `next` is the third question.
  const counting = running ?? items.findLast(({ state }) => state === 'locked')
  // The last question stands in when all attempts are used up and none counts.
  const current = questions.find(({ seq }) => seq === counting?.seq) ?? next ?? questions.at(-1)!
  return {
    day: dateKeyOfDay(day),
    timeframe: '15m',
    challengeId: current.challengeId,
    questionBars: current.questionBars,
    questionDays: current.questionDays,
    participants: current.participants,
    questions,
    attempts: {
      max: OFFICIAL_QUESTIONS,
      used: items.length,
      remaining: OFFICIAL_QUESTIONS - items.length,
      dayState: dayStateOf(items),
      currentSessionId: running?.sessionId ?? null,
      nextChallengeId: next?.challengeId ?? null,
      nextSeq: next?.seq ?? null,
      items,
    },
    me: {
      status: running ? 'active' : counting ? 'finished' : 'none',
      sessionId: counting?.sessionId ?? null,
      ...(practice && { replaySessionId: practice.sessionId }),
      result: result ? { trades: result.trades, equityReturn: returnOf(result) } : null,
      rank: standings.boardOf(periodOf('day', day)).ranks.get(userId) ?? null,
      questionSeq: result?.attemptNo ?? null,
    },
    ...(running && progressOf(docs, running.sessionId, dealt[running.seq - 1]!)),
  }
}

function dayStateOf(attempts: DayEntry['attempts']): OfficialToday['attempts']['dayState'] {
  if (attempts.length === 0) return 'none'
  if (attempts.some(({ state }) => state === 'active')) return 'active'
  // One locked attempt closes the day even while questions are left.
  const isOpen = attempts.every(({ state }) => state === 'void') && attempts.length < OFFICIAL_QUESTIONS
  return isOpen ? 'open' : 'locked'
}

function progressOf(docs: Documents, sessionId: string, { startIndex, barsAtDayEnd }: OfficialQuestion) {
  const progressBars = docs.get<StoredSession>(OFFICIAL_SESSION, sessionId)!.body.run.cursor - startIndex
  // A day counts from its first bar on, as it does beside the chart.
  const barsBeforeDay = [0, ...barsAtDayEnd.slice(0, -1)]
  // With day ends at 16, 32 and 48 bars, the days begin after 0, 16 and 32: 16 bars make one day,
  // 20 make two.
  const progressDays = barsBeforeDay.filter((bars) => bars < progressBars).length
  return { progressBars, totalBars: barsAtDayEnd.at(-1)!, progressDays }
}
