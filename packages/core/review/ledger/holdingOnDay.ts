import type { MaybeNumber } from '#packages/core/numbers/decimals.ts'
import { changesQuantity, isSameCost, isSameQuantity, openingEntryOf } from './bookSnapshots.ts'
import { computePositionFromTrades, type LedgerPosition } from './computePositionFromTrades.ts'
import { ledgerTradesOf, tradeKindOf, type BookSnapshot, type Holding, type LedgerTrade } from './Holding.ts'
import { computeHoldingDayPnl, hasPayoutOn } from './profits.ts'

/** What a holding's past follows from. */
export type Ledger = Pick<Partial<Holding>, 'trades' | 'bookSnapshots'>

export interface DayPrices {
  /** The close of the day, or the latest price while it trades. */
  price: MaybeNumber
  /** The close that quotes measure the day's change from. They have lowered it by a payout of the day. */
  previousClose: MaybeNumber
  /** The close of the trading day before as it was. It is asked for only on the day of a payout. */
  rawCloseBefore: () => MaybeNumber
}

interface HoldingOnDay {
  /** At the end of the day. */
  position: LedgerPosition
  /** What the day has earned, also by units that were sold on it. Null when nothing was held, or when it isn't known. */
  profit: number | null
  /**
   * Something may have been earned, and the ledger can't tell how much: it begins with what was held on the day or later, or
   * a broker's book changed the quantity on that day. Each sum says how many holdings it lacks for this reason.
   */
  isUnknown: boolean
}

/** What was held on a day and what the day has earned. All screens and the agent's answers take both from here. */
export function holdingOnDay(holding: Ledger, date: string, prices: DayPrices): HoldingOnDay {
  const entries = entriesOn(holding, date)
  const position = computePositionFromTrades(entries, date)
  const isHeld = position.quantity > 0 || entries.some((entry) => entry.date === date)
  // Nobody knows when on that day, and at which prices, the book's new quantity came about. A ledger that a book has begun
  // has an opening entry, whose date the user may have put right.
  const isUnclear = booksInForce(holding).some(
    (book) => book.date === date && book.previousQuantity > 0 && changesQuantity(book),
  )
  const { openingDate } = computePositionFromTrades(entries)
  if (isUnclear || (openingDate !== null && openingDate >= date)) return { position, profit: null, isUnknown: true }
  if (!isHeld) return { position, profit: null, isUnknown: false }
  const closeBefore = hasPayoutOn(entries, date) ? prices.rawCloseBefore() : prices.previousClose
  return { position, profit: computeHoldingDayPnl(entries, date, prices.price, closeBefore), isUnknown: false }
}

/** What was held at the end of a day. */
export function positionOnDay(holding: Ledger, date: string): LedgerPosition {
  return computePositionFromTrades(entriesOn(holding, date), date)
}

/**
 * The position as a review of the day tells it. What was bought since then had no part in the day, but the user holds it
 * and wants to see it.
 */
export function reviewedPosition(holding: Ledger, date: string): LedgerPosition {
  const onDay = positionOnDay(holding, date)
  return onDay.quantity > 0 ? onDay : computePositionFromTrades(ledgerTradesOf(holding))
}

/**
 * The entries that tell of a day. A broker's book that differs from the ledger rewrites all entries up to its own date, so
 * for an earlier day the book before it holds, or what the ledger had said until then, unless somebody has entered trades in
 * between.
 */
export function entriesOn(holding: Ledger, date: string): readonly LedgerTrade[] {
  const trades = ledgerTradesOf(holding)
  const all = booksInForce(holding)
  const later = all.filter((book, place) => {
    const hidesEarlier = correctsCost(book, trades) && all.slice(0, place).some((other) => other.date >= date)
    return book.date > date && (changesQuantity(book) || hidesEarlier)
  })
  if (later.length === 0) return trades
  const known = booksUntil(date, all)
  const books = known.length > 0 ? known : booksUntil(date, ledgerBefore(all, date, openingEntryOf(trades)!))
  const book = books.at(-1)
  if (!book || book.recordedAt > later.at(-1)!.recordedAt) return trades
  const isDividend = (trade: LedgerTrade) => tradeKindOf(trade) === 'dividend'
  if (trades.some((trade) => trade.date > book.date && trade.date <= date && !isDividend(trade))) return trades
  // The trades since that book are gone with the old entries. A next book that left the quantity as it was has their outcome.
  const next = inOrder(all).find((own) => own.date > date)!
  const { quantity, avgCost: price } = book.date < date && !changesQuantity(next) ? next : book
  // Whoever records each day has held as much since the first of the books that say the same.
  const place = books.findLastIndex((own) => !isSameQuantity(own.quantity, quantity)) + 1
  const first = books[place] ?? book
  // That one may only have confirmed what the ledger had said for longer.
  const { date: earlier } = books[place - 1] ?? openingEntryOf(trades)!
  const since = !changesQuantity(first) && earlier < first.date ? earlier : first.date
  const opening: LedgerTrade = { id: 'book', kind: 'opening', side: 'buy', date: since, price, quantity }
  return [opening, ...trades.filter(isDividend)]
}

const NO_BOOKS: readonly BookSnapshot[] = []

/** A book leaves an opening entry behind. Where somebody has since entered the trades themselves, they tell everything. */
function booksInForce({ bookSnapshots = NO_BOOKS, ...holding }: Ledger): readonly BookSnapshot[] {
  const isInForce = bookSnapshots.length > 0 && computePositionFromTrades(ledgerTradesOf(holding)).openingDate !== null
  return isInForce ? bookSnapshots : NO_BOOKS
}

/**
 * A book that corrects only the cost rewrites the entries too. What it says of the quantity is true since the last of the
 * books before it, and up to that one they tell more. Where trades up to its day are left, it was only noted beside them.
 */
function correctsCost({ date, avgCost, previousAvgCost }: BookSnapshot, trades: readonly LedgerTrade[]): boolean {
  const isOpening = (trade: LedgerTrade) => ['opening', 'dividend'].includes(tradeKindOf(trade))
  return !isSameCost(avgCost, previousAvgCost) && trades.every((trade) => trade.date > date || isOpening(trade))
}

/** What the ledger said until the first of the books after the day. */
function ledgerBefore(books: readonly BookSnapshot[], day: string, { date }: LedgerTrade): BookSnapshot[] {
  const first = books.find((book) => book.date > day && book.previousQuantity > 0)
  return first ? [{ ...first, date, quantity: first.previousQuantity, avgCost: first.previousAvgCost }] : []
}

function booksUntil(date: string, books: readonly BookSnapshot[]): BookSnapshot[] {
  return inOrder(books.filter((book) => book.date <= date))
}

/** The oldest first. */
function inOrder(books: readonly BookSnapshot[]): BookSnapshot[] {
  return books.toSorted((a, b) => (a.date === b.date ? a.recordedAt - b.recordedAt : a.date < b.date ? -1 : 1))
}
