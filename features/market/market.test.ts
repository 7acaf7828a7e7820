/*
 * Checks the calculations and texts behind the market tab: the scenes that an instrument gets, its
 * key figures, flows and price bands, periods and dates, research values, and the views of a
 * company and of market breadth. The tests call the functions directly with small made-up records
 * and render nothing. English is set before each of them, because many expected values are words
 * or numbers written for that language.
 */
import { beforeEach, expect, test } from 'vitest'
import { t } from '#app/i18n/i18n.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { mainForceFlowPercent } from '#market-data/reference/trading/mainForceFlows.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { percentChangeOf } from '#packages/core/numbers/percentChangeOf.ts'
import { chipPriceBand } from './company/chipFigures.ts'
import { forecastRangeText, reportPeriodText } from './company/companyTexts.ts'
import { buildResearchItemRows, previousYearPeriod } from './financials/researchItems.ts'
import { groupBreadthRows } from './intelligence/breadthRows.ts'
import {
  buildKeyMetricRows,
  buildKeyMetrics,
  formatCompactMarketCap,
  type KeyMetrics,
} from './intelligence/keyMetrics.ts'
import { buildSecurityView } from './intelligence/securityView.ts'
import { sceneGroupsForMarket, shownSceneOf } from './marketScenes.ts'
import { formatDateNotBefore, formatDigitsDate } from './panelParts.tsx'
import { formatResearchValue } from './research/researchValues.ts'

beforeEach(() => speak('en'))

test('a fund has no company to tell of', () => {
  // The mixed case in the calls below is deliberate: market and type have to be normalised before
  // they are compared.
  const keysOf = (market: string, type?: string) => sceneGroupsForMarket(market, type).map(({ key }) => key)
  expect(keysOf('sh', 'Stock')).toEqual(['overview', 'results', 'holders', 'trading'])
  expect([keysOf('SH', 'etf'), keysOf('SH', 'index')]).toEqual([['overview'], ['overview']])
  // A fund in HK still gets the scene of the whole market, which crypto doesn't.
  expect(keysOf('HK', 'etf')).toEqual(['overview', 'wholeMarket', 'rules'])
  expect(keysOf('CRYPTO', 'crypto')).toEqual(['overview', 'rules'])
  const shownOf = (type: 'etf' | 'index') =>
    shownSceneOf({ code: '510300', name: '', market: 'SH', type }, '', true).scenes.map(({ key }) => key)
  // The true above says that the catalogue has answered, so panels are filtered by source. The
  // overview survives as its one panel depends on no source, and the order flow is added for the
  // fund but not for the index.
  expect([shownOf('etf'), shownOf('index')]).toEqual([['overview', 'orderflow'], ['overview']])
})

test('the key figures of a stock are those that it has, and a lot of one share is none', () => {
  // PB and PS are absent on purpose, so their rows must be missing from the first result.
  const valuation = { cur_pe: 28.456, cur_dvd_yld: 0.0345 }
  const stock: StockInfo = { code: '00700', name: '', market: 'HK', type: 'stock' }
  const metrics = buildKeyMetrics(stock, { lot_size: 1 }, { valuation })
  const textOf = (changes: Partial<KeyMetrics>) =>
    buildKeyMetricRows({ ...metrics, ...changes }, t).map(({ label, value }) => `${label} ${value}`)
  expect(textOf({})).toEqual(['PE 28.46', 'Dividend yield 3.45%'])
  expect(textOf({ lotSize: 1500 })).toContain('Lot size 1,500')
  // Without an info row the ratios still come through. Neither side gives a lot size here, which
  // leaves four rows.
  const priced = buildKeyMetrics(stock, undefined, { valuation: { ...valuation, cur_pb: 3, cur_ps: 5 } })
  expect(buildKeyMetricRows(priced, t).map(({ value }) => value)).toEqual(['28.46', '3', '5', '3.45%'])
  expect([0, 3.4e12].map((marketCap) => formatCompactMarketCap({ ...metrics, marketCap }))).toEqual([undefined, '3.4T'])
})

test('a day with a missing amount counts for neither side of the main force', () => {
  // The other pairs are 10 against 10 and cancel out, so the Elg pair alone decides the result.
  const day = (buyElgAmount: number | null, sellElgAmount: number) => ({
    buySmAmount: 10,
    sellSmAmount: 10,
    buyMdAmount: 10,
    sellMdAmount: 10,
    buyLgAmount: 10,
    sellLgAmount: 10,
    buyElgAmount,
    sellElgAmount,
  })
  const records = [day(1000, 0), day(30, 10), day(null, 10)] as unknown as Parameters<typeof mainForceFlowPercent>[0]
  // The 2 reaches back over the last two records, which leaves out the one with 1000. The one with
  // null is within reach but isn't used, hence one day. The 20 fits a net of 30 − 10 over the 100
  // that all amounts of the remaining day add up to.
  expect(mainForceFlowPercent(records, 2)).toEqual({ pct: 20, daysUsed: 1 })
  expect(mainForceFlowPercent([])).toBeNull()
  const chips = { cost5pct: 5, cost15pct: 15, cost85pct: 85, cost95pct: 95 } as Parameters<typeof chipPriceBand>[0]
  expect(chipPriceBand(chips, 'all', '90')).toEqual({ low: 5, high: 95 })
  expect(chipPriceBand(chips, 'all', '70')).toEqual({ low: 15, high: 85 })
  // For main, 90 gives the same 15 to 85 that all gives for 70, and the record has no narrower
  // pair for main at 70.
  expect(chipPriceBand(chips, 'main', '90')).toEqual({ low: 15, high: 85 })
  expect(chipPriceBand(chips, 'main', '70')).toBeNull()
})

test('periods, ranges and dates read as people write them', () => {
  // A date that ends no quarter is passed through as it stands. As map also hands over the index,
  // a second parameter of reportPeriodText would change this test.
  expect(['20260331', '20260630', '20260930', '20261231', '20260815', ''].map(reportPeriodText)).toEqual([
    '2026 Q1',
    '2026 half',
    '2026 Q3',
    '2026 full',
    '20260815',
    '--',
  ])
  // The percent sign stands once, at the end. A second positive figure gets its plus only after a
  // negative one, and a range with one known end shows just that. The minus is the typographic
  // sign, not a hyphen.
  expect([
    forecastRangeText(12, 18),
    forecastRangeText(-3, 4),
    forecastRangeText(-20, -5),
    forecastRangeText(null, 5),
    forecastRangeText(null, null),
  ]).toEqual(['+12 – 18%', '−3 – +4%', '−20 – −5%', '+5%', '--'])
  // The second date lies a day before its limit and so reads as missing.
  expect([formatDigitsDate('2024/03/05'), formatDateNotBefore('20240304', '20240305')]).toEqual(['2024-03-05', '--'])
  // From −100 to −50 is a rise of 50, so the base counts by its size without its sign. A base of 0
  // gives null instead of an infinite change.
  expect([percentChangeOf(-50, -100), percentChangeOf(1, 0), percentChangeOf(null, 1)]).toEqual([50, null, null])
})

test('a research figure is written only in a unit that its source documents', () => {
  // Everything is documented here, and the cases below change a few fields at a time.
  const item = {
    source: 'infoway',
    asOf: 1,
    period: '2026Q3',
    scale: 1,
    unitSource: 'documented',
    scaleSource: 'documented',
    currency: 'USD',
    currencySource: 'documented',
  }
  const textOf = (fields: object) => formatResearchValue(12.345678, t, { ...item, ...fields })
  // A percentage at a scale of 1000 loses its sign but keeps its number, and price_earnings is
  // written without a currency even if its unit says so. An undocumented currency, a native unit
  // or another source gives dashes.
  expect([
    textOf({ itemName: 'Net Margin', unit: 'percent' }),
    textOf({ itemName: 'Net Margin', unit: 'percent', scale: 1000 }),
    textOf({ itemName: 'Revenue', unit: 'currency' }),
    textOf({ itemName: 'Revenue', unit: 'currency', currencySource: undefined }),
    textOf({ itemName: 'Revenue', unit: 'source_native' }),
    textOf({ itemId: 'price_earnings', unit: 'currency' }),
    textOf({ itemName: 'Net Margin', unit: 'percent', source: 'elsewhere' }),
  ]).toEqual(['12.3457%', '12.3457', '12.3457 USD', '--', '--', '12.3457', '--'])
})

test('parts of parts are indented, and parents that form a loop hang nothing', () => {
  const row = (itemId: string, parentItemId = '') => ({ itemId, parentItemId, period: '2026Q3' })
  // The rows from a to f form a chain, and the depth stops at 4, so f stands level with e. x and y
  // name each other as parents, yet both are listed and the walk ends.
  const rows = [
    row('a'),
    row('b', 'a'),
    row('c', 'b'),
    row('d', 'c'),
    row('e', 'd'),
    row('f', 'e'),
    row('x', 'y'),
    row('y', 'x'),
  ]
  expect(
    buildResearchItemRows(rows)
      .map(({ key, depth }) => `${key}${depth}`)
      .join(' '),
  ).toBe('a0 b1 c2 d3 e4 f4 x1 y1')
  // The year goes down wherever it stands in the text, and a period without a year has no previous
  // one.
  expect([previousYearPeriod('2026Q3'), previousYearPeriod('FY2026'), previousYearPeriod('ttm')]).toEqual([
    '2025Q3',
    'FY2025',
    '',
  ])
})

test('a company stands in its industry and with the analysts as its source says', () => {
  const industry = { name: 'Banks', rank: 3, stock_num: 40, rise_num: 25, fall_num: 12 }
  const ratings = { total: 10, buy: 6, hold: 3, sell: 1, target_low: 9, target_high: 15 }
  // The view has more fields than are compared here, hence toMatchObject. no_opinion is left out
  // of the input and must come back as 0.
  expect(buildSecurityView({ panorama: { belonged_industry: industry }, ratings }, '', true)).toMatchObject({
    industry: { name: 'Banks', rank: 3, count: 40, rise: 25, fall: 12 },
    ratings: { total: 10, buy: 6, hold: 3, sell: 1, noOpinion: 0, targetLow: 9, targetHigh: 15 },
  })
})

test('a concept is listed once, with how it does today where the source tells', () => {
  // BK1 is in both sources and BK2 in the second alone. The tag AI bears the name of a concept.
  const view = buildSecurityView(
    {
      panorama: {
        tags: ['AI', 'Dividend payer'],
        concepts: { list: [{ counter_id: 'BK1', name: 'AI' }] },
      },
      concepts: {
        concept: {
          tags: [
            { counter_id: 'BK1', name: 'AI', chg: 1.2, inflow: 5 },
            { counter_id: 'BK2', name: 'Chips', chg: -1 },
          ],
        },
      },
    },
    '',
    true,
  )
  expect(view.concepts).toEqual([
    { code: 'BK1', name: 'AI', changePct: 1.2, inflow: 5 },
    { code: 'BK2', name: 'Chips', changePct: -1, inflow: undefined },
  ])
  expect(view.tags).toEqual(['Dividend payer'])
})

test('moves of one size share a row, the largest first', () => {
  // flatline doesn't fit the pattern of the keys, so its 99 may show up neither in a row nor in
  // the largest count.
  const buckets = {
    rise_more_than_seven: 1,
    rise_five_to_seven: 4,
    rise_less_than_two: 9,
    fall_less_than_two: 16,
    flatline: 99,
  }
  const { rows, largest } = groupBreadthRows(buckets)
  expect(rows.map(({ label, rise, fall }) => [label, rise, fall])).toEqual([
    ['>7%', 1, undefined],
    ['5~7%', 4, undefined],
    ['0~2%', 9, 16],
  ])
  // Rises and falls are compared one by one and not added up, or the last row would give 25.
  expect(largest).toBe(16)
})
