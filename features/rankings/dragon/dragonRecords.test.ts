/*
 * Checks how dragon board listings become rows, seat signals, sort orders, filters, tags and
 * exported tables. Most tests build raw entries with `listing` and `seat`, pass them through
 * `viewsOf` to the real view model, and hand the resulting rows to the function under test. The
 * hot money, seat summary, partial reason and reason class tests call their functions directly.
 * Labels are compared through `say`, so expectations hold key names instead of translated text.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import type { DragonBoardEntry, DragonItem, DragonSeatRow } from '#packages/core/wire/dragonTiger.ts'
import {
  buildDailyViewModel,
  compareDailyEntries,
  dailyRowTag,
  matchesDailyFilter,
  partialReasonOf,
  type DailyFilter,
} from './dailyEntries.ts'
import { exportBranch, exportDailyList } from './exportDragon.ts'
import { computeDragonSignals, summarizeDragonSeats } from './dragonSignals.ts'
import { buildHotMoneyViewModel } from './hotMoney.ts'
import type { DragonBoardState } from './useDragonBoard.ts'
import { classifyDragonReason } from '#packages/core/markets/dragonReasons.ts'
import { NO_LIMIT_POOL, type LimitPoolState } from './useLimitPool.ts'

const DAY = '2026-03-03'
/**
 * Keeps the last segment of the key and appends the parameter values in insertion order, so a key
 * ending in `consecutiveBoards` with the value 3 gives "consecutiveBoards 3". Expected labels
 * therefore depend on the order in which the code passes its parameters.
 */
const say = (key: string, params = {}) => [key.split('.').at(-1), ...Object.values(params)].join(' ')

function seat(exalter: string, buy: number, sell: number): DragonSeatRow {
  const subject = { entityType: 'branch', entityId: exalter, displayName: exalter, rawName: exalter } as const
  return { exalter, subject, buy, sell, netBuy: buy - sell }
}

/**
 * One symbol serves as entry id, subject id and display name, so symbols must differ within a test
 * that tells rows apart. Seats go on the buying side only, and the fixed reason is the turnover
 * one that the row tag test relies on.
 */
function listing(symbol: string, metrics: DragonBoardEntry['metrics'], seats: DragonSeatRow[] = []): DragonBoardEntry {
  return {
    entryId: symbol,
    position: 1,
    asOf: DAY,
    subject: { subjectId: symbol, symbol, displayName: symbol },
    metrics,
    reason: { displayName: '日换手率达到20%的前5只证券' },
    seatCounts: { buy: 1, sell: 1, reasons: 1 },
    buySeats: seats,
    sellSeats: [],
  }
}

/**
 * The board's day is fixed to `DAY`, so a pool counts as current only if it was made for that same
 * day. Callers read the result by position.
 */
function viewsOf(entries: DragonBoardEntry[], pool: LimitPoolState = NO_LIMIT_POOL) {
  const state = {
    loading: false,
    error: null,
    quality: 'complete',
    expandedEntryId: null,
    expandedDetail: null,
  } as const
  return buildDailyViewModel({ ...state, effectiveAsOf: DAY, entries }, pool, say).entries
}

/**
 * The date goes on both the pool and its single row, so a test for another day shifts the two
 * together.
 */
function poolOf(tradeDate: string, tsCode: string, limit: string, limitTimes: number, upStat = ''): LimitPoolState {
  const rest = { name: '', close: 0, pctChg: null, fdAmount: null, firstTime: '', lastTime: '', openTimes: 0 }
  const row = { ...rest, tradeDate, tsCode, limit, limitTimes, limitTimesKnown: true, upStat }
  return { status: 'ready', tradeDate, rows: [row], error: null }
}

test('the seats of a listing tell who stands behind it', () => {
  // Worked through: the first two seats net 40 and 5 - 15 = -10, giving `instNet` 30 over two
  // seats. The largest purchase, 40 of an amount of 100, gives `top1Ratio` 0.4. The third seat
  // bought 20 and sold 18, so the smaller figure, 18, is what offsets.
  const seats = [seat('公募基金专用', 40, 0), seat('机构专用', 5, 15), seat('岚桥证券股份有限公司总部', 20, 18)]
  const [entry, bare] = viewsOf([
    listing('A', { amount: 100, limitTimes: 3 }, seats),
    listing('B', { amount: 100, institutionNetBuy: -7 }),
  ])
  expect(computeDragonSignals(entry!)).toMatchObject({
    instNet: 30,
    instCount: 2,
    coreInstCount: 1,
    quantCount: 1,
    top1Ratio: 0.4,
    consecutive: 3,
    offset: { seats: [seats[2]], offsetAmount: 18 },
  })
  // Without seats the institutional net falls back to the listing's own metric, while
  // `instSeatNet` stays null to show that no seat supplied it.
  expect(computeDragonSignals(bare!)).toMatchObject({ instNet: -7, instSeatNet: null, top1Buy: 0, top1Ratio: null })
})

/** The rows of what is exported, by the names of their columns. */
async function exported(save: () => void): Promise<Record<string, string>[]> {
  const saved: Blob[] = []
  vi.stubGlobal('document', { createElement: () => ({ click() {} }) })
  // Keeps the blob in place of making a real address. `push` returns the new length, so the first
  // file gets "#1".
  const toAddress = vi.spyOn(URL, 'createObjectURL').mockImplementation((file) => `#${saved.push(file as Blob)}`)
  // Registered before `save` runs, so the globals are restored even when the export throws. It
  // needs a running test, so `exported` can't be called outside one.
  onTestFinished(() => {
    vi.unstubAllGlobals()
    toAddress.mockRestore()
  })
  save()
  // Splits on bare commas and line breaks without handling quotes, so test data must not contain
  // either inside a cell.
  const [head, ...rows] = (await saved[0]!.text()).split('\n').map((line) => line.split(','))
  return rows.map((row) => Object.fromEntries(row.map((cell, column) => [head![column]!, cell])))
}

test('each column of a saved list holds what its head says', async () => {
  const amounts = { pctChange: 9.98, close: 12.5, turnoverRate: 21, amount: 100, netBuy: 33, limitTimes: 3 }
  // The two fund seats and the institution seat net 40 + 10 - 7 = 43, the expected `csvInstNet`.
  // Only the two fund seats count as core, hence 2 of 3.
  const funds = [seat('公募基金专用', 40, 0), seat('公募基金专用', 10, 0), seat('机构专用', 0, 7)]
  const seats = [...funds, seat('岚桥证券股份有限公司总部', 20, 18)]
  const entries = viewsOf([listing('A', amounts, seats)])
  expect(await exported(() => exportDailyList(entries, DAY, say))).toMatchObject([
    {
      csvTradeDate: DAY,
      csvCode: 'A',
      csvPctChange: '9.98',
      csvClose: '12.5',
      csvTurnoverRate: '21',
      csvAmount: '100',
      csvNetAmount: '33',
      csvConsecutiveTag: 'csvConsecutive 3',
      csvInstCount: '3',
      csvCoreInstCount: '2',
      csvQuantCount: '1',
      csvInstNet: '43',
      csvTop1Ratio: '40.0000',
      csvOffsetCount: '1',
      csvOffsetAmount: '18',
      csvSeatTotal: '4',
    },
  ])
  const metrics = { appearances: 4, totalBuy: 50, totalSell: 20, totalNet: 30, samples: 3, winRateT1: 66, avgT1: 1 }
  const { subject } = listing('A', {})
  const item = { subject, metrics: { ...metrics, avgT3: 3, avgT5: 5, lastTradeDate: DAY } } as unknown as DragonItem
  expect(await exported(() => exportBranch('North Street', 30, [item], say))).toEqual([
    {
      csvCode: 'A',
      csvName: 'A',
      csvAppearances: '4',
      csvTotalBuy: '50',
      csvTotalSell: '20',
      csvTotalNet: '30',
      csvSamples: '3',
      csvWinRateT1: '66',
      csvAvgT1: '1',
      csvAvgT3: '3',
      csvAvgT5: '5',
      csvLastOnList: DAY,
    },
  ])
})

test('who bought most leads the known traders, and a trade of theirs is told as their day is', () => {
  const amounts = (buy: number, sell: number) => ({ buyAmount: buy, sellAmount: sell, netAmount: buy - sell })
  const item = (name: string, metrics: DragonItem['metrics']) => {
    return { entryId: name, position: 1, asOf: DAY, subject: { subjectId: name, displayName: name }, metrics }
  }
  // The seller is listed first but must come out second, because 8 bought beats 2. A trader
  // without a `stockCount` gets 0.
  const { traders, selectedTraderDetails } = buildHotMoneyViewModel(
    {
      traders: [item('seller', amounts(2, 9)), item('buyer', { ...amounts(8, 3), stockCount: 4 })],
      // Histories call the same figures totals.
      deals: { items: [item('deal', { totalBuy: 8, totalSell: 3, totalNet: 5 })] },
    } as unknown as DragonBoardState['hmRadar'],
    say,
  )
  expect(traders).toEqual([
    { hmName: 'buyer', stockCount: 4, ...amounts(8, 3) },
    { hmName: 'seller', stockCount: 0, ...amounts(2, 9) },
  ])
  expect(selectedTraderDetails).toMatchObject([{ tradeDate: DAY, tsName: 'deal', ...amounts(8, 3) }])
})

test('a list that lacks something says what', () => {
  const qualities = ['complete', 'partial', 'warming', 'stale'] as const
  expect(qualities.map((quality) => partialReasonOf(quality, say))).toEqual([undefined, 'partial', 'warming', 'stale'])
})

test('buyers and sellers are measured against their own side', () => {
  // Purchases sum to 5 + 3 + 2 + 1 = 11, of which the top three make 10. Sales sum to 5, with 4
  // the largest, reported as a positive number. An empty list must give null ratios, not the NaN
  // of 0 / 0.
  const nets = [5, 3, 2, 1, -4, -1, 0].map((netBuy) => ({ netBuy }))
  expect(summarizeDragonSeats(nets)).toMatchObject({ buyTop3Ratio: 10 / 11, sellTop1: 4, balance: 5 / 11 })
  expect(summarizeDragonSeats([])).toMatchObject({ buyTop1Ratio: null, balance: null })
})

test.each([
  ['net', ['sold', 'bought', 'none']],
  ['inst', ['bought', 'sold', 'none']],
  ['consec', ['sold', 'bought', 'none']],
  ['amount', ['bought', 'sold', 'none']],
] as const)('the order by %s', (key, order) => {
  // The row without figures goes in first and must end last under each key. By net, -9 precedes 5,
  // so size counts and not sign. By amount, 90 precedes 80 although `lAmount` would reverse them.
  const entries = viewsOf([
    listing('none', {}),
    listing('bought', { netBuy: 5, institutionNetBuy: 3, limitTimes: 1, amount: 90, lAmount: 10 }),
    listing('sold', { netBuy: -9, institutionNetBuy: -2, limitTimes: 2, amount: 80, lAmount: 70 }),
  ])
  expect(entries.toSorted((a, b) => compareDailyEntries(a, b, key)).map(({ entryId }) => entryId)).toEqual(order)
})

// The lowercase "a" still matches listing "A", whereas a pool from the day before does not count.
// Two limit days in a row are the least that pass as consecutive.
test.each<{ filter: DailyFilter; pool: LimitPoolState; metrics?: DragonItem['metrics']; passes: boolean }>([
  { filter: 'limit-up', pool: poolOf(DAY, 'a', 'U', 2), passes: true },
  { filter: 'limit-up', pool: poolOf('2026-03-02', 'A', 'U', 2), passes: false },
  { filter: 'limit-down', pool: poolOf(DAY, 'A', 'U', 1), passes: false },
  { filter: 'watchlist', pool: NO_LIMIT_POOL, passes: true },
  { filter: 'inst-buy', pool: NO_LIMIT_POOL, passes: false },
  { filter: 'inst-buy', pool: NO_LIMIT_POOL, metrics: { institutionNetBuy: 5 }, passes: true },
  { filter: 'net-buy', pool: NO_LIMIT_POOL, metrics: { netBuy: 5 }, passes: true },
  { filter: 'net-buy', pool: NO_LIMIT_POOL, metrics: { netBuy: -5 }, passes: false },
  { filter: 'consecutive', pool: NO_LIMIT_POOL, metrics: { limitTimes: 2 }, passes: true },
  { filter: 'consecutive', pool: NO_LIMIT_POOL, metrics: { limitTimes: 1 }, passes: false },
])('$filter with the pool of $pool.tradeDate and $metrics', ({ filter, pool, metrics = {}, passes }) => {
  const [entry] = viewsOf([listing('A', metrics)], pool)
  expect(matchesDailyFilter(entry!, computeDragonSignals(entry!), filter, new Set(['A']))).toBe(passes)
})

test('a row is marked by its price limit, or else by the reason of its listing', async () => {
  // The language must be set before any row is tagged, since the expected reason is a label key
  // and not the listing's Chinese text.
  await speak('en')
  const tagWith = (pool: LimitPoolState) => dailyRowTag(viewsOf([listing('A', {})], pool)[0]!, say)
  // The exchange's own words are Chinese.
  const reason = 'reasonTurnover'
  expect(tagWith(NO_LIMIT_POOL)).toEqual({ kind: 'turnover', label: reason, tooltip: reason })
  // The "4/3" is split into two parameters, and the tooltip stacks the streak, that statistic and
  // the listing's reason on separate lines.
  expect(tagWith(poolOf(DAY, 'A', 'U', 3, '4/3'))).toEqual({
    kind: 'limit-up-consec',
    label: 'consecutiveBoards 3',
    tooltip: `consecutiveLimitUp 3\nupStatTooltip 4 3\n${reason}`,
  })
  expect(tagWith(poolOf(DAY, 'A', 'D', 1))).toMatchObject({ tooltip: `reasonLimitDown\n${reason}` })
})

// Several texts contain the wording of another class, so the order of matching matters.
// "非ST、*ST和S证券" includes the whole ST phrase yet is a trend, and "涨跌幅" includes "跌幅" yet the text
// is a rise. Three-day wording outranks a plain rise or drop, and ST outranks the three-day
// wording.
test.each([
  ['', 'other'],
  ['无价格涨跌幅限制的证券', 'no-limit'],
  ['有价格涨跌幅限制的日收盘价格涨幅偏离值达到7%的前五只证券', 'rise'],
  ['有价格涨跌幅限制的日换手率达到20%的前五只证券', 'turnover'],
  ['非ST、*ST和S证券连续三个交易日内收盘价格涨幅偏离值累计达到20%的证券', 'trend'],
  ['ST、*ST和S证券连续三个交易日内收盘价格跌幅偏离值累计达到12%的证券', 'st'],
  ['连续三个交易日内，跌幅偏离值累计达到20%的证券', 'trend-down'],
  ['日跌幅偏离值达到7%的前5只证券', 'drop'],
  ['日振幅值达到15%的前5只证券', 'amplitude'],
])('the reason "%s" is of the class %s', (reason, reasonClass) => {
  expect(classifyDragonReason(reason)).toBe(reasonClass)
})
