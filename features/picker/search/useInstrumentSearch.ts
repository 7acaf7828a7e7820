import { BOARDS_CATEGORY, pickerSearchScopes } from '#features/picker/categories/categoryRules.ts'
import { usePickerCategories } from '#features/picker/categories/usePickerCategories.ts'
import type { PickerInstrument } from '#features/picker/PickerInstrument.ts'
import { EDITION } from '#packages/core/markets/edition.ts'
import { rankPickerSearchResults } from './rankPickerSearchResults.ts'
import { MAX_KEYWORD_LENGTH } from './usePickerSearch.ts'
import { useScopedCatalogSearch } from './useScopedCatalogSearch.ts'

const MAX_ROWS = 30
const NO_CATEGORIES: ReadonlySet<string> = new Set([BOARDS_CATEGORY])

interface InstrumentSearchOptions {
  isOffered: (item: PickerInstrument) => boolean
  /** Their instruments are not even looked for. */
  skippedCategories?: ReadonlySet<string>
}

/** The picker's search for a small list of its own, the best matches first. */
export function useInstrumentSearch(
  text: string,
  { isOffered, skippedCategories = NO_CATEGORIES }: InstrumentSearchOptions,
) {
  const { categories } = usePickerCategories(false)
  const keyword = text.normalize('NFKC').trim().slice(0, MAX_KEYWORD_LENGTH)
  const scopes = pickerSearchScopes(categories, skippedCategories)
  const { results, resultsKeyword, loading, failed } = useScopedCatalogSearch(keyword, scopes)
  const found = rankPickerSearchResults(results, resultsKeyword, { edition: EDITION }).filter(isOffered)
  return { keyword, found: found.slice(0, MAX_ROWS), loading, failed }
}
