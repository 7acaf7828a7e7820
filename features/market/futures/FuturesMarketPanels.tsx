/*
 * Describes two futures tables, broker positions and warehouse stocks, as settings for
 * datasetPanel, and exports the pieces that the holding summary shares. Both turn the instrument
 * into a qualified code, fetch rows for it and keep the newest day before showing anything. The
 * date above each table is read from the first remaining row, which is enough because all rows
 * left are of one day. Cells are plain functions and not components, so they translate with the
 * imported t instead of the hook.
 */
import { t } from '#app/i18n/i18n.ts'
import { cutName } from '#features/market/company/companyTexts.ts'
import { datasetPanel, type DatasetColumn } from '#features/market/company/DatasetTable.tsx'
import { formatCompactDate, formatQuantity, signedQuantity } from '#features/market/panelParts.tsx'
import {
  fetchFuturesHoldingRanksWithFallback,
  fetchFuturesWarehouseStocksWithFallback,
} from '#market-data/reference/futures/futuresStatistics.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { MISSING_NUMBER } from '#packages/core/numbers/decimals.ts'

const MAX_MEMBERS = 20

export const isFuture = ({ type }: StockInfo) => type === 'futures'

/** The exchange ranks its members once a day. */
export const fetchHolding = (stock: StockInfo) => fetchFuturesHoldingRanksWithFallback(toQualifiedCode(stock))

/** The newest day's rows. The readers put that day first. */
export function latestDay<Row extends { tradeDate: string }>(rows: readonly Row[]): readonly Row[] {
  // Rows dated 0612, 0612 and 0611 leave the first two. This rests on the order: with an older day
  // in front, that day would be kept. An empty list never runs the callback, so the assertion does
  // no harm there.
  return rows.filter(({ tradeDate }) => tradeDate === rows[0]!.tradeDate)
}

export function changeColumn<Field extends string>(field: Field): DatasetColumn<Record<Field, number>> {
  return {
    labelKey: 'panelExtras.futures.colChange',
    // A change of 0 shows the same mark as a missing number, while the sign is still taken from
    // the raw field.
    cell: ({ [field]: change }) => (change ? signedQuantity(change) : MISSING_NUMBER),
    sign: (row) => row[field],
  }
}

/** The members of the exchange that trade the product most, with their positions. */
export const FutHoldingPanel = datasetPanel({
  dataset: 'fut_holding',
  fetcher: fetchHolding,
  applies: isFuture,
  emptyKey: 'panelExtras.futures.emptyHolding',
  // The day is chosen before the cut, so the limit counts brokers of one day. They stay in the
  // order in which they were delivered.
  arrange: (rows) => latestDay(rows).slice(0, MAX_MEMBERS),
  // Reads the first row without a check and so needs at least one.
  note: ([row]) => formatCompactDate(row!.tradeDate),
  columns: [
    {
      labelKey: 'panelExtras.futures.colBroker',
      cell: ({ broker }) => cutName(broker, 8),
      title: ({ broker }) => broker,
      isName: true,
    },
    { labelKey: 'panelExtras.futures.colLong', cell: ({ longHld }) => formatQuantity(longHld) },
    changeColumn('longChg'),
    { labelKey: 'panelExtras.futures.colShort', cell: ({ shortHld }) => formatQuantity(shortHld) },
    changeColumn('shortChg'),
  ],
  under: ({ vol }) => t('panelExtras.futures.totalVolumeHint', { value: formatQuantity(vol) }),
})

/** What lies in the exchange's warehouses. */
export const FutWsrPanel = datasetPanel({
  dataset: 'fut_wsr',
  fetcher: (stock: StockInfo) => fetchFuturesWarehouseStocksWithFallback(toQualifiedCode(stock)),
  applies: isFuture,
  emptyKey: 'panelExtras.futures.emptyWsr',
  arrange: (rows) => latestDay(rows),
  note: ([row]) => formatCompactDate(row!.tradeDate),
  columns: [
    {
      labelKey: 'panelExtras.futures.colWarehouse',
      cell: ({ warehouse }) => cutName(warehouse, 12),
      title: ({ warehouse }) => warehouse,
      isName: true,
    },
    { labelKey: 'panelExtras.futures.colWsrVolume', cell: ({ vol }) => formatQuantity(vol) },
    changeColumn('volChg'),
    {
      labelKey: 'panelExtras.futures.colUnit',
      // Only the Chinese word for lots is translated. Other units appear as delivered, and an
      // empty one becomes the missing mark.
      cell: ({ unit }) => (unit === '手' ? t('platformUi.formatters.lots') : unit || MISSING_NUMBER),
    },
  ],
})
