/*
 * Registers the HTTP routes of the drills and reads their requests into typed values before the
 * session, profile and question services see them. Most handlers have two stages: an async one
 * that settles the closings and prepares bars, and a returned function that does the actual work.
 * The split matters because the bars of a question take turns to work out, while Questions.get
 * throws if they are not at hand. The read functions below check the shape of a body and leave its
 * meaning to the services.
 */
import { readChoice, readFlag, readList, readRecord, readText, readWhole } from '#local-services/http/readRequest.ts'
import { InvalidField } from '#local-services/http/Refusal.ts'
import { Turns } from '#local-services/http/turns.ts'
import type { Api, SignedInCall } from '#local-services/operations/api/Api.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import type { DrillProfileChanges } from '#packages/core/training/drillProfile.ts'
import type { DrillCommand } from '#packages/core/training/DrillCommand.ts'
import {
  DEFAULT_QUESTION_DAYS,
  DRILL_BOARDS,
  DRILL_TIMEFRAMES,
  MAX_QUESTION_DAYS,
  MAX_STEP_COMMANDS,
  MIN_QUESTION_DAYS,
  type DrillAdvance,
} from '#packages/core/wire/drills.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { visitorOf } from './players/Visitor.ts'

/** A year of quarter hours. No question is that long. */
const MAX_ADVANCE = 10_000

export function addDrillRoutes(api: Api, operations: Operations): void {
  const { documentsOf, drills } = operations
  const { closings, profiles, questions } = drills
  const sessions = `${ROUTES.drills}/sessions`
  const one = `${sessions}/:id`
  const callerOf = ({ session, docs }: SignedInCall) => ({ userId: session.userId, docs })
  const idOf = ({ params }: SignedInCall) => params['id']!

  /** A round that has begun can be played to its end. */
  const options = { isAlwaysStored: true }
  // Registers a route on a session of the caller. The slow work is awaited first, and `handle`
  // runs in the returned function, when the bars are at hand. A new route that reads a question's
  // bars should come through here or prepare them itself.
  const add = (method: 'GET' | 'POST', path: string, handle: (call: SignedInCall) => unknown) =>
    api.signedInWithWait(
      method,
      path,
      async (call) => {
        await closings.settle()
        // The active route has no id in its path, so `prepare` gets undefined there.
        await drills.sessions.prepare(callerOf(call), Turns.of(call.context), call.params['id'])
        return () => handle(call)
      },
      options,
    )

  const profile = `${ROUTES.drills}/me/profile`
  api.signedIn('GET', profile, ({ docs }) => profiles.read(docs))
  api.signedInWithWait('PUT', profile, async (call) => {
    // A change counts from the present period on.
    await closings.settle()
    return () => profiles.update(callerOf(call), readProfileChanges(call.body))
  })

  api.signedInWithWait('POST', `${ROUTES.drills}/challenges/:id/start`, async (call) => {
    await closings.settle()
    // The id in this path is that of a challenge, not of a session, which is why the route does
    // not go through `add`. The question is opened under the challenge's id.
    await questions.open(idOf(call), Turns.of(call.context))
    return () => drills.sessions.startOfficial(callerOf(call), idOf(call))
  })

  api.signedInWithWait('POST', sessions, async (call) => {
    // The defaults stand in only for fields that are left out; a null goes on to the readers. As
    // `questionDays` is therefore never undefined, the `!` on its result holds.
    const { board = 'all', questionDays = DEFAULT_QUESTION_DAYS, adjust = 'none' } = call.body
    const wish = {
      board: readChoice('board', board, DRILL_BOARDS),
      days: readWhole('questionDays', questionDays, MIN_QUESTION_DAYS, MAX_QUESTION_DAYS)!,
      adjust: readText('adjust', adjust),
    }
    // Dealing may try several instruments and read years of daily bars, so it is awaited here.
    // `start` then gets the finished deal with the same wish.
    const dealt = await drills.sessions.deal(callerOf(call), Turns.of(call.context), wish)
    return () => drills.sessions.start(callerOf(call), wish, dealt)
  })
  add('GET', `${sessions}/active`, (call) => drills.sessions.active(callerOf(call)))
  // Open to callers who are not signed in, so the rights are worked out by hand: owners get their
  // own review, and others get one only if the owner shows trades.
  api.open('GET', one, async (call) => {
    const id = call.params['id']!
    const visitor = visitorOf(call, operations)
    await closings.settle()
    const userId = drills.sessions.ownerOf(id)
    const owner = { userId, docs: documentsOf(userId) }
    const player = profiles.playerOf(userId)
    const isOwn = visitor?.userId === userId
    // Answers as if there were no such session, so that a stranger does not learn that it exists.
    // It comes before `prepare`, so no bars are worked out for a refused call.
    if (!isOwn && !player?.showTrades) throw new Failure('drill_not_found')
    await drills.sessions.prepare(owner, Turns.of(call.context), id)
    return isOwn ? drills.sessions.review(owner, id) : drills.sessions.reviewForOthers(owner.docs, id, player!)
  })
  add('GET', `${one}/state`, (call) => drills.sessions.state(callerOf(call), idOf(call)))
  // Without `range` the call asks for the bars up to the cursor; `future` is the only value that
  // it accepts.
  add('GET', `${one}/view-bars`, (call) => {
    const { timeframe, from, range } = call.query
    return drills.sessions.viewBars(callerOf(call), idOf(call), {
      timeframe: readChoice('timeframe', timeframe, DRILL_TIMEFRAMES),
      from: readWhole('from', from),
      isFuture: range !== undefined && readChoice('range', range, ['future']) === 'future',
    })
  })
  add('POST', `${one}/step`, (call) => {
    const { commands, advance, response } = call.body
    // Optional fields are added only when they were sent, so the service sees a missing key and
    // not one that holds undefined.
    return drills.sessions.step(callerOf(call), idOf(call), {
      ...readProgress(call),
      commands: readList('commands', commands, MAX_STEP_COMMANDS).map(readCommand),
      ...(advance !== undefined && { advance: readAdvance(advance) }),
      ...(response !== undefined && { response: readChoice('response', response, ['delta']) }),
    })
  })
  add('POST', `${one}/next`, (call) => drills.sessions.next(callerOf(call), idOf(call), readProgress(call)))
  // Unlike a step or the next round, finishing does not ask which bars and which round the client
  // has.
  add('POST', `${one}/finish`, (call) =>
    drills.sessions.finish(callerOf(call), idOf(call), readText('reason', call.body['reason'])),
  )
}

function readProfileChanges(body: SignedInCall['body']): DrillProfileChanges {
  // Keeps only the fields that were sent, so a change of `bio` alone yields an object with that
  // one key and says nothing of the others.
  const given = <Field extends string>(fields: readonly Field[]) => fields.filter((field) => body[field] !== undefined)
  const texts = given(['boardName', 'bio']).map((field) => [field, readText(field, body[field])])
  const switches = given(['joinBoard', 'showTrades', 'showSymbols']).map((field) => [
    field,
    readFlag(field, body[field]),
  ])
  return Object.fromEntries([...texts, ...switches])
}

function readProgress({ body }: SignedInCall): { knownBars: number; expectedRound: number } {
  const [knownBars, expectedRound] = ['knownBars', 'expectedRound'].map((field) => readWhole(field, body[field]))
  // Compared with undefined because 0 is a valid answer for both fields: a client without bars
  // says 0 and is sent all of them up to the cursor.
  if (knownBars === undefined) throw new InvalidField('knownBars', 'is missing')
  if (expectedRound === undefined) throw new InvalidField('expectedRound', 'is missing')
  return { knownBars, expectedRound }
}

/**
 * An empty record means one bar: `count` falls back to 1 and may go up to MAX_ADVANCE.
 * `stopOnEvent` is on only for a literal true; any other value, even the text "true", counts as
 * off and is not refused.
 */
function readAdvance(value: unknown): DrillAdvance {
  const { count, until, stopOnEvent } = readRecord('advance', value)
  return {
    count: readWhole('advance.count', count, 1, MAX_ADVANCE) ?? 1,
    ...(until !== undefined && { until: readChoice('advance.until', until, DRILL_TIMEFRAMES) }),
    stopOnEvent: stopOnEvent === true,
  }
}

/**
 * The two lists are apart because only the scale actions must also name a `scale`. A new command
 * type has to be added to one of them, or readCommand refuses it.
 */
const ACTIONS = ['set_plan', 'clear_plan', 'amend_exit', 'amend_order', 'add', 'reduce', 'advance', 'finish'] as const
const SCALE_ACTIONS = ['place_scale_order', 'cancel_scale_order'] as const

/** The figures themselves are judged by the run model, which says why it refuses one. */
function readCommand(value: unknown): DrillCommand {
  const command = readRecord('Each item of commands', value)
  // Called only for its check; the text itself is not used here.
  readText('id', command['id'])
  if (readWhole('expectedSequence', command['expectedSequence']) === undefined) {
    throw new InvalidField('expectedSequence', 'is missing')
  }
  const type = readChoice('type', command['type'], [...ACTIONS, ...SCALE_ACTIONS])
  if (SCALE_ACTIONS.some((action) => action === type)) readChoice('scale', command['scale'], ['add', 'reduce'])
  if (type === 'set_plan') {
    const { entryMode } = readRecord('plan', command['plan'])
    if (entryMode !== undefined) readChoice('plan.entryMode', entryMode, ['next_open', 'market'])
  }
  // Passes on the record as it came, with fields that were not checked above, so the cast proves
  // nothing about them.
  return command as unknown as DrillCommand
}
