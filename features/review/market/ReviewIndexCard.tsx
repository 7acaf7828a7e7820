/*
 * Renders index cards with name, price, change and a small line of recent closes, and a skeleton
 * in the same grid while they load. ReviewIndexGrid compares each price's date with the day shown,
 * and a card whose price is of another day names that date. ReviewSparkline scales the closes to
 * their own lowest and highest value, so lines of different cards can't be compared in size.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { Skeleton } from '#app/kit/status/placeholders/Skeleton.tsx'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { MISSING_NUMBER } from '#packages/core/numbers/decimals.ts'
import {
  formatSignedPercent,
  reviewMarketOfSymbol,
  reviewToneClass,
  toReviewInstrument,
} from '#state/review/model/model.ts'
import './ReviewIndexCard.css'

export interface ReviewIndexItem {
  /**
   * Serves as the key of the card in the grid, so it must be unique within the list.
   */
  code: string
  name: string
  /**
   * If set, the translated text takes the place of name, and the instrument names aren't
   * consulted.
   */
  nameKey?: string | undefined
  instrumentId?: string | undefined
  price: number
  changePercent: number | null | undefined
  /** The last closes, oldest first. */
  spark: readonly number[]
  /** The day of the price, "YYYY-MM-DD". */
  asOfDate: string
}

/** An exchange rate moves in its fourth decimal. */
const SMALL_PRICE = 10
const RATE_DECIMALS = 4
const INDEX_DECIMALS = 2

/**
 * The lowest value is drawn at y = 22 and the highest at 22 - 20 = 2, which leaves 2 units free at
 * either edge of the 24, so that the stroke isn't cut off.
 */
const SPARK_WIDTH = 100
const SPARK_HEIGHT = 24
const SPARK_LOWEST = 22
const SPARK_SPAN = 20

interface ReviewIndexGridProps {
  items: readonly ReviewIndexItem[]
  /** A price of another day says so. */
  shownDate: string
}

export function ReviewIndexGrid({ items, shownDate }: ReviewIndexGridProps) {
  return (
    <ul className="review-indices">
      {items.map((item) => (
        <ReviewIndexCard key={item.code} item={item} isOfDay={item.asOfDate === shownDate} />
      ))}
    </ul>
  )
}

/**
 * An unknown change counts as 0 for the sparkline, which is then drawn in the "up" tone; the text
 * of the change gets the original value.
 */
function ReviewIndexCard({ item, isOfDay }: { item: ReviewIndexItem; isOfDay: boolean }) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const { code, name, nameKey, instrumentId, price, changePercent: change, spark, asOfDate } = item
  const title = nameKey
    ? t(nameKey)
    : nameOf(toReviewInstrument(code, name, reviewMarketOfSymbol(code), 'index', { instrumentId, displaySymbol: code }))
  // A price of 7.1 is written "7.1000" and one of 3200 "3,200.00". The minimum and the maximum are
  // the same, so trailing zeros stay.
  const decimals = price < SMALL_PRICE ? RATE_DECIMALS : INDEX_DECIMALS
  const priceText = isFiniteNumber(price)
    ? price.toLocaleString('en', { minimumFractionDigits: decimals, maximumFractionDigits: decimals })
    : MISSING_NUMBER
  return (
    <li>
      <small>{title}</small>
      <strong>{priceText}</strong>
      <span className={reviewToneClass(change)}>{formatSignedPercent(change)}</span>
      <ReviewSparkline values={spark} tone={(change ?? 0) < 0 ? 'down' : 'up'} />
      {!isOfDay && <small>{t('reviewFlow.indexCard.historical', { date: asOfDate })}</small>}
    </li>
  )
}

export function ReviewSparkline({ values, tone }: { values: readonly number[]; tone: 'up' | 'down' }) {
  // One value makes no line, and sparkPoints would divide 0 by 0 for its x. The empty element
  // keeps the class of the chart.
  if (values.length < 2) return <span className="review-spark" aria-hidden />
  return (
    <svg
      className={`review-spark review-tone-${tone}`}
      viewBox={`0 0 ${SPARK_WIDTH} ${SPARK_HEIGHT}`}
      preserveAspectRatio="none"
      aria-hidden
    >
      <polyline points={sparkPoints(values)} />
    </svg>
  )
}

/** Equal values draw a flat line at the bottom. */
function sparkPoints(values: readonly number[]): string {
  const min = Math.min(...values)
  // The fallback to 1 applies when all values are equal and the range is 0, which would otherwise
  // give NaN. Closes of 10, 12 and 11 have a range of 2 and become "0,22 50,2 100,12".
  const range = Math.max(...values) - min || 1
  return values
    .map((value, index) => {
      const x = (index / (values.length - 1)) * SPARK_WIDTH
      return `${x},${SPARK_LOWEST - ((value - min) / range) * SPARK_SPAN}`
    })
    .join(' ')
}

/**
 * The wrapper alone announces the loading, and the bars inside are marked as decorative.
 */
export function ReviewSkeletonGrid({ count = 4 }: { count?: number }) {
  const { t } = useI18n()
  return (
    <div className="review-indices" role="status" aria-busy aria-label={t('miscUi.feedback.loadingPlain')}>
      {Array.from({ length: count }, (_, index) => (
        <div key={index}>
          <Skeleton decorative width="55%" height={12} />
          <Skeleton decorative width="78%" height={20} />
          <Skeleton decorative width="42%" height={10} />
        </div>
      ))}
    </div>
  )
}
