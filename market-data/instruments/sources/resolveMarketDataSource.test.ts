/*
 * Checks which provider a record leads to, from its bindings, named sources, spelling and market,
 * and that no listed instrument is left without one.
 */
import { expect, test } from 'vitest'
import { listedStocks } from '#market-data/dataService.testing.ts'
import { resolveMarketDataSource } from './resolveMarketDataSource.ts'

// The rows set clues against each other. 7203.JP is refused despite the market US because the
// suffix is read first, and xyz:GOLD bound to infoway is refused because a Hyperliquid spelling
// and another provider's binding contradict each other.
test.each([
  [{ symbol: '600519.SH' }, 'tushare'],
  [{ symbol: '600519.SH', availabilityStatus: 'UNSUPPORTED' }, 'unsupported'],
  [{ symbol: '7203.JP', market: 'US' }, 'unsupported'],
  [{ symbol: 'D05.SG' }, 'unsupported'],
  [{ symbol: 'EUR/USD' }, 'infoway'],
  [{ code: 'AAPL', market: 'nasdaq' }, 'infoway'],
  [{ symbol: 'BTC/USDT', quoteSource: 'infoway', providerBindings: [{ source: 'okx' }] }, 'okx'],
  [{ symbol: 'binance:BTCUSDT', quoteSource: 'infoway' }, 'binance'],
  [{ symbol: 'xyz:GOLD', quoteSource: 'infoway' }, 'hyperliquid'],
  [{ symbol: 'xyz:GOLD', providerBindings: [{ source: 'infoway' }] }, 'unsupported'],
  [{ symbol: 'BTC/USDT', klineSource: 'hyperliquid' }, 'infoway'],
  [{ symbol: 'AAPL', market: 'US', klineSource: 'hyperliquid' }, 'unsupported'],
])('%o is served by %s', (symbol, source) => {
  expect(resolveMarketDataSource(symbol)).toBe(source)
})

test('every instrument of the catalogue has a source', () => {
  expect(listedStocks().filter((stock) => resolveMarketDataSource(stock) === 'unsupported')).toEqual([])
})
