/*
 * Walks the picker's catalogue through a connected test data service and gathers each fault as a
 * line of text, so an empty array means that none was found. It first lists the categories with
 * their subcategories and checks the labels of the rows, then checks that the search scopes have
 * names, and last searches for the code of each instrument. The language is set and the service
 * connected before the first request.
 */
import { speak } from '#app/i18n/speak.testing.ts'
import { rankPickerSearchResults } from '#features/picker/search/rankPickerSearchResults.ts'
import { market } from '#local-services/data/dataService.testing.ts'
import { statusOn } from '#local-services/market/catalogue/Instrument.ts'
import { connectDataService, within } from '#market-data/dataService.testing.ts'
import { marketDataApi } from '#market-data/facade/marketDataApi.ts'
import { defaultPickerCategories } from '#market-data/instruments/categories/pickerCategories.ts'
import { writtenCodeText } from '#packages/core/instruments/coinVenues.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { EDITION, EDITION_COUNTRY_STOCK_MARKETS } from '#packages/core/markets/edition.ts'
import { COUNTRY_MARKETS } from '#packages/core/markets/marketCode.ts'
import { BOARDS_CATEGORY, pickerSearchScopes } from './categoryRules.ts'

/** Korea is offered by every edition. */
const UNOFFERED_MARKETS: readonly string[] = COUNTRY_MARKETS.filter(
  (market) => market !== 'KR' && !EDITION_COUNTRY_STOCK_MARKETS.has(market),
)

/** Lists every category and searches every code as this edition writes it. Returns what is empty, mislabelled or not found first. */
export async function findCatalogueFaults(): Promise<string[]> {
  await speak('en')
  connectDataService()
  const catalogue = market.catalogueAt(Date.now())
  const categories = defaultPickerCategories()
  const faults: string[] = []

  for (const { key: category, subcategories } of categories.filter(({ key }) => key !== BOARDS_CATEGORY)) {
    // Undefined asks for the category as a whole, before its subcategories are asked for one by
    // one.
    for (const subcategory of [undefined, ...subcategories.map(({ key }) => key)]) {
      const { items } = await within(0, marketDataApi.fetchPickerCatalog({ category, subcategory }))
      if (items.length === 0) faults.push(`${category}/${subcategory} is empty`)
      for (const { instrumentId = '', pickerSubcategoryKey: label } of items) {
        const isDated = catalogue.find(instrumentId)?.futures?.kind === 'dated'
        // For a whole category the first test compares the label with itself and cannot fail. The
        // second works both ways: a dated future must be labelled 'monthly', and nothing else may
        // be. An item that the catalogue does not find counts as not dated.
        if (label !== (subcategory ?? label) || isDated !== (label === 'monthly'))
          faults.push(`${instrumentId} is ${label}`)
      }
    }
  }

  const scopes = pickerSearchScopes(categories, new Set())
  for (const { key, label } of scopes) if (label.startsWith('chartUi.')) faults.push(`${key} has no name`)
  for (const instrument of catalogue.instruments) {
    const { displaySymbol, instrumentId } = instrument
    const keyword = writtenCodeText({ displaySymbol } as StockInfo)
    const isOffered = !UNOFFERED_MARKETS.includes(instrument.market)
    const groups = await within(0, marketDataApi.searchPickerCatalogGroups({ keyword, scopes, limit: 50 }))
    const isFirst = rankPickerSearchResults(groups, keyword, { edition: EDITION })[0]?.instrumentId === instrumentId
    // Both directions are checked. An offered instrument that is not inactive must come first for
    // its own code, and an unoffered or inactive one must not.
    if (isFirst !== (isOffered && statusOn(instrument, catalogue.day) !== 'inactive'))
      faults.push(`search for ${keyword}`)
  }
  return faults
}
