/*
 * Reads the momentum ranking of one kind of board and turns it into records, with the facts about
 * the whole ranking taken from its first row.
 */
import { numberOrNull } from '#packages/core/quotes/quoteChange.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import type { BoardKind } from './boardMoneyFlow.ts'
import { nullableNumbers, number, recordReader, text } from './columns.ts'
import { queryReferenceDataset } from './referenceClient.ts'

const DATASET = 'board_momentum'

const readBoard = recordReader({
  code: text('code'),
  name: text('name'),
  ...nullableNumbers({
    momentum: 'momentum',
    cumulativeMomentum: 'cumulative_momentum',
    avgChangePercent: 'avg_change_percent',
    upRatio: 'up_ratio',
  }),
  rank: number('rank'),
})

/** The boards that gain fastest at the moment. Rejects when the service fails. */
export async function fetchBoardMomentum({ kind, limit }: { kind: BoardKind; limit: number }) {
  const rows = await queryReferenceDataset(DATASET, { kind, limit })
  // With no rows the dates and times become null, the list is empty and the freshness is stale.
  const first = rows[0] ?? {}
  // The ranking stays live for a minute past its due refresh: one due at 10:00:00 is live until
  // just before 10:01:00.
  const nextRefreshAtMs = numberOrNull(first['next_refresh_at_ms'])
  return {
    kind,
    tradeDate: trimmedText(first['trade_date']) || null,
    generatedAtMs: numberOrNull(first['generated_at_ms']),
    nextRefreshAtMs,
    refreshIntervalSec: numberOrNull(first['refresh_interval_sec']),
    source: DATASET,
    freshness: nextRefreshAtMs !== null && nextRefreshAtMs + 60_000 > Date.now() ? 'live' : 'stale',
    boards: rows.map(readBoard),
  }
}
