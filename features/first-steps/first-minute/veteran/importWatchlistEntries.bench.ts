import { setTimeout as wait } from 'node:timers/promises'
import { forEachInPool } from '#market-data/quotes/reads/timedQuoteReads.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { importWatchlistEntries, parseWatchlistEntries } from './importWatchlistEntries.ts'

const REPLY_MS = 5

const codes = Array.from({ length: 50 }, (_, index) => String(600_000 + index))
const { entries } = parseWatchlistEntries(codes.join('\n'))

const search = async ({ query }: { query: string }) => {
  await wait(REPLY_MS)
  return [{ code: query, market: 'SH', name: query, type: 'stock' } as const]
}

await compareSpeed({
  name: 'an import of 50 codes, against their searches, six at a time',
  goal: 1.3,
  subject: () => importWatchlistEntries(entries, { search, add: () => wait(REPLY_MS, 'ok' as const) }),
  // Only searches, without adding anything. Six at a time, 50 codes take nine rounds of 5 ms, so
  // about 45 ms at best.
  baseline: () =>
    forEachInPool(entries, 6, async (entry) => {
      await search(entry)
    }),
})
