/*
 * Checks the trade rules of several instruments, and how user, script and market rule share the
 * say over a run's settings. The instruments are variations of one A-share stock, whose own rule
 * also feeds the policy test.
 */
import { expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { marketProfileForSymbol } from '#packages/core/markets/tradingProfiles.ts'
import { adjustBacktestRequestForMarket, resolveMarketBacktestRule, type BacktestInstrument } from './marketRules.ts'
import { resolveStrategyRunPolicy } from './runPolicy.ts'

const STOCK: BacktestInstrument = {
  code: '600519.SH',
  name: '',
  market: 'SH',
  type: 'stock',
  tickSize: 0.01,
  lotSize: 100,
}
const marketRule = resolveMarketBacktestRule(STOCK)

// Each row gives the fields that differ from `STOCK` and the part of the rule to expect. A
// contract whose multiplier is not known counts with 1 and is flagged as missing.
test.each<[Partial<BacktestInstrument>, object]>([
  [{}, { pointValue: 1, pointValueMissing: false, qtyStep: 0 }],
  [
    { code: 'RB9999.SHF', market: 'FUTURES', type: 'futures' },
    { pointValue: 10, pointValueMissing: false },
  ],
  [
    { code: 'CL', market: 'FX', type: 'futures' },
    { pointValue: 1, pointValueMissing: true },
  ],
  [{ code: 'BTC/USDT', market: 'FX', type: 'crypto', lotSize: undefined }, { qtyStep: 0.00001 }],
])('the rule of %o', (instrument, rule) => {
  // An explicit `lotSize: undefined` overrides the stock's 100 in this spread, where leaving the
  // field out would keep it.
  expect(resolveMarketBacktestRule({ ...STOCK, ...instrument })).toMatchObject(rule)
})

test('a suffix names the market', () => {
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

test('the script governs a run, except where the user has set a field', () => {
  // Only `commission` is listed as set by the user, so its 0.002 beats the script's 3 and is read
  // as a percentage type, not as cash per order. The capital of 5 is not listed and gives way to
  // the script's 7000.
  const { strategyConfig, projectionConfig } = resolveStrategyRunPolicy({
    backtestConfig: { commission: 0.002, initialCapital: 5, lotSize: 0 },
    explicitFields: ['commission'],
    marketRule,
    tradeDirection: 'long_only',
    scriptMeta: {
      commission: 3,
      commissionType: 'cash_per_order',
      initialCapital: 7000,
      defaultQtyType: 'percent_of_equity',
      defaultQtyValue: 10,
    },
  })
  // The lot size of 0 comes out as 1.
  expect(strategyConfig).toEqual({
    commission: 0.002,
    commissionType: 'percent',
    pointValue: 1,
    lotSize: 1,
    tickSize: 0.01,
    marketSimMode: 'off',
    allowedEntryDirection: 'long_only',
    liquidateAtEnd: true,
  })
  // The script's 10 percent of equity becomes the fraction 0.1, and `long_only` turns short trades
  // off.
  expect(projectionConfig).toMatchObject({
    commission: 0.002,
    commissionType: 'percent',
    initialCapital: 7000,
    positionSizePct: 0.1,
    allowShort: false,
  })
})

test('a timeframe that the instrument lacks gives way, and the user is told', async () => {
  await speak('en')
  // Daily and weekly bars only, so 5m has to give way to 1d.
  const symbol = { ...STOCK, supportedIntervals: ['1d', '1w'] }
  const adjusted = adjustBacktestRequestForMarket({
    symbol,
    timeframe: '5m',
    tradeDirection: 'both',
    backtestConfig: {},
  })
  expect(adjusted).toMatchObject({ timeframe: '1d', adjustments: ['A-shares: 5m is not available, so 1d was used.'] })
  expect(adjusted.rules.ruleTips).toContain('This instrument has no intraday bars.')
})
