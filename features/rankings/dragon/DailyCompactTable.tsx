/*
 * Draws the day's listings as a dense table whose head and rows are separate components with one
 * column layout. The head turns a click on a heading into a sort key for its owner and keeps no
 * state itself. Each row takes plain figures from `entry.list` and derived ones from
 * `computeDragonSignals`, and sets them in the order that the head names them. The name, the tag
 * and the ask button come from the card's module, so both forms of the list share them.
 */
import { memo } from 'react'
import { formatPercentLabel, percentSign } from '#app/i18n/numbers/percent.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { SortHeader, type SortDirection } from '#features/rankings/SortHeader.tsx'
import { formatFixed, MISSING_NUMBER, withRealMinus } from '#packages/core/numbers/decimals.ts'
import type { DailySortKey } from './dailyEntries.ts'
import { computeDragonSignals, STRONG_TOP1 } from './dragonSignals.ts'
import { signedDragonAmount } from './dragonTexts.ts'
import { AskStock, ListingName, ListingTag, type ListingProps } from './ListingCard.tsx'
import { isThreeDayReason } from './listingReasons.ts'

/** The two lines of each column, from left to right. Each head sorts the figure at its place. */
const SORT_COLUMNS: [DailySortKey, string][][] = [
  [
    ['pct', 'colPct'],
    ['turnover', 'colTurnover'],
  ],
  [
    ['net', 'colNetBuy'],
    ['inst', 'colInstNet'],
  ],
]

interface CompactHeadProps {
  sort: { key: DailySortKey; direction: SortDirection }
  onSort: (key: DailySortKey) => void
}

export function CompactSortHead({ sort, onSort }: CompactHeadProps) {
  const { t } = useI18n()
  // Only the heading of the current sort key is given a direction. With the key 'net' and the
  // direction 'desc', `colNetBuy` gets 'desc' and `colTop1` gets undefined.
  const head = (key: DailySortKey, name: string) => {
    const label = t(`panelExtras.dragonDaily.${name}`)
    return (
      <SortHeader
        key={key}
        label={label}
        title={t('panelExtras.dragonDaily.sortByLabel', { label })}
        direction={sort.key === key ? sort.direction : undefined}
        onSort={() => onSort(key)}
      />
    )
  }
  return (
    <div className="compact-listing compact-listing--head" role="row">
      <div>
        <span role="columnheader">{t('panelExtras.dragonDaily.colStock')}</span>
        {head('top1', 'colTop1')}
      </div>
      {SORT_COLUMNS.map((column, place) => (
        <div key={place}>{column.map(([key, name]) => head(key, name))}</div>
      ))}
    </div>
  )
}

export const DailyCompactRow = memo(function DailyCompactRow(props: ListingProps) {
  const { entry } = props
  const { t } = useI18n()
  const { pctChange, turnoverRate, netAmount, reason } = entry.list
  // `top1Ratio` is a fraction or null: 0.45 is shown as 45%, while null gives the missing mark and
  // counts as 0 in the test for a strong value. `instNet` gives that mark for null and for 0
  // alike, whereas a `netAmount` of 0 is marked as a gain. `turnoverRate` is already in percent,
  // so it is not multiplied, and it is shown only above 0.
  const { instNet, top1Ratio, offset } = computeDragonSignals(entry)
  return (
    <div className="compact-listing" role="row">
      <div>
        <div role="cell">
          <ListingName {...props} />
        </div>
        <span role="cell" className="compact-listing__tags">
          <span data-strong={(top1Ratio ?? 0) >= STRONG_TOP1 || undefined}>
            {top1Ratio === null ? MISSING_NUMBER : `${formatFixed(100 * top1Ratio, 0)}%`}
          </span>
          <ListingTag entry={entry} />
          {offset.seats.length > 0 && (
            <span title={t('panelExtras.dragonDaily.offsetSuspicion')}>
              {t('panelExtras.dragonDaily.offsetBadge', { count: offset.seats.length })}
            </span>
          )}
          {isThreeDayReason(reason) && <span>{t('panelExtras.dragonDaily.netCaliber3d')}</span>}
          <AskStock {...props} />
        </span>
      </div>
      <div>
        <span role="cell" data-sign={percentSign(pctChange)}>
          {withRealMinus(formatPercentLabel(pctChange))}
        </span>
        <span role="cell">{turnoverRate > 0 ? `${formatFixed(turnoverRate, 1)}%` : MISSING_NUMBER}</span>
      </div>
      <div>
        <span role="cell" data-sign={netAmount < 0 ? -1 : 1}>
          {signedDragonAmount(netAmount)}
        </span>
        <span role="cell" data-sign={Math.sign(instNet ?? 0)}>
          {instNet ? signedDragonAmount(instNet) : MISSING_NUMBER}
        </span>
      </div>
    </div>
  )
})
