/*
 * Tests the batch query for resonance tags, the ranking built on it, the reading of one result,
 * and the check that lets the chart's vote stand in for the service's. The first two tests
 * intercept a simulated data service and run the real client against it. The last two call pure
 * functions with tables of cases, where each case alters a passing or known input.
 */
import { expect, test } from 'vitest'
import { connectDataService, listedStocks, within } from '#market-data/dataService.testing.ts'
import { EMPTY_RESONANCE_SNAPSHOT } from '#packages/core/analysis/resonance.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { fetchRank, queryResonanceBatch, readResonanceResult } from './queryResonanceBatch.ts'
import { chartResonanceTagFor } from './useWatchlistResonance.ts'

const shares = (count: number) =>
  listedStocks()
    .filter(({ market, type }) => market === 'SH' && type === 'stock')
    .slice(0, count)
    .map((stock) => ({ ...stock, key: stock.code }))

test('a failing batch costs only its own items, and the rest are ranked', async () => {
  // The interceptor counts requests across the whole test, so the order of the calls below
  // matters. Odd requests get status 400 and even ones are served: of 104 shares, the batch of 100
  // fails and the batch of 4 succeeds.
  const service = connectDataService()
  service.intercept((_, serve) =>
    service.requestsTo(DATA_ROUTES.resonance).length % 2 ? new Response('{}', { status: 400 }) : serve(),
  )
  const { results, errors } = await within(0, queryResonanceBatch(shares(104)))
  expect({ tags: Object.keys(results).length, errors: Object.values(errors) }).toEqual({
    tags: 4,
    errors: Array(100).fill('network_error'),
  })

  // The ranking sends requests three and four, so the same 4 shares survive and the earlier
  // results can serve as the expected order.
  const netVotes = (await within(0, fetchRank(shares(104), { limit: 3 }))).items.map((item) => item.netVotes)
  expect(netVotes).toEqual(
    Object.values(results)
      .map((tag) => tag.longVotes - tag.shortVotes)
      .sort((a, b) => b - a)
      .slice(0, 3),
  )
  // The fifth request is the only batch of its query. With no other batch to give a result, the
  // query rejects instead of reporting errors by item.
  await expect(within(0, queryResonanceBatch(shares(1)))).rejects.toMatchObject({ status: 400 })
})

test('a service without resonance is asked only once', async () => {
  const service = connectDataService()
  service.intercept(() => new Response('{}', { status: 501 }))
  await within(0, queryResonanceBatch(shares(1)))
  // The 501 of the first call is remembered: the second resolves with an error for its item and
  // sends nothing.
  const { errors } = await within(0, queryResonanceBatch(shares(1)))
  expect({ errors, requests: service.requestsTo('/').length }).toEqual({
    errors: { 600519: 'service_disabled' },
    requests: 1,
  })
})

test.each([
  [{ '1d': { unsupported: true } }, { error: 'unsupported' }],
  [{ '1d': { error: 'insufficient_history' }, '1w': { unsupported: true } }, { error: 'insufficient_history' }],
  [{ '1d': { indicatorCounts: { bullish: 3, bearish: 0, neutral: 1 } } }, { state: 'bull', longVotes: 3 }],
  [
    { '1d': { error: 'not_found' }, '1w': {} },
    { state: 'bear', longVotes: 0, shortVotes: 1 },
  ],
])('the timeframes %j read as %j', (timeframes, reading) => {
  // The outer counts and verdict are the same in each case. They lose to the daily counts in the
  // third case, and decide the fourth, where the daily entry has an error and the weekly one is
  // empty.
  expect(readResonanceResult({ timeframes, counts: { bearish: 1 }, verdict: 'bearish-strong' })).toMatchObject(reading)
})

test.each([
  [{}, true],
  [{ timeframe: '1h' }, false],
  [{ productIdentityKey: 'instrument:other' }, false],
  [{ dataEnd: 4 }, false],
  [{ threshold: 0.6 }, false],
  [{ neutralVotes: 2 }, false],
  [{ adjustment: 'raw' }, false],
])("the chart's vote with %j counts: %s", (change, counts) => {
  const [stock, key] = [
    { code: '600519', name: '', market: 'SH', type: 'stock', instrumentId: 'cn.stock.sse.600519' } as const,
    'instrument:cn.stock.sse.600519',
  ]
  // The adjustment belongs to the chart's series, while the other changes go into the snapshot.
  const { adjustment: requestedAdjustment = 'qfq', ...changed } = change as { adjustment?: 'qfq' | 'raw' }
  const series = {
    seriesSymbolKey: key,
    timeframe: '1d',
    seriesTimeframe: '1d',
    marketAuthority: { requestedAdjustment },
  }
  const chart = { ...series, candleCount: 900, lastCandleTime: 5 }
  // The votes add up to the three enabled indicators, so raising the neutral votes to 2 breaks the
  // sum.
  const vote = { longVotes: 2, neutralVotes: 1, totalEnabledIndicators: 3, threshold: 0.7 }
  const snapshot = {
    ...EMPTY_RESONANCE_SNAPSHOT,
    ...vote,
    productIdentityKey: key,
    timeframe: '1d',
    dataEnd: 5,
    sampleSize: 300,
    ...changed,
  }
  expect(chartResonanceTagFor(stock, chart, snapshot, 0.7, 3) !== undefined).toBe(counts)
})
