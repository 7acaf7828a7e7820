import { useState, type SyntheticEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { SearchField } from '#app/kit/form/field/SearchField.tsx'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { BOARDS_CATEGORY, pickerSearchScopes } from '#features/picker/categories/categoryRules.ts'
import { usePickerCategories } from '#features/picker/categories/usePickerCategories.ts'
import { rankPickerSearchResults } from '#features/picker/search/rankPickerSearchResults.ts'
import { MAX_KEYWORD_LENGTH } from '#features/picker/search/usePickerSearch.ts'
import { useScopedCatalogSearch } from '#features/picker/search/useScopedCatalogSearch.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { EDITION } from '#packages/core/markets/edition.ts'
import { countsInReview } from '#packages/core/review/reviewMarkets.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'

const MAX_ROWS = 30
/** A ledger takes trades of these. */
const HELD_TYPES = ['stock', 'etf']
const CATEGORIES_WITHOUT_THEM = new Set(['index', 'futures', BOARDS_CATEGORY])

interface AddHoldingSearchProps {
  isHeld: (stock: StockInfo) => boolean
  onSelect: (stock: StockInfo) => void
}

/** Finds the stocks and funds that the market under review counts. */
export function AddHoldingSearch({ isHeld, onSelect }: AddHoldingSearchProps) {
  const { t } = useI18n()
  const reviewMarket = useReviewWorkspaceStore((review) => review.reviewMarket)
  const [text, setText] = useState('')
  const { categories } = usePickerCategories(false)
  const scopes = pickerSearchScopes(categories, CATEGORIES_WITHOUT_THEM)
  const keyword = text.normalize('NFKC').trim().slice(0, MAX_KEYWORD_LENGTH)
  const { results, resultsKeyword, loading, failed } = useScopedCatalogSearch(keyword, scopes, 0)
  const found = rankPickerSearchResults(results, resultsKeyword, { edition: EDITION })
    .filter(({ type, market }) => HELD_TYPES.includes(type) && countsInReview(reviewMarket, market))
    .slice(0, MAX_ROWS)

  function takeFirst(event: SyntheticEvent): void {
    event.preventDefault()
    if (found[0] && !loading) onSelect(found[0])
  }

  return (
    <form role="search" className="add-holding__search" onSubmit={takeFirst}>
      <SearchField
        autoFocus
        aria-label={t('reviewFlow.addHolding.search')}
        maxLength={MAX_KEYWORD_LENGTH}
        value={text}
        onChange={({ target }) => setText(target.value)}
      />
      <div className="add-holding__results">
        {found.map((stock) => (
          <AddHoldingRow
            key={stock.instrumentId ?? toQualifiedCode(stock)}
            stock={stock}
            meta={stock.productKindLabel}
            isHeld={isHeld(stock)}
            onSelect={() => onSelect(stock)}
          />
        ))}
        {found.length === 0 && loading && <SkeletonRows />}
        {found.length === 0 && !loading && (
          <p className="add-holding__hint">
            {failed
              ? t('chartUi.picker.loadFailedRetry')
              : keyword
                ? t('chartUi.picker.noSymbolMatch', { keyword })
                : t('reviewFlow.addHolding.searchHint')}
          </p>
        )}
      </div>
    </form>
  )
}

interface AddHoldingRowProps {
  stock: StockInfo
  meta: string | undefined
  isHeld: boolean
  onSelect: () => void
}

function AddHoldingRow({ stock, meta, isHeld, onSelect }: AddHoldingRowProps) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const [name, symbol] = [nameOf(stock), toQualifiedCode(stock)]
  const mark = t(isHeld ? 'reviewFlow.addHolding.addRow.update' : 'reviewFlow.addHolding.addRow.select')
  return (
    <button type="button" className="add-holding__row" aria-label={[name, symbol, mark].join(' ')} onClick={onSelect}>
      <span className="add-holding__name">{name}</span>
      <small>{[symbol, meta].filter(Boolean).join(' · ')}</small>
      {isHeld && <small>{mark}</small>}
    </button>
  )
}
