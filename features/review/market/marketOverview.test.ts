/*
 * Checks how one day's market overview is loaded, assembled and read as a mood and as facts. The
 * loading tests first connect a test data service, some of them replacing one source's answer
 * through `intercept`, and then await the loader under a time limit. What the loader gives is raw,
 * so limit-up counts appear once `assembleMarketOverview` has worked on it. The other tests need
 * no service: they hand literal rows and counts straight to the assembling, the mood and the
 * facts.
 */
import { expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { t } from '#app/i18n/i18n.ts'
import { fetchGlobalIndexQuotes } from '#features/review/global/indexQuotes.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { fetchReviewScreener } from '#market-data/end-of-day/endOfDayReaders.ts'
import {
  beijing,
  connectDataService,
  listedStock,
  listedStocks,
  marketBars,
  within,
} from '#market-data/dataService.testing.ts'
import { loadMarketOverview } from './loadMarketOverview.ts'
import { buildMarketFacts, summarizeBreadth } from './marketFacts.ts'
import { assembleMarketOverview } from './overview.ts'
import { readSentiment, type SentimentInput } from './sentiment.ts'

/**
 * Half past eight in Beijing is past 19:00, the hour from which the mainland's figures are final,
 * so the day's own figures can be expected.
 */
const EVENING = beijing('03-03 20:30:00')
const DAY = '2026-03-03'

/**
 * With every reading unknown the score is 50, so a case that spreads its own figures over this
 * shows just what those figures add or take away.
 */
const UNKNOWN: SentimentInput = {
  up: null,
  down: null,
  limitUp: null,
  limitDown: null,
  brokenLimit: null,
  sealedYi: null,
  leaderHeight: null,
  northYi: null,
  fundYi: null,
}

// Counts risers and fallers from the raw bars, independently of the loader, and then compares them
// with the overview and with the screener's list.
test("the day's figures are those that counting its bars gives", async () => {
  connectDataService(EVENING)
  const { value: overview, failures, isLate } = await within(5000, loadMarketOverview(DAY))
  expect({ failures, isLate }).toEqual({ failures: [], isLate: false })
  const shares = listedStocks().filter(({ market, type }) => ['SH', 'SZ', 'BJ'].includes(market) && type === 'stock')
  // Each share becomes 1, -1 or 0 by the sign of its change in close. A close of 10.2 after 10.0
  // gives 1.
  const changes = shares.map((share) => {
    const [before, last] = marketBars(share, '1d', 2)
    // A suspended share has no bar of the day.
    return before && last!.time >= beijing('03-03 00:00:00') ? Math.sign(last!.close - before.close) : 0
  })
  // Shares at 0, whether unchanged, suspended or without an earlier bar, fall into neither count,
  // so the two need not add up to the number of shares.
  const countOf = (sign: number) => changes.filter((change) => change === sign).length
  // The screener is a second way to the same number: its rows with a positive change must be as
  // many as the overview's risers.
  const listed = await within(5000, fetchReviewScreener(DAY))
  expect({ up: overview.up, down: overview.down }).toEqual({ up: countOf(1), down: countOf(-1) })
  expect(listed.filter(({ pctChg }) => isFiniteNumber(pctChg) && pctChg > 0)).toHaveLength(overview.up!)
})

test('a slow source holds up no others, and counts as missing only once it has failed', async () => {
  // The promise's executor runs at once and puts its `resolve` here, so the test decides later
  // when the held request gets its answer. The empty function only satisfies the type until then.
  let answer = (_response: Response) => {}
  const answered = new Promise<Response>((resolve) => (answer = resolve))
  connectDataService(EVENING + 3).intercept((request, serve) =>
    request.url.includes(`${DATA_ROUTES.reference}/limit_list_d`) ? answered : serve(),
  )
  // This resolves while the limit list is still open. `rest` is the promise of the complete
  // result, which settles once the held source has answered.
  const { value, failures, rest } = await within(60_000, loadMarketOverview('2026-02-26'))
  // A pending source looks like this: its value is null, but it isn't among the failures, and the
  // breadth from the other sources is already there.
  expect({ failures, limits: value.limitList, knowsBreadth: value.up !== null }).toEqual({
    failures: [],
    limits: null,
    knowsBreadth: true,
  })
  // The refusal is sent only after the first result has been checked. From here on the list is
  // missing, no longer just late.
  answer(new Response(null, { status: 503 }))
  expect((await within(60_000, rest!)).failures.map(({ source }) => source)).toEqual(['limitList'])
})

// Here the list is refused from the start. The assembled overview must give null for the count,
// since 0 would claim that no stock reached its limit, while the rows to show are simply an empty
// array.
test('a missing source is named, and leaves its figures unknown', async () => {
  connectDataService(EVENING + 1).intercept((request, serve) =>
    request.url.includes(`${DATA_ROUTES.reference}/limit_list_d`) ? new Response(null, { status: 503 }) : serve(),
  )
  const { value, failures } = await within(60_000, loadMarketOverview('2026-03-02'))
  const overview = assembleMarketOverview(value, t)
  expect({
    failed: failures.map(({ source }) => source),
    limits: [overview.limitUp, overview.limitUps.length],
    knowsBreadth: overview.up !== null,
  }).toEqual({ failed: ['limitList'], limits: [null, 0], knowsBreadth: true })
})

test('the indices of another market are those of the day under review, with the change since the day before', async () => {
  connectDataService(EVENING)
  const { value, failures } = await within(5000, fetchGlobalIndexQuotes('HK', '2026-02-27'))
  // The last argument ends the bars at the midnight after the day under review. Without it the two
  // latest bars could be of later days, and the expected closes would be wrong.
  const [dayBefore, day] = marketBars(listedStock('HSI.HK'), '1d', 2, beijing('02-28 00:00:00'))
  // The sparkline must end with the closes of the day before and of the day itself, in that order.
  const lastCloses = value[0]!.spark.slice(-2)
  expect({ failures, count: value.length, lastCloses, first: value[0] }).toEqual({
    failures: [],
    count: 3,
    lastCloses: [dayBefore!.close, day!.close],
    first: expect.objectContaining({
      code: 'HSI.HK',
      asOfDate: '2026-02-27',
      price: day!.close,
      changePercent: expect.closeTo((day!.close / dayBefore!.close - 1) * 100),
    }),
  })
})

// The refused request must show up as a failure named `northFlow`, and must not pass for a day
// without northbound figures.
test('northbound figures that could not be read are asked for again', async () => {
  connectDataService(EVENING + 2).intercept((request, serve) =>
    request.url.includes('hsgt') ? new Response(null, { status: 503 }) : serve(),
  )
  const { failures } = await within(60_000, loadMarketOverview('2026-02-27'))
  expect(failures.map(({ source }) => source)).toEqual(['northFlow'])
})

// The row is dated a day before the overview. Its date therefore differs from `tradeDate`, which
// leaves both counts null, while the row itself is still listed and `limitListDate` tells its age.
test('the list of the day before shows under its own date and counts for nothing', () => {
  const row = { tradeDate: '20260302', tsCode: '600519.SH', limit: 'U', limitTimes: 1, fdAmount: 1 }
  const figures = { up: 1, down: 1, isSample: false, floatMvYi: null, fundFlows: [], northFlows: [], indices: [] }
  const overview = assembleMarketOverview({ ...figures, tradeDate: DAY, limitList: [row as never] }, t)
  expect(overview).toMatchObject({ limitUp: null, limitDown: null, limitListDate: '2026-03-02', limitUps: [row] })
})

test('the longest rows of limit-ups stand first, and of equal ones those that most wait to buy', () => {
  // `as never` lets a row with just the fields used here stand for a full one. The name doubles as
  // the code.
  const row = (name: string, limitTimes: number, fdAmount: number | null, limit = 'U') => {
    return { name, limitTimes, fdAmount, limit, tradeDate: '20260303', tsCode: name } as never
  }
  // C leads with 3 in a row. D, B and A have 1 each and follow by their waiting amounts 9, 5 and
  // null, which sorts as 0. E has the highest numbers but is at its limit down, so it's left out
  // of the names and counted in `limitDown`.
  const limitList = [row('A', 1, null), row('B', 1, 5), row('C', 3, 1), row('D', 1, 9), row('E', 9, 9, 'D')]
  const figures = { up: 1, down: 1, isSample: false, floatMvYi: null, fundFlows: [], northFlows: [], indices: [] }
  const { limitUps, limitUp, limitDown } = assembleMarketOverview({ ...figures, tradeDate: DAY, limitList }, t)
  expect({ names: limitUps.map(({ name }) => name).join(''), limitUp, limitDown }).toEqual({
    names: 'CDBA',
    limitUp: 4,
    limitDown: 1,
  })
})

// The scores start from 20, plus 30 while breadth is unknown. All rising gives 20 + 60 = 80. All
// falling with 200 at the limit down gives 20 + 0 - 10, as -20 is cut to -10. With 30 holding and
// 10 broken it is 50 + 3 - 1.25 = 51.75, rounded to 52. With 27 of 100 rising it is 20 + 16.2,
// rounded to 36, the lowest neutral score. A third limit-up in a row adds 3. Both money flows stop
// at 10 each, which gives 70.
test.each<{ name: string; input: Partial<SentimentInput>; score: number; level: string }>([
  { name: 'nothing is known', input: {}, score: 50, level: 'neutral' },
  { name: 'all rise', input: { up: 10, down: 0 }, score: 80, level: 'extremeBullish' },
  {
    name: 'all fall, and many at their limit',
    input: { up: 0, down: 10, limitUp: 0, limitDown: 200 },
    score: 10,
    level: 'extremeBearish',
  },
  {
    name: 'most hold at their limit',
    input: { limitUp: 30, limitDown: 0, brokenLimit: 10 },
    score: 52,
    level: 'neutral',
  },
  { name: 'a few more fall', input: { up: 27, down: 73 }, score: 36, level: 'neutral' },
  { name: 'one holds for the third time', input: { leaderHeight: 3 }, score: 53, level: 'neutral' },
  { name: 'a tide of money counts once', input: { northYi: 5000, fundYi: 1e6 }, score: 70, level: 'bullish' },
])('the mood is $level when $name', ({ input, score, level }) => {
  // The level is the last part of the label's key, so the check doesn't depend on a language.
  const sentiment = readSentiment({ ...UNKNOWN, ...input }, t)
  expect({ score: sentiment.score, level: sentiment.labelKey.split('.').at(-1) }).toEqual({ score, level })
})

test('the facts leave out what is unknown, and the breadth says which side is broader', async () => {
  await speak('en')
  const overview = { up: 30, down: 70, limitUp: 2, limitDown: 2, northNetYi: null, fundNetYi: -1 }
  // With 30 of 100 rising the score is 20 + 18 = 38, which is still neutral, hence the flat tone
  // of the first fact.
  const sentiment = readSentiment({ ...UNKNOWN, up: 30, down: 70 }, t)
  // The unknown northbound flow is left out, so the fund flow of -1 alone makes the capital fact
  // point down. Equal counts at both limits are expected to read as up.
  const facts = buildMarketFacts({ ...overview, sentiment } as never, t)
  expect(facts.map(({ kind, tone }) => `${kind} ${tone}`)).toEqual([
    'sentiment flat',
    'breadth down',
    'limit up',
    'capital down',
  ])
  // No stocks at all give null instead of a text. Of 100 stocks, 44 rising already reads as down
  // and 56 as up, with 50 flat between them.
  expect([
    summarizeBreadth({ up: 0, down: 0 }, t),
    ...[32, 44, 50, 56, 68].map((up) => summarizeBreadth({ up, down: 100 - up }, t)?.tone),
  ]).toEqual([null, 'down', 'down', 'flat', 'up', 'up'])
})
