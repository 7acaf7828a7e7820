/*
 * Checks how an instrument's market is recognised, by the suffix of its code or by market and
 * type, and what becomes of a request for bars that it lacks.
 */
import { expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { marketProfileForSymbol } from '#packages/core/markets/tradingProfiles.ts'
import { adjustBacktestRequestForMarket, marketRuleLabel, type BacktestInstrument } from './marketRules.ts'

test('a suffix names the market', () => {
  // A missing code counts as an A-share, and the suffix may be in lower case.
  const codes = [undefined, '600519.SH', '0700.hk', 'AAPL.OQ', 'EURUSD.FXCM', 'IF9999.CFX']
  expect(codes.map((code) => marketProfileForSymbol(code).id)).toEqual([
    'a-share',
    'a-share',
    'hk',
    'us',
    'forex',
    'cn-futures',
  ])
})

// On `FX` the type decides the label, so a stock there is told as a US stock.
test.each([
  ['SZ', 'stock', 'A-shares'],
  ['HK', 'stock', 'HK stocks'],
  ['US', 'stock', 'US stocks'],
  ['FUTURES', 'futures', 'Futures'],
  ['FX', 'crypto', 'Crypto'],
  ['FX', 'stock', 'US stocks'],
  ['FX', 'commodity', 'Commodities'],
  ['FX', 'forex', 'Forex'],
])('on the market %s a %s is told as %s', async (market, type, label) => {
  await speak('en')
  expect(marketRuleLabel(market, type)).toBe(label)
})

test('a timeframe that the instrument lacks gives way, and the user is told', async () => {
  await speak('en')
  const symbol: BacktestInstrument = {
    code: '600519.SH',
    name: '',
    market: 'SH',
    type: 'stock',
    supportedIntervals: ['1d', '1w'],
  }
  // The first supported timeframe at least as long as 5m is 1d. The lack of 1h bars brings the tip
  // about intraday bars.
  const adjusted = adjustBacktestRequestForMarket({
    symbol,
    timeframe: '5m',
    tradeDirection: 'both',
    backtestConfig: {},
  })
  expect(adjusted).toMatchObject({ timeframe: '1d', adjustments: ['A-shares: 5m is not available, so 1d was used.'] })
  expect(adjusted.rules.ruleTips).toContain('This instrument has no intraday bars.')
})
