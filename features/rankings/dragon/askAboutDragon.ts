/*
 * Opens the agent's question about a listed stock or about a seat, with the values for its text
 * and a compact data entry. For a stock, the share is resolved and the seats are loaded first, and
 * the entry is then built by `buildDragonStockEntry`; a seat needs no loading. Dates, codes and
 * names go through the entry checks, and without the required ones the question opens with no
 * data.
 */
import { openAskAi } from '#agent/asking/entry/askAi.ts'
import { instrumentMentionFor, plainMentionLabel } from '#agent/asking/entry/askedObjects.ts'
import { entryObjectKey, seatObjectKey } from '#agent/asking/entry/entryKeys.ts'
import { t, type Translate } from '#app/i18n/i18n.ts'
import { resolveListedShare } from '#features/rankings/listedShares.ts'
import {
  clipEntryText,
  isEntryNumber,
  normalizeEntryDate,
  normalizeEntryInstrumentId,
} from '#packages/core/agent/entryChecks.ts'
import type { EntryData } from '#packages/core/agent/TurnRequest.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import type { DragonSeatRow } from '#packages/core/wire/dragonTiger.ts'
import type { DailyEntryView } from './dailyEntries.ts'
import { seatNameText } from './dragonTexts.ts'
import { readableDragonReason } from './listingReasons.ts'

const LENGTHS = { code: 24, market: 8, reason: 60, seat: 40 }
const MAX_SEATS = 10

/**
 * Input as it comes, before any check or clipping. Only the date and the code are required.
 */
interface ListedStock {
  tradeDate: string
  instrumentId?: string | undefined
  code: string
  market?: string | undefined
  reason?: string
  seats?: readonly DragonSeatRow[] | undefined
}

/** Asks about a listed stock. `loadSeats` gives all of its seats, and the question goes without them when that fails. */
export async function askAboutListing(
  { list }: DailyEntryView,
  loadSeats: () => Promise<readonly DragonSeatRow[] | undefined>,
  isCurrent: () => boolean,
): Promise<void> {
  // Both requests run at once. The catch sits on the seats alone, so that their failure becomes
  // undefined and does not reject the pair.
  const [stock, seats] = await Promise.all([resolveListedShare(list.tsCode), loadSeats().catch(() => undefined)])
  // Asked only after the wait, because the user may have moved on meanwhile, and a late answer
  // would open a question about the earlier stock.
  if (!isCurrent()) return
  // When the share is not resolved, the question falls back on the plain name of the listing and
  // mentions no instrument.
  const asked = stock && instrumentMentionFor(stock)
  const { tsCode, tradeDate } = list
  const reason = readableDragonReason(list.reason, t)
  const instrumentId = stock?.instrumentId
  openAskAi({
    scene: 'dragon.stock',
    values: { symbol: asked?.label ?? plainMentionLabel(list.name), date: tradeDate, reason },
    mentions: asked?.mentions ?? [],
    data: buildDragonStockEntry({ tradeDate, instrumentId, code: tsCode, market: stock?.market, reason, seats }),
    object: entryObjectKey('stock-flow', instrumentId),
  })
}

/**
 * The data need both a date and a name. The object key is made from the full seat name, not from
 * the clipped one.
 */
export function askAboutSeat(seatName: string, tradeDate: string, t: Translate): void {
  const date = normalizeEntryDate(tradeDate)
  const name = clipEntryText(seatName, LENGTHS.seat)
  openAskAi({
    scene: 'dragon.seat',
    values: { seat: seatNameText(seatName, t) },
    data: date && name ? { kind: 'dragon', view: 'seat', dataDate: date, seat: { name } } : null,
    object: seatObjectKey(seatName),
  })
}

/** What the agent is told of a listing. Undefined without a date or a code. */
export function buildDragonStockEntry(stock: ListedStock): EntryData | undefined {
  const dataDate = normalizeEntryDate(stock.tradeDate)
  const code = clipEntryText(stock.code, LENGTHS.code)
  if (!dataDate || !code) return undefined
  // A seat without a name, or with one of its three amounts refused, is dropped whole. The side
  // follows the sign of the net amount, and a net of 0 counts as a purchase.
  const seats = (stock.seats ?? []).flatMap(({ exalter, buy, sell, netBuy: net }) => {
    const name = clipEntryText(exalter, LENGTHS.seat)
    if (!name || ![buy, sell, net].every(isEntryNumber)) return []
    return [{ side: net < 0 ? 'sell' : 'buy', name, buy, sell, net }]
  })
  // The seats are cut to `MAX_SEATS` after the bad ones are gone, so those take up no place: of 12
  // rows with 3 bad ones, 9 remain. No seats at all means no field, not an empty array.
  return withoutUndefined({
    kind: 'dragon' as const,
    view: 'stock',
    dataDate,
    instrumentId: normalizeEntryInstrumentId(stock.instrumentId),
    symbol: withoutUndefined({ code, market: clipEntryText(stock.market, LENGTHS.market) || undefined }),
    reason: clipEntryText(stock.reason, LENGTHS.reason) || undefined,
    seats: seats.length > 0 ? seats.slice(0, MAX_SEATS) : undefined,
  })
}
