import { Check, Plus } from 'lucide-react'
import type { ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { review, useIsPastReview } from '#features/review/window/reviewDay.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { withRealMinus } from '#packages/core/numbers/decimals.ts'
import { reviewSymbolKey, type WatchSource } from '#packages/core/review/records/watchItems.ts'
import { formatSignedPercent, reviewToneClass } from '#state/review/model/model.ts'
import { selectChartSymbol } from '#state/workspace/symbols/openSymbol.ts'
import { useWatchedKeys, watchStock, type WatchOrigin } from './watching.ts'
import './WatchableStock.css'

interface WatchableStockProps {
  stock: StockInfo
  source: WatchSource
  origin?: WatchOrigin
  changePercent: number | null | undefined
  /** Further figures, before the change. */
  children?: ReactNode
  /** A second, quiet line. */
  detail?: ReactNode
}

/** A stock in a list of the day, which the user can take over into the review. */
export function WatchableStock({ stock, source, origin, changePercent, children, detail }: WatchableStockProps) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const name = nameOf(stock)
  const viewLabel = t('reviewFlow.recap.viewOnChart', { name })
  return (
    <li className="watchable">
      <div className="watchable__main">
        <button
          type="button"
          className="review-stock"
          title={viewLabel}
          aria-label={viewLabel}
          onClick={() => void selectChartSymbol(stock)}
        >
          {name}
        </button>
        <small>{toQualifiedCode(stock)}</small>
        {detail && <p>{detail}</p>}
      </div>
      <span className="watchable__figures">{children}</span>
      <span className={`watchable__change ${reviewToneClass(changePercent)}`}>
        {withRealMinus(formatSignedPercent(changePercent))}
      </span>
      <WatchItemButton stock={stock} source={source} {...(origin && { origin })} />
    </li>
  )
}

type WatchItemButtonProps = Pick<WatchableStockProps, 'stock' | 'source' | 'origin'>

/** A stock that is watched already leads to the stock step. Of a past day nothing can be added. */
export function WatchItemButton({ stock, source, origin }: WatchItemButtonProps) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const isPast = useIsPastReview()
  const isWatched = useWatchedKeys().has(reviewSymbolKey(toQualifiedCode(stock)))
  const title = t(isWatched ? 'reviewFlow.newsStep.enterWatchItems' : 'reviewFlow.common.addToWatchItem')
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
