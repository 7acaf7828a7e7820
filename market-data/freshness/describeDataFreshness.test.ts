/*
 * Checks the freshness tag for combinations of instrument, timeframe, state and source, and then
 * the class of quote source. Each tag is flattened to one string, "level text: detail", so that a
 * row of the table states the whole result.
 */
import { expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { classifyQuoteSource, describeDataFreshness } from './describeDataFreshness.ts'

const SHARE: StockInfo = { code: '600519', name: '', market: 'SH', type: 'stock' }
const KOREAN: StockInfo = { code: '005930', name: '', market: 'KR', type: 'stock' }
/**
 * Same market as SHARE, so only the status can take its realtime tag away.
 */
const UNSUPPORTED: StockInfo = { ...SHARE, availabilityStatus: 'unsupported' }

test.each([
  [SHARE, '1m', 'fresh', 'network', 'realtime Live: Live market data'],
  [SHARE, '1m', 'stale', 'network', 'delayed Live: Earlier bars are being brought up to date'],
  [SHARE, '1d', 'fresh', 'network', null],
  [SHARE, '1d', 'fresh', 'indexeddb', 'cache Cached: Bars saved on this device'],
  [SHARE, '1d', 'refreshing', 'indexeddb', 'updating Updating…'],
  [KOREAN, '5m', 'fresh', 'network', 'delayed Delayed: Minute bars may lag the market'],
  [UNSUPPORTED, '5m', 'stale', 'network', 'cache Delayed: Cached minute bars'],
] as const)('case %#: %j on %s, %s from %s', async (symbol, timeframe, state, source, expected) => {
  // The tag's texts are translated when it is built, so the language must be set first.
  await speak('en')
  const tag = describeDataFreshness(symbol, timeframe, { state, source })
  // A null tag stays null, and a missing detail leaves no trailing colon.
  expect(tag && `${tag.level} ${[tag.text, tag.detail ?? []].flat().join(': ')}`).toBe(expected)
})

test('only the quotes of overseas sources are polled', () => {
  expect([SHARE, KOREAN, UNSUPPORTED, null].map(classifyQuoteSource)).toEqual(['baseline', 'poll', 'none', 'none'])
})
