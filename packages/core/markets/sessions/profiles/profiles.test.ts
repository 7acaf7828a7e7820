/*
 * Pins down which session profile an instrument resolves to and which instruments count as
 * currencies or commodities. The first test ties the shared samples to the profile table, the
 * second walks through the resolver's precedence with one instrument per row, and the last checks
 * the yes-or-no classification from both sides.
 */
import { expect, test } from 'vitest'
import type { SessionInstrument, SessionProfileId } from '#packages/core/markets/sessions/SessionProfile.ts'
import { SAMPLES } from '#packages/core/markets/sessions/sessions.testing.ts'
import { isFxOrCommodityInstrument } from './getSessionProfile.ts'
import { resolveSessionProfile } from './resolveSessionProfile.ts'
import { SESSION_PROFILE_TABLE } from './sessionProfileTable.ts'

// Comparing sets in both directions makes this fail when a profile is added to the table without a
// sample that reaches it.
test('the samples reach every profile', () => {
  expect(new Set(Object.values(SAMPLES).map((sample) => resolveSessionProfile(sample)))).toEqual(
    new Set(Object.keys(SESSION_PROFILE_TABLE)),
  )
})

// Many rows form pairs that differ in one fact. HG1 loses its month rank and becomes HG, hence CME
// metals, but the slash in HG1/USD makes it spot. ES in market US is a share until its type says
// futures. The name "hk-stock" is not one a catalogue may give, so it is ignored and market US
// decides, whereas " CME-Grains " is trimmed, lower-cased and outranks market SH.
test.each<[SessionInstrument, SessionProfileId]>([
  [{ sessionProfile: ' CME-Grains ', market: 'SH' }, 'cme-grains'],
  [{ sessionProfile: 'hk-stock', market: 'US' }, 'us-stock-rth'],
  [{ kind: 'equity-perp', symbol: 'AAPL', market: 'US' }, 'crypto-24x7'],
  [{ kind: 'etf', symbol: 'SPY' }, 'us-stock-rth'],
  [{ kind: 'etf', type: 'etf', symbol: '510300.SH', market: 'SH' }, 'cn-stock'],
  [{ kind: 'etf', type: 'etf', symbol: '02800.HK', market: 'HK' }, 'hk-stock'],
  [{ kind: 'otc-spot', category: 'energy' }, 'intl-energy-spot'],
  [{ kind: 'futures', category: 'COMMODITIES', market: 'FX' }, 'cme-grains'],
  [{ kind: 'futures', symbol: 'IM2612.CFX', market: 'FUT' }, 'cn-futures-cffex'],
  [{ symbol: 'CVX', market: 'US', type: 'stock' }, 'us-stock-rth'],
  [{ symbol: 'ES', market: 'US' }, 'us-stock-rth'],
  [{ symbol: 'ES', market: 'US', type: 'futures' }, 'cme-index'],
  [{ symbol: 'CVX/USDT', market: 'FX' }, 'crypto-24x7'],
  [{ symbol: 'SC', market: 'FUTURES' }, 'cn-futures-commodity'],
  [{ symbol: 'NYAUTN06.SGE', market: 'FUTURES' }, 'cn-futures-sge'],
  [{ code: 'ethusdt', market: 'FX' }, 'crypto-24x7'],
  [{ symbol: 'HG1', market: 'FX' }, 'cme-metals'],
  [{ symbol: 'HG1/USD', market: 'FX', type: 'forex' }, 'intl-metals-spot'],
  [{ symbol: 'binance:ETHUSD', market: 'FX', type: 'stock' }, 'crypto-24x7'],
  [{ symbol: 'BTC-USD', market: 'FX', type: 'stock' }, 'crypto-24x7'],
  [{ symbol: 'WIF/USDT', market: 'FX', type: 'forex' }, 'crypto-24x7'],
  [{ symbol: 'EURUSD', market: 'FX', type: 'stock' }, 'forex-spot'],
  [{ symbol: 'USDILS', market: 'FX' }, 'forex-spot'],
  [{ symbol: 'USD/ILS' }, 'forex-spot'],
  [{ symbol: 'MSFT', market: 'FX', type: 'stock' }, 'us-stock-rth'],
  [{}, 'cn-stock'],
])('%o trades as %s', (instrument, id) => {
  expect(resolveSessionProfile(instrument)).toBe(id)
})

test('currencies and commodities are told from coins and shares', () => {
  const { euro, corn, coin, us, copper } = SAMPLES
  // In market FX the symbol outweighs the type, so a pair labelled as stock must still count as a
  // currency.
  const mistyped = { symbol: 'GBPJPY.FXCM', market: 'FX', type: 'stock' }
  // Filtering for the offenders and expecting an empty list makes a failure print the instruments
  // that were misjudged.
  expect([euro, corn, mistyped].filter((instrument) => !isFxOrCommodityInstrument(instrument))).toEqual([])
  expect([coin, us, copper].filter((instrument) => isFxOrCommodityInstrument(instrument))).toEqual([])
})
