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
  if (!isHeld || isUnclear) return { position, profit: null }
  const closeBefore = hasPayoutOn(entries, date) ? prices.rawCloseBefore() : prices.previousClose
  return { position, profit: computeHoldingDayPnl(entries, date, prices.price, closeBefore) }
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
  const later = booksInForce(holding).filter(
    (book, place, books) =>
      book.date > date && (changesQuantity(book) || hidesBookOf(date, book, books.slice(0, place))),
  )
  if (later.length === 0) return trades
  const known = booksUntil(date, holding.bookSnapshots!)
  const books = known.length > 0 ? known : booksUntil(date, rewrittenBy(later, openingEntryOf(trades)!))
  const book = books.at(-1)
  if (!book || book.recordedAt > later.at(-1)!.recordedAt) return trades
  const isDividend = (trade: LedgerTrade) => tradeKindOf(trade) === 'dividend'
  if (trades.some((trade) => trade.date > book.date && trade.date <= date && !isDividend(trade))) return trades
  const { quantity, avgCost: price } = book
  // Whoever records each day has held as much since the first of the books that say the same.
  const place = books.findLastIndex((own) => !isSameQuantity(own.quantity, quantity)) + 1
  const first = books[place]!
  const { date: begun } = openingEntryOf(trades)!
  // The very first book may only have confirmed what the ledger had said for longer.
  const since = place === 0 && !changesQuantity(first) && begun < first.date ? begun : first.date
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
 * books before it, and up to that one they tell more.
 */
function hidesBookOf(date: string, book: BookSnapshot, before: readonly BookSnapshot[]): boolean {
  return !isSameCost(book.avgCost, book.previousAvgCost) && before.some((other) => other.date >= date)
}

/** What the ledger said before the first of the books that found something else in it. */
function rewrittenBy(books: readonly BookSnapshot[], { date }: LedgerTrade): BookSnapshot[] {
  const first = books.find(({ previousQuantity }) => previousQuantity > 0)
  return first ? [{ ...first, date, quantity: first.previousQuantity, avgCost: first.previousAvgCost }] : []
}

/** The oldest first. */
function booksUntil(date: string, books: readonly BookSnapshot[]): BookSnapshot[] {
  const known = books.filter((book) => book.date <= date)
  return known.toSorted((a, b) => (a.date === b.date ? a.recordedAt - b.recordedAt : a.date < b.date ? -1 : 1))
}
