/*
 * Checks how codes, rows and failures of the reference datasets are turned into what the panels
 * show. Tests of board flows and details lay their own rows over the service with serveRows,
 * mostly starting from FLOWS, and follow them through the sums, rankings and joins. The rest call
 * a conversion directly with a table of cases, or read the service's own rows. Since a listed key
 * can stand for one day or for a whole dataset, a test can make some days fail and others answer.
 */
import { expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { connectDataService, within } from '#market-data/dataService.testing.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import { fetchBoardDetailSnapshot } from './boardDetail.ts'
import { fetchBoardMoneyFlow, fetchBoardMoneyFlowHistory, matchBoardTaxonomy } from './boardMoneyFlow.ts'
import { describeReferenceError } from './describeReferenceError.ts'
import { queryReferenceDataset, referenceMetaOf } from './referenceClient.ts'
import { toTsCode } from './toTsCode.ts'

/**
 * The status with which queryReferenceDataset rejects for a dataset that is not served.
 */
const UNAVAILABLE = 501

type RowsByKey = Record<string, ReferenceRow[] | typeof UNAVAILABLE>

/** It is Tuesday, 3 March. Keys are "dataset" or "dataset MMDD"; whatever is not listed goes to the real service. */
function serveRows(rowsByKey: RowsByKey) {
  const service = connectDataService()
  service.intercept(({ url }, serve) => {
    const { pathname, searchParams } = new URL(url)
    const dataset = pathname.split('/').at(-1)!
    // The key with a day goes first: 20260302 is looked up as 0302. An empty list found there is
    // kept, because only a key that is not listed falls through to the plain dataset.
    const rows = rowsByKey[`${dataset} ${searchParams.get('trade_date')?.slice(4)}`] ?? rowsByKey[dataset]
    if (rows === UNAVAILABLE) return Response.json({ success: false }, { status: UNAVAILABLE })
    return rows ? Response.json({ success: true, data: { rows } }) : serve()
  })
  return service
}

/**
 * Two days have figures, 3 March is still empty, and every other day fails through the plain keys.
 * A changes its name between the days, and C has no amount.
 */
const FLOWS: RowsByKey = {
  moneyflow_ind_ths: UNAVAILABLE,
  moneyflow_cnt_ths: UNAVAILABLE,
  'moneyflow_ind_ths 0303': [],
  'moneyflow_ind_ths 0302': [
    { ts_code: 'A', industry: 'Banks', net_amount: 2, net_buy_amount: 9, lead_stock: 'New' },
    { ts_code: 'B', industry: 'Coal', net_amount: 1 },
    { ts_code: 'C', industry: 'No figure' },
  ],
  'moneyflow_ind_ths 0227': [
    { ts_code: 'A', industry: 'Old name', net_amount: -3, lead_stock: 'Old' },
    { ts_code: 'B', net_amount: 4 },
  ],
}

// A venue prefix wins over the market, and an empty market means SZ. AL keeps its L because it is
// a product of its own, while RBL loses it and becomes the main contract. RB.DCE stays as it is,
// since DCE is not the exchange of RB.
test.each([
  ['600519', 'sse', '600519.SH'],
  ['000001', '', '000001.SZ'],
  ['EURUSD', 'FOREX', 'EURUSD.FXCM'],
  ['OKX:btcusdt', 'FX', 'okx:BTCUSDT'],
  ['brk.a.us', 'US', 'BRK.A'],
  ['rb', 'FUTURES', 'RB9999.SHF'],
  ['al', 'FUTURES', 'AL9999.SHF'],
  ['RB2405.SHFE', 'FUT', 'RB2405.SHF'],
  ['RBL.SHF', 'FUTURES', 'RB9999.SHF'],
  ['RB.DCE', 'FUTURES', 'RB.DCE'],
])('%s of %s is %s in the datasets', (code, market, tsCode) => {
  expect(toTsCode({ code, market })).toBe(tsCode)
})

test('a dataset comes with the range that it covers', async () => {
  connectDataService()
  // The filter without a value must not reach the query. 1 March 2026 is a Sunday, hence the
  // closed day first.
  const filters = { exchange: 'SSE', start_date: '20260301', end_date: '20260302', unused: undefined }
  const rows = await within(0, queryReferenceDataset('trade_cal', filters))
  expect(rows.map((row) => row['is_open'])).toEqual([0, 1])
  // The meta hangs on this very array, so a filtered or mapped copy would have none.
  expect(referenceMetaOf(rows)).toMatchObject({ coverageBegin: '20260301', coverageEnd: '20260302' })
})

test("flows are summed over trading days, and today's missing rows move the window back", async () => {
  serveRows(FLOWS)
  const flow = await within(0, fetchBoardMoneyFlow('industry', 2))
  expect(flow).toMatchObject({ tradeDate: '20260302', partial: false, aggregation: 'sum_daily_net_amount' })
  // The window is 2 March and 27 February: B has 1 + 4 = 5 and A has 2 - 3 = -1, so B leads. Name
  // and leading stock come from the newer day, and C is left out.
  expect(flow.boards).toEqual([
    { code: 'B', name: 'Coal', netAmount: 5 },
    { code: 'A', name: 'Banks', netAmount: -1, leadStock: 'New' },
  ])
  // Over the single day A leads with 2 against 1, and its net buy amount is there.
  expect((await within(0, fetchBoardMoneyFlow('industry', 1))).boards[0]).toMatchObject({ code: 'A', netBuyAmount: 9 })
})

test('days that fail make a history partial, and a read without any day fails', async () => {
  serveRows(FLOWS)
  // Four days are wanted and two can be read. Columns run from old to new, each with its single
  // best board: B with 4, then A with 2.
  expect(await within(0, fetchBoardMoneyFlowHistory('industry', 4, 1))).toMatchObject({
    partial: true,
    dataDays: 2,
    columns: [
      { tradeDate: '20260227', boards: [{ code: 'B', rank: 1 }] },
      { tradeDate: '20260302', boards: [{ code: 'A', rank: 1 }] },
    ],
  })
  await expect(within(0, fetchBoardMoneyFlow('concept', 2))).rejects.toMatchObject({ status: UNAVAILABLE })
})

test('a detail joins what there is about its members, and reads each day once, unless that failed', async () => {
  // The listed moneyflow fails on every day, while daily is not listed and comes from the service.
  const service = serveRows({
    ...FLOWS,
    moneyflow: UNAVAILABLE,
    ths_member: [{ ts_code: 'A', con_code: '600519.SH', con_name: 'One' }, { con_code: 'GONE.SH' }],
    top_inst: [{ ts_code: '600519.SH' }],
    hm_detail: ['', 'First', 'Second'].map((name) => ({ ts_code: '600519.SH', hm_name: name })),
  })
  const read = () => within(0, fetchBoardDetailSnapshot({ kind: 'industry', id: 'A', window: 1 }))
  const countReads = (dataset: string) => service.requestsTo(`${DATA_ROUTES.reference}/${dataset}`).length
  await read()
  // Counted after the first read, since one read may ask more than once. The second must add to
  // it, whereas daily stays at one.
  const failed = countReads('moneyflow')
  // The blank trader name is skipped for the first real one. A member without a name shows its
  // code, and one without a quote stays in the list with null.
  expect(await read()).toMatchObject({
    name: 'Banks',
    members: [
      { name: 'One', close: expect.any(Number) as number, mainNetAmount: null, institution: true, hmName: 'First' },
      { name: 'GONE.SH', close: null },
    ],
    meta: { totalMembers: 2, quoteCovered: 1, flowCovered: 0, seatCovered: 1 },
  })
  expect(countReads('daily')).toBe(1)
  expect(countReads('moneyflow')).toBeGreaterThan(failed)
})

test('a member has each of its figures under its own name, and whoever traded it', async () => {
  const share = { ts_code: '600519.SH' }
  serveRows({
    ...FLOWS,
    ths_member: [{ con_code: '600519.SH', con_name: 'One' }],
    daily: [{ ...share, close: 12, pct_chg: 9.9 }],
    moneyflow: [
      { ...share, net_mf_amount: 9, buy_elg_amount: 5, sell_elg_amount: 705, buy_lg_amount: 1, sell_lg_amount: 1 },
    ],
    limit_list_d: [{ ...share, limit: 'u', limit_times: 3, first_time: '93500', fd_amount: 8e7, open_times: 2 }],
    hsgt_top10: [share],
    top_inst: [],
    hm_detail: [{ ...share, hm_name: 'First' }],
  })
  const { members, meta } = await within(0, fetchBoardDetailSnapshot({ kind: 'industry', id: 'A', window: 1 }))
  // The main amount is (5 - 705) + (1 - 1) = -700, from the two larger order sizes and not from
  // the 9 of net_mf_amount. The limit is put in upper case.
  expect(members).toEqual([
    {
      tsCode: '600519.SH',
      name: 'One',
      close: 12,
      pctChg: 9.9,
      mainNetAmount: -700,
      limit: 'U',
      limitTimes: 3,
      firstTime: '93500',
      fdAmount: 8e7,
      openTimes: 2,
      northTop10: true,
      hmName: 'First',
    },
  ])
  // With top_inst empty, the seat is covered by hm_detail alone.
  expect(meta).toMatchObject({ quoteCovered: 1, flowCovered: 1, limitCovered: 1, seatCovered: 1 })
})

// A known code decides at once. Otherwise the name without its ending is searched, and finds the
// concept here although an industry bears the same name. With no match, the trimmed code is kept
// as the id.
test.each([
  [
    { code: 'I1', name: '白酒' },
    { kind: 'industry', id: 'I1', matched: true },
  ],
  [
    { code: 'X', name: '白酒板块' },
    { kind: 'concept', id: 'C1', matched: true, searchText: '白酒' },
  ],
  [{ code: ' X ' }, { kind: 'concept', id: 'X', matched: false, searchText: 'X' }],
])('the board %o is matched by code, then by name', (board, match) => {
  expect(matchBoardTaxonomy(board, [{ code: 'C1', name: '白酒概念' }], [{ code: 'I1', name: '白酒' }])).toMatchObject(
    match,
  )
})

// The 429 is found in the cause of a plain error, and a refused sign-in offers no retry.
test.each([
  [
    new Error('cooling', { cause: new HttpError('Slow down', { status: 429 }) }),
    { title: 'The service is busy', action: 'retry' },
  ],
  [new HttpError('Request timed out', { status: 408, isNetworkError: true }), { type: 'network', action: 'retry' }],
  [new HttpError('Sign in first', { status: 401 }), { type: 'permission', action: undefined }],
  ['Not served', { type: 'unavailable', message: 'Not served', action: 'retry' }],
])('the failure %s is described for a panel', async (failure, view) => {
  // The titles are translated, so the language is fixed before they are compared.
  await speak('en')
  // The leading undefined supplies the key when the description has no action, as the comparison
  // expects it to exist.
  expect({ action: undefined, ...describeReferenceError(failure) }).toMatchObject(view)
})
