/*
 * Tests the rules behind the ledger entry form without rendering it. One table checks which
 * refusal a set of fields leads to, the other tests that an entry survives the way into the fields
 * and back.
 */
import { expect, test } from 'vitest'
import { embedBookSnapshots, parseBookSnapshots } from '#packages/core/review/ledger/bookSnapshots.ts'
import type { Holding, LedgerTrade } from '#packages/core/review/ledger/Holding.ts'
import { entry as entryOf, holdingOf } from '#packages/core/review/ledger/ledger.testing.ts'
import { readTrade, refusalOf, startFields, withTrade, type FormHolding, type TradeFields } from './tradeFields.ts'

/**
 * A fixed day keeps the checks independent of the clock.
 */
const TODAY = '2026-03-10'
const START = { kind: 'trade', side: 'buy', date: TODAY } as const
/**
 * Has no id, so it counts as still to be made, and the check for a second holding in the same
 * account applies.
 */
const NEW: FormHolding = { symbol: '600519.SH', name: 'A', market: 'SH', type: 'stock' }
const HELD = holdingOf([entryOf('opening 100 @90 2026-01-05')], { quantity: 100 })

/**
 * Follows a form from its starting fields to the last part of the refusal's key. Unless patched,
 * the entry is a purchase of 100 at 10.
 */
function refuse(holding: FormHolding, patch: Partial<TradeFields>, holdings: Holding[] = []): string | undefined {
  const fields = { ...startFields(holding, undefined, START), price: '10', ...patch }
  const entry = readTrade(fields, 't-2')
  // Fields that cannot be read give no entry. The empty list does no harm, because refusalOf
  // returns invalidNumber before it looks at the trades.
  const trades = entry ? withTrade(holding.trades ?? [], entry) : []
  return refusalOf({ holding, fields, entry, trades, holdings, today: TODAY })?.key.split('.').at(-1)
}

// HELD has 100 units, so selling 101 is one too many. A holding with quantity 0 does not block a
// new one.
test.each<[string, string | undefined, () => string | undefined]>([
  ['a purchase', undefined, () => refuse(HELD, {})],
  ['half a share in Shanghai', 'quantityInteger', () => refuse(HELD, { quantity: '150.5' })],
  ['half a share in Hong Kong', undefined, () => refuse({ ...HELD, market: 'HK' }, { quantity: '150.5' })],
  ['a typing error in the fees', 'invalidNumber', () => refuse(HELD, { fees: '1o' })],
  ['a sale of more than is held', 'errorOversell', () => refuse(HELD, { side: 'sell', quantity: '101' })],
  ['an index', 'instrumentUnsupported', () => refuse({ ...HELD, type: 'index' }, {})],
  ['a second holding in the same account', 'accountDuplicate', () => refuse(NEW, {}, [HELD])],
  ['the same stock in another account', undefined, () => refuse(NEW, { accountName: 'B' }, [HELD])],
  ['the same stock after it was sold', undefined, () => refuse(NEW, {}, [{ ...HELD, quantity: 0 }])],
])('%s: %s', (_name, refusal, run) => {
  expect(run()).toBe(refusal)
})

test.each([
  'buy 100 @12.5 -5 2026-03-02 09:30',
  'sell 100 @12 -5 2026-03-02',
  'dividend 50 -1 2026-03-02',
  'less 10 2026-03-02',
  'opening 100 @90 2026-03-02',
])('the form gives back the entry "%s" as it was', (text) => {
  const recorded = entryOf(text)
  // toMatchObject allows extra fields, since readTrade also writes amounts that are 0.
  expect(readTrade(startFields(HELD, recorded, START), recorded.id, recorded)).toMatchObject(recorded)
})

test('an opening entry shows its own note only, and keeps the snapshots behind it', () => {
  const snapshot = { date: TODAY, source: 'manual', quantity: 100, avgCost: 90 } as const
  const snapshots = [{ ...snapshot, previousQuantity: 0, previousAvgCost: 0, recordedAt: 1 }]
  const opening: LedgerTrade = { ...HELD.trades[0]!, note: embedBookSnapshots('From my father', snapshots) }
  const fields = startFields(HELD, opening, START)
  // Passing the opening entry as the edited one is what lets readTrade keep the snapshots; the
  // fields hold the visible text alone.
  const saved = readTrade({ ...fields, note: 'A gift' }, opening.id, opening)!
  expect({
    shown: fields.note,
    saved: saved.note!.startsWith('A gift\n'),
    snapshots: parseBookSnapshots(saved.note!),
  }).toEqual({ shown: 'From my father', saved: true, snapshots })
})
