import { lowerText } from '#packages/core/records/trimmedText.ts'
import type { Readiness } from '#packages/core/wire/bars.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { parseQuoteSnapshotResponseV3 } from '#packages/core/wire/parseQuotes.ts'
import { MAX_QUOTES_PER_REQUEST, type QuoteSnapshotResponseV3, type QuoteV3 } from '#packages/core/wire/quotes.ts'
import { postDataKlineJson } from '#services/data/dataKlineClient.ts'

const READINESS_BEST_FIRST: readonly Readiness[] = ['ready', 'stale', 'warming', 'unavailable']

export interface QuoteSnapshots {
  quotes: QuoteV3[]
  /** The identifiers that were asked for, in lower case and without repeats. */
  ids: string[]
  /** The service doesn't know these. */
  rejectedInstrumentIds: string[]
  /** The account may not see these. */
  deniedInstrumentIds: string[]
  batchState: QuoteSnapshotResponseV3['state']
  /** The worst of all requests. */
  readiness: Readiness
  asOfMs: number
}

/** Reads the quotes of any number of instruments, in as many requests as it takes. One failing request fails all. */
export async function fetchQuoteSnapshotsV3(
  instrumentIds: readonly string[],
  signal?: AbortSignal,
): Promise<QuoteSnapshots> {
  const ids = [...new Set(instrumentIds.map(lowerText))].filter(Boolean)
  const replies: QuoteSnapshotResponseV3[] = []
  for (let start = 0; start < ids.length; start += MAX_QUOTES_PER_REQUEST) {
    const body = { instrumentIds: ids.slice(start, start + MAX_QUOTES_PER_REQUEST) }
    replies.push(parseQuoteSnapshotResponseV3(await postDataKlineJson(DATA_ROUTES.quotes, body, signal)))
  }
  return {
    quotes: replies.flatMap((reply) => reply.quotes),
    ids,
    rejectedInstrumentIds: replies.flatMap((reply) => reply.rejectedInstrumentIds ?? []).map(lowerText),
    deniedInstrumentIds: replies.flatMap((reply) => reply.deniedInstrumentIds ?? []).map(lowerText),
    batchState: replies.findLast(({ state }) => state !== 'ready')?.state ?? 'ready',
    readiness:
      READINESS_BEST_FIRST.findLast((worst) => replies.some(({ readiness }) => readiness === worst)) ?? 'ready',
    asOfMs: Math.max(0, ...replies.map(({ asOfMs }) => asOfMs)),
  }
}
