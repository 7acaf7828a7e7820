/*
 * Checks how a position from a broker's book becomes ledger trades, and what survives of the
 * ledger it replaces. `apply` drives the whole path from one holding to the next, while `rebuild`
 * goes straight to the trades. Both fix the clock at 7 and date the book 5 March unless a test
 * says otherwise, so a trade of 6 March is later than the book. The last test leaves both aside
 * and works on the notes that carry the snapshots.
 */
import { expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import {
  bookSnapshotsOf,
  embedBookSnapshots,
  noteTextOf,
  parseBookSnapshots,
} from '#packages/core/review/ledger/bookSnapshots.ts'
import { computePositionFromTrades } from '#packages/core/review/ledger/computePositionFromTrades.ts'
import type { BookSnapshot, Holding, LedgerTrade } from '#packages/core/review/ledger/Holding.ts'
import { entry, holdingOf } from '#packages/core/review/ledger/ledger.testing.ts'
import { validateLedger } from '#packages/core/review/ledger/validateLedger.ts'
import { applyBookSnapshot, rebuildTradesToBook } from './applyBookSnapshot.ts'

const identity = { symbol: '600519.SH', name: 'Share', market: 'SH' }
const apply = (existing: Holding | null, quantity: number, avgCost: number, date = '2026-03-05') =>
  applyBookSnapshot({ existing, identity, quantity, avgCost, date, source: 'screenshot', now: 7 })
const rebuild = (trades: LedgerTrade[], quantity: number, avgCost: number) =>
  rebuildTradesToBook(trades, quantity, avgCost, '2026-03-05', '', 7)

test('a new holding begins with the book, and the same book again changes nothing', () => {
  const { action, holding, change } = apply(null, 100, 12.5)
  expect({ action, change }).toMatchObject({ action: 'created', change: { previousQuantity: 0, quantity: 100 } })
  expect(computePositionFromTrades(holding.trades)).toMatchObject({ quantity: 100, avgCost: 12.5, cashFlow: 0 })
  // The snapshot is also written into the opening entry's note, so it can be read back from the
  // trades.
  expect(parseBookSnapshots(holding.trades[0]!.note!)).toEqual([change])
  expect(apply(holding, 100, 12.5)).toEqual({ action: 'unchanged', change: null, holding })
})

test('purchases after the book stay, and the cost before them is worked out to what a ledger accepts', () => {
  const trades = rebuild([entry('opening 100 @10 2026-03-01'), entry('buy 50 @12 2026-03-06')], 200, 11)
  // The book's 200 include the 50 bought later, which leaves 150. They cost 200 × 11 − 50 × 12 =
  // 1600, and 1600 / 150 is rounded to eight decimals.
  expect(trades.map(({ quantity, price }) => [quantity, price])).toEqual([
    [150, 10.66666667],
    [50, 12],
  ])
  expect(validateLedger(trades, '2026-03-10')).toBeNull()
})

// Buying 300 later would leave 200 − 300 = −100 before it, and a purchase of 5 March itself counts
// as seen by the book. Neither trade is kept.
test.each<{ name: string; later: string; quantity: number }>([
  { name: 'a later sale of nothing that could have been held', later: 'buy 300 @12 2026-03-06', quantity: 200 },
  { name: 'no later trade', later: 'buy 5 @12 2026-03-05', quantity: 200 },
])('one opening entry stands for everything with $name', ({ later, quantity }) => {
  const trades = rebuild([entry('buy 100 @10 2026-03-01'), entry(later), entry('dividend 30 2026-03-02')], quantity, 11)
  // The dividend of 2 March survives and pulls the opening entry back to its own date.
  expect(trades.map(({ kind, date }) => `${kind} ${date}`)).toEqual(['opening 2026-03-02', 'dividend 2026-03-02'])
  expect(validateLedger([...trades, entry('buy 1 @1 2026-03-07')], '2026-03-10')).toBeNull()
})

test('a note that the user wrote on the opening entry stays, and one that a snapshot wrote is replaced', async () => {
  await speak('en')
  const { holding } = apply(null, 100, 10, '2026-03-01')
  const again = apply(holding, 200, 10)
  expect(again.action).toBe('updated')
  const textOf = ({ trades }: Holding) => noteTextOf(trades[0]!.note)
  expect(textOf(again.holding)).not.toBe(textOf(holding))

  // The entry still has the `bookNote` of the first snapshot, but its text now differs from it,
  // which marks the text as the user's.
  const own = { ...holding, trades: [{ ...holding.trades[0]!, note: embedBookSnapshots('from my aunt', []) }] }
  const kept = apply(own, 200, 10).holding
  expect(textOf(kept)).toBe('from my aunt')
  expect(bookSnapshotsOf({ trades: kept.trades })).toHaveLength(2)
})

test('a book of nothing closes a holding, and one of something brings a deleted one back', () => {
  const deleted = holdingOf([entry('buy 100 @10 2026-03-01')], { deletedAt: 5 })
  // A book of zero doesn't lift the deletion.
  expect(apply(deleted, 0, 0).holding).toMatchObject({ status: 'closed', deletedAt: 5 })
  expect(apply(deleted, 50, 9).holding).toMatchObject({ status: 'active', deletedAt: null })
})

test('the newest snapshots fit into a note, and a damaged block holds none', () => {
  const snapshot = (recordedAt: number): BookSnapshot => {
    const numbers = { quantity: 1, avgCost: 1, previousQuantity: 0, previousAvgCost: 0 }
    return { date: '2026-03-01', source: 'manual', ...numbers, recordedAt }
  }
  const many = Array.from({ length: 40 }, (_, index) => snapshot(index))
  const note = embedBookSnapshots('text', many)
  const embedded = parseBookSnapshots(note)
  expect(note.length).toBeLessThanOrEqual(2000)
  // `slice(-0)` would be the whole list, so this also fails if no snapshot was embedded.
  expect(embedded).toEqual(many.slice(-embedded.length))
  expect(embedBookSnapshots(note, many.slice(0, 1)).match(/ks-book/g)).toHaveLength(1)
  // A text of 1990 characters leaves no room for a block within the 2000.
  expect(parseBookSnapshots(embedBookSnapshots('x'.repeat(1990), many))).toEqual([])
  expect([note.slice(0, -3), note.replace('[', '')].map((text) => parseBookSnapshots(text))).toEqual([[], []])
})
