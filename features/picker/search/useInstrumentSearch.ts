import { useEffect, useEffectEvent, type SyntheticEvent } from 'react'
import { useStateOf } from '#app/kit/useStateOf.ts'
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
  /** Receives the best match when the user presses Enter. */
  onEnter: (best: PickerInstrument) => void
}

/**
 * The picker's search for a small list of its own, the best matches first. `form` belongs to the form around the field: an
 * Enter that comes before the answer waits for it, until the user changes the text or leaves the field.
 */
export function useInstrumentSearch(
  text: string,
  { isOffered, skippedCategories = NO_CATEGORIES, onEnter }: InstrumentSearchOptions,
) {
  const { categories } = usePickerCategories(false)
  const keyword = text.normalize('NFKC').trim().slice(0, MAX_KEYWORD_LENGTH)
  const scopes = pickerSearchScopes(categories, skippedCategories)
  const { results, resultsKeyword, loading, failed } = useScopedCatalogSearch(keyword, scopes)
  const found = rankPickerSearchResults(results, resultsKeyword, { edition: EDITION }).filter(isOffered)
  const [isEntered, setEntered] = useStateOf(text, false)
  const takeBest = useEffectEvent(() => {
    setEntered(false)
    if (found[0]) onEnter(found[0])
  })
  useEffect(() => {
    if (isEntered && !loading) takeBest()
  }, [isEntered, loading])
  const form = {
    onSubmit(event: SyntheticEvent) {
      event.preventDefault()
      setEntered(true)
    },
    onBlur: () => setEntered(false),
  }
  return { keyword, found: found.slice(0, MAX_ROWS), loading, failed, form }
}
