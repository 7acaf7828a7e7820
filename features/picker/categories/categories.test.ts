/*
 * Checks the catalogue of the default edition for faults, and the market key and order book
 * support that instruments get from their code, market, type and bindings.
 */
import { expect, test } from 'vitest'
import { instrumentMarketKey, orderBookSupportOf } from './instrumentMarketKey.ts'
import { findCatalogueFaults } from './walkCatalogue.testing.ts'

test('no category is empty, each row has its true label, and each code finds its instrument first', async () => {
  expect(await findCatalogueFaults()).toEqual([])
})

// The first two rows share a market, but 900901.SH does not fit the A-share pattern and gets no
// book. BTC/USDC without a type is decided by its quote currency, while the type `crypto` matches
// a rule before that.
test.each([
  [{ code: '600519.SH', market: 'SH', type: 'stock' }, 'cn', 'snapshot'],
  [{ code: '900901.SH', market: 'SH', type: 'stock' }, 'cn', 'unsupported'],
  [{ code: '000001.SH', market: 'SH', type: 'index' }, 'cn-index', 'unsupported'],
  [{ code: '510300.SH', market: 'SH', type: 'etf' }, 'cn-etf', 'snapshot'],
  [{ code: '920001.BJ', market: 'BJ', type: 'stock' }, 'cn-bse', 'unsupported'],
  [{ code: 'SPY', market: 'US', type: 'etf' }, 'us', 'realtime'],
  [{ code: 'SPX', market: 'US', type: 'index' }, 'us', 'realtime'],
  [{ code: 'D05.SG' }, 'sg', 'unsupported'],
  [{ code: 'BTC/USDC', market: 'CRYPTO' }, 'hyperliquid', 'unsupported'],
  [{ code: 'BTC/USDC', market: 'CRYPTO', type: 'crypto' }, 'crypto', 'unsupported'],
  [{ code: 'okx:BTCUSDT', providerBindings: [{ source: 'okx' }] }, 'okx', 'unsupported'],
])('%o is of market %s, with an order book that is %s', (instrument, key, support) => {
  // Only `us` announces depth, so the snapshots of the mainland rows come from the code patterns
  // alone.
  const depthByMarket = { us: { channel: 'stream', provider: 'any', available: true } } as const
  expect({ key: instrumentMarketKey(instrument), support: orderBookSupportOf(instrument, { depthByMarket }) }).toEqual({
    key,
    support,
  })
})
