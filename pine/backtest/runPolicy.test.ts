/*
 * Checks how an instrument becomes a trade rule, and then how that rule, the user's settings and a
 * script's declaration merge into the two configs of a run. The rule of one stock, resolved once,
 * feeds the merging test.
 */
import { expect, test } from 'vitest'
import { resolveStrategyRunPolicy } from './runPolicy.ts'
import { resolveTradeRule, type TradedInstrument } from './tradeRule.ts'

const STOCK: TradedInstrument = {
  code: '600519.SH',
  market: 'SH',
  type: 'stock',
  tickSize: 0.01,
  lotSize: 100,
}
const marketRule = resolveTradeRule(STOCK)

// Each row changes fields of `STOCK`. CL, a future outside the market FUTURES, looks up no
// product, so its point value falls back to 1 and is flagged.
test.each<[Partial<TradedInstrument>, object]>([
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
  expect(resolveTradeRule({ ...STOCK, ...instrument })).toMatchObject(rule)
})

test('the script governs a run, except where the user has set a field', () => {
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
  // The capital of 5 is not listed as explicit, so it stays out here, and the lot size of 0
  // becomes 1.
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
  expect(projectionConfig).toMatchObject({
    commission: 0.002,
    commissionType: 'percent',
    initialCapital: 7000,
    positionSizePct: 0.1,
    allowShort: false,
  })
})
