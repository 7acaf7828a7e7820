/*
 * Checks the ledger as a chain, from single entries up to what a holding was worth to its owner on
 * a past day. Short texts become entries, which are replayed into positions, compared with the
 * books recorded beside them, sorted, and checked for faults. The cases with books run one path:
 * the stored ledger holds only the newest state, and older days have to be rebuilt from the book
 * snapshots. The last tests cover changes to a ledger, by editing its sales or by selling all that
 * is left. All data is built in memory, and today is a fixed date.
 */
import { describe, expect, test } from 'vitest'
import { appendClearingSell } from './appendClearingSell.ts'
import { computePositionFromTrades } from './computePositionFromTrades.ts'
import type { BookSnapshot, Holding, LedgerTrade } from './Holding.ts'
import { holdingOnDay, positionOnDay, reviewedPosition, type Ledger } from './holdingOnDay.ts'
import { entry } from './ledger.testing.ts'
import { tradesForDisplay } from './ledgerOrder.ts'
import { faultOfChange, validateLedger, validateLedgerEntry } from './validateLedger.ts'

/**
 * Passed as the latest date that an entry may have, so the tests don't depend on the clock. An
 * entry of the day after gets errorDate below.
 */
const TODAY = '2026-03-10'
/**
 * A unit held since the day before earns 12 - 11 = 1, so an expected profit equals the number of
 * units. The raw close is needed only on the day of a payout, and no test that uses these prices
 * has one.
 */
const PRICES = { price: 12, previousClose: 11, rawCloseBefore: () => null }
const positionOf = (...entries: string[]) => computePositionFromTrades(entries.map((text) => entry(text)))

describe('a position follows from its entries', () => {
  // In the first case the purchase costs 100 × 10 + 5 = 1005. Selling 40 of 100 releases 402 of
  // that and leaves 603, or 10.05 a unit. The sale brings in 480 - 3 = 477, so 477 - 402 = 75 is
  // realized, and the cash is 477 - 1005 = -528. The oversold case sells only the 100 units held:
  // 1200 - 1000 = 200.
  test.each<{ name: string; entries: string[]; expected: object }>([
    {
      name: 'a partial sale takes its share of the cost, fees included',
      entries: ['buy 100 @10 -5 2026-03-02', 'sell 40 @12 -3 2026-03-03'],
      expected: { quantity: 60, costBasis: 603, avgCost: 10.05, realizedPnl: 75, cashFlow: -528, fees: 8 },
    },
    {
      name: 'fractions of a share add up as decimals do',
      entries: ['buy 0.1 @100 2026-03-02', 'buy 0.2 @100 2026-03-03', 'sell 0.3 @110 2026-03-04'],
      expected: { quantity: 0, costBasis: 0, realizedPnl: 3, invalidTrade: null, cycleStart: null, cycle: 1 },
    },
    {
      name: 'fees above the proceeds make a loss',
      entries: ['buy 1 @10 2026-03-02', 'sell 1 @2 -5 2026-03-03'],
      expected: { realizedPnl: -13, cashFlow: -13 },
    },
    {
      name: 'a dividend is cash, less its fees',
      entries: ['buy 100 @10 2026-03-02', 'dividend 120 -5 2026-03-03'],
      expected: { dividends: 115, cashFlow: -885, costBasis: 1000 },
    },
    {
      name: 'new shares halve the cost of each',
      entries: ['buy 100 @10 2026-03-02', 'more 100 2026-03-03'],
      expected: { quantity: 200, costBasis: 1000, avgCost: 5, cashFlow: -1000 },
    },
    {
      name: 'an opening entry moves no cash and has no purchase date',
      entries: ['opening 100 @10 2026-03-02'],
      expected: { cashFlow: 0, firstBuyDate: null, cycleStart: '2026-03-02', openingDate: '2026-03-02' },
    },
    {
      name: 'a sale of more than is held sells what is there, and is reported',
      entries: ['buy 100 @10 2026-03-02', 'sell 150 @12 2026-03-03'],
      expected: { quantity: 0, realizedPnl: 200, invalidTrade: expect.objectContaining({ date: '2026-03-03' }) },
    },
    {
      name: 'an adjustment that would leave nothing is left out',
      entries: ['buy 100 @10 2026-03-02', 'less 100 2026-03-03'],
      expected: { quantity: 100, invalidTrade: expect.objectContaining({ kind: 'adjustment' }) },
    },
  ])('$name', ({ entries, expected }) => {
    // Compares only the fields that a case lists, so a new field of the position breaks none of
    // them.
    expect(positionOf(...entries)).toMatchObject(expected)
  })

  test('until a date', () => {
    // The sale stands first on purpose: the replay has to sort before it cuts off at a date. Both
    // calls for the 2nd and 3rd cover one entry, so the second of them gets the position already
    // worked out for this same array.
    const trades = [entry('sell 100 @12 2026-03-04'), entry('buy 100 @10 2026-03-02')]
    const quantities = ['2026-03-01', '2026-03-02', '2026-03-03', '2026-03-04'].map(
      (date) => computePositionFromTrades(trades, date).quantity,
    )
    expect(quantities).toEqual([0, 100, 100, 0])
  })
})

test('a review shows what was held on its day, and what was only bought since as it is held now', () => {
  const reviewed = (...texts: string[]) =>
    reviewedPosition({ trades: texts.map((text) => entry(text)) }, '2026-03-02').quantity
  // With a purchase on the day, the later 50 units stay out. With none, the day's quantity is 0
  // and the whole ledger is shown instead.
  expect({
    more: reviewed('buy 100 @10 2026-03-02', 'buy 50 @10 2026-03-04'),
    since: reviewed('buy 50 @10 2026-03-04'),
  }).toEqual({ more: 100, since: 50 })
  // Unlike the review, the day's profit has no such fallback to the present position. There is no
  // opening entry either, so null here means that nothing was earned, not that it is unknown.
  const since = { trades: [entry('buy 50 @10 2026-03-04')] }
  expect(holdingOnDay(since, '2026-03-02', PRICES).profit, 'nothing was held, so nothing was earned').toBeNull()
})

test('a book that changes the quantity leaves the days before it as the earlier books told them', () => {
  // Each text is a date, the quantity before the book and the quantity in it. The place in the
  // list becomes recordedAt, so a later book also counts as recorded later.
  const books = ['2026-03-02 0 100', '2026-03-03 100 100', '2026-03-04 100 100', '2026-03-05 100 200']
  const bookSnapshots = books.map((text, recordedAt): BookSnapshot => {
    const [date = '', previousQuantity, quantity] = text.split(' ')
    const figures = { quantity: Number(quantity), previousQuantity: Number(previousQuantity) }
    return { date, source: 'screenshot', ...figures, avgCost: 10, previousAvgCost: 10, recordedAt }
  })
  // The opening entry already says 200, as the last book rewrote it, so the 100 of earlier days
  // can come only from the snapshots.
  const listed = { trades: [entry('opening 200 @10 2026-03-02')], bookSnapshots }
  // Only the book of the 5th is left here. What the ledger said before it comes from that book's
  // previous quantity, 100, dated back to the opening entry.
  const typed = { trades: [entry('opening 200 @10 2026-02-02')], bookSnapshots: bookSnapshots.slice(-1) }
  // The user has moved the opening entry to before the first book. That book's previous quantity
  // is 0, so it doesn't make its day unclear, and the day's profit is known.
  const corrected = { trades: [entry('opening 100 @10 2026-02-02')], bookSnapshots: bookSnapshots.slice(0, 1) }
  const on = (date: string, holding = listed) => {
    const { position, profit } = holdingOnDay(holding, date, PRICES)
    return [position.quantity, profit]
  }
  // The profit is null on the 2nd because the rebuilt opening falls on that very day, and on the
  // 5th because the book changed 100 to 200 at an unknown moment.
  expect({
    recorded: on('2026-03-02'),
    confirmed: on('2026-03-04'),
    changed: on('2026-03-05'),
    typed: on('2026-03-04', typed),
    heldBefore: on('2026-03-02', corrected),
  }).toEqual({
    recorded: [100, null],
    confirmed: [100, 100],
    changed: [200, null],
    typed: [100, 100],
    heldBefore: [100, 100],
  })
})

test('a book that corrects only the cost leaves what the last book before it said, and what was bought since', () => {
  const book = { source: 'screenshot', avgCost: 10, previousAvgCost: 10 } as const
  // The second book leaves the quantity at 250 and changes only the cost, from 10 to 11. It still
  // counts as a rewrite for the 2nd, because an earlier book covers that day.
  const holding = {
    trades: [entry('opening 250 @11 2026-03-02')],
    bookSnapshots: [
      { ...book, date: '2026-03-02', quantity: 200, previousQuantity: 0, recordedAt: 1 },
      { ...book, date: '2026-03-06', quantity: 250, previousQuantity: 250, avgCost: 11, recordedAt: 2 },
    ],
  }
  // The cost goes back from 11 to 10. For the 3rd, this book makes the ledger give way to older
  // books. The last one before that day says 200, but the next one confirms 250 without a change,
  // so 250 holds.
  const again = {
    ...book,
    date: '2026-03-09',
    quantity: 250,
    previousQuantity: 250,
    previousAvgCost: 11,
    recordedAt: 3,
  }
  const correctedTwice = { ...holding, bookSnapshots: [...holding.bookSnapshots, again] }
  const days = ['2026-03-02', '2026-03-03', '2026-03-06']
  const quantitiesOf = (ledger: Ledger) => days.map((date) => positionOnDay(ledger, date).quantity)
  expect([quantitiesOf(holding), quantitiesOf(correctedTwice)]).toEqual([
    [200, 250, 250],
    [200, 250, 250],
  ])
})

test('a corrected cost takes no profit from the day of the first book, which had confirmed an older ledger', () => {
  const book = { source: 'screenshot', quantity: 200, previousQuantity: 200, avgCost: 10, previousAvgCost: 10 } as const
  // The first book confirms 200 units that the ledger already had, so the rebuilt opening is dated
  // the 2nd, not the 4th. Were it dated the 4th, that day's profit would be unknown instead of 200
  // × 1.
  const holding = {
    trades: [entry('opening 200 @11 2026-03-02')],
    bookSnapshots: [
      { ...book, date: '2026-03-04', recordedAt: 1 },
      { ...book, date: '2026-03-10', avgCost: 11, recordedAt: 2 },
    ],
  }
  const prices = { price: 12, previousClose: 11, rawCloseBefore: () => null }
  expect(holdingOnDay(holding, '2026-03-04', prices).profit).toBe(200)
})

test('a corrected cost changes no day before it, also where a book had confirmed what was bought', () => {
  const book = { source: 'screenshot', quantity: 250, previousQuantity: 250, avgCost: 10, previousAvgCost: 10 } as const
  const holding = {
    trades: [entry('opening 250 @11 2026-03-02')],
    bookSnapshots: [
      { ...book, date: '2026-03-02', quantity: 200, previousQuantity: 0, recordedAt: 1 },
      { ...book, date: '2026-03-04', recordedAt: 2 },
      { ...book, date: '2026-03-06', avgCost: 11, recordedAt: 3 },
    ],
  }
  // On the 3rd, the last book says 200, but the book of the 4th found 250 already in the ledger,
  // so the units bought in between count. The 2nd has no profit because the holding begins on it.
  const days = ['2026-03-02', '2026-03-03', '2026-03-04'].map((date) => {
    const { position, profit } = holdingOnDay(holding, date, PRICES)
    return { quantity: position.quantity, profit }
  })
  expect(days).toEqual([
    { quantity: 200, profit: null },
    { quantity: 250, profit: 250 },
    { quantity: 250, profit: 250 },
  ])
})

test('entries of one day take effect in the order in which they can have happened, whatever the list says', () => {
  // The list is in the reverse of the expected order. Purchases without a time come before those
  // with one, and sales without a time come after, so that a sale finds its units.
  const words = ['sell 10 @9', 'sell 1 @9 10:00', 'buy 5 @9 09:30', 'more 10', 'buy 10 @9', 'opening 10 @9']
  const sorted = tradesForDisplay(words.map((text) => entry(text))).toReversed()
  expect(sorted.map(({ kind, side, time }) => [kind, side, time].join(' ').trim())).toEqual([
    'opening buy',
    'trade buy',
    'adjustment buy',
    'trade buy 09:30',
    'trade sell 10:00',
    'trade sell',
  ])
  // Sorted as text, t-1000 would come before t-200. The number in the id has to count as a number
  // for the newer entry to be shown first.
  const [first, second] = [entry('buy 1 @1', { id: 't-200-a' }), entry('buy 1 @1', { id: 't-1000-a' })]
  expect(tradesForDisplay([first, second]).map(({ id }) => id)).toEqual(['t-1000-a', 't-200-a'])
})

// The overrides in `more` give values that are out of place in a typed entry, such as NaN, or a
// side or kind outside the types, hence the casts. Some rows sit right at a limit: a quantity of
// 1000000000000 passes and one more fails.
test.each<{ text: string; more?: Partial<LedgerTrade>; fault: string | null }>([
  { text: 'buy 100 @10.123456789', fault: 'errorPrecision' },
  { text: 'buy 1000000000000 @10', fault: null },
  { text: 'buy 1000000000001 @10', fault: 'errorPrecision' },
  { text: 'buy 123456789.12345678 @10', fault: null },
  { text: 'buy 1 @1', more: { price: NaN }, fault: 'errorPrecision' },
  { text: 'buy 1 @1 2026-03-11', fault: 'errorDate' },
  { text: 'buy 1 @1', more: { date: '20260302' }, fault: 'errorDate' },
  { text: 'buy 1 @1', more: { time: '24:00' }, fault: 'errorTime' },
  { text: 'buy 1 @1', more: { side: 'hold' as 'buy' }, fault: 'errorSide' },
  { text: 'buy 1 @1', more: { kind: 'gift' as 'trade' }, fault: 'errorKind' },
  { text: 'buy 1 @1', more: { fees: -1 }, fault: 'errorFees' },
  { text: 'dividend 120 -5', fault: null },
  { text: 'dividend 120 @1', fault: 'errorDividend' },
  { text: 'buy 0 @1', fault: 'errorQuantity' },
  { text: 'more 10 @1', fault: 'errorAdjustment' },
  { text: 'opening 10 @1 -1', fault: 'errorOpening' },
  { text: 'buy 1 @0', fault: 'errorPrice' },
])('the entry "$text" $more: $fault', ({ text, more, fault }) => {
  expect(validateLedgerEntry(entry(text, more), TODAY)).toEqual(fault && { key: `reviewDomain.ledger.${fault}` })
})

// The first ledger also sells 9 units of 2, yet the double opening is what gets reported. In the
// last one the sale is listed before the purchase of the same day, which is no fault, since the
// check follows the ledger's order.
test.each<{ entries: string[]; fault: object | null }>([
  { entries: ['opening 1 @1', 'opening 1 @1', 'sell 9 @1'], fault: { key: 'errorMultipleOpening' } },
  { entries: ['buy 1 @1 2026-03-01', 'opening 1 @1'], fault: { key: 'errorOpeningOrder' } },
  {
    entries: ['buy 100 @1', 'sell 150 @1 2026-03-04'],
    fault: { key: 'errorOversell', values: { date: '2026-03-04' } },
  },
  { entries: ['sell 100 @1', 'buy 100 @1'], fault: null },
])('the ledger $entries: $fault', ({ entries, fault }) => {
  const found = validateLedger(
    entries.map((text) => entry(text)),
    TODAY,
  )
  expect(found && { ...found, key: found.key.replace('reviewDomain.ledger.', '') }).toEqual(fault)
})

test('a ledger that sells too much can be put right in steps, and a sound one never becomes wrong', () => {
  const bought = entry('buy 100 @10 2026-03-01')
  const sales = ['03', '04', '05'].map((day) => entry(`sell 80 @12 2026-03-${day}`))
  // Removing one sale still leaves 160 sold of 100. The change is allowed because the ledger was
  // oversold before it; otherwise nobody could repair it one entry at a time.
  expect(faultOfChange([bought, ...sales], [bought, ...sales.slice(1)], TODAY)).toBeNull()
  // Here the ledger before the change sells 80 of 100 and is sound, so the same kind of fault is
  // refused.
  expect(faultOfChange([bought, sales[0]!], [bought, ...sales], TODAY)?.key).toBe('reviewDomain.ledger.errorOversell')
})

test('clearing sells what was held that day, keeps a hidden holding hidden, and leaves later sales their units', () => {
  const trades = [entry('buy 100 @10 2026-03-02')]
  const clear = (date: string, ledger = trades) =>
    appendClearingSell(ledger, { id: 'c', date, price: 12, status: 'hidden', buyDate: '2026-03-02' }, TODAY)
  const cleared = clear('2026-03-03')
  // After the sale no cycle is running, so the purchase date is the one passed in.
  expect(cleared).toMatchObject({ quantity: 0, avgCost: 0, status: 'hidden', buyDate: '2026-03-02' })
  expect(clear('2026-03-01')).toBeNull()
  // The 100 units held on the 3rd would all be sold, leaving none for the 60 sold on the 5th. The
  // fault is returned, and the ledger passed in stays as it was.
  expect(clear('2026-03-03', [...trades, entry('sell 60 @11 2026-03-05')])).toMatchObject({
    key: 'reviewDomain.ledger.errorOversell',
  })
  // The result may also be a fault or null, so the cast is needed to reach its trades. It isn't a
  // full holding.
  const flat = (cleared as Holding).trades
  expect(
    appendClearingSell(flat, { id: 'd', date: TODAY, price: 1, status: 'closed', buyDate: null }, TODAY),
  ).toBeNull()
})
