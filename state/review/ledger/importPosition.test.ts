// What a screenshot may change. It is dated 5 March.
import { expect, test } from 'vitest'
import { computePositionFromTrades } from '#packages/core/review/ledger/computePositionFromTrades.ts'
import { entry, holdingOf } from '#packages/core/review/ledger/ledger.testing.ts'
import { positionOnDay } from '#packages/core/review/ledger/holdingOnDay.ts'
import { applyBookSnapshot } from './applyBookSnapshot.ts'
import { importPosition } from './importPosition.ts'

const identity = { symbol: '600519.SH', name: 'Share', market: 'SH' }
/**
 * An empty ledger text would still be handed to `entry` once, so the table test passes no holding
 * at all in that case.
 */
const held = (ledger: string, fields = {}) =>
  holdingOf(
    ledger.split(', ').map((text) => entry(text)),
    { ...identity, id: 'known', ...fields },
  )
/**
 * The list shows 200 at 11 on 5 March unless a test says otherwise.
 */
const bring = (holdings: ReturnType<typeof held>[], quantity = 200, avgCost = 11) =>
  importPosition(holdings, { identity, quantity, avgCost, date: '2026-03-05', recordedAt: 7 })

// Trades that somebody recorded are kept or the import is refused. In "trades that come to the
// same", 300 − 100 gives the listed 200 on 5 March, so all three entries stay and the listed cost
// of 11 is not taken over. A purchase of the next day gets an opening entry before it: (200 × 11 +
// 100 × 14) / 300 = 12.
test.each([
  { name: 'nothing of it', ledger: '', becomes: 'created 200@11, 1 entries' },
  {
    name: 'a finished holding, which keeps its trades',
    ledger: 'buy 100 @9 2026-03-01, sell 100 @10 2026-03-02',
    becomes: 'created 200@11, 1 entries',
  },
  {
    name: 'an opening entry',
    ledger: 'opening 100 @10 2026-03-01, dividend 5 2026-03-02',
    becomes: 'updated 200@11, 2 entries',
  },
  {
    name: 'an opening entry of the same size',
    ledger: 'opening 200 @10 2026-03-01',
    becomes: 'updated 200@11, 1 entries',
  },
  {
    name: 'trades that come to the same',
    ledger: 'buy 300 @10 2026-03-01, sell 100 @12 2026-03-02, buy 50 @10 2026-03-06',
    becomes: 'updated 250@10, 3 entries',
  },
  { name: 'other trades', ledger: 'buy 100 @10 2026-03-01', becomes: 'refused differs' },
  {
    name: 'another size, and a later trade',
    ledger: 'opening 100 @10 2026-03-01, buy 100 @10 2026-03-06',
    becomes: 'refused differs',
  },
  { name: 'a purchase of the next day', ledger: 'buy 100 @14 2026-03-06', becomes: 'updated 300@12, 2 entries' },
  { name: 'an opening entry of the next day', ledger: 'opening 300 @14 2026-03-06', becomes: 'unchanged' },
])('with $name in the ledger', ({ ledger, becomes }) => {
  const result = bring(ledger ? [held(ledger)] : [])
  const told = [result.action, 'reason' in result ? result.reason : '']
  if ('holding' in result) {
    // The figures come from the trades, because an import may add to these without touching the
    // holding's own `quantity` and `avgCost`.
    const { quantity, avgCost } = computePositionFromTrades(result.holding.trades)
    told.push(`${quantity}@${avgCost},`, `${result.holding.trades.length} entries`)
  }
  expect(told.filter(Boolean).join(' ')).toBe(becomes)
})

test('a deleted holding comes back, two of one code are left alone, and a second import changes nothing', () => {
  const deleted = held('opening 200 @11 2026-03-01', { deletedAt: 5 })
  const restored = bring([deleted])
  expect(restored).toMatchObject({ action: 'updated', holding: { id: 'known', deletedAt: null } })
  // Two holdings of one code that both have units that day are refused before any figures are
  // compared.
  expect(bring([held('buy 100 @1 2026-03-01'), held('buy 100 @1 2026-03-01', { id: 'other' })]).action).toBe('refused')
  // The first import left a snapshot with this date and these figures, which the second one finds.
  if ('holding' in restored) expect(bring([restored.holding]).action).toBe('unchanged')
})

test('another cost in a list leaves what was held before it, also once the user corrects the cost', () => {
  const list = { identity, date: '2026-03-03', quantity: 200, avgCost: 10, recordedAt: 1 }
  const confirmed = importPosition([held('opening 200 @10 2026-03-01')], list)
  if (!('holding' in confirmed)) throw new Error(confirmed.action)
  const bought = [...confirmed.holding.trades, entry('buy 50 @11 2026-03-04')]
  // The trades give (200 × 10 + 50 × 11) / 250 = 10.2, not 10.5. The quantity agrees, so the
  // purchase stays and the listed cost is kept as a snapshot.
  const listed = bring([{ ...confirmed.holding, trades: bought }], 250, 10.5)
  if (!('holding' in listed)) throw new Error(listed.action)
  const correction = { quantity: 250, avgCost: 10.4, date: '2026-03-06', source: 'manual', now: 9 } as const
  // The purchase of 4 March is not later than this book, so the trades shrink to one opening entry
  // of 250 dated 1 March. The 200 expected for 2 and 3 March therefore have to come from the
  // snapshots that the holding still carries.
  const corrected = applyBookSnapshot({ existing: listed.holding, identity, ...correction }).holding
  const quantities = [listed.holding, corrected].map((holding) =>
    ['2026-03-02', '2026-03-03', '2026-03-05'].map((date) => positionOnDay(holding, date).quantity),
  )
  expect(quantities).toEqual([
    [200, 200, 250],
    [200, 200, 250],
  ])
})
