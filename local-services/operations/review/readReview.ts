// Checks what the page sends, and keeps only the fields that a record has.
import {
  readChoice,
  readList,
  readRecord,
  readText,
  readTexts,
  readWhole,
  type Body,
} from '#local-services/http/readRequest.ts'
import type { Turns } from '#local-services/http/turns.ts'
import { InvalidField } from '#local-services/http/Refusal.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { DAY_MS, dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { jsonBytes } from '#packages/core/records/jsonBytes.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import { MAX_NOTE_LENGTH } from '#packages/core/review/ledger/bookSnapshots.ts'
import type { CapitalEntry } from '#packages/core/review/ledger/capital.ts'
import { TRADE_KINDS, type BookSnapshot, type Holding, type LedgerTrade } from '#packages/core/review/ledger/Holding.ts'
import { validateLedgerEntry } from '#packages/core/review/ledger/validateLedger.ts'
import { HOLDING_DECISIONS, type HoldingReview } from '#packages/core/review/records/ReviewDay.ts'
import { MAX_TRADES_OF_HOLDING } from '#packages/core/wire/review.ts'

const MAX_SNAPSHOTS = 5000
const MAX_THESIS_LENGTH = 20_000
/** Of each free-form record in a review. All reviews of a day are one document, which is written anew with each. */
const MAX_THESIS_RECORD_BYTES = 2 ** 14
/**
 * A save names changed trades one by one, as in trades/t-1, beside plain fields such as thesis, so
 * this bound grows with the number of trades a holding may have.
 */
const MAX_CHANGED_PARTS = 2 * MAX_TRADES_OF_HOLDING
/**
 * A hidden holding is still held: the agent's reading leaves it out of its lists but counts it in
 * the sums.
 */
const HOLDING_STATUSES = ['active', 'closed', 'hidden'] as const

/** The latest date on which anything can have happened. The client's today may already be tomorrow here. */
export function latestDateAt(nowMs: number): string {
  // The date is taken in UTC, and the added day covers zones ahead of it. At 20:00 UTC on
  // 2026-03-03 this gives 2026-03-04, which is already the date in Shanghai.
  return new Date(nowMs + DAY_MS).toISOString().slice(0, 'YYYY-MM-DD'.length)
}

/**
 * Gives the text back as it came, not a parsed date, because callers store it and compare it as
 * text.
 */
export function readDate(name: string, value: unknown): string {
  const text = readText(name, value)
  // The dash is demanded separately, so a text without one is refused even if dayOfDateKey can
  // make a number of it. NaN stands for a day that doesn't exist, such as 2026-02-30.
  if (!text.includes('-') || Number.isNaN(dayOfDateKey(text)))
    throw new InvalidField(name, 'must be a date, YYYY-MM-DD')
  return text
}

/**
 * The names are limited in number but not compared with the parts that a record has, so whoever
 * applies them must do that.
 */
export function readChanged(body: Body): string[] {
  return readTexts('changed', body['changed'], MAX_CHANGED_PARTS)
}

/** A list of thousands of trades is checked in turns. */
export async function readHolding(id: string, value: unknown, latestDate: string, turns: Turns): Promise<Holding> {
  const given = readRecord('holding', value)
  // Null and a missing field both become undefined here, and withoutUndefined then drops the key
  // from the stored holding.
  const text = (field: string, maxLength?: number) => readOptionalText(field, given[field], maxLength)
  const { bookSnapshots, status, deletedAt } = given
  // Trades are checked before the other fields are read, so a fault in them is the one reported
  // when there are several.
  const trades = await readTrades(given['trades'], latestDate, turns)
  // The fields are named one by one, so a new field of Holding is lost on saving until it is added
  // here. Quantity and avgCost are set to 0 whatever the page sent, since they follow from the
  // trades. Missing bookSnapshots stay missing and don't become an empty list, while an empty
  // buyDate becomes null.
  return withoutUndefined<Holding>({
    id,
    symbol: readFilledText('symbol', given['symbol']),
    name: readText('name', given['name']),
    market: readText('market', given['market']),
    type: text('type'),
    currency: text('currency'),
    instrumentId: text('instrumentId'),
    displaySymbol: text('displaySymbol'),
    catalogSource: text('catalogSource'),
    accountName: text('accountName'),
    trades,
    bookSnapshots:
      bookSnapshots === undefined
        ? undefined
        : readList('bookSnapshots', bookSnapshots, MAX_SNAPSHOTS).map(readSnapshot),
    quantity: 0,
    avgCost: 0,
    buyDate: given['buyDate'] ? readDate('buyDate', given['buyDate']) : null,
    status: readChoice('status', status, HOLDING_STATUSES),
    thesis: text('thesis', MAX_THESIS_LENGTH) ?? '',
    stopLoss: readOptionalNumber('stopLoss', given['stopLoss']),
    targetPrice: readOptionalNumber('targetPrice', given['targetPrice']),
    createdAt: readTime('createdAt', given['createdAt']),
    updatedAt: readTime('updatedAt', given['updatedAt']),
    revision: readWhole('revision', given['revision']) ?? 1,
    mutationId: text('mutationId'),
    deletedAt: deletedAt === undefined || deletedAt === null ? null : readTime('deletedAt', deletedAt),
  })
}

/**
 * The id comes from the caller, and an id inside the entry is ignored.
 */
export function readCapitalEntry(id: string, value: unknown, latestDate: string): CapitalEntry {
  const { date, ts, type, amount, note } = readRecord('entry', value)
  const day = readDate('date', date)
  // Comparing texts is enough because YYYY-MM-DD sorts by time. With a latest date of 2026-03-04,
  // an entry of that day passes and one of 2026-03-05 is refused.
  if (day > latestDate) throw new InvalidField('date', 'must not be in the future')
  return withoutUndefined<CapitalEntry>({
    id,
    date: day,
    ts: readTime('ts', ts),
    type: readChoice('type', type, ['deposit', 'withdraw', 'init']),
    amount: readNumber('amount', amount),
    note: readOptionalText('note', note, MAX_NOTE_LENGTH),
  })
}

/**
 * Both the holding and the day come from the caller, so the body can't attach a review to another
 * one.
 */
export function readHoldingReview(holdingId: string, reviewDate: string, value: unknown): HoldingReview {
  const given = readRecord('review', value)
  const { decision, conclusion, thesisFeedback, thesisValidity } = given
  // The shorthand object keeps the field names, so the refusal can tell which record is too large.
  // A thesisValidity may be a list as well as an object, so it is bounded by size and not read as
  // a record.
  for (const [name, record] of Object.entries({ thesisFeedback, thesisValidity })) {
    // The limit is 16,384 bytes of JSON, quotes and keys included. A text of 16,384 letters under
    // one key is therefore already too long.
    if (jsonBytes(record) > MAX_THESIS_RECORD_BYTES) {
      throw new InvalidField(name, `may have ${MAX_THESIS_RECORD_BYTES} bytes at most`)
    }
  }
  // An absent decision leaves no key behind, while absent feedback is stored as an explicit null.
  return withoutUndefined<HoldingReview>({
    id: readFilledText('id', given['id']),
    reviewDate,
    holdingId,
    decision: decision === undefined ? undefined : readChoice('decision', decision, HOLDING_DECISIONS),
    conclusion: readText('conclusion', conclusion, MAX_THESIS_LENGTH),
    thesisValidity,
    thesisFeedback: thesisFeedback ? readRecord('thesisFeedback', thesisFeedback) : null,
    createdAt: readTime('createdAt', given['createdAt']),
    updatedAt: readTime('updatedAt', given['updatedAt']),
  })
}

export function readTime(name: string, value: unknown): number {
  const time = readWhole(name, value)
  // Compared with undefined and not tested for truth, so that a time of 0 doesn't count as
  // missing.
  if (time === undefined) throw new InvalidField(name, 'is missing')
  return time
}

export function readFilledText(name: string, value: unknown): string {
  const text = readText(name, value)
  // Trimming serves the test alone. A text with spaces around it is returned with them, so ids and
  // symbols stay exactly as sent.
  if (!text.trim()) throw new InvalidField(name, 'must not be empty')
  return text
}

async function readTrades(value: unknown, latestDate: string, turns: Turns): Promise<LedgerTrade[]> {
  const items = readList('trades', value, MAX_TRADES_OF_HOLDING)
  // Goes through turns because a full ledger is long, and other requests would otherwise wait
  // until all of it is checked.
  const trades = await turns.map(items, (item) => readTrade(item, latestDate))
  // Two trades with one id leave a set of 1 beside a list of 2. Ids must differ because a save
  // names its changed trades by them.
  if (new Set(trades.map(({ id }) => id)).size < trades.length) throw new InvalidField('trades', 'must have unique ids')
  return trades
}

function readTrade(value: unknown, latestDate: string): LedgerTrade {
  const given = readRecord('Each item of trades', value)
  const { kind, side, time, fees, cashAmount, note, bookNote } = given
  // The shape is settled first, since the ledger's own check below expects a typed trade. The date
  // is read as mere text here and left to that check.
  const trade = withoutUndefined<LedgerTrade>({
    id: readFilledText('id', given['id']),
    kind: kind === undefined ? undefined : readChoice('kind', kind, TRADE_KINDS),
    side: readChoice('side', side, ['buy', 'sell']),
    date: readText('date', given['date']),
    time: readOptionalText('time', time),
    price: readNumber('price', given['price']),
    quantity: readNumber('quantity', given['quantity']),
    fees: readOptionalNumber('fees', fees),
    cashAmount: readOptionalNumber('cashAmount', cashAmount),
    note: readOptionalText('note', note, MAX_NOTE_LENGTH),
    bookNote: readOptionalText('bookNote', bookNote, MAX_NOTE_LENGTH),
  })
  // Refuses what has the right type but can't be booked, such as a quantity of 0, a price with
  // nine decimals or a date after latestDate.
  const fault = validateLedgerEntry(trade, latestDate)
  // The check returns its fault instead of throwing, so it is turned into a refusal here. The key
  // tells which rule was broken.
  if (fault) throw new InvalidField('trades', `holds an entry that is not valid: ${fault.key}`)
  return trade
}

function readSnapshot(value: unknown): BookSnapshot {
  const given = readRecord('Each item of bookSnapshots', value)
  // No field is optional: a snapshot that lacks one refuses the whole holding.
  return {
    date: readDate('date', given['date']),
    source: readChoice('source', given['source'], ['screenshot', 'manual']),
    quantity: readNumber('quantity', given['quantity']),
    avgCost: readNumber('avgCost', given['avgCost']),
    previousQuantity: readNumber('previousQuantity', given['previousQuantity']),
    previousAvgCost: readNumber('previousAvgCost', given['previousAvgCost']),
    recordedAt: readTime('recordedAt', given['recordedAt']),
  }
}

export function readOptionalText(name: string, value: unknown, maxLength?: number): string | undefined {
  // An empty text is not absent. It is kept, so a note can be cleared by sending one.
  return value === undefined || value === null ? undefined : readText(name, value, maxLength)
}

function readNumber(name: string, value: unknown): number {
  // Numbers sent as text are not converted, and neither NaN nor an infinity gets through to the
  // ledger's sums.
  if (!isFiniteNumber(value)) throw new InvalidField(name, 'must be a number')
  return value
}

function readOptionalNumber(name: string, value: unknown): number | undefined {
  // Tests for absence and not for truth, so fees of 0 stay 0.
  return value === undefined || value === null ? undefined : readNumber(name, value)
}
