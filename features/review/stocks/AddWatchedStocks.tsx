/*
 * Renders a button whose popover adds stocks of the market under review to the watched ones. A
 * single text state feeds the instrument search, and the keyword that comes back decides whether
 * the rows show search hits or the user's own watchlist. The market test is shared by both lists,
 * and the set of watched keys decides which rows can still be added. Each addition carries its
 * source: 'manual' for a search hit, 'watchlist' for a row of the idle list or the add-all button.
 */
import { Check, Plus } from 'lucide-react'
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { SearchField } from '#app/kit/form/field/SearchField.tsx'
import { DropdownPortal } from '#app/kit/menu/DropdownPortal.tsx'
import { useDropdown } from '#app/kit/menu/useDropdown.ts'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { useInstrumentSearch } from '#features/picker/search/useInstrumentSearch.ts'
import { MAX_KEYWORD_LENGTH } from '#features/picker/search/usePickerSearch.ts'
import { useReviewDay } from '#features/review/window/reviewDay.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { reviewSymbolKey } from '#packages/core/review/records/watchItems.ts'
import { reviewMarketOfInstrument, type ReviewMarket } from '#packages/core/review/reviewMarkets.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { useWatchedKeys, watchStock, watchStocks } from './watching.ts'

/** Finds any instrument of the market, and offers those of the watchlist before anything is typed. */
export function AddWatchedStocks() {
  const { t } = useI18n()
  const { button, dropdown } = useDropdown()
  return (
    <>
      <Button size="sm" icon={<Icon icon={Plus} size="sm" />} aria-haspopup="dialog" {...button}>
        {t('reviewFlow.stockStep.add')}
      </Button>
      <DropdownPortal
        {...dropdown}
        role="dialog"
        placement="bottom-end"
        className="ks-popover watch-adding"
        ariaLabel={t('reviewFlow.stockStep.add')}
        autoFocus
      >
        <Adding />
      </DropdownPortal>
    </>
  )
}

function Adding() {
  const { t } = useI18n()
  const { reviewMarket } = useReviewDay()
  const [text, setText] = useState('')
  const watched = useWatchedKeys()
  const watchlist = useAppStore((state) => state.watchlist)
  // The same test goes to the search as isOffered and filters the watchlist below, so the two
  // lists follow one rule about market and type.
  const ofMarket = (stock: StockInfo) => isReviewed(stock, reviewMarket)
  const { keyword, found, loading, failed, form } = useInstrumentSearch(text, {
    isOffered: ofMarket,
    onEnter(best) {
      // Enter bypasses the rows and their disabled state, so it needs its own check against adding
      // a watched stock again. isWatched is declared further down, which works as long as this
      // callback runs on a key press and not during the hook call itself.
      if (!isWatched(best)) watchStock(best, 'manual')
    },
  })
  // Watched stocks stay in this list, where their rows show a check. Only the add-all button
  // leaves them out, through unwatched, and it is disabled once that is empty.
  const listed = watchlist.filter(ofMarket)
  // The set holds review symbol keys, so a stock's qualified code has to pass through
  // reviewSymbolKey before the lookup.
  const isWatched = (stock: StockInfo) => watched.has(reviewSymbolKey(toQualifiedCode(stock)))
  const unwatched = listed.filter((stock) => !isWatched(stock))
  const shown = keyword ? found : listed

  // With no rows, the keyword decides what is said. Without one there is only the search hint,
  // even while loading or after a failure. With one, loading shows the skeleton, a failure the
  // retry text, and a search that finished with nothing shows the no-match text followed by a
  // second paragraph.
  return (
    <>
      <form role="search" {...form}>
        <SearchField
          aria-label={t('reviewFlow.stockStep.search')}
          maxLength={MAX_KEYWORD_LENGTH}
          value={text}
          onChange={({ target }) => setText(target.value)}
        />
      </form>
      {!keyword && listed.length > 0 && (
        <div className="watch-adding__heading">
          <span>{t('reviewFlow.stockStep.watchSource.watchlist')}</span>
          <Button
            size="xs"
            variant="ghost"
            disabled={unwatched.length === 0}
            onClick={() => watchStocks(unwatched, 'watchlist')}
          >
            {t('reviewFlow.stockStep.addAll')}
          </Button>
        </div>
      )}
      <div className="watch-adding__rows">
        {shown.map((stock) => (
          <AddingRow
            key={stock.instrumentId ?? toQualifiedCode(stock)}
            stock={stock}
            isWatched={isWatched(stock)}
            onAdd={() => watchStock(stock, keyword ? 'manual' : 'watchlist')}
          />
        ))}
        {shown.length === 0 && loading && keyword && <SkeletonRows />}
        {shown.length === 0 && !(loading && keyword) && (
          <p>
            {failed && keyword
              ? t('chartUi.picker.loadFailedRetry')
              : keyword
                ? t('chartUi.picker.noSymbolMatch', { keyword })
                : t('reviewFlow.stockStep.searchHint')}
          </p>
        )}
        {shown.length === 0 && !loading && !failed && keyword && <p>{t('chartUi.quickSearch.invented')}</p>}
      </div>
    </>
  )
}

/**
 * A watched row uses aria-disabled and drops its click handler instead of being disabled, so it
 * can still take the focus and be read out with its mark.
 */
function AddingRow({ stock, isWatched, onAdd }: { stock: StockInfo; isWatched: boolean; onAdd: () => void }) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const [name, symbol] = [nameOf(stock), toQualifiedCode(stock)]
  const mark = t(isWatched ? 'reviewFlow.common.watched' : 'reviewFlow.common.watch')
  return (
    <button
      type="button"
      className="watch-adding__row"
      aria-label={[name, symbol, mark].join(' ')}
      aria-disabled={isWatched}
      onClick={isWatched ? undefined : onAdd}
    >
      <span>{name}</span>
      <small>{symbol}</small>
      <Icon icon={isWatched ? Check : Plus} size="sm" aria-hidden />
    </button>
  )
}

/**
 * An index is refused even when its market matches the one under review.
 */
function isReviewed({ market, type }: StockInfo, reviewMarket: ReviewMarket): boolean {
  return reviewMarketOfInstrument(market) === reviewMarket && type !== 'index'
}
