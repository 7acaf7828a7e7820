/*
 * Adds up the newest day's broker positions in a futures product and shows net position, net
 * change, concentration and the largest holders on both sides. The fetched rows are cut to a
 * single trading day before any sum is taken, because positions of two days added together would
 * count the same holdings twice. One function does the arithmetic on that day's rows, and the two
 * tables rank the same rows with the same helper, so the concentration figures and the listed
 * brokers describe the same members.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { CardStateView } from '#features/market/company/CardStateView.tsx'
import { cutName } from '#features/market/company/companyTexts.ts'
import { DatasetTable, type DatasetColumn } from '#features/market/company/DatasetTable.tsx'
import { useCnDatasetRows } from '#features/market/company/useCnDatasetRows.ts'
import {
  FactList,
  formatCompactDate,
  formatQuantity,
  SectionNote,
  signedQuantity,
} from '#features/market/panelParts.tsx'
import type { fetchFuturesHoldingRanksWithFallback } from '#market-data/reference/futures/futuresStatistics.ts'
import { formatFixed, MISSING_NUMBER } from '#packages/core/numbers/decimals.ts'
import { changeColumn, fetchHolding, isFuture, latestDay } from './FuturesMarketPanels.tsx'

type HoldingRow = Awaited<ReturnType<typeof fetchFuturesHoldingRanksWithFallback>>[number]

/**
 * Bounds both the tables and the concentration sums. The label keys carry the 5 in their names, so
 * another value here needs other texts too.
 */
const TOP_MEMBERS = 5

/** What the largest positions in a product add up to, and who holds most on each side. */
export function FutHoldingSummaryPanel() {
  const { t } = useI18n()
  // Key, fetcher and product check match those of FutHoldingPanel, so both panels ask for the same
  // dataset.
  const state = useCnDatasetRows('fut_holding', fetchHolding, isFuture)
  return (
    <CardStateView state={state} emptyText={t('panelExtras.futures.emptySummary')}>
      {(rows) => <HoldingSummary rows={latestDay(rows)} />}
    </CardStateView>
  )
}

function HoldingSummary({ rows }: { rows: readonly HoldingRow[] }) {
  const { t } = useI18n()
  // The assertion holds only while there are rows, since the function returns null for an empty
  // list.
  const summary = summarizeFuturesHolding(rows)!
  const sidesOf = (long: string, short: string) => t('panelExtras.futures.longShortHint', { long, short })
  const facts = [
    {
      label: t('panelExtras.futures.netPosition'),
      value: <span data-sign={Math.sign(summary.netLong)}>{signedQuantity(summary.netLong)}</span>,
      under: sidesOf(formatQuantity(summary.longTotal), formatQuantity(summary.shortTotal)),
    },
    {
      label: t('panelExtras.futures.netChangeToday'),
      value: <span data-sign={Math.sign(summary.netChg)}>{signedQuantity(summary.netChg)}</span>,
      under: sidesOf(signedQuantity(summary.longChgTotal), signedQuantity(summary.shortChgTotal)),
    },
    {
      label: t('panelExtras.futures.top5Concentration'),
      value: `${formatConcentration(summary.long5Concentration)} / ${formatConcentration(summary.short5Concentration)}`,
      under: t('panelExtras.futures.totalVolumeHint', { value: formatQuantity(summary.volTotal) }),
    },
  ]
  // Each table ranks for itself, so a broker that is large on both sides stands in both.
  return (
    <>
      <SectionNote>{formatCompactDate(summary.tradeDate)}</SectionNote>
      <FactList isWide facts={facts} />
      <DatasetTable rows={largestBy(rows, 'longHld')} columns={columnsOf('top5Long', 'longHld', 'longChg')} />
      <DatasetTable rows={largestBy(rows, 'shortHld')} columns={columnsOf('top5Short', 'shortHld', 'shortChg')} />
      <p className="market-note">{t('panelExtras.futures.brokerCount', { count: summary.brokerCount })}</p>
    </>
  )
}

/** Null without rows. The concentrations are the parts that the five largest hold, from 0 to 1. */
export function summarizeFuturesHolding(rows: readonly HoldingRow[]) {
  const [first] = rows
  if (!first) return null
  const sumOf = (field: 'longHld' | 'shortHld' | 'vol' | 'longChg' | 'shortChg', list = rows) =>
    list.reduce((sum, row) => sum + row[field], 0)
  // The check keeps a side without positions at 0 instead of dividing by zero. With positions 60,
  // 50, 40, 20, 20 and 10 the five largest hold 190 of 200, which gives 0.95.
  const concentrationOf = (field: 'longHld' | 'shortHld') =>
    sumOf(field) > 0 ? sumOf(field, largestBy(rows, field)) / sumOf(field) : 0
  const [longTotal, shortTotal] = [sumOf('longHld'), sumOf('shortHld')]
  const [longChgTotal, shortChgTotal] = [sumOf('longChg'), sumOf('shortChg')]
  // Net figures are long minus short: 900 long against 1000 short gives -100. In the same way,
  // longs up 50 and shorts up 80 give a net change of -30, although both sides grew.
  return {
    symbol: first.symbol,
    tradeDate: first.tradeDate,
    brokerCount: rows.length,
    longTotal,
    shortTotal,
    volTotal: sumOf('vol'),
    longChgTotal,
    shortChgTotal,
    netLong: longTotal - shortTotal,
    netChg: longChgTotal - shortChgTotal,
    long5Concentration: concentrationOf('longHld'),
    short5Concentration: concentrationOf('shortHld'),
  }
}

function largestBy(rows: readonly HoldingRow[], field: 'longHld' | 'shortHld'): HoldingRow[] {
  // toSorted works on a copy, so the caller's rows keep their order for the other table. Equal
  // positions stay in the order they came, and a day with fewer than five brokers returns them
  // all.
  return rows.toSorted((a, b) => b[field] - a[field]).slice(0, TOP_MEMBERS)
}

/**
 * The two fields have to name the same side, or the change column would belong to other positions
 * than the ones shown.
 */
function columnsOf(
  name: 'top5Long' | 'top5Short',
  held: 'longHld' | 'shortHld',
  change: 'longChg' | 'shortChg',
): DatasetColumn<HoldingRow>[] {
  return [
    {
      labelKey: `panelExtras.futures.${name}`,
      cell: ({ broker }) => cutName(broker, 8),
      title: ({ broker }) => broker,
      isName: true,
    },
    { labelKey: 'panelExtras.futures.colHeld', cell: (row) => formatQuantity(row[held]) },
    changeColumn(change),
  ]
}

function formatConcentration(part: number): string {
  return Number.isFinite(part) ? `${formatFixed(part * 100, 1)}%` : MISSING_NUMBER
}
