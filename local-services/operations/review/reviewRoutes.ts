/*
 * Serves the review of a signed-in account: the notes, workflow and completion of a day, and the
 * ledger of holdings and capital that all days share. Write handlers read the request, then pass
 * the change to StoredDays or StoredLedger through once, which answers repeated and outdated
 * writes without carrying them out. Saving a holding goes its own way, since it is worked on in
 * turns and its answer is kept as a revision. Both ways record answers through remember, which
 * also trims old ones.
 */
import { readChoice, readRecord, readText, type Body } from '#local-services/http/readRequest.ts'
import { Turns } from '#local-services/http/turns.ts'
import { replyInPieces, type JsonPiece } from '#local-services/http/replyInPieces.ts'
import type { Api, SignedInCall } from '#local-services/operations/api/Api.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { NOTE_KEYS } from '#packages/core/review/records/ReviewDay.ts'
import { normalizeReviewWorkflow } from '#packages/core/review/records/ReviewWorkflow.ts'
import { DEFAULT_REVIEW_MARKET, REVIEW_MARKET_TABLE, type ReviewMarket } from '#packages/core/review/reviewMarkets.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { MAX_NOTE_OF_DAY_LENGTH, MAX_TRADES_OF_HOLDING, type ReviewWrite } from '#packages/core/wire/review.ts'
import {
  latestDateAt,
  readCapitalEntry,
  readChanged,
  readDate,
  readFilledText,
  readHolding,
  readHoldingReview,
  readOptionalText,
  readTime,
} from './readReview.ts'
import { StoredDays, type DayAddress } from './StoredDays.ts'
import { StoredLedger } from './StoredLedger.ts'

const MARKETS = Object.keys(REVIEW_MARKET_TABLE) as ReviewMarket[]

const ANSWER = 'reviewAnswer'
/** The stamp of the latest write of each series. */
const SERIES = 'reviewSeries'
/** A device that was offline for long may repeat the first of thousands of writes. */
const MAX_REMEMBERED = 5000
/**
 * A sweep follows a put whose rev is a multiple of this: 128 starts one, 129 does not. In between,
 * a kind may exceed MAX_REMEMBERED.
 */
const WRITES_BETWEEN_SWEEPS = 64

/** A trade has nine fields, and is named once more among what has changed. */
const MAX_HOLDING_VALUES = 12 * MAX_TRADES_OF_HOLDING
/** Room for a full ledger in which every trade has a note of some length. */
const MAX_HOLDING_BYTES = 2 ** 11 * MAX_TRADES_OF_HOLDING

/** What a write was answered with. A stored holding is read again from its version, since it may be large. */
type StoredAnswer = { data: unknown } | { holdingId: string; revision: number }

export function addReviewRoutes(api: Api, { now }: Operations): void {
  const root = OPERATIONS_ROUTES.review
  const day = `${root}/days/:date`
  const holding = `${root}/holdings/:id`
  const daysOf = ({ docs }: SignedInCall) => new StoredDays(docs, now)
  const ledgerOf = ({ docs }: SignedInCall) => new StoredLedger(docs, now)

  api.signedIn('GET', day, (call) => replyInPieces(call, writeDay(daysOf(call), ledgerOf(call), addressOf(call))))

  api.signedIn('PUT', `${day}/notes/:key`, (call) => {
    const { body, params } = call
    const key = readChoice('key', params['key'], NOTE_KEYS)
    const note = {
      content: readText('content', body['content'], MAX_NOTE_OF_DAY_LENGTH),
      madeFrom: readText('madeFrom', body['madeFrom'], MAX_NOTE_OF_DAY_LENGTH),
      unsure: readOptionalText('unsure', body['unsure'], MAX_NOTE_OF_DAY_LENGTH),
      series: readWrite(body).series,
    }
    // The address is read inside the write, so a repeated or outdated write is answered without
    // reading it.
    return once(call, () => daysOf(call).saveNote(addressOf(call), key, note))
  })

  api.signedIn('PUT', `${day}/workflow`, (call) => {
    const workflow = normalizeReviewWorkflow(readRecord('workflow', call.body['workflow']))
    // The result is dropped, since this call only holds the memo inside the workflow to its length
    // limit.
    readOptionalText('battleMemo', workflow.battleMemo, MAX_NOTE_OF_DAY_LENGTH)
    const changed = readChanged(call.body)
    const memoMadeFrom = readOptionalText('memoMadeFrom', call.body['memoMadeFrom'], MAX_NOTE_OF_DAY_LENGTH)
    const memoUnsure = readOptionalText('memoUnsure', call.body['memoUnsure'], MAX_NOTE_OF_DAY_LENGTH)
    const { series } = readWrite(call.body)
    const write = { workflow, changed, memoMadeFrom, memoUnsure, series }
    return once(call, () => daysOf(call).saveWorkflow(addressOf(call), write))
  })

  api.signedIn('PUT', `${day}/holding-reviews/:id`, (call) => {
    const address = addressOf(call)
    const review = readHoldingReview(call.params['id']!, address.date, call.body['review'])
    const changed = readChanged(call.body)
    const save = () => {
      // The check is part of the write, so repeating a review that was answered before a clearing
      // still gets its first answer.
      ledgerOf(call).refuseCleared(review.holdingId)
      return daysOf(call).saveHoldingReview(address, review, changed)
    }
    // An outdated write gets the stored review instead of null, so the sender learns what holds
    // now.
    return once(call, save, () => daysOf(call).holdingReview(address, review.holdingId))
  })

  api.signedIn('POST', `${day}/complete`, (call) => {
    const id = readFilledText('clientMutationId', call.body['clientMutationId'])
    const payload = readRecord('payload', call.body['payload'])
    const completedAt = readTime('completedAt', payload['completedAt'])
    // completedAt follows the spread so that the checked time replaces the raw one.
    return once(call, () => daysOf(call).complete(addressOf(call), id, { ...payload, completedAt }))
  })

  api.signedIn('POST', `${day}/reopen`, (call) => once(call, () => daysOf(call).reopen(addressOf(call))))

  api.signedInWithWait(
    'PUT',
    holding,
    async (call) => {
      const id = readFilledText('id', call.params['id'])
      const turns = Turns.of(call.context)
      const sent = await readHolding(id, call.body['holding'], latestDateAt(now()), turns)
      const changed = readChanged(call.body)
      // series and ts must be readable here too, but they order nothing on this route.
      const { writeId } = readWrite(call.body)
      const ledger = ledgerOf(call)
      const joined = await turns.run(ledger.joinInSteps(sent, changed))
      // Storing it is a turn of its own.
      if (turns.isOver) await turns.next()
      // Other requests may run during the waits above. This function has no await, so looking up
      // the answer, saving and remembering stay together.
      return () => {
        const first = call.docs.get<StoredAnswer>(ANSWER, writeId)?.body
        // An answer from once has no revision and is passed over. Where no version comes back, the
        // holding is saved as if for the first time.
        const answered = first && 'revision' in first && ledger.holdingAt(first.holdingId, first.revision)
        if (answered) return answered
        const stored = ledger.saveHolding(sent, changed, joined)
        remember<StoredAnswer>(call.docs, ANSWER, writeId, { holdingId: id, revision: stored.revision! })
        return stored
      }
    },
    { maxBodyValues: MAX_HOLDING_VALUES, maxBodyBytes: MAX_HOLDING_BYTES },
  )

  // once takes writeId, series and ts from the body, so a DELETE must carry one as well.
  api.signedIn('DELETE', holding, (call) => once(call, () => ledgerOf(call).deleteHolding(call.params['id']!)))

  api.signedIn('GET', `${holding}/versions`, (call) =>
    replyInPieces(call, ledgerOf(call).writeVersions(call.params['id']!)),
  )

  api.signedIn('PUT', `${root}/capital/:id`, (call) => {
    const entry = readCapitalEntry(readFilledText('id', call.params['id']), call.body['entry'], latestDateAt(now()))
    // Only the boolean true counts; a missing field, 1 or "true" means false.
    const isMoved = call.body['isMoved'] === true
    return once(call, () => ledgerOf(call).saveCapital(entry, { isMoved }))
  })

  api.signedIn('DELETE', `${root}/capital/:id`, (call) =>
    once(call, () => ledgerOf(call).deleteCapital(call.params['id']!)),
  )

  api.signedIn('DELETE', `${root}/holdings`, (call) => {
    const clearedAt = readTime('clearedAt', call.body['clearedAt'])
    return once(call, () => ledgerOf(call).clear(clearedAt))
  })
}

/**
 * Carries a write out, unless it was answered before. Then it gets that answer again, and nothing changes. Nothing changes
 * either when a later write of its series has arrived first.
 */
function once({ body, docs }: SignedInCall, write: () => unknown, readPresent: () => unknown = () => null): unknown {
  const { writeId, series, ts } = readWrite(body)
  const first = docs.get<StoredAnswer>(ANSWER, writeId)?.body
  // Asks for the key and not the value, because null is an answer too.
  if (first && 'data' in first) return first.data
  // An equal stamp is outdated as well: with 500 stored, 500 is late and 501 is written. A series
  // without a stamp counts as -1, so even ts 0 goes through.
  const isOutdated = (docs.get<number>(SERIES, series)?.body ?? -1) >= ts
  const data = (isOutdated ? readPresent() : write()) ?? null
  // An outdated write must not move the stamp back, or other late writes would pass. If write
  // throws, neither stamp nor answer is put here, and a repeat tries again.
  if (!isOutdated) remember(docs, SERIES, series, ts)
  remember<StoredAnswer>(docs, ANSWER, writeId, { data })
  return data
}

function remember<Value>(docs: Documents, kind: string, key: string, value: Value): void {
  const { rev } = docs.put(kind, key, value)
  // Counting thousands of documents at every write would take longer than the write.
  if (rev % WRITES_BETWEEN_SWEEPS === 0) docs.keepNewest(kind, MAX_REMEMBERED)
}

function readWrite(body: Body): ReviewWrite {
  return {
    writeId: readFilledText('writeId', body['writeId']),
    series: readFilledText('series', body['series']),
    ts: readTime('ts', body['ts']),
  }
}

function addressOf({ params, query }: SignedInCall): DayAddress {
  const { market = DEFAULT_REVIEW_MARKET } = query
  return { market: readChoice('market', market, MARKETS), date: readDate('date', params['date']) }
}

/** The ledger belongs to no date, and comes with each. */
function* writeDay(days: StoredDays, ledger: StoredLedger, address: DayAddress): Generator<JsonPiece> {
  // The pieces must join into one JSON object, so their order and commas matter.
  yield '{"holdings":'
  yield* ledger.writeHoldings()
  yield ',"capitalLedger":'
  yield* ledger.writeCapital()
  const day = JSON.stringify(days.read(address))
  // Drops the opening brace of the day to continue the same object: {"a":1} is sent as ,"a":1} and
  // an empty {} as } without a comma.
  yield day === '{}' ? day.slice(1) : `,${day.slice(1)}`
}
