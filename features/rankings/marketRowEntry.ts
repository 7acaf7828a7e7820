/*
 * Turns a row of a market list into the entry that goes along with a question to the agent. Texts
 * are clipped, and the date and instrument are normalized, before anything is decided. A missing
 * code, category, sort key or date then ends it with undefined, while other unusable parts are
 * merely left out.
 */
import {
  clipEntryText,
  isEntryNumber,
  normalizeEntryDate,
  normalizeEntryInstrumentId,
} from '#packages/core/agent/entryChecks.ts'
import type { EntryData } from '#packages/core/agent/TurnRequest.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import type { MaybeNumber } from '#packages/core/numbers/decimals.ts'

const LENGTHS = { code: 24, market: 8, category: 32, sortKey: 32, label: 16 }

interface MarketRow {
  instrumentId?: string | undefined
  symbol: { code: string; market?: string }
  board: { kind: 'ranking' | 'auction'; category: string; sortKey: string; rank?: number }
  metric?: { label: string; value: MaybeNumber }
  quote?: { price: MaybeNumber; changePct: MaybeNumber; amount: MaybeNumber; volumeRatio?: MaybeNumber }
  dataDate: string
}

/** What the agent is told of a row of a ranking. Undefined when it would not know which row, list or day is meant. */
export function buildMarketRowEntry({ instrumentId, symbol, board, metric, quote, dataDate }: MarketRow) {
  const code = clipEntryText(symbol.code, LENGTHS.code)
  const category = clipEntryText(board.category, LENGTHS.category)
  const sortKey = clipEntryText(board.sortKey, LENGTHS.sortKey)
  const date = normalizeEntryDate(dataDate)
  if (!code || !category || !sortKey || !date) return undefined
  // Ranks count from 1. A rank of 0 or 2.5 is dropped, and the entry goes out without it.
  const isRank = Number.isInteger(board.rank) && board.rank! >= 1
  const label = clipEntryText(metric?.label, LENGTHS.label)
  return withoutUndefined({
    kind: 'market_row' as const,
    instrumentId: normalizeEntryInstrumentId(instrumentId),
    symbol: withoutUndefined({ code, market: clipEntryText(symbol.market, LENGTHS.market) || undefined }),
    board: withoutUndefined({ kind: board.kind, category, sortKey, rank: isRank ? board.rank : undefined }),
    metric: label && isEntryNumber(metric?.value) ? { label, value: metric.value } : undefined,
    quote: quoteOf(quote),
    dataDate: date,
  }) satisfies EntryData
}

function quoteOf(quote: MarketRow['quote']) {
  const { price, changePct, amount, volumeRatio } = quote ?? {}
  // Price, change and amount go together or not at all. The fallback to an empty object lets a row
  // without a quote reach this check too.
  if (![price, changePct, amount].every(isEntryNumber)) return undefined
  // A ratio of null is passed on as it is. A value that is neither null nor a usable number leaves
  // out this key alone, and the other figures stay.
  const isRatio = volumeRatio === null || isEntryNumber(volumeRatio)
  return { price, changePct, amount, ...(isRatio && { volumeRatio }) }
}
