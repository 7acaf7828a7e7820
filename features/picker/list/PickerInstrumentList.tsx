/*
 * Loads the instruments of a category or subcategory and shows them below chips of recent searches
 * and picks, or puts a placeholder where there are no rows. The exported component only keys the
 * inner one, so another category starts with fresh state. The inner one gets its rows from
 * useListing, which fetches, reloads and keeps the old rows through a failure. A pick from a row
 * or a chip takes one path: it is reported, remembered, then handed to onSelect or to the star's
 * fallback. Chips and list meet in the stored history through a common scope.
 */
import { useEffect, useId, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useReturnRetry } from '#app/kit/loading/useReturnRetry.ts'
import { InlineNotice } from '#app/kit/status/InlineNotice.tsx'
import { usePhoneLayout } from '#app/platform/device/usePhoneLayout.ts'
import { GLOBAL_CATEGORY } from '#features/picker/categories/categoryRules.ts'
import {
  HotPickChips,
  RecentHistoryChips,
  SearchHistoryChips,
  SelectHistoryChips,
} from '#features/picker/history/HistoryChips.tsx'
import { useSearchHistory, useSelectHistory } from '#features/picker/history/pickerHistory.ts'
import type { PickerInstrument } from '#features/picker/PickerInstrument.ts'
import { getErrorDetail } from '#market-data/facade/MarketDataError.ts'
import { marketDataApi } from '#market-data/facade/marketDataApi.ts'
import { recordPickerSymbolClick } from '#services/reporting/pickerMarketObservability.ts'
import { measureCatalogRequest } from './measureCatalogRequest.ts'
import { examplesOfCategory, PickerListPlaceholder, PickerLoading } from './PickerListPlaceholder.tsx'
import { PickerRows, subTextOf } from './PickerRows.tsx'
import { usePickerWatchlistStar } from './usePickerWatchlistStar.tsx'

const LIST_LIMIT = 1000
/** The hot picks span all markets, so they stand in the two categories with which most users begin. */
const CATEGORIES_WITH_HOT_PICKS = ['a-stock', GLOBAL_CATEGORY]

export interface PickerInstrumentListProps {
  categoryKey: string
  categoryLabel: string
  subcategoryKey?: string
  onSelect?: (stock: PickerInstrument) => void
  /** Puts a keyword into the picker's search field. */
  onUseKeyword?: (keyword: string) => void
  /**
   * Stands in for the list's own scope, so that several categories can share one history.
   */
  historyScope?: string
}

/**
 * Items and error can be present together: these are old rows whose refresh failed.
 */
interface Listing {
  items: readonly PickerInstrument[]
  loading: boolean
  error?: string | null
}

/** The instruments of one category or subcategory, below the chips of the history. */
export function PickerInstrumentList(props: PickerInstrumentListProps) {
  // The key remounts the list when the category or subcategory changes, so the rows, error and
  // selection of one never show under another. A new label alone, as after a change of language,
  // does not remount it.
  return <CategoryList key={ownScopeOf(props)} {...props} />
}

function CategoryList(props: PickerInstrumentListProps) {
  const { categoryKey, categoryLabel, subcategoryKey, onUseKeyword, historyScope = ownScopeOf(props) } = props
  const { t } = useI18n()
  const rowIdPrefix = useId()
  const star = usePickerWatchlistStar()
  const searches = useSearchHistory(historyScope)
  const { rememberSelect } = useSelectHistory(historyScope)
  const { items, loading, error, reload } = useListing(props)
  const [selectedIndex, setSelectedIndex] = useState(0)

  // Serves rows and chips alike. The item's own subcategory goes before that of the list, so a
  // pick from a whole category is still reported under its narrower one.
  function pick(item: PickerInstrument): void {
    recordPickerSymbolClick(item, {
      categoryKey,
      categoryLabel,
      subcategoryKey: item.pickerSubcategoryKey ?? subcategoryKey,
      subcategoryLabel: item.pickerSubcategoryLabel,
    })
    // Remembered before the handler runs, so the pick is kept even if the handler throws.
    rememberSelect(item)
    ;(props.onSelect ?? star.fallbackSelect)(item)
  }

  // Loading is tested before the error, because an old error can still be in the listing while
  // rows for a new label are on their way.
  function renderWithoutItems() {
    if (loading) return <PickerLoading />
    // The user's own searches take the place of the fixed examples as soon as there are some.
    // Without onUseKeyword the placeholder shows neither.
    const examples = searches.history.length > 0 ? searches.history : examplesOfCategory(categoryKey)
    const hints = { examples, onUseExample: onUseKeyword }
    return error ? (
      <PickerListPlaceholder
        message={t('chartUi.picker.loadFailedRetry')}
        errorDetail={error}
        onRetry={reload}
        {...hints}
      />
    ) : (
      <PickerListPlaceholder message={t('chartUi.picker.categoryEmpty', { category: categoryLabel })} {...hints} />
    )
  }

  // The notice about stale rows needs both an error and rows; an error without rows goes to the
  // placeholder. The selection is capped at the last row: with index 40 selected and 10 new rows,
  // row index 9 is selected. Kind badges and the subcategory column appear only where their texts
  // differ between rows, as otherwise they would tell nothing.
  return (
    <div className="picker-list">
      <QuickChips
        scope={historyScope}
        offersHotPicks={CATEGORIES_WITH_HOT_PICKS.includes(categoryKey)}
        onUseStock={pick}
        onUseKeyword={onUseKeyword}
      />
      {error && items.length > 0 && (
        <InlineNotice className="picker-list__notice">
          <span title={error}>{t('chartUi.picker.refreshFailedStale')}</span>
        </InlineNotice>
      )}
      {items.length === 0 ? (
        renderWithoutItems()
      ) : (
        <PickerRows
          label={categoryLabel}
          rowIdPrefix={rowIdPrefix}
          items={items}
          isBusy={loading}
          selectedIndex={Math.min(selectedIndex, items.length - 1)}
          star={star}
          showTopRank
          globalLayout={categoryKey === GLOBAL_CATEGORY}
          showKindBadge={differ(items.map((item) => item.productKindLabel))}
          subColumnTitle={differ(items.map(subTextOf)) ? t('chartUi.picker.category') : undefined}
          onRowClick={pick}
          onSelectIndex={setSelectedIndex}
        />
      )}
    </div>
  )
}

interface QuickChipsProps {
  scope: string
  offersHotPicks: boolean
  onUseStock: (stock: PickerInstrument) => void
  onUseKeyword: ((keyword: string) => void) | undefined
}

/** A phone's row is too short for both histories, so each has its own there. */
function QuickChips({ scope, offersHotPicks, onUseStock, onUseKeyword }: QuickChipsProps) {
  // The state keeps the layout of the first render, so a later change between phone and desktop
  // does not swap the rows of chips while they are in use.
  const [isCombined] = useState(!usePhoneLayout())
  const { history: searched, clearSearch } = useSearchHistory(scope)
  const { history: picks, clearSelect } = useSelectHistory(scope)
  // A keyword chip would do nothing without a handler, so the keywords are left out then.
  const keywords = onUseKeyword ? searched : []
  const offerKeyword = (keyword: string) => onUseKeyword?.(keyword)

  // Hot picks fill the place only while both histories are empty. The first remembered search or
  // pick replaces them.
  if (offersHotPicks && searched.length + picks.length === 0) return <HotPickChips onUse={onUseStock} />
  return isCombined ? (
    <RecentHistoryChips
      searchHistory={keywords}
      selectHistory={picks}
      onUseKeyword={offerKeyword}
      onUseStock={onUseStock}
      onClear={() => {
        clearSearch()
        clearSelect()
      }}
    />
  ) : (
    <>
      <SearchHistoryChips history={keywords} onUse={offerKeyword} onClear={clearSearch} />
      <SelectHistoryChips history={picks} onUse={onUseStock} onClear={clearSelect} />
    </>
  )
}

/**
 * Fetches on mount, when the category, subcategory or label changes, and on reload. Rows already
 * loaded stay during a reload and after a failure, so the list need not go blank.
 */
function useListing(props: PickerInstrumentListProps): Listing & { reload: () => void } {
  const { categoryKey, categoryLabel, subcategoryKey } = props
  /** With the label in whose language it was asked for. The rows of another one stay until the new ones arrive. */
  const [listing, setListing] = useState<Listing & { label: string }>({
    items: [],
    loading: true,
    label: categoryLabel,
  })
  // Only a trigger: the effect depends on it, so raising it sends the same request again.
  const [reloads, setReloads] = useState(0)

  // Each run owns its controller, and the cleanup aborts it before the next run or on unmounting.
  // At most one request is thus still entitled to set the listing.
  useEffect(() => {
    const request = new AbortController()
    const { signal } = request
    const measure = measureCatalogRequest({ categoryKey, categoryLabel, subcategoryKey })
    marketDataApi
      .fetchPickerCatalog({ category: categoryKey, subcategory: subcategoryKey, limit: LIST_LIMIT, signal })
      .then(
        ({ items }) => {
          // A request may settle after it was aborted. Without this test an older answer could
          // overwrite the rows of a newer request.
          if (signal.aborted) return measure.cancelled()
          // The new listing has no error field, so an earlier error disappears with it.
          setListing({ items, loading: false, label: categoryLabel })
          measure.answered(items.length)
        },
        (failure) => {
          if (signal.aborted) return measure.cancelled()
          // The updater form takes the items from the current state, not from the render in which
          // the effect began. The label is set on failure too, since the hook would otherwise
          // report loading for as long as the labels differ.
          setListing(({ items }) => ({
            items,
            loading: false,
            error: getErrorDetail(failure).message,
            label: categoryLabel,
          }))
          measure.failed(failure)
        },
      )
    return () => request.abort()
  }, [categoryKey, categoryLabel, subcategoryKey, reloads])

  // Keeps the rows but drops the error, so the failure notice goes away while the new request
  // runs.
  function reload(): void {
    setListing({ items: listing.items, loading: true, label: listing.label })
    setReloads(reloads + 1)
  }
  // The first argument has three states: undefined while a request runs, true after a failure and
  // false after a success.
  useReturnRetry(listing.loading ? undefined : listing.error !== undefined, reload)
  // A new label starts a request without setting the loading flag. The difference between the
  // labels counts as loading from that very render until the request settles.
  return { ...listing, loading: listing.loading || listing.label !== categoryLabel, reload }
}

/**
 * Serves both as the React key and as the default history scope. For example, 'futures' with
 * 'monthly' gives "futures:monthly", and without a subcategory just "futures".
 */
function ownScopeOf({ categoryKey, subcategoryKey }: PickerInstrumentListProps): string {
  return subcategoryKey ? `${categoryKey}:${subcategoryKey}` : categoryKey
}

/**
 * Missing and empty labels do not count. ['ETF', undefined, 'ETF'] gives false, and ['ETF',
 * 'Index'] gives true.
 */
function differ(labels: (string | undefined)[]): boolean {
  return new Set(labels.filter(Boolean)).size > 1
}
