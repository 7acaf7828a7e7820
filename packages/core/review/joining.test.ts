/*
 * Covers two devices that edit the same data from a common start: first the lines of a note
 * through `joinLines`, then the trades of a holding through `joinHolding`. In both, what the other
 * side stored has to survive beside the sender's own changes.
 */
import { expect, test } from 'vitest'
import { joinHolding } from './ledger/joinHolding.ts'
import { entry, holdingOf } from './ledger/ledger.testing.ts'
import { joinLines } from '#packages/core/records/joinLines.ts'

// In the case with dashes, the stored "-" takes the first written place, and the remaining "a" and
// "-" follow at the end. Where everything was deleted, "a" is dropped as known from `madeFrom`,
// and "x" stays as a later addition.
test.each([
  { name: 'nobody else wrote', stored: 'a', written: 'ab', madeFrom: 'a', joined: 'ab' },
  { name: 'a line was added in between', stored: 'a\nx\nb', written: 'a\nb!', madeFrom: 'a\nb', joined: 'a\nx\nb!' },
  { name: 'a line was added at the end', stored: 'a\nx', written: 'a\nmine', madeFrom: 'a', joined: 'a\nx\nmine' },
  { name: 'both added the same line', stored: 'a\nx', written: 'a\nx\ny', madeFrom: 'a', joined: 'a\nx\ny' },
  { name: 'the other one removed a line', stored: 'a', written: 'a\nb\nc', madeFrom: 'a\nb', joined: 'a\nc' },
  {
    name: 'a line that is there already is added once more',
    stored: '-',
    written: '-\na\n-',
    madeFrom: '-\n-',
    joined: '-\na\n-',
  },
  { name: 'two began with nothing', stored: 'x', written: 'mine', madeFrom: '', joined: 'x\nmine' },
  { name: 'everything was deleted here', stored: 'a\nx', written: '', madeFrom: 'a', joined: 'x' },
])('two devices write one note: $name', ({ stored, written, madeFrom, joined }) => {
  expect(joinLines(stored, written, madeFrom)).toBe(joined)
})

test('trades that two devices add to one holding are both there, and only the last opening entry', () => {
  const bought = entry('buy 100 @10 2026-03-02')
  const opening = entry('opening 50 @9 2026-03-01')
  const stored = holdingOf([bought, opening, entry('buy 10 @10 2026-03-03')], { thesis: 'theirs' })
  const ownOpening = entry('opening 70 @9 2026-03-01')
  const sold = entry('sell 180 @12 2026-03-04')
  const sent = { ...stored, thesis: 'old', status: 'closed' as const, trades: [bought, ownOpening, sold] }
  // Only the named trades count as the sender's changes, so the stored purchase of 10 stays
  // although `sent` lacks it.
  const joined = joinHolding(stored, sent, [`trades/${ownOpening.id}`, `trades/${sold.id}`])
  // With the later opening of 70, the units are 70 + 100 + 10 - 180 = 0, hence closed.
  expect(joined).toMatchObject({ thesis: 'theirs', quantity: 0, status: 'closed' })
  expect(joined.trades.map(({ id }) => id)).toEqual([bought.id, stored.trades[2]!.id, ownOpening.id, sold.id])
  // Without the sale among the names, the sent status "closed" doesn't win.
  expect(joinHolding(stored, sent, [`trades/${bought.id}`]).status).toBe('active')
})
