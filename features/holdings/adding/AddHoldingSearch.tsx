/*
 * Searches for instruments that can be added to a ledger and hands the chosen one to the caller.
 * The typed text is kept here, while the shared search hook supplies the matches, the loading
 * state and the form's props. A match can be chosen by clicking its row or through the hook's
 * enter callback, and both lead to the same function. Whether something is already held changes
 * only the row's mark, so it can still be chosen to update it.
 */
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { SearchField } from '#app/kit/form/field/SearchField.tsx'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { BOARDS_CATEGORY } from '#features/picker/categories/categoryRules.ts'
import { useInstrumentSearch } from '#features/picker/search/useInstrumentSearch.ts'
import { MAX_KEYWORD_LENGTH } from '#features/picker/search/usePickerSearch.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { writtenCodeText } from '#packages/core/instruments/coinVenues.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { countsInReview, type ReviewMarket } from '#packages/core/review/reviewMarkets.ts'

/** A ledger takes trades of these. */
const HELD_TYPES = ['stock', 'etf']
/**
 * Categories that hold none of the types above, so the search can leave them out.
 */
const CATEGORIES_WITHOUT_THEM = new Set(['index', 'futures', BOARDS_CATEGORY])

interface AddHoldingSearchProps {
  /** The review whose instruments are offered. */
  market: ReviewMarket
  isHeld: (stock: StockInfo) => boolean
  onSelect: (stock: StockInfo) => void
}

/** Finds the stocks and funds that the review of a market counts. */
export function AddHoldingSearch({ market: reviewMarket, isHeld, onSelect }: AddHoldingSearchProps) {
  const { t } = useI18n()
  const [text, setText] = useState('')
  // The hook's keyword, and not the raw text, decides which hint appears, so the message names
  // what was searched for.
  const { keyword, found, loading, failed, form } = useInstrumentSearch(text, {
    // Both conditions are needed: the type must be one a ledger takes, and the instrument's own
    // market must count in the review that is open.
    isOffered: ({ type, market }) => HELD_TYPES.includes(type) && countsInReview(reviewMarket, market),
    skippedCategories: CATEGORIES_WITHOUT_THEM,
    onEnter: onSelect,
  })

  // Matches stay on screen while more are loading, as the placeholders and hints need an empty
  // list. A failure outranks "no match", since an empty list then proves nothing. The note on
  // which types can be held appears only after a search that worked and found nothing.
  return (
    <form role="search" className="add-holding__search" {...form}>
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
        {found.length === 0 && !loading && !failed && keyword && (
          <p className="add-holding__hint">
            {t('reviewFlow.addHolding.heldTypes')}
            <br />
            {t('chartUi.quickSearch.invented')}
          </p>
        )}
      </div>
    </form>
  )
}

interface AddHoldingRowProps {
  stock: StockInfo
  /**
   * May be undefined, in which case the row shows the code alone, without a separator.
   */
  meta: string | undefined
  isHeld: boolean
  onSelect: () => void
}

/**
 * The mark is visible on held instruments only. On the others it stays in the markup for screen
 * readers, so the button still tells them what it does.
 */
function AddHoldingRow({ stock, meta, isHeld, onSelect }: AddHoldingRowProps) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const [name, symbol] = [nameOf(stock), writtenCodeText(stock)]
  const mark = t(isHeld ? 'reviewFlow.addHolding.addRow.update' : 'reviewFlow.addHolding.addRow.select')
  return (
    <button type="button" className="add-holding__row" onClick={onSelect}>
      <span className="add-holding__name">{name}</span> <small>{[symbol, meta].filter(Boolean).join(' · ')}</small>{' '}
      <small className={isHeld ? undefined : 'sr-only'}>{mark}</small>
    </button>
  )
}
