/*
 * Checks the datasets about companies through the routes of a running data service, so that
 * reading the query, refusing it and building the rows are tested together. Most tests compare two
 * datasets that tell the same figure and need no fixed amounts for that. Others move the service's
 * clock and look at what has become public by then. `openDatasets` starts a service for each test,
 * on the evening of 22 December unless told otherwise.
 */
import { expect, test } from 'vitest'
import { beijing, market, startDataService } from '#local-services/data/dataService.testing.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import type { ReferenceReply, ReferenceRow } from '#packages/core/wire/reference.ts'

/**
 * Hands out the whole service as well, so a test can set the clock or look at the status of a
 * refusal.
 */
async function openDatasets(startMs = beijing('12-22 20:00')) {
  const service = await startDataService(startMs)
  return {
    ...service,
    // `more` is put behind `ts_code` as it is, so it has to begin with an ampersand.
    rowsOf: async (dataset: string, code: string, more = '') =>
      (await service.unwrap<ReferenceReply>(`${DATA_ROUTES.reference}/${dataset}?ts_code=${code}${more}`)).rows,
  }
}

/**
 * Covers just the parts of the row that the last test looks into.
 */
interface Security {
  valuation: object
  ratings: Record<'buy' | 'hold' | 'sell' | 'no_opinion' | 'total' | 'target_low' | 'target_high', number>
  panorama: { belonged_industry: { counter_id: string }; concepts: { list: { counter_id: string }[] } }
}

const pick = (rows: readonly ReferenceRow[], column: string) => rows.map((row) => row[column])
/**
 * A null counts as 0 here, while a column that is not there makes the sum NaN and fails the
 * comparison.
 */
const sumOf = (rows: readonly ReferenceRow[], column: string) => rows.reduce((sum, row) => sum + Number(row[column]), 0)

// One second before 18:00 on 31 March the newest period is still the third quarter of 2025; at
// 18:00 it is the end of the year.
test('a report comes out at 18:00 on its day, and none before', async () => {
  const { rowsOf, clock } = await openDatasets(beijing('03-31 17:59:59'))
  // The set folds six answers into one date, so a single dataset that is early or late adds a
  // second member and fails the test. The newest row comes first.
  const newest = async () => {
    const datasets = ['income', 'balancesheet', 'cashflow', 'fina_indicator', 'top10_holders', 'stk_holdernumber']
    return new Set(
      await Promise.all(datasets.map(async (dataset) => (await rowsOf(dataset, '600519.SH'))[0]!['end_date'])),
    )
  }
  expect(await newest()).toEqual(new Set(['20250930']))
  // The same service goes on running, so an answer kept from before the release would show up
  // here.
  clock.set({ startMs: beijing('03-31 18:00') })
  expect(await newest()).toEqual(new Set(['20251231']))
})

test('a payout is proposed, approved and dated, in that order', async () => {
  const { rowsOf, clock } = await openDatasets()
  // The empty default turns a missing row into undefined fields, which fail the comparison below
  // instead of throwing here.
  const stateOn = async (date: string) => {
    clock.set({ startMs: beijing(`${date} 18:00`) })
    const [{ end_date, div_proc, ex_date } = {}] = await rowsOf('dividend', '600519.SH', '&limit=1')
    return { end_date, div_proc, ex_date }
  }
  // The states are awaited one after another, because they share one clock; asked for at once,
  // they would read each other's time. On 30 March the payout of 2024 is still the newest, and
  // from 31 March on it is that of 2025, which gets its date last.
  expect([await stateOn('03-30'), await stateOn('03-31'), await stateOn('06-03'), await stateOn('06-10')]).toEqual([
    { end_date: '20241231', div_proc: '实施', ex_date: '20250530' },
    { end_date: '20251231', div_proc: '预案', ex_date: '' },
    { end_date: '20251231', div_proc: '股东大会通过', ex_date: '' },
    { end_date: '20251231', div_proc: '实施', ex_date: '20260615' },
  ])
})

test('figures that two datasets share are the same in both', async () => {
  const { rowsOf } = await openDatasets()
  const shares = market.catalogueAt(beijing('12-22 20:00')).ofClass('cn-stock')
  // Takes the shares at places 0, 12, 24 and so on. The code goes along with the expectations so
  // that a failure names its share.
  for (const { displaySymbol: code } of shares.filter((_, i) => i % 12 === 0)) {
    const [income, balance, ratios, express, [basics]] = await Promise.all([
      rowsOf('income', code),
      rowsOf('balancesheet', code),
      rowsOf('fina_indicator', code),
      rowsOf('express', code),
      rowsOf('daily_basic', code, '&trade_date=20261222'),
    ])
    // Compares the columns row by row, so both datasets must also have the same periods in the
    // same order.
    expect(pick(ratios, 'eps'), code).toEqual(pick(income, 'basic_eps'))
    const year = income.filter((row) => String(row['end_date']).startsWith('2025'))
    // Without four quarters of 2025 there is no full year to sum, and without the daily figures
    // nothing to compare it with.
    if (!basics || year.length < 4) continue
    // `total_mv` is in units of 10,000 yuan and the accounts are in yuan, so the two must be
    // brought to one scale before dividing.
    const value = Number(basics['total_mv']) * 10_000
    const [profit, revenue] = [sumOf(year, 'n_income'), sumOf(year, 'revenue')]
    // `pe` divides by the profit of the full year 2025, `pe_ttm` by that of the four newest
    // quarters. A loss makes either of them null. With two digits, `closeTo` lets the ratios
    // differ by less than 0.005.
    expect(basics, code).toMatchObject({
      pe: profit > 0 ? expect.closeTo(value / profit, 2) : null,
      pe_ttm: sumOf(income.slice(0, 4), 'n_income') > 0 ? expect.any(Number) : null,
      ps: expect.closeTo(value / revenue, 2),
      pb: expect.closeTo(value / Number(balance[0]!['total_hldr_eqy_exc_min_int']), 2),
    })
    for (const early of express) {
      // An early report must be announced before the full one for the same period. A period whose
      // full report is not out yet is passed over.
      const report = income.find((row) => row['end_date'] === early['end_date'])
      if (report) expect(Number(early['ann_date']), code).toBeLessThan(Number(report['ann_date']))
    }
    for (const early of express.filter((row) => row['end_date'] === '20251231')) {
      // The early figures for the year have to equal the sum of its four quarters exactly, without
      // any tolerance.
      expect(early, code).toMatchObject({ n_income: profit, revenue })
      expect(early['total_assets']).toBe(balance.find((row) => row['end_date'] === '20251231')!['total_assets'])
    }
  }
})

test('a listing without a year of accounts has no valuation that needs one', async () => {
  const { rowsOf } = await openDatasets()
  // Takes the sixth share from the end among the new listings.
  const [young] = market
    .catalogueAt(beijing('12-22 20:00'))
    .ofClass('cn-stock')
    .filter(({ isNewListing }) => isNewListing)
    .slice(-6)
  const [basics] = await rowsOf('daily_basic', young!.displaySymbol, '&trade_date=20261222')
  // The yield is 0 and not null, since a listing that has paid nothing has a known yield. The
  // price-to-book ratio needs just one balance sheet, so it is there already.
  expect(basics).toMatchObject({ pe: null, pe_ttm: null, ps: null, dv_ttm: 0, pb: expect.any(Number) })
  expect((await rowsOf('income', young!.displaySymbol)).length).toBeLessThan(4)
})

test('only companies have accounts, twenty in one request at most', async () => {
  const { rowsOf, ask } = await openDatasets()
  // An index, an unknown code and a company without payouts give empty lists; none of them is an
  // error.
  expect([await rowsOf('income', '000300.SH,nothing'), await rowsOf('dividend', 'AAPL')]).toEqual([[], []])
  expect((await rowsOf('income', 'AAPL')).length).toBeGreaterThan(20)
  // The codes need not exist, as it is their number, 21, that goes over the limit. The other
  // request names no code at all and is refused as well.
  const codes = Array.from({ length: 21 }, (_, i) => `${600519 + 7 * i}.SH`).join()
  const replies = await Promise.all(
    ['', `?ts_code=${codes}`].map((query) => ask(`${DATA_ROUTES.reference}/income${query}`)),
  )
  expect(replies.map(({ status }) => status)).toEqual([400, 400])
})

test('a research figure names its unit, scale and currency, and is that of the books', async () => {
  const { unwrap, rowsOf } = await openDatasets()
  const research = async (dataset: string, more = '') =>
    (await unwrap<ReferenceReply>(`${DATA_ROUTES.reference}/infoway_${dataset}?symbol=00700.HK&lang=en${more}`)).rows
  const [info, status] = [(await research('symbol_info'))[0]!, (await research('earning_status'))[0]!]
  const years = await research('statistics', '&period_type=fy&periods=2')
  const reports = await research('earnings', '&period_type=fq&periods=4')
  const payouts = await research('dividend_payout')
  const parts = await research('revenue', '&period_type=fy&periods=1')
  const income = await rowsOf('income', '00700.HK')

  const documented = { source: 'infoway', unitSource: 'documented', scale: 1, scaleSource: 'documented' }
  // The general information is not among these rows; it is used further down for the market value.
  for (const row of [status, ...years, ...reports, ...payouts, ...parts]) {
    expect(row).toMatchObject({ ...documented, asOf: expect.any(Number), period: expect.stringMatching(/^20\d\d/) })
    if (String(row['unit']).startsWith('currency'))
      expect(row).toMatchObject({ currency: 'HKD', currencySource: 'documented' })
  }
  const itemOf = (id: string) => years.find((row) => row['itemId'] === id)!
  const year = income.filter((row) => String(row['end_date']).startsWith('2025'))
  // The income rows are quarters, so the four of 2025 add up to the yearly item.
  expect([itemOf('net_income')['itemValue'], itemOf('total_revenue')['itemValue']]).toEqual([
    sumOf(year, 'n_income'),
    sumOf(year, 'revenue'),
  ])
  // Each of the two groupings has to account for the whole revenue by itself; together they would
  // give it twice.
  for (const group of ['revenue_by_business', 'revenue_by_region'])
    expect(
      sumOf(
        parts.filter((row) => row['itemGroup'] === group),
        'itemValue',
      ),
    ).toBe(sumOf(year, 'revenue'))
  // `currentValue` is the figure of the moment, which is why it is held against the general
  // information and not against the accounts.
  expect(itemOf('market_cap_basic')['currentValue']).toBe(info['market_cap'])
  expect(pick(reports, 'epsActual')).toEqual(pick(income.slice(0, 4), 'basic_eps'))
  expect(status['latestEpsActual']).toBe(reports[0]!['epsActual'])
})

test('what was expected of a quarter stays as it was when the result comes out', async () => {
  const { unwrap, clock } = await openDatasets(beijing('04-01 12:00'))
  const read = async (dataset: string) =>
    (await unwrap<ReferenceReply>(`${DATA_ROUTES.reference}/infoway_${dataset}?symbol=AAPL`)).rows[0]!
  // Remembers the next period and its estimate while the result is still to come.
  const before = await read('earning_status')
  clock.set({ startMs: beijing('04-30 12:00') })
  // Makes sure that a newer report has come out between the two dates; without it the test could
  // pass on a quarter that is still open.
  expect(await read('earnings')).not.toMatchObject({ period: before['latestReportedPeriod'] })
  const reports = await unwrap<ReferenceReply>(`${DATA_ROUTES.reference}/infoway_earnings?symbol=AAPL`)
  const then = reports.rows.find((row) => row['period'] === before['nextPeriod'])!
  // The estimate now stands beside the actual result, under the period that was the next one
  // before.
  expect(then['revenueEstimate']).toBe(before['nextRevenueEstimate'])
})

test('the boards that a security names can be opened, and its valuation is that of its statistics', async () => {
  const { unwrap, read } = await openDatasets()
  const sections = 'valuation,ratings,company,panorama,drivers,concepts,events'
  const path = `${DATA_ROUTES.reference}/infoway_security_intelligence?symbol=AAPL&lang=en&sections=${sections}`
  const [row] = (await unwrap<ReferenceReply>(path)).rows as unknown as [Security]
  // The comparison includes the order: symbol and errors first, then the sections as the query
  // lists them.
  expect(Object.keys(row)).toEqual(['symbol', 'errors', ...sections.split(',')])
  // Follows each industry and concept id to the members of its board, where the same security must
  // turn up.
  for (const { counter_id } of [row.panorama.belonged_industry, ...row.panorama.concepts.list]) {
    const members = await read<{ items: { symbol: string }[] }>(`${DATA_ROUTES.plateMembers}?plate=${counter_id}`)
    expect(JSON.stringify(members)).toContain('AAPL')
  }
  // Each opinion falls into one of four groups, so these must add up to the total.
  const { buy, hold, sell, no_opinion, total, target_low, target_high } = row.ratings
  expect({ opinions: buy + hold + sell + no_opinion, isLowBelowHigh: target_low < target_high }).toEqual({
    opinions: total,
    isLowBelowHigh: true,
  })
  const { rows } = await unwrap<ReferenceReply>(`${DATA_ROUTES.reference}/infoway_statistics?symbol=AAPL&periods=1`)
  const ratioOf = (id: string) => rows.find((item) => item['itemId'] === id)!['currentValue']
  // Two datasets give the valuation, and both have to show the same current ratios.
  expect(row.valuation).toMatchObject({ cur_pe: ratioOf('price_earnings'), cur_pb: ratioOf('price_book') })
})
