/*
 * Fills an account with a fixed ledger of holdings and capital for the tests. Short strings become
 * trades and holdings as the module loads, and the exported functions send them one by one as PUT
 * requests through the call they are given. The main function also sets the stage's clock, after
 * an early version of one holding and before everything else. The larger ledger builds on the main
 * one, while the holdings sold earlier are a set of their own.
 */
import type { Call, Furnish } from '#e2e/workbench/openAccustomed.ts'
import { beijing } from '#local-services/data/dataService.testing.ts'
import type { CapitalEntry } from '#packages/core/review/ledger/capital.ts'
import type { Holding, LedgerTrade } from '#packages/core/review/ledger/Holding.ts'
import { entry, holdingOf } from '#packages/core/review/ledger/ledger.testing.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'

/**
 * A string goes through entry, and a finished trade is taken as it is. The market is the last two
 * characters of the symbol: 600519.SH gives SH, but AAPL would give PL. A symbol without a suffix
 * must therefore state its market in the last argument, which is spread last and wins.
 */
const holding = (id: string, symbol: string, trades: (string | LedgerTrade)[], more: Partial<Holding> = {}): Holding =>
  holdingOf(
    trades.map((trade) => (typeof trade === 'string' ? entry(trade) : trade)),
    { id: `h-${id}`, symbol, name: symbol, market: symbol.slice(-2), ...more },
  )

/**
 * Built once and used for both versions of the holding, so the first two trades are the same in
 * each.
 */
const SPIRITS_TRADES = [
  entry('opening 300 @1650.5 2025-11-03'),
  entry('buy 100 @1790.2 -8.95 2026-01-12 10:05', { note: 'After the results' }),
  entry('sell 200 @1905.6 -12.4 2026-02-11 14:31', { note: 'A third of it' }),
  entry('dividend 460 -46 2026-02-20'),
  entry('more 20 2026-02-24'),
]
/**
 * The first snapshot's previous figures follow from the trades: 300 at 1650.5 and 100 at 1790.2
 * average 1685.425, and the sale of 200 leaves 200.
 */
const SPIRITS = holding('spirits', '600519.SH', SPIRITS_TRADES, {
  thesis: 'Prices rise by themselves',
  bookSnapshots: [
    {
      date: '2026-02-12',
      source: 'screenshot',
      quantity: 210,
      avgCost: 1685.4,
      previousQuantity: 200,
      previousAvgCost: 1685.425,
      recordedAt: 5,
    },
    {
      date: '2026-02-25',
      source: 'manual',
      quantity: 220,
      avgCost: 1532.2,
      previousQuantity: 210,
      previousAvgCost: 1605.1,
      recordedAt: 9,
    },
  ],
})

/** Open, hidden, deleted and emptied ones, in three currencies and two accounts. */
const HELD = [
  SPIRITS,
  holding('bank', '600526.SH', ['buy 3000 @6.55 -5 2026-01-20'], { accountName: 'Savings' }),
  holding('bank-too', '600526.SH', ['opening 1200 @5.9 2025-12-01'], { accountName: 'Pension' }),
  holding('suspended', '600666.SH', ['buy 400 @30 2025-06-03']),
  holding('pharma', '600540.SH', ['buy 2000 @7.01 2026-03-06 10:12']),
  holding('motors', '600547.SH', ['buy 900 @28.4 2026-02-03', 'sell 300 @33.1 -6 2026-03-06 14:20']),
  holding('mining', '600575.SH', ['opening 1500 @12.9 2026-01-05']),
  holding('software', '600554.SH', ['opening 700 @6.2 2026-01-06']),
  holding('hidden', '600568.SH', ['buy 500 @22.75 2026-02-02'], { status: 'hidden' }),
  holding('deleted', '600582.SH', ['buy 600 @18.4 2026-02-04'], { deletedAt: 1_772_000_000_000 }),
  holding('empty', '600603.SH', []),
  holding('tencent', '00700.HK', ['buy 200 @410 2026-02-06'], { currency: 'HKD' }),
  holding('apple', 'AAPL', ['buy 10 @180 2026-02-05', 'sell 4 @205 -1 2026-03-05'], { market: 'US', currency: 'USD' }),
]

/** More than the table of finished holdings shows at once. Each has gained or lost something else. */
const SOLD = Array.from({ length: 12 }, (_, index) => {
  // Runs from 10 to 21, so it always has two digits, and the second purchase, two days later,
  // falls on 23 January at the latest.
  const day = String(index + 10)
  // Goes round 10, 12.5 and 15. The purchases cost 11 and 12, so the first and every third after
  // it are sold at a loss.
  const price = 10 + (index % 3) * 2.5
  // The sale always equals both purchases together. At index 1, 200 and 100 are bought and 300 are
  // sold at 12.5.
  const trades = [
    `buy ${(index + 1) * 100} @11 -5 2026-01-${day}`,
    `buy 100 @12 2026-01-${Number(day) + 2}`,
    `sell ${(index + 2) * 100} @${price} -${index} 2026-02-${day}`,
  ]
  // Steps of 7 keep the symbols apart, from 600617 to 600694.
  return holding(`sold-${day}`, `${600617 + 7 * index}.SH`, trades, { status: 'closed' })
})

/**
 * Amounts carry their sign, so a withdrawal is negative, and the three add up to 937,500.
 */
const CAPITAL: CapitalEntry[] = [
  { id: 'cap-init', date: '2025-11-01', ts: 1, type: 'init', amount: 900_000 },
  { id: 'cap-2', date: '2026-01-08', ts: 1_767_840_000_000, type: 'deposit', amount: 50_000, note: 'Bonus' },
  { id: 'cap-3', date: '2026-02-16', ts: 1_771_200_000_000, type: 'withdraw', amount: -12_500, note: 'Roof' },
]

/** More sectors than have a name of their own, and two holdings that were sold on the same day. */
const MORE = [
  holding('chips', '600533.SH', ['opening 200 @20 2026-01-07']),
  holding('electric', '600561.SH', ['opening 300 @9 2026-01-07']),
  holding('sold-b', '600701.SH', ['buy 100 @11 2026-01-05', 'sell 100 @12 2026-02-26']),
  holding('sold-a', '600708.SH', ['buy 100 @11 2026-01-06', 'sell 100 @13 2026-02-26']),
]

type Account = Pick<Parameters<Furnish>[0], 'stage' | 'call'>

/** Gives an account its trades and its capital, and leaves the time on Friday evening. */
export async function furnishLedger({ stage, call }: Account): Promise<void> {
  // This holding is written with two trades at ts 1, and again with all five at ts 2 below. That
  // gives its history an earlier version.
  await write(call, 'holdings/h-spirits', 1, { holding: { ...SPIRITS, trades: SPIRITS_TRADES.slice(0, 2) } })
  await stage.setTime(beijing('03-06 19:40'))
  await writeHoldings(call, [...HELD, ...SOLD])
  for (const own of CAPITAL) await write(call, `capital/${own.id}`, 1, { entry: own })
}

/** The same with some more. */
export async function furnishLargeLedger(account: Account): Promise<void> {
  await furnishLedger(account)
  await writeHoldings(account.call, MORE)
}

/** Two holdings that were sold days ago, and have nothing to add to any total. One is in another currency. */
export function furnishSoldEarlier(call: Call): Promise<void> {
  // AAPL and 600617.SH occur in the other sets too, but under other ids, and the id is what the
  // path of a write is made from.
  const status = 'closed'
  const dollars = ['buy 10 @180 2026-02-26', 'sell 10 @205 -1 2026-03-03']
  return writeHoldings(call, [
    holding('sold-dollars', 'AAPL', dollars, { market: 'US', currency: 'USD', status }),
    holding('sold-shares', '600617.SH', ['buy 100 @11 2026-02-02', 'sell 100 @12 2026-03-02'], { status }),
  ])
}

/**
 * Names every trade of a holding as changed. The writes go one after another, so a failing one
 * leaves the rest unsent.
 */
async function writeHoldings(call: Call, holdings: readonly Holding[]): Promise<void> {
  for (const own of holdings) {
    await write(call, `holdings/${own.id}`, 2, { holding: own, changed: own.trades.map(({ id }) => `trades/${id}`) })
  }
}

/**
 * The body may replace the empty list of changes, but not the three fields that follow it. Writing
 * holdings/h-spirits at 2 gives the writeId "holdings/h-spirits 2" in the series
 * holdings/h-spirits, so another write to the same path needs another ts to have an id of its own.
 */
function write(call: Call, path: string, ts: number, body: object): Promise<unknown> {
  const request = { changed: [], ...body, writeId: `${path} ${ts}`, series: path, ts }
  return call(`${OPERATIONS_ROUTES.review}/${path}`, request, 'PUT')
}
