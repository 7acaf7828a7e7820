/*
 * Exercises the data service through requests, with a new service for each case. A table first
 * pins the status and error code of many routes, by who asks and what is wrong with the request.
 * The other tests cover the body limit, the headers that a page in a browser depends on, the
 * agreement of quotes with daily bars, and the completeness of the mainland's snapshot. Times are
 * given in Beijing time, and the service's clock is set to them, so results don't depend on when
 * the tests run.
 */
import { expect, test } from 'vitest'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import type { MarketQuoteSnapshot, QuoteSnapshotResponseV3 } from '#packages/core/wire/quotes.ts'
import { beijing, FUTURE, PAGE_ORIGIN, SHARE, startDataService, type Asking } from './dataService.testing.ts'

/**
 * Ends in an open `interval=`, so a case appends the interval and, if needed, more parameters, as
 * in `1d&limit=0`.
 */
const BARS = `/v5/k/bars?instrument_id=${SHARE}&interval=`
/**
 * A null token asks without an account. Cases that leave the token out, such as `{}`, get past the
 * login and so reach the checks behind it.
 */
const NOBODY = { token: null }
const LOGIN = 'data_kline_login_required'

// Each row holds path, request, status and, for failures, the error code. An expired token does no
// harm on the open catalogue, but is refused for daily bars, which a visitor without a token may
// read. "constructor" and "__proto__" are names that plain JavaScript objects inherit: a careless
// lookup by key would find something there instead of answering 400 or 404. The 30th of February
// has the form of a date, but doesn't exist.
test.each<[string, Asking, number, string?]>([
  ['/readyz', NOBODY, 200],
  ['/v5/k/capabilities', NOBODY, 200],
  ['/v5/k/instruments', { token: 'expired' }, 200],
  [`${BARS}1d`, NOBODY, 200],
  [`${BARS}1w`, NOBODY, 200],
  [`${BARS}5m`, NOBODY, 401, LOGIN],
  [`${BARS}1mo`, NOBODY, 401, LOGIN],
  [`${BARS}1d`, { token: 'expired' }, 401, 'invalid_token'],
  ['/v5/k/quotes', { ...NOBODY, body: {} }, 401, LOGIN],
  ['/v5/k/quotes:snapshot?market=CN', NOBODY, 401, LOGIN],
  ['/v5/k/reference/trade_cal', NOBODY, 401, LOGIN],
  ['/v5/realtime/sse', NOBODY, 401, LOGIN],
  ['/v5/realtime/sse/subscribe', { ...NOBODY, body: {} }, 401, LOGIN],
  ['/faults', { ...NOBODY, body: {} }, 401, LOGIN],
  [`${BARS}7m`, {}, 400, 'unsupported_timeframe'],
  [`${BARS}constructor`, {}, 400, 'unsupported_timeframe'],
  [`${BARS}1d&limit=5001`, {}, 400, 'invalid_request'],
  [`${BARS}1d&limit=0`, {}, 400, 'invalid_request'],
  [`${BARS}1d&before_ms=soon`, {}, 400, 'invalid_request'],
  [`${BARS}1m&before_ms=0`, {}, 200],
  ['/v5/k/bars?instrument_id=cn.stock.sse.1&interval=1d', {}, 404, 'not_found'],
  ['/v5/k/instruments/__proto__', {}, 404, 'not_found'],
  ['/v5/k/quotes', { body: '{"instrumentIds":' }, 400, 'invalid_request'],
  ['/v5/k/quotes', { body: { instrumentIds: [1] } }, 400, 'invalid_request'],
  ['/v5/k/quotes:snapshot?market=US', {}, 400, 'invalid_request'],
  ['/v5/k/quotes:other', {}, 404, 'not_found'],
  ['/v5/k/plate-heatmap', {}, 501, 'not_implemented'],
  ['/v5/k/market-overview?market=SG', {}, 400, 'invalid_request'],
  ['/v5/k/market-rank-categories?market=JP', {}, 400, 'invalid_request'],
  ['/v5/k/market-rank?market=CN&key=industries', {}, 400, 'invalid_request'],
  ['/v5/k/plate-members?plate=881199.TI', {}, 404, 'not_found'],
  ['/v5/k/daily-closes', { body: { tradeDate: '2026-02-30', instrumentIds: [] } }, 400, 'invalid_request'],
  ['/v5/k/dragon/board?kind=weekly', {}, 400, 'invalid_request'],
  ['/v5/k/dragon/board?kind=branch&range=10950', {}, 400, 'invalid_request'],
  ['/v5/k/dragon/history?type=stock&id=AAPL', {}, 404, 'not_found'],
  ['/v5/k/dragon/entry?id=20260302.AAPL', {}, 404, 'not_found'],
  ['/v5/k/reference/dividend', {}, 400, 'invalid_request'],
  ['/v5/k/reference/constructor', {}, 404, 'not_found'],
  ['/v5/k/reference/daily?trade_date=20260230', {}, 400, 'invalid_request'],
  ['/v5/k/reference/daily?start_date=20100101', {}, 400, 'invalid_request'],
  ['/faults', { body: { add: [{ kind: 'route', path: '/readyz', status: 204 }] } }, 400, 'invalid_request'],
])('%s with %j answers %i', async (path, asking, status, code) => {
  const response = await (await startDataService()).ask(path, asking)
  const { error } = (await response.json()) as { error?: unknown }
  // Rows without a code expect `undefined` here, so a successful reply must not carry an `error`.
  // Of the message only its type is checked, which leaves the wording free to change.
  expect([response.status, error]).toEqual([status, code && { code, message: expect.any(String) }])
})

test('a body without end is refused', async () => {
  const { ask } = await startDataService()
  // The text alone fills the limit of 2 ** 20 bytes, so the JSON around it takes the body over.
  expect((await ask(DATA_ROUTES.resolve, { body: { lookups: ['x'.repeat(2 ** 20)] } })).status).toBe(413)
})

test('the page may send its headers and read the replies’, also those of a failure that a test asked for', async () => {
  const { ask, clock } = await startDataService()
  const headers = { Origin: PAGE_ORIGIN }
  // Browsers send a preflight without credentials, so it has to succeed for nobody.
  const preflight = await ask(DATA_ROUTES.subscribe, { ...NOBODY, method: 'OPTIONS', headers })
  // Header names are compared in lower case because their case has no meaning. More headers than
  // these may be allowed.
  expect(preflight.headers.get('Access-Control-Allow-Headers')!.toLowerCase().split(',')).toEqual(
    expect.arrayContaining([
      'authorization',
      'content-type',
      'if-none-match',
      'x-request-id',
      'x-kestrune-realtime-cohort',
    ]),
  )

  // With `times: 1` the fault is used up by the first request for bars, which is why the last
  // request of this test expects 200 again.
  const fault = { kind: 'route', path: DATA_ROUTES.bars, status: 429, retryAfterSeconds: 2, delayMs: 1, times: 1 }
  await ask('/faults', { body: { add: [fault], clock: { startMs: beijing('03-04 10:00') } } })
  expect(clock.now()).toBe(beijing('03-04 10:00'))
  const refused = await ask(`${BARS}1d`, { headers })
  expect([refused.status, await refused.json()]).toMatchObject([429, { error: { code: 'rate_limited' } }])
  // A page can't read a reply that lacks these headers, so even an injected 429 needs them.
  // Otherwise its script would see a network error and no `Retry-After`.
  expect(Object.fromEntries(refused.headers)).toMatchObject({
    'retry-after': '2',
    'access-control-allow-origin': PAGE_ORIGIN,
    'access-control-expose-headers': 'ETag,Retry-After,X-Data-Stale,X-Data-Fetched-At',
  })
  expect((await ask(`${BARS}1d`)).status).toBe(200)
})

test('quotes have exactly the keys that clients allow, and agree with the day’s bar', async () => {
  const { read, bars, clock } = await startDataService()
  const expected = await Promise.all(
    [SHARE, 'cn.stock.hkex.00700', FUTURE].map(async (instrumentId) => {
      // Two daily bars, the older one first: the quote takes its previous close and settlement
      // from the first and the rest from the second.
      const [before, today] = (await bars(instrumentId, '1d', { limit: 2 })).bars
      const { open, high, low, close, volume, turnover, open_interest, updated_at } = today!
      return {
        instrumentId,
        state: 'ready',
        asOfMs: updated_at,
        last: close,
        open,
        high,
        low,
        volume,
        turnover,
        previousClose: before!.close,
        revision: expect.toSatisfy(Number.isSafeInteger),
        ...(instrumentId === FUTURE && { previousSettlement: before!.settle, openInterest: open_interest }),
      }
    }),
  )
  // The unknown identifier makes four requested and three returned. It has to be listed as
  // rejected without failing the others.
  const instrumentIds = [...expected.map(({ instrumentId }) => instrumentId), 'nothing']
  // The strict comparison also fails on a key whose value is `undefined`, so a share's quote may
  // not even mention `previousSettlement` or `openInterest`. Only the future has them.
  expect(await read<QuoteSnapshotResponseV3>(DATA_ROUTES.quotes, { body: { instrumentIds } })).toStrictEqual({
    schemaVersion: 1,
    apiVersion: 'v3',
    state: 'ready',
    readiness: 'ready',
    asOfMs: clock.now(),
    requestedCount: 4,
    returnedCount: 3,
    quotes: expected,
    rejectedInstrumentIds: ['nothing'],
  })
})

// The times lie before the market opens, between the opening auction and continuous trading, and
// in the afternoon session.
test.each(['03-10 08:00', '03-10 09:26', '03-10 14:00'])(
  'the mainland’s snapshot is complete at %s on the day of a listing',
  async (time) => {
    const { read } = await startDataService(beijing(time))
    const { quotes, ...counts } = await read<MarketQuoteSnapshot>(`${DATA_ROUTES.marketQuotes}?market=CN`)
    // Counts the quotes that are ready and have both prices. The reply's three totals must equal
    // this number, not just the length of the list.
    const count = quotes.filter(
      ({ state, last, previousClose }) => state === 'ready' && last! > 0 && previousClose! > 0,
    ).length
    expect(counts).toMatchObject({ universeCount: count, updatedCount: count, quoteCount: count })
    // A suspended share still belongs to the snapshot, while a delisted one has left it.
    const has = (id: string) => quotes.some(({ instrumentId }) => instrumentId === id)
    expect({ suspended: has('cn.stock.sse.600666'), delisted: has('cn.stock.szse.000155') }).toEqual({
      suspended: true,
      delisted: false,
    })
  },
)
