/*
 * Checks the categories and the search of the global edition against a connected data service. The
 * catalogue walk collects faults and expects none, and the other tests follow the default
 * categories into the first tab and into the search scopes.
 */
import { expect, test } from 'vitest'
import { rankPickerSearchResults } from '#features/picker/search/rankPickerSearchResults.ts'
import { connectDataService, within } from '#market-data/dataService.testing.ts'
import { marketDataApi } from '#market-data/facade/marketDataApi.ts'
import { defaultPickerCategories } from '#market-data/instruments/categories/pickerCategories.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { pickerSearchScopes, resolvePickerCategory } from './categoryRules.ts'
import { findCatalogueFaults } from './walkCatalogue.testing.ts'

test('the global edition lists every category truly, and finds Japan, India and Taiwan too', async () => {
  expect(await findCatalogueFaults()).toEqual([])
})

test('the picker of the global edition begins with US stocks', () => {
  const categories = defaultPickerCategories()
  // No tab is stored and none is locked, so the edition's own first category decides.
  const first = resolvePickerCategory(null, categories, new Set())
  const { subcategories = [] } = categories.find(({ key }) => key === first) ?? {}
  expect({ first, part: subcategories[0]?.key }).toEqual({ first: 'global', part: 'us' })
})

// Both keywords carry a market or provider that the expected code lacks, so a plain comparison of
// texts would not put these instruments first.
test.each([
  ['AAPL.US', 'AAPL'],
  ['BINANCE:BTCUSDT', 'BTC/USDT'],
])('"%s" finds %s before the perpetual that begins so', async (keyword, symbol) => {
  connectDataService()
  const scopes = pickerSearchScopes(defaultPickerCategories(), new Set())
  const groups = await within(0, marketDataApi.searchPickerCatalogGroups({ keyword, scopes, limit: 50 }))
  const [first] = rankPickerSearchResults(groups, keyword, { edition: 'global' })
  expect(first && toQualifiedCode(first)).toBe(symbol)
})
