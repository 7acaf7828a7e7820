import { useEffect, useId, useMemo, useState, type KeyboardEvent } from 'react'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { nextNavIndex } from '#app/kit/interaction/nextNavIndex.ts'
import { useStateOf } from '#app/kit/useStateOf.ts'
import {
  GLOBAL_CATEGORY,
  PICKER_HISTORY_SCOPE,
  type PickerSearchScope,
} from '#features/picker/categories/categoryRules.ts'
import { useSearchHistory, useSelectHistory } from '#features/picker/history/pickerHistory.ts'
import { examplesOfCategory } from '#features/picker/list/PickerListPlaceholder.tsx'
import { usePickerWatchlistStar } from '#features/picker/list/usePickerWatchlistStar.tsx'
import type { PickerInstrument } from '#features/picker/PickerInstrument.ts'
import { lettersAndDigits } from '#packages/core/instruments/spelling/lettersAndDigits.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { byEdition, EDITION } from '#packages/core/markets/edition.ts'
import { recordPickerSymbolClick } from '#services/reporting/pickerMarketObservability.ts'
import { MAY_BE_PINYIN, rankPickerSearchResults } from './rankPickerSearchResults.ts'
import { useScopedCatalogSearch } from './useScopedCatalogSearch.ts'

/** No name is longer, and the service refuses a long query. */
export const MAX_KEYWORD_LENGTH = 64
export const ALL_MARKETS = '*'
const BUILT_IN_EXAMPLES = 3

interface PickerSearchOptions {
  keyword: string
  scopes: readonly PickerSearchScope[]
  onSelect?: (stock: PickerInstrument) => void
}

export type PickerSearchModel = ReturnType<typeof usePickerSearch>

const log = createLogger('Picker')

/** The model that a search field, its scope tags and its results share. */
export function usePickerSearch({ keyword: typed, scopes, onSelect }: PickerSearchOptions) {
  const keyword = typed.normalize('NFKC').trim().slice(0, MAX_KEYWORD_LENGTH)
  const searching = keyword !== ''
  const rowIdPrefix = useId()
  const star = usePickerWatchlistStar()
  const { history, rememberSearch } = useSearchHistory(PICKER_HISTORY_SCOPE)
  const { rememberSelect } = useSelectHistory(PICKER_HISTORY_SCOPE)
  const { results, resultsKeyword, stale, loading, failed, retry } = useScopedCatalogSearch(keyword, scopes)

  const pinyinKeys = usePinyinKeys(EDITION === 'cn' && MAY_BE_PINYIN.test(lettersAndDigits(keyword)))
  const merged = useMemo(
    () => rankPickerSearchResults(results, resultsKeyword, { edition: EDITION, pinyinKeys }),
    [results, resultsKeyword, pinyinKeys],
  )
  const scopeTags = results
    .map(({ scope: { key, label }, hasMore }) => ({ key, label, hasMore, count: itemsOfScope(merged, key).length }))
    .filter(({ count }) => count > 0)

  const [activeScope, setActiveScope] = useStateOf(resultsKeyword, ALL_MARKETS)
  const effectiveScope = loading || scopeTags.some(({ key }) => key === activeScope) ? activeScope : ALL_MARKETS
  const listItems = useMemo(() => itemsOfScope(merged, effectiveScope), [merged, effectiveScope])
  // The chosen row keeps the choice when further answers bring rows above it.
  const [chosenCode, setChosenCode] = useStateOf(`${effectiveScope}|${resultsKeyword}`, '')
  const selectedIndex = Math.max(
    0,
    listItems.findIndex((item) => toQualifiedCode(item) === chosenCode),
  )
  const setSelectedIndex = (index: number) => setChosenCode(listItems[index] ? toQualifiedCode(listItems[index]) : '')

  const { closeGroupMenu } = star
  useEffect(closeGroupMenu, [closeGroupMenu, keyword, effectiveScope])

  function handleRowClick(item: PickerInstrument): void {
    if (stale) return
    const scope = scopes.find(({ key }) => key === item.unifiedScopeKey)
    recordPickerSymbolClick(item, {
      categoryKey: scope?.category,
      categoryLabel: scope?.label,
      subcategoryKey: scope?.subcategory ?? item.pickerSubcategoryKey,
      subcategoryLabel: item.pickerSubcategoryLabel,
    })
    rememberSearch(keyword)
    rememberSelect(item)
    ;(onSelect ?? star.fallbackSelect)(item)
  }

  function handleKeyDown(event: KeyboardEvent): void {
    if (!searching || isComposingKeyEvent(event) || !['ArrowDown', 'ArrowUp', 'Enter'].includes(event.key)) return
    event.preventDefault()
    const item = listItems[selectedIndex]
    if (event.key !== 'Enter') setSelectedIndex(nextNavIndex(selectedIndex, listItems.length, event.key) ?? 0)
    else if (item && !stale) {
      handleRowClick(item)
      // Where the picker stays open, the next name takes this one's place.
      if (event.target instanceof HTMLInputElement) event.target.select()
    } else rememberSearch(keyword)
  }

  return {
    searching,
    keyword,
    resultsKeyword,
    stale,
    loading,
    failed,
    retry,
    merged,
    scopeTags,
    effectiveScope,
    setActiveScope,
    listItems,
    selectedIndex,
    setSelectedIndex,
    rowIdPrefix,
    activeRowId: searching && listItems.length > 0 ? `${rowIdPrefix}-${selectedIndex}` : undefined,
    handleRowClick,
    handleKeyDown,
    emptyExamples: examplesBeside(keyword, history, scopes),
    star,
  }
}

/** The service finds names by their pinyin in any case. The converter only ranks them, so a search never waits for it. */
function usePinyinKeys(isNeeded: boolean) {
  const [converter, setConverter] = useState<typeof import('#market-data/instruments/pinyin/pinyinKeys.ts')>()
  useEffect(() => {
    if (!isNeeded) return
    import('#market-data/instruments/pinyin/pinyinKeys.ts').then(setConverter, (failure) =>
      log.warn('The pinyin converter did not load.', failure),
    )
  }, [isNeeded])
  return converter?.pinyinKeys
}

function itemsOfScope(items: PickerInstrument[], scopeKey: string): PickerInstrument[] {
  return scopeKey === ALL_MARKETS ? items : items.filter((item) => item.unifiedScopeKey === scopeKey)
}

function examplesBeside(keyword: string, history: string[], scopes: readonly PickerSearchScope[]): string[] {
  const isOther = (example: string) => example.trim().toLowerCase() !== keyword.toLowerCase()
  if (history.some(isOther)) return history.filter(isOther)
  const ofEach = scopes.map(({ category }) => examplesOfCategory(category)[0]!)
  const builtIn = new Set([...byEdition({ cn: [], global: examplesOfCategory(GLOBAL_CATEGORY) }), ...ofEach])
  return [...builtIn].slice(0, BUILT_IN_EXAMPLES).filter(isOther)
}
