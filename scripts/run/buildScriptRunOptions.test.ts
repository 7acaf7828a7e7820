/*
 * Builds run options for one listed stock per pair of market and type, and checks that a request
 * spelled `prefix:ticker` is recognised as the chart's own symbol.
 */
import { expect, test } from 'vitest'
import { listedStocks } from '#market-data/dataService.testing.ts'
import { isOwnRequestSymbol } from '#pine/runtime/requests/requestedSymbol.ts'
import { buildScriptRunOptions } from './buildScriptRunOptions.ts'

test('on every market, syminfo.prefix and syminfo.ticker together name the chart', () => {
  const instruments = new Map(listedStocks().map((stock) => [`${stock.market} ${stock.type}`, stock]))
  const lost = [...instruments.values()].filter((symbol) => {
    const run = { symbol, timeframe: '1d', inputOverrides: {}, isLastBarForming: false }
    const { prefix, ticker = '', tickerId = '' } = buildScriptRunOptions(run).symbolInfo!
    return !prefix || !isOwnRequestSymbol(`${prefix}:${ticker}`, { ticker, tickerid: tickerId })
  })
  // Guards against an empty pass: without listed stocks, `lost` would be empty too.
  expect({ marketCount: instruments.size > 10, lost }).toEqual({ marketCount: true, lost: [] })
})
