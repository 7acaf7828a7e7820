/*
 * Turns a stored session and its question into what the client gets: a partial view while the
 * question is played, and a full review once it has ended. Both go through datedParts, which picks
 * the shown or the true bars and, if the session is stored in the other kind of dates, has redated
 * rewrite its run and records as copies. Nothing here stores anything or decides who may know the
 * instrument; that rests on the isHidden that the caller passes.
 */
import type { Candle } from '#packages/core/bars/Candle.ts'
import { dateKeyOfDay } from '#packages/core/markets/zones/days.ts'
import { OFFICIAL_QUESTIONS } from '#packages/core/training/officialRules.ts'
import { redateEvent } from '#packages/core/training/rebaseTrainingRun.ts'
import type { TrainingEvent } from '#packages/core/training/TrainingRun.ts'
import type { DrillReview, DrillSessionView } from '#packages/core/wire/drills.ts'
import { symbolOf } from './dealQuestion.ts'
import type { Question } from './Question.ts'
import type { StoredSession } from './StoredSession.ts'

/** While a question's instrument must not be known, its dates are moved, as they are while it is played. */
interface Disclosure {
  /**
   * True gives the shown dates, whichever the session holds. In a review it also empties the
   * symbol's name and puts the question number in place of the code, such as Q417.
   */
  isHidden: boolean
}

/** A session as far as it has been played, without the bars that the client has. */
export function describeView(
  session: StoredSession,
  question: Question,
  { isHidden, knownBars = 0 }: Disclosure & { knownBars?: number | undefined },
): DrillSessionView {
  const { id, status, questionNo, questionDays, adjust, official } = session
  const { instrument, priceScale, startIndex } = question
  const { bars, run, records } = datedParts(session, question, isHidden)
  // Caps what the client says it has at the cursor. With 81 known bars and the cursor at 85,
  // `from` is 81 and the five bars 81 to 85 are sent; with 200 known bars, `from` is 86 and the
  // list is empty.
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
    official: official !== undefined,
    ...(official && { editionDay: dateKeyOfDay(official.day) }),
    ...(official?.attempt && { attempt: attemptOf(official.attempt) }),
    bars: { from, items: bars.slice(from, run.cursor + 1) },
    run,
    rounds: records.map(({ roundNo: _roundNo, plan: _plan, events: _events, ...summary }) => summary),
    ...(from === 0 && { pastFills: records.flatMap(({ events }) => events.filter(isFill)) }),
  }
}

/**
 * Past fills go out only when `from` is 0, so a client that already has bars must keep those it
 * was given.
 */
const isFill = ({ kind }: TrainingEvent) => kind === 'fill' || kind === 'trigger'

/** A finished session with all its bars, and what came after them. */
export function describeReview(session: StoredSession, question: Question, { isHidden }: Disclosure): DrillReview {
  const { id, questionNo, adjust, startedAt, endedAt, finishReason, official } = session
  const { instrument, priceScale, startIndex } = question
  const { market } = instrument
  const { bars, run, records } = datedParts(session, question, isHidden)
  return {
    id,
    status: 'finished',
    questionNo,
    official: official !== undefined,
    market,
    symbol: isHidden ? { name: '', code: `Q${questionNo}`, market } : symbolOf(instrument),
    timeframe: '15m',
    adjust,
    priceScale,
    startIndex,
    finishReason,
    bars: { from: 0, items: [...bars] },
    run,
    futureBars: question.future('15m', isHidden),
    records,
    finishedAt: endedAt!,
    durationMs: endedAt! - startedAt,
  }
}

/** What of a session has dates. */
type Dated = Pick<StoredSession, 'run' | 'records'>

/** Takes a session that has the dates that were shown. */
export function inTrueDates(session: Dated, { shownBars, trueBars }: Question): Dated {
  return redated(session, shownBars, trueBars)
}

function datedParts(
  session: StoredSession,
  question: Question,
  isHidden: boolean,
): Dated & { bars: readonly Candle[] } {
  const { shownBars, trueBars } = question
  // An official session keeps the shown dates even when it is finished, so a review in true dates
  // still has to convert it. A finished personal one already holds the true dates.
  const isStoredHidden = session.official !== undefined || session.status === 'active'
  const [stored, bars] = [isStoredHidden ? shownBars : trueBars, isHidden ? shownBars : trueBars]
  // Compares the arrays by identity: when the session is already in the wanted dates, nothing is
  // converted.
  return { bars, ...(stored === bars ? session : redated(session, stored, bars)) }
}

function redated({ run, records }: Dated, from: readonly Candle[], to: readonly Candle[]): Dated {
  // Pairs the two lists by index, so they must hold the same bars in the same order, as
  // Question.open fills them. A time at which no bar starts finds nothing, and the `!` below does
  // not check for that.
  const times = new Map(from.map(({ time }, index) => [time, to[index]!.time]))
  const toTime = (time: number) => times.get(time)!
  const redateEvents = (events: readonly TrainingEvent[]) => events.map((event) => redateEvent(event, toTime))
  return {
    records: records.map((record) => ({
      ...record,
      startTime: toTime(record.startTime),
      endTime: toTime(record.endTime),
      events: redateEvents(record.events),
    })),
    run: {
      ...run,
      events: redateEvents(run.events),
      marks: run.marks.map((mark) => ({ ...mark, time: toTime(mark.time) })),
    },
  }
}

/** Each question is begun once, so its number is also that of the attempt. */
function attemptOf({ attemptNo, state }: NonNullable<NonNullable<StoredSession['official']>['attempt']>) {
  return { no: attemptNo, seq: attemptNo, max: OFFICIAL_QUESTIONS, state }
}
