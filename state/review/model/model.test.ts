/*
 * Checks the review's helpers at their edges: how figures are written, how symbols and items get a
 * market, how failures are sorted, and what a question about a trade carries. Several cases map a
 * list through one helper and compare the whole result, so the order within the lists matters. The
 * first case sets the language that its amounts are written in.
 */
import { expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import {
  formatMoneyflowBadge,
  formatSignedPercent,
  isAShareStock,
  pickQuoteValue,
  reviewMarketOfSymbol,
  watchItemToInstrument,
} from './model.ts'
import { buildReviewTradeAskContext } from './reviewData.ts'
import { aiCanvasErrorKey, isRetryableReviewError, parseReviewApiError } from './reviewErrors.ts'

/**
 * Stands in for the translator: the last part of the key, then the values in the order in which
 * the caller's object lists them.
 */
const tell = (key: string, values: object = {}) => [key.split('.').at(-1), ...Object.values(values)].join(' ')

test('figures are written with their sign, and a missing one as such', async () => {
  await speak('zh-CN')
  expect([0, -0.004, 1.234, null].map(formatSignedPercent)).toEqual(['+0.00%', '−0.00%', '+1.23%', '--'])
  // An empty sign still takes its place in the join, hence the two spaces before the 0.
  expect([9999.6, -15_000, 0].map((value) => formatMoneyflowBadge(value, tell))).toEqual([
    'moneyflow + 9999.60万',
    'moneyflow − 1.50亿',
    'moneyflow  0',
  ])
  expect(pickQuoteValue(true, undefined, 5)).toBeNull()
})

test('review items become instruments of their market', () => {
  const item = { symbol: '600519', name: '', market: 'SH' }
  expect(watchItemToInstrument(item)).toMatchObject({ code: '600519.SH', name: '600519', market: 'SH', type: 'stock' })
  expect(['00700.HK', '000001.sz', 'AAPL'].map(reviewMarketOfSymbol)).toEqual(['SH', 'SZ', 'SH'])
  const fund = { code: '510300.SH', market: 'SH', type: 'etf' }
  expect([{ code: '600519.SH' }, fund, null].map(isAShareStock)).toEqual([true, false, false])
})

test('a failure tells whether a retry may help, and which run is in the way', () => {
  const inProgress = 'REVIEW_WORKFLOW_RUN_IN_PROGRESS'
  const failure = (code: string, status = 409) =>
    parseReviewApiError(new HttpError('no', { status, code, body: { error: { details: { runId: 'r' } } } }))
  expect([failure(inProgress).runId, failure('OTHER').runId]).toEqual(['r', null])
  expect([0, 408, 429, 503, 400, 401, 404, 409].map((status) => isRetryableReviewError({ status }))).toEqual(
    Array.from({ length: 8 }, (_, index) => index < 4),
  )
  expect(isRetryableReviewError(parseReviewApiError(undefined))).toBe(true)
  // An object literal inherits `constructor`, so a plain lookup would find a function here and
  // miss the generic text.
  expect([aiCanvasErrorKey('constructor'), aiCanvasErrorKey(inProgress)]).toEqual([
    'aiCanvasShared.error.generic',
    'aiCanvasShared.error.inProgress',
  ])
})

test('a question about a trade tells its first fills, in the time of their market', () => {
  const holding = { id: 'h', symbol: ' AAPL ', market: 'US', type: 'stock' }
  const buy = { date: '2026-03-02', time: '25:75', price: 1.23456789 }
  // Ten buys: the first has no real date and is dropped, the next has an impossible time, and
  // eight have none. Nine can be placed, and six of them are kept.
  const buys = [{ ...buy, date: 'soon' }, buy, ...Array.from({ length: 8 }, () => ({ ...buy, time: undefined }))]
  const context = buildReviewTradeAskContext({ date: '20260302', holding, buys, sells: [] })
  expect(context).toMatchObject({ date: '2026-03-02', trade: { symbol: { code: 'AAPL', market: 'US' }, sells: [] } })
  expect(context!.trade!.buys).toHaveLength(6)
  expect(context!.trade!.buys[0]).toEqual({ timeMs: Date.parse('2026-03-02T23:59:00-05:00'), price: 1.234568 })
  expect(buildReviewTradeAskContext({ date: '2026-03-02', holding: { symbol: ' ' }, buys, sells: [] })).toBeNull()
})
