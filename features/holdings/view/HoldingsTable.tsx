/*
 * Shows open holdings in a table that can be sorted, with live values in each row. Pressing a
 * header stores the column, the direction and the moment, and the order is worked out from a
 * single reading of the quotes. The rows then follow the market on their own: each one subscribes
 * to its quote, so a tick changes figures without moving lines. Actions of a row go to the parent
 * with the holding's id.
 */
import { memo, useMemo, useState } from 'react'
import { compareNames } from '#app/i18n/compareNames.ts'
import { formatInstrumentPrice } from '#app/i18n/numbers/formatInstrumentPrice.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import {
  formatHoldingNumber,
  formatSignedAmount,
  sharedDecimals,
  valueTone,
} from '#features/holdings/holdingNumbers.ts'
import type { HeldInstrument } from '#features/holdings/pane/heldInstruments.ts'
import { pricedRowOf } from '#features/holdings/pane/holdingValues.ts'
import { HoldingRowMenu } from '#features/holdings/pane/HoldingRowMenu.tsx'
import { useHeldRow } from '#features/holdings/pane/useHeldRows.ts'
import type { RawCloses } from '#features/holdings/pane/useRawCloses.ts'
import { holdingChangeLabel, type HoldingChange } from '#features/holdings/recording/recordedRows.ts'
import type { HoldingActionHandler } from '#features/holdings/useHoldingDialogs.tsx'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { shownQuoteOf } from '#market-data/quotes/useShownQuote.ts'
import { formatSignedPercent } from '#state/review/model/model.ts'
import type { PricedProps } from './HoldingsSummary.tsx'

/**
 * Except for 'name', each key is also a field of the priced row and is read as `row[sort.key]`. A
 * new column needs a field of the same name there.
 */
type SortKey = 'name' | 'quantity' | 'cost' | 'marketValue' | 'pnl' | 'todayPnl'

interface Sort {
  key: SortKey
  dir: 'asc' | 'desc'
  /** When it was asked for. The prices of that moment place the rows. */
  atMs: number
}

const COST_DECIMALS = 3

interface HoldingsTableProps extends PricedProps {
  /** Against the record of the day before, by symbol. */
  changes: ReadonlyMap<string, HoldingChange>
  onAction: HoldingActionHandler
}

/** What is held, at live prices. A tick renders only the rows whose price moved. */
export function HoldingsTable({ held, nowMs, closes, changes, onAction }: HoldingsTableProps) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  // Null keeps the order in which the holdings were given, until a header is pressed.
  const [sort, setSort] = useState<Sort | null>(null)
  // Rows are placed when somebody asks for an order. Later ticks never move them.
  const sorted = useMemo(() => {
    if (!sort) return held
    const keyed = held.map((own) => {
      // Reads the quote without a hook, so a tick doesn't run this again. A change of `held` or
      // `closes` does, and then takes the quotes of that time together with the old `atMs`.
      const row = pricedRowOf(own, shownQuoteOf(own.stock), sort.atMs, closes.get(own.holding.id))
      return { own, value: sort.key === 'name' ? nameOf(own.stock) : row[sort.key] }
    })
    // `keyed` is a fresh array, so sorting in place leaves the `held` prop as it was. Equal values
    // keep their given order.
    return keyed.sort((a, b) => compareValues(a.value, b.value, sort.dir)).map(({ own }) => own)
  }, [held, sort, closes, nameOf])
  const header = (id: SortKey, labelKey: string) => ({
    id,
    label: t(labelKey),
    sort,
    // A press always makes a new object, so the rows are placed again at current prices.
    onSort: () => setSort({ key: id, dir: nextDirection(id, sort), atMs: Date.now() }),
  })
  // Rows and closes go by the holding's id, because several holdings may share a symbol. `changes`
  // goes by symbol, so such holdings show the same change.
  return (
    <table className="holdings-table" aria-label={t('holdingDay.view.title')}>
      <thead>
        <tr>
          <HoldingsSortHeader {...header('name', 'holdingDay.view.col.nameCode')} align="left" />
          <HoldingsSortHeader {...header('quantity', 'reviewFlow.common.col.quantity')} isDetail />
          <HoldingsSortHeader {...header('cost', 'holdingDay.view.col.cost')} isMinor />
          <HoldingsSortHeader {...header('marketValue', 'reviewFlow.holdingsStep.summary.marketValue')} />
          <HoldingsSortHeader {...header('pnl', 'holdingDay.pane.total')} />
          <HoldingsSortHeader {...header('todayPnl', 'holdingDay.pane.day')} />
          <th aria-hidden />
        </tr>
      </thead>
      <tbody>
        {sorted.map((own) => (
          <TableRow
            key={own.holding.id}
            held={own}
            nowMs={nowMs}
            closes={closes.get(own.holding.id)}
            change={changes.get(own.holding.symbol)}
            onAction={onAction}
          />
        ))}
      </tbody>
    </table>
  )
}

interface TableRowProps {
  held: HeldInstrument
  nowMs: number
  closes: RawCloses | undefined
  change: HoldingChange | undefined
  onAction: HoldingActionHandler
}

/**
 * The memo holds only while `held`, `closes`, `change` and `onAction` keep their identity. A
 * wrapper function made for each row in the table would render all of them on every pass.
 */
const TableRow = memo(function TableRow({ held, nowMs, closes, change, onAction }: TableRowProps) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const { stock, holding } = held
  // Subscribes this row to its own quote, in place of one subscription for the whole table.
  const row = useHeldRow(held, nowMs, closes)
  const name = nameOf(stock)
  const percent = (value: number | null) => formatSignedPercent(value)
  // A deleted holding shows its name as plain text, because the trades dialog ignores deleted
  // holdings and would close at once. The star and the title mark a price that came from a
  // screenshot.
  return (
    <tr>
      <td>
        {holding.deletedAt ? (
          name
        ) : (
          <button type="button" className="holdings-table__name" onClick={() => onAction(holding.id, 'trades')}>
            {name}
          </button>
        )}
        <small>{[holding.symbol, holding.accountName].filter(Boolean).join(' · ')}</small>
      </td>
      <td data-number data-detail>
        {formatHoldingNumber(row.quantity, sharedDecimals([row.quantity]))}
        {change && <small>{holdingChangeLabel(t, change)}</small>}
      </td>
      <td data-number data-minor>
        {formatHoldingNumber(row.cost, COST_DECIMALS)}
      </td>
      <td data-number>
        {formatHoldingNumber(row.marketValue)}
        <small title={row.priceFromShot ? t('holdingDay.view.fromShot') : undefined}>
          {formatInstrumentPrice(row.price, stock.market, stock.code)}
          {row.priceFromShot && ' *'}
        </small>
      </td>
      <td data-number data-tone={valueTone(row.pnl)}>
        {formatSignedAmount(row.pnl)}
        <small>{percent(row.pnlPct)}</small>
      </td>
      <td data-number data-tone={valueTone(row.todayPnl)}>
        {formatSignedAmount(row.todayPnl)}
        <small data-tone={valueTone(row.todayPct)}>{percent(row.todayPct)}</small>
      </td>
      <td>
        <HoldingRowMenu name={name} holding={holding} onAction={(action) => onAction(holding.id, action)} />
      </td>
    </tr>
  )
})

interface HoldingsSortHeaderProps {
  id: SortKey
  label: string
  sort: Sort | null
  onSort: () => void
  align?: 'left' | 'right'
  /**
   * Sets the same data attribute that the cells of the column carry in the row. Header and cells
   * have to agree, or a style would treat only one of them.
   */
  isMinor?: boolean
  isDetail?: boolean
}

function HoldingsSortHeader({ id, label, sort, onSort, align = 'right', isMinor, isDetail }: HoldingsSortHeaderProps) {
  // Undefined for every column but the sorted one, which leaves out the arrow and reports 'none'
  // to screen readers.
  const dir = sort?.key === id ? sort.dir : undefined
  return (
    <th
      data-number={align === 'right' || undefined}
      data-minor={isMinor}
      data-detail={isDetail}
      aria-sort={dir === undefined ? 'none' : dir === 'desc' ? 'descending' : 'ascending'}
    >
      <Button size="xs" variant="ghost" onClick={onSort}>
        {label}
        {dir && (dir === 'desc' ? ' ↓' : ' ↑')}
      </Button>
    </th>
  )
}

/** Names begin with A, and figures with the largest. A second press turns the order. */
function nextDirection(key: SortKey, sort: Sort | null): Sort['dir'] {
  // Pressing the profit column gives desc, then asc, then desc again. Moving on to the name starts
  // at asc, whatever the direction was before.
  if (sort?.key === key) return sort.dir === 'desc' ? 'asc' : 'desc'
  return key === 'name' ? 'asc' : 'desc'
}

/** What isn't known comes last in both directions. */
function compareValues(a: string | number | null, b: string | number | null, dir: Sort['dir']): number {
  // Returns before the direction is applied, so it can't be turned. With a null and b 5 the result
  // is 1 - 0 = 1, which puts a behind b. Two unknown values give 0 and stay as they were.
  if (a === null || b === null) return Number(a === null) - Number(b === null)
  // For 120 and 80 the order is 40. Descending turns it into -40, so 120 comes first.
  const order = typeof a === 'string' && typeof b === 'string' ? compareNames(a, b) : Number(a) - Number(b)
  return dir === 'asc' ? order : -order
}
