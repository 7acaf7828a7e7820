/*
 * Lists finished positions with their span, largest size, cost, sale price and profit, and how the
 * price has moved since the sale. The table takes a growing slice of the records and asks for
 * quotes for that slice alone. Each row then reads its own live quote and compares it with the
 * sale through `moveAfterSale`. Figures that aren't known show as a dash.
 */
import { memo, useState } from 'react'
import { formatCompactAmount, getMagnitudeWords, usesEnglishMagnitudes } from '#app/i18n/numbers/magnitudes.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import {
  formatHoldingNumber,
  formatSignedAmount,
  sharedDecimals,
  valueTone,
} from '#features/holdings/holdingNumbers.ts'
import { liveHoldingQuote } from '#features/holdings/pane/holdingValues.ts'
import { useHoldingQuote } from '#features/holdings/pane/useHeldRows.ts'
import { useMobileWatchlistQuotes } from '#market-data/quotes/watchlist/useMobileWatchlistQuotes.ts'
import { useBoardNames } from '#market-data/reference/boardNames.ts'
import { WAN } from '#packages/core/numbers/magnitudes.ts'
import { formatSignedPercent } from '#state/review/model/model.ts'
import { moveAfterSale, type ClosedPosition } from './closedPositions.ts'

const ROWS_AT_ONCE = 10
const PRICE_DECIMALS = 3
const UNKNOWN = '—'

interface ClosedPositionsTableProps {
  /**
   * Taken from the front in the given order, so the caller decides which positions are seen before
   * the button is pressed.
   */
  records: readonly ClosedPosition[]
  nowMs: number
  /**
   * Null leaves the industry out of the line below the name.
   */
  industryOf: (symbol: string) => string | null
  /** Opens the trades of a holding. */
  onOpen: (id: string) => void
}

/** How finished positions ended, and what the price has done since. */
export function ClosedPositionsTable({ records, nowMs, industryOf, onOpen }: ClosedPositionsTableProps) {
  const { t } = useI18n()
  const [shownCount, setShownCount] = useState(ROWS_AT_ONCE)
  const shown = records.slice(0, shownCount)
  // Only rows on the screen ask for quotes, so a long history costs nothing until it is unfolded.
  useMobileWatchlistQuotes(shown.map(({ stock }) => stock))
  // With 23 records this is 13, then 3 after one press and -7 after two, when the button goes
  // away. The slice above simply ends with the records.
  const hiddenCount = records.length - shownCount
  return (
    <div className="closed-positions">
      <table className="holdings-table" aria-label={t('holdingDay.view.closedAria')}>
        <thead>
          <tr>
            <th>{t('holdingDay.view.col.nameCode')}</th>
            <th>{t('holdingDay.view.closedCol.span')}</th>
            <th data-number>{t('holdingDay.view.closedCol.max')}</th>
            <th data-number>{t('holdingDay.view.closedCol.costSell')}</th>
            <th data-number>{t('holdingDay.view.closedCol.pnl')}</th>
            <th data-number>{t('holdingDay.view.closedCol.after')}</th>
          </tr>
        </thead>
        <tbody>
          {shown.map((record) => (
            <ClosedRow
              key={record.key}
              record={record}
              nowMs={nowMs}
              industry={industryOf(record.symbol)}
              onOpen={onOpen}
            />
          ))}
        </tbody>
      </table>
      {hiddenCount > 0 && (
        <Button size="sm" variant="ghost" onClick={() => setShownCount(shownCount + ROWS_AT_ONCE)}>
          {t('holdingDay.view.closedMore', { n: hiddenCount })}
        </Button>
      )}
    </div>
  )
}

interface ClosedRowProps {
  record: ClosedPosition
  nowMs: number
  industry: string | null
  /**
   * Gets `record.key`, which therefore has to be the id of the holding.
   */
  onOpen: (id: string) => void
}

/**
 * Skips rendering while all props keep their identity. A new `nowMs` renders every row shown.
 */
const ClosedRow = memo(function ClosedRow({ record, nowMs, industry, onOpen }: ClosedRowProps) {
  const { t } = useI18n()
  const boardNameOf = useBoardNames()
  const live = liveHoldingQuote(record.stock, useHoldingQuote(record.stock), nowMs)
  // Without a live quote the price goes in as null. A 0 would read as a total loss since the sale.
  const { afterPct, afterKind } = moveAfterSale(record, live?.price ?? null)
  // Only null becomes the dash, so a change of exactly 0 is still shown as a percentage.
  const percent = (value: number | null) => (value === null ? UNKNOWN : formatSignedPercent(value))
  // `slice(5)` drops the year and its hyphen from a date written as year-month-day.
  return (
    <tr>
      <td>
        <button type="button" className="holdings-table__name" onClick={() => onOpen(record.key)}>
          {record.name}
        </button>
        <small>{[record.symbol, industry && boardNameOf(industry)].filter(Boolean).join(' · ')}</small>
      </td>
      <td data-facts>
        {t('holdingDay.view.closedSpan', {
          first: record.firstOn.slice(5),
          closed: record.closedOn.slice(5),
          days: record.days,
        })}
      </td>
      <td data-number data-facts>
        {t('holdingDay.view.closedMax', {
          shares: formatHoldingNumber(record.maxQuantity, sharedDecimals([record.maxQuantity])),
          invested: formatInvested(record.invested),
        })}
      </td>
      <td data-number>
        {formatHoldingNumber(record.avgCost, PRICE_DECIMALS)}
        <small>{formatHoldingNumber(record.sellPrice, PRICE_DECIMALS)}</small>
      </td>
      <td data-number data-tone={valueTone(record.realizedPnl)}>
        {formatSignedAmount(record.realizedPnl)}
        <small>{percent(record.realizedPct)}</small>
      </td>
      <td data-number data-tone={valueTone(afterPct)}>
        {percent(afterPct)}
        {afterKind && <small>{t(`holdingDay.view.${afterKind}`)}</small>}
      </td>
    </tr>
  )
})

/** 9,850, but 12.05K or 1.21 万. */
function formatInvested(amount: number): string {
  // The unit is chosen without the sign, so -9,850 stays as plain as 9,850. Below the limit no
  // unit is added, even if rounding reaches it, as with 9,999.6.
  if (Math.abs(amount) < WAN) return formatHoldingNumber(amount, 0)
  if (usesEnglishMagnitudes()) return formatCompactAmount(amount)
  // 12,050 is divided to 1.205 here, before the formatter rounds it.
  return `${formatHoldingNumber(amount / WAN)} ${getMagnitudeWords().wan}`
}
