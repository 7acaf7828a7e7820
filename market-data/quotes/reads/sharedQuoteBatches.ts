// Lists overlap, so their reads are shared by instrument: each is answered from a read of the last tick, else by a
// read that is under way, and only else asked for.
import { fetchQuoteSnapshotsV3, type QuoteSnapshots } from '#market-data/quotes/fetchQuoteSnapshotsV3.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { unlessAborted } from '#packages/core/lifetime/abort.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { isBusyFailure } from '#services/http/failures.ts'
import { toQuoteFromSnapshotItem, type AggregatedQuote } from './AggregatedQuote.ts'

/** One tick of the market. */
export const QUOTE_LIFETIME_MS = 3000

export interface InstrumentAnswer {
  quote: AggregatedQuote | null
  /** The account may not see this instrument. */
  isDenied: boolean
  readAt: number
}

interface Batch {
  signal: AbortSignal | undefined
  reply: Promise<QuoteSnapshots>
}

type BatchFacts = Pick<QuoteSnapshots, 'batchState' | 'asOfMs'>

const answers = new Map<string, InstrumentAnswer>()
const batchesUnderWay = new Map<string, Batch>()
let rateLimitEndsAt = 0

onStartFresh(() => {
  answers.clear()
  batchesUnderWay.clear()
  rateLimitEndsAt = 0
})

/** Afterwards `answerFor` has every one of the lower-case identifiers. Returns the facts of this call's own request. */
export async function readSharedQuotes(ids: readonly string[], signal?: AbortSignal): Promise<BatchFacts> {
  const nowMs = Date.now()
  const own: string[] = []
  const joined = new Set<Batch>()
  for (const id of ids) {
    if (nowMs - (answers.get(id)?.readAt ?? -Infinity) < QUOTE_LIFETIME_MS) continue
    const batch = batchesUnderWay.get(id)
    if (batch) joined.add(batch)
    else own.push(id)
  }
  const [reply, ...wereAnswered] = await Promise.all([
    own.length > 0 ? startBatch(own, signal) : undefined,
    ...[...joined].map((batch) => unlessAborted(join(batch), signal)),
  ])
  const facts: BatchFacts = reply ?? { batchState: 'ready', asOfMs: 0 }
  if (wereAnswered.every(Boolean)) return facts
  const again = await readSharedQuotes(ids, signal)
  return reply ?? again
}

export function answerFor(id: string): InstrumentAnswer | undefined {
  return answers.get(id)
}

/** Whether the delay that the service asked for with its last rate limit is still running. */
export function isQuoteRateLimited(): boolean {
  return rateLimitEndsAt > Date.now()
}

function startBatch(ids: string[], signal: AbortSignal | undefined): Promise<QuoteSnapshots> {
  const reply = fetchQuoteBatch(ids, signal).finally(() => {
    for (const id of ids) if (batchesUnderWay.get(id) === batch) batchesUnderWay.delete(id)
  })
  const batch: Batch = { signal, reply }
  for (const id of ids) batchesUnderWay.set(id, batch)
  return reply
}

/** Resolves to false when the batch's own caller has aborted it. Its instruments must then be asked for again. */
async function join({ reply, signal }: Batch): Promise<boolean> {
  try {
    await reply
    return true
  } catch (cause) {
    if (signal?.aborted) return false
    throw new Error('aggregated watchlist quotes piggyback batch failed', { cause })
  }
}

async function fetchQuoteBatch(ids: string[], signal: AbortSignal | undefined): Promise<QuoteSnapshots> {
  // Callers fall back to smaller batches after a failure, which would meet a rate limit with even more requests.
  if (isQuoteRateLimited()) {
    const retryAfterMs = rateLimitEndsAt - Date.now()
    throw new HttpError('Quote reads are rate limited', { status: 429, code: 'RATE_LIMITED', retryAfterMs })
  }
  try {
    const reply = await fetchQuoteSnapshotsV3(ids, signal)
    remember(reply)
    return reply
  } catch (error) {
    if (isBusyFailure(error)) rateLimitEndsAt = Date.now() + ((error as HttpError).retryAfterMs || QUOTE_LIFETIME_MS)
    throw error
  }
}

function remember({ ids, quotes, deniedInstrumentIds }: QuoteSnapshots): void {
  const readAt = Date.now()
  const denied = new Set(deniedInstrumentIds)
  for (const id of ids) answers.set(id, { quote: null, isDenied: denied.has(id), readAt })
  for (const item of quotes) {
    const answer = answers.get(item.instrumentId.toLowerCase())
    if (answer && !answer.isDenied) answer.quote = toQuoteFromSnapshotItem(item)
  }
}
