/*
 * Renders a stock as a row in one of the day's lists, with its figures and the buttons for taking
 * it over. Two separate memberships are involved: the watchlist in the app store, behind the
 * optional star, and the watched stocks of the review, behind the main button. Each button reads
 * its own membership from a store and compares by key, so the row needs no state and the caller
 * passes only the stock and where it was found. The main button is exported for use without the
 * row.
 */
import { Check, Plus, Star } from 'lucide-react'
import type { ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { addToActiveGroup } from '#features/watchlist/addToWatchlist.ts'
import { review, useIsPastReview } from '#features/review/window/reviewDay.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { reviewSymbolKey, type WatchSource } from '#packages/core/review/records/watchItems.ts'
import { formatSignedPercent, reviewToneClass } from '#state/review/model/model.ts'
import { watchlistEntryKey } from '#state/watchlist/watchlistItems.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectChartSymbol } from '#state/workspace/symbols/openSymbol.ts'
import { useWatchedKeys, watchStock, type WatchOrigin } from './watching.ts'
import './WatchableStock.css'

interface WatchableStockProps {
  stock: StockInfo
  source: WatchSource
  /**
   * Handed on to watchStock with the source, and left out of the button's props altogether when
   * not given.
   */
  origin?: WatchOrigin
  changePercent: number | null | undefined
  /** Further figures, before the change. */
  children?: ReactNode
  /** Follows the code in a second, quiet line. */
  detail?: ReactNode
  /** Offers the watchlist too. */
  hasWatchlistToggle?: boolean
}

/** A stock in a list of the day, which the user can take over into the review. A click on its row opens its chart. */
export function WatchableStock(props: WatchableStockProps) {
  const { stock, source, origin, changePercent, children, detail, hasWatchlistToggle } = props
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const name = nameOf(stock)
  // With a detail, the code and the detail share a paragraph; otherwise the code stands alone in
  // small type. Only the name is a button for the chart, which keeps it apart from the action
  // buttons at the end.
  return (
    <li className="watchable">
      <div className="watchable__main">
        <button
          type="button"
          className="review-stock"
          title={t('reviewFlow.common.openOnChart')}
          aria-label={t('reviewFlow.recap.viewOnChart', { name })}
          onClick={() => void selectChartSymbol(stock)}
        >
          {name}
        </button>
        {detail ? (
          <p>
            {toQualifiedCode(stock)} · {detail}
          </p>
        ) : (
          <small>{toQualifiedCode(stock)}</small>
        )}
      </div>
      <span className="watchable__figures">{children}</span>
      <span className={`watchable__change ${reviewToneClass(changePercent)}`}>
        {formatSignedPercent(changePercent)}
      </span>
      <div role="group" aria-label={t('reviewFlow.common.actionsFor', { name })} className="watchable__actions">
        {hasWatchlistToggle && <WatchlistToggle stock={stock} />}
        <WatchItemButton stock={stock} source={source} {...(origin && { origin })} />
      </div>
    </li>
  )
}

function WatchlistToggle({ stock }: { stock: StockInfo }) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  // The same key serves to find the stock in the watchlist and to remove it. Comparing keys and
  // not objects matters, as the stock in this row need not be the object stored in the list.
  const key = watchlistEntryKey(stock)
  // The selector reduces the list to a boolean, so changes to other entries leave its result as it
  // was.
  const isListed = useAppStore(({ watchlist }) => watchlist.some((item) => watchlistEntryKey(item) === key))
  const title = t(isListed ? 'reviewFlow.common.removeFromWatchlist' : 'reviewFlow.common.addToWatchlist')
  // The click acts on the state last rendered: a listed stock is removed by key, any other is
  // added to the active group.
  return (
    <IconButton
      size="xs"
      className="watchable__star"
      icon={<Icon icon={Star} size="sm" fill={isListed ? 'currentColor' : 'none'} />}
      title={title}
      aria-label={t('reviewFlow.common.titleWithName', { title, name: nameOf(stock) })}
      aria-pressed={isListed}
      onClick={() => (isListed ? useAppStore.getState().removeFromWatchlist(key) : addToActiveGroup(stock))}
    />
  )
}

type WatchItemButtonProps = Pick<WatchableStockProps, 'stock' | 'source' | 'origin'>

/** A stock that is watched already leads to the stock step. Of a past day nothing can be added. */
export function WatchItemButton({ stock, source, origin }: WatchItemButtonProps) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const isPast = useIsPastReview()
  // The lookup uses the review's own key, which is not the one used for the watchlist above.
  const isWatched = useWatchedKeys().has(reviewSymbolKey(toQualifiedCode(stock)))
  const title = t(isWatched ? 'reviewFlow.newsStep.enterWatchItems' : 'reviewFlow.common.addToWatchItem')
  // On a past day only an unwatched stock disables the button. A watched one stays clickable,
  // because its click just moves to the stock step and adds nothing. The same isWatched picks the
  // icon, texts and action, so what the button says and what it does can't drift apart.
  return (
    <Button
      size="xs"
      variant={isWatched ? 'ghost' : undefined}
      className="watchable__button"
      icon={<Icon icon={isWatched ? Check : Plus} size="sm" />}
      title={title}
      aria-label={t('reviewFlow.common.titleWithName', { title, name: nameOf(stock) })}
      aria-pressed={isWatched}
      disabled={isPast && !isWatched}
      onClick={() => (isWatched ? review().setActiveStep('stock') : watchStock(stock, source, origin))}
    >
      {t(isWatched ? 'reviewFlow.common.watched' : 'reviewFlow.common.watch')}
    </Button>
  )
}
