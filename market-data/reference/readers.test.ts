/*
 * Runs the readers of reference data and news against a simulated data service and checks the
 * fields, days and order that they return. Each service is connected before the reads, and the
 * moment given to it decides which days have figures: on the evening of 3 March that day's are
 * out, while on the morning of 24 February those of 13 February are the latest. Where a case needs
 * special rows or a failure, answerDatasets steps in between a reader and the service. Several
 * tests also record or count the requests, because how often a failing service is asked matters as
 * much as the answer.
 */
import { expect, test } from 'vitest'
import { beijing, connectDataService, pass, within } from '#market-data/dataService.testing.ts'
import { MarketDataFacade } from '#market-data/facade/MarketDataFacade.ts'
import { marketDataApi } from '#market-data/facade/marketDataApi.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { HOUR_MS } from '#packages/core/markets/zones/days.ts'
import { keepReplies } from './keepReplies.testing.ts'
import { newsApi } from './news/newsApi.ts'
import { readNewsItem } from './news/newsReaders.ts'

/**
 * The readers turn this into the ts code 600519.SH, which is what rows are matched by in the
 * datasets that carry one.
 */
const MOUTAI: StockInfo = { code: '600519', name: '', market: 'SH', type: 'stock' }

/** Answers the requests for a dataset itself; all others go to the real service. */
function answerDatasets(answerOf: (dataset: string, tradeDate: string | null) => object[] | 'fails' | undefined) {
  // At 20:30 the market has closed and the day's figures are out, so 20260303 is the newest day
  // that a reader can find.
  const service = connectDataService(beijing('03-03 20:30:00'))
  service.intercept(({ url }, serve) => {
    const { pathname, searchParams } = new URL(url)
    // The dataset is the last part of the path. The trade date is null for a request that filters
    // by a range or by code alone, which lets a test fail one kind of read and not the other.
    const rows = answerOf(pathname.split('/').at(-1)!, searchParams.get('trade_date'))
    if (rows === 'fails') return Response.json({ success: false }, { status: 503 })
    // An empty list is truthy, so it is sent as a day without rows. Only undefined passes the
    // request on to the service.
    return rows ? Response.json({ success: true, data: { rows } }) : serve()
  })
  // Handed back so that a test can count requests or cut the network later.
  return service
}

// Answers that are a single record, a map or an object with a list inside are turned into lists
// here, because the check below looks at the first row of each.
test('every reader finds the columns that the service sends, each in its own field', async () => {
  // The replies are kept from before the first read, since the fields are compared with them once
  // all reads are done.
  const findSent = keepReplies(connectDataService(beijing('03-03 20:30:00')))
  const read = MarketDataFacade
  const answers = await within(
    0,
    Promise.all(
      Object.entries({
        dailyBasic: read.fetchDailyBasicWithFallback(MOUTAI).then((one) => [one]),
        batch: read.fetchDailyBasicBatchWithFallback([MOUTAI]).then((found) => [...found.values()]),
        days: read.fetchDailyBasicSeriesWithFallback(MOUTAI, '20260220', '20260303'),
        bars: read.fetchRecentDailyBatch(1).then((stocks) => stocks.get(MOUTAI.code)!),
        moneyFlow: read.fetchMoneyFlowSeriesWithFallback(MOUTAI, 10),
        margin: read.fetchMarginDetailWithFallback(MOUTAI, '20260201'),
        chips: read.fetchChipPerfWithFallback(MOUTAI, '20260220'),
        blockTrades: read.fetchBlockTradesWithFallback(MOUTAI),
        limits: read.fetchLimitListWithFallback({ ...MOUTAI, code: '600631' }),
        connectDays: read.fetchHsgtTop10BySymbolWithFallback(MOUTAI),
        distribution: read.fetchChipDistWithFallback(MOUTAI),
        factors: read.fetchStockFactorWithFallback(MOUTAI, 20),
        income: read.fetchIncomeStatementsWithFallback(MOUTAI),
        balance: read.fetchBalanceSheetsWithFallback(MOUTAI),
        cash: read.fetchCashFlowStatementsWithFallback(MOUTAI),
        ratios: read.fetchFinaIndicatorsWithFallback(MOUTAI),
        hongKong: read.fetchHkFinaWithFallback({ code: '00700', name: '', market: 'HK', type: 'stock' }),
        forecasts: read.fetchForecastWithFallback({ ...MOUTAI, code: '600533' }),
        expresses: read.fetchExpressWithFallback(MOUTAI),
        dividends: read.fetchDividendWithFallback(MOUTAI),
        unlocks: read.fetchShareFloatsWithFallback(MOUTAI),
        holders: read.fetchTop10HoldersWithFallback(MOUTAI),
        floatHolders: read.fetchTop10FloatHoldersWithFallback(MOUTAI),
        holderTrades: read.fetchHolderTradesWithFallback(MOUTAI),
        holderCounts: read.fetchHolderNumbersWithFallback(MOUTAI),
        connect: read.fetchHsgtFlowWithFallback('20260220', '20260303'),
        top10: read.fetchLatestHsgtTop10WithFallback().then((top) => top!.items),
        totals: read.fetchMarketDailyInfoWithFallback('SSE', '20260227', '20260303'),
        index: read.fetchIndexDailyWithFallback('000001.SH', '20260227', '20260303'),
        indices: read.fetchIndexList(),
        weights: read.fetchIndexWeightWithFallback({ code: '000300', market: 'SH' }),
        shares: read.fetchIndustryStockBasicsWithFallback('食品饮料'),
        values: read.fetchFundNavWithFallback({ code: '510300', market: 'SH' }),
        industries: read.fetchSwIndustriesWithFallback(),
        screener: read.fetchScreenerRows(),
        warehouses: read.fetchFuturesWarehouseStocksWithFallback('CU'),
        holdings: read.fetchFuturesHoldingRanksWithFallback('CU'),
        settlement: read.fetchFuturesSettleInfoWithFallback('CU').then((one) => [one]),
        weeks: read.fetchFuturesWeeklyDetailWithFallback('CU'),
        gold: read.fetchSgeDailyWithFallback('AU9999.SGE'),
        commodities: read.fetchNanhuaIndexDailyWithFallback(' nhci.nh '),
        output: read.fetchCnGdpWithFallback(),
        prices: read.fetchCnCpiWithFallback(),
        schedule: read.fetchCnScheduleWithFallback(),
        momentum: marketDataApi.fetchBoardMomentum({ kind: 'industry', limit: 3 }).then(({ boards }) => boards),
        news: newsApi.fetchNewsFeed('all', 20),
      }).map(async ([name, answer]) => [name, (await answer) as object[]] as const),
    ),
  )
  /** Columns that the simulation leaves empty on purpose. */
  const EMPTY = new Set(['pd', 'tradingFeeRate', 'buy', 'sell', 'netAmount', 'roe', 'listDate'])
  /** These have a column of their name, but come from another one, or from several rows. */
  const FROM_ELSEWHERE = /^(factors\.macd$|hongKong|indices)/
  // Asked for only now, when every reader has its answer and the replies are complete.
  const findMisread = await findSent()
  // Faults are gathered as names such as margin.someField instead of failing at the first, so one
  // run shows all of them. A reader without rows is a fault too, as it would otherwise pass
  // unchecked.
  const faults = answers.flatMap(([name, rows]) => {
    if (!rows[0]) return `${name}: no rows`
    // Null, an empty string and NaN count as missing, but 0 and false are values. The exemption
    // goes by field name alone, so a name in EMPTY is excused for every reader.
    const missing = Object.entries(rows[0]).flatMap(([field, value]) =>
      (value === null || value === '' || Number.isNaN(value)) && !EMPTY.has(field) ? field : [],
    )
    // The pattern is tested against reader and field together: it excuses the single field
    // factors.macd, but all fields of hongKong and indices.
    const misread = findMisread(rows[0]).filter((field) => !FROM_ELSEWHERE.test(`${name}.${field}`))
    return [...missing, ...misread].map((field) => `${name}.${field}`)
  })
  expect(faults).toEqual([])
})

// From 24 February back to 13 February is 11 calendar days, which RECENT_DAYS with its 15 still
// covers. A shorter look back would end inside the holiday and find nothing.
test('the first morning after the longest holiday still knows the day before it', async () => {
  connectDataService(beijing('02-24 10:00:00'))
  const { fetchDailyBasicWithFallback, fetchMarketBreadthWithFallback, fetchLatestHsgtTop10WithFallback } =
    MarketDataFacade
  const reads = [
    fetchDailyBasicWithFallback(MOUTAI),
    fetchMarketBreadthWithFallback(),
    fetchLatestHsgtTop10WithFallback(),
  ]
  // The three answers differ in type, and the type argument reduces them to the one field
  // compared. A reader that found nothing gives null, which shows up as undefined in the list
  // below.
  const days = await within(0, Promise.all<{ tradeDate: string } | null>(reads))
  expect(days.map((day) => day?.tradeDate)).toEqual(['20260213', '20260213', '20260213'])
})

test('a money flow that can not be read in one go is read day by day', async () => {
  // Only the request without a trade date fails; those for a single day reach the service and get
  // its rows.
  answerDatasets((dataset, tradeDate) => (dataset === 'moneyflow' && !tradeDate ? 'fails' : undefined))
  const days = await within(0, MarketDataFacade.fetchMoneyFlowSeriesWithFallback(MOUTAI, 3))
  // The days come oldest first. Asking for 3 gives two of them, and 1 March 2026 was a Sunday.
  expect(days.map(({ tradeDate }) => tradeDate)).toEqual(['20260302', '20260303'])
})

test('a busy service is not asked for the money flow of each day', async () => {
  const asked: string[] = []
  // Every request is refused, whatever its dataset, and none is passed on.
  connectDataService(beijing('03-03 20:30:00')).intercept(({ url }) => {
    asked.push(url)
    return Response.json({ success: false }, { status: 429 })
  })
  await expect(within(0, MarketDataFacade.fetchMoneyFlowSeriesWithFallback(MOUTAI, 3))).rejects.toThrow()
  // Counting distinct addresses allows the same request to be repeated, but a read of another day
  // would have another trade date and make it two.
  expect(new Set(asked).size).toBe(1)
})

// The counts are limit up, limit down and the longest run of limits. From U 2, U 3, Z 9 and D 5
// come 2, 1 and 3: Z belongs to neither side, and the 9 and the 5 don't count for the run. A
// failed list gives zeros and does not spoil the breadth.
test.each([
  { name: 'without a list of limits', limits: 'fails' as const, counts: [0, 0, 0] },
  {
    name: 'with those at their limits',
    limits: ['U 2', 'U 3', 'Z 9', 'D 5'].map((text) => ({ limit: text[0], limit_times: Number(text[2]) })),
    counts: [2, 1, 3],
  },
])('the breadth is that of the latest day with rows, $name', async ({ limits, counts }) => {
  const [limitUpCount, limitDownCount, maxLimitTimes] = counts
  answerDatasets((dataset, tradeDate) => {
    if (dataset === 'limit_list_d') return limits
    if (dataset !== 'daily') return undefined
    // One failed day is passed over, so the search goes on to 2 March. Days before that are empty,
    // and a reader that went too far would find nothing.
    if (tradeDate === '20260303') return 'fails'
    // Four rows give one up, one down and one flat. The row without a change is in none of the
    // counts, and must not pass for a flat one.
    return tradeDate === '20260302' ? [{ pct_chg: 1 }, { pct_chg: -1 }, { pct_chg: 0 }, { pct_chg: null }] : []
  })
  expect(await within(0, MarketDataFacade.fetchMarketBreadthWithFallback())).toEqual({
    tradeDate: '20260302',
    upCount: 1,
    downCount: 1,
    flatCount: 1,
    limitUpCount,
    limitDownCount,
    maxLimitTimes,
  })
})

// Two failures in a row end the search, the same bound that findLatestDay keeps.
test('a service that fails is asked for two days, not for all of them', async () => {
  const days: (string | null)[] = []
  answerDatasets((dataset, tradeDate) => {
    if (dataset !== 'hsgt_top10') return undefined
    // Recorded for this dataset alone, so that other requests can't disturb the list of days.
    days.push(tradeDate)
    return 'fails'
  })
  await expect(within(0, MarketDataFacade.fetchLatestHsgtTop10WithFallback())).rejects.toThrow()
  // The exact list shows the order, newest first, and that neither day was asked for twice.
  expect(days).toEqual(['20260303', '20260302'])
})

test.each([
  { failing: ['cctv_news'], left: ['news', 'major_news', 'anns_d'] },
  { failing: ['news'], left: ['major_news', 'cctv_news', 'anns_d'] },
  { failing: ['major_news', 'cctv_news', 'anns_d'], left: ['news'] },
])('the feed goes on without $failing', async ({ failing, left }) => {
  // Each failing dataset answers 503, while the others keep their rows from the service.
  answerDatasets((dataset) => (failing.includes(dataset) ? 'fails' : undefined))
  const items = await within(0, newsApi.fetchNewsFeed('all', 200))
  // Sets compare which sources are present, not how many items each has. A failed source must be
  // absent without taking another with it.
  expect(new Set(items.map(({ source }) => source))).toEqual(new Set(left))
})

test.each([
  { url: 'https://news.example/1' },
  { region: 'cn' },
  { timestamp: 5 },
  { topics: [{ type: 'stock', code: '600519.SH', name: '岚川酒业', englishName: 'Lanchuan Spirits' }] },
])('an item of news that has only %o beside its title keeps that', (field) => {
  // The field is spread last, so the case with topics replaces the empty list.
  const item = { id: '1', title: 'Harvest', content: '', source: 'news', sourceLabel: 'Wire', topics: [], ...field }
  // The timestamp 5 has to come back as 5: the reader keeps the number as sent and does not turn
  // seconds into milliseconds.
  expect(readNewsItem(item)).toEqual(item)
})

test('of two forecasts for a period the later one counts, and a balance without cash takes its funds', async () => {
  answerDatasets((dataset) => {
    if (dataset === 'balancesheet') return [{ end_date: '20241231', money_funds: 5 }]
    if (dataset !== 'forecast') return undefined
    // The latest announcement stands in the middle, so taking simply the first or the last row
    // would fail.
    return ['20241015', '20250120', '20241201'].map((ann_date) => ({ ann_date, end_date: '20241231' }))
  })
  const read = MarketDataFacade
  const [forecasts, balances] = await within(
    0,
    Promise.all([read.fetchForecastWithFallback(MOUTAI), read.fetchBalanceSheetsWithFallback(MOUTAI)]),
  )
  expect(forecasts.map(({ annDate }) => annDate)).toEqual(['20250120'])
  expect(balances.map(({ moneyCap }) => moneyCap)).toEqual([5])
})

test('a holder count has a change only where there is an earlier one, and the larger of two holders comes first', async () => {
  answerDatasets((dataset) => {
    if (dataset === 'top10_holders') return [3.1, 7.5].map((hold_ratio) => ({ end_date: '20241231', hold_ratio }))
    // Keys that look like integers are listed in ascending order, so the rows are sent oldest
    // first however they are written here.
    const counts = { '20240930': 0, '20240630': 800, '20241231': 1000 }
    return Object.entries(counts).map(([end_date, holder_num]) => ({ end_date, holder_num }))
  })
  const read = MarketDataFacade
  const [counts, holders] = await within(
    0,
    Promise.all([read.fetchHolderNumbersWithFallback(MOUTAI), read.fetchTop10HoldersWithFallback(MOUTAI)]),
  )
  // September has 0 - 800 = -800. June has no count before it, and December follows a count of 0,
  // which gives no change either.
  expect(counts.map(({ holderNumChange }) => holderNumChange)).toEqual([null, -800, null])
  expect(holders.map(({ holdRatio }) => holdRatio)).toEqual([7.5, 3.1])
})

test('the ratios of a list are read once for each company, and outlast a failed read', async () => {
  const service = answerDatasets(() => undefined)
  // The empty code is left out and the repeated one is read once, which leaves two companies. Each
  // is found under its ts code and under the bare code.
  const codes = ['600519.SH', '', '600519.SH', '000001.SZ']
  const readBatch = () => within(0, MarketDataFacade.fetchFinaIndicatorBatch(codes))
  const first = await readBatch()
  expect([...first.keys()].sort()).toEqual(['000001', '000001.SZ', '600519', '600519.SH'])
  expect(service.requestsTo('/')).toHaveLength(2)
  expect(first.get('600519')).toMatchObject({ eps: expect.any(Number), bps: null })

  // After an hour the kept ratios are due to be read again, and with the network cut that read
  // must fail.
  await pass(HOUR_MS)
  service.cutNetwork()
  expect(await readBatch()).toEqual(first)
  // Two more requests prove that the service was asked again, and that the equal answer is the
  // older copy put in its place.
  expect(service.requestsTo('/')).toHaveLength(4)
})
