/*
 * Shows the latest number of shareholders, its change and a line chart of the periods before it.
 * The rows pass through the shared card view first, so the inner component starts with at least
 * one. It sorts them by period once, and the headline, the chart and the tooltip all read from
 * that sorted list, which keeps their positions in step.
 */
import { useMemo } from 'react'
import { formatCompactAmount } from '#app/i18n/numbers/magnitudes.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import BaseChart from '#app/kit/business-chart/BaseChart.tsx'
import { useChartTheme } from '#app/kit/theme/useChartTheme.ts'
import { formatCompactDate, SectionNote } from '#features/market/panelParts.tsx'
import { fetchHolderNumbersWithFallback } from '#market-data/reference/companies/holders.ts'
import { formatCount, MISSING_NUMBER } from '#packages/core/numbers/decimals.ts'
import { CardStateView } from './CardStateView.tsx'
import { reportPeriodText } from './companyTexts.ts'
import { useCnDatasetRows } from './useCnDatasetRows.ts'

/**
 * The sign is set by hand before the absolute value, to get a real minus in place of a hyphen:
 * -1200 becomes a minus followed by the formatted 1200. No change has no sign.
 */
const changeText = (change: number) => `${change > 0 ? '+' : change < 0 ? '−' : ''}${formatCount(Math.abs(change))}`

type HolderCount = Awaited<ReturnType<typeof fetchHolderNumbersWithFallback>>[number]

/** How many hold the company. Fewer holders mean that its shares concentrate. */
export function HolderNumbersPanel() {
  const { t } = useI18n()
  const state = useCnDatasetRows('stk_holdernumber', fetchHolderNumbersWithFallback)
  return (
    <CardStateView state={state} emptyText={t('marketIntel.fundamental.holderNumbers.empty')}>
      {(rows) => <HolderNumbers rows={rows} />}
    </CardStateView>
  )
}

function HolderNumbers({ rows }: { rows: readonly HolderCount[] }) {
  const { t, locale } = useI18n()
  const [, , lineColor] = useChartTheme().palette
  // Oldest first, as the chart runs from left to right and the last entry serves as the headline.
  // The memo keeps the same list between renders; a new one each time would also rebuild the chart
  // option below.
  const counts = useMemo(() => rows.toSorted((a, b) => (a.endDate < b.endDate ? -1 : 1)), [rows])
  const { endDate, holderNum, holderNumChange: change } = counts.at(-1)!
  // An unknown change is kept apart from a number, as it must neither take a colour nor claim that
  // shares concentrate.
  const isConcentrating = change !== null && change < 0
  // The label interval is the number of labels skipped between two shown ones. With 8 periods it
  // is 6, so only the first and the last are labelled; the lower limit of 0 covers a single
  // period.
  const option = useMemo(
    () => ({
      grid: { left: 44, right: 8, top: 10, bottom: 24 },
      xAxis: {
        type: 'category',
        data: counts.map((count) => count.endDate),
        axisLabel: { fontSize: 11, formatter: reportPeriodText, interval: Math.max(0, counts.length - 2) },
      },
      yAxis: {
        type: 'value',
        scale: true,
        splitNumber: 3,
        splitLine: { lineStyle: { opacity: 0.15 } },
        axisLabel: { fontSize: 11, formatter: (value: number) => formatCompactAmount(value, 0) },
      },
      tooltip: {
        trigger: 'axis',
        // A tooltip on the axis receives a list with one entry per series. There is one series
        // here, so the first entry is enough, and its index points into the sorted counts.
        formatter: ([{ dataIndex }]: [{ dataIndex: number }]) =>
          t('marketIntel.fundamental.holderNumbers.tooltip', {
            date: formatCompactDate(counts[dataIndex]!.endDate),
            count: formatCount(counts[dataIndex]!.holderNum),
          }),
      },
      series: [
        {
          type: 'line',
          smooth: true,
          symbol: 'circle',
          symbolSize: 5,
          color: lineColor,
          lineStyle: { width: 2 },
          areaStyle: { opacity: 0.08 },
          data: counts.map((count) => count.holderNum),
        },
      ],
    }),
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- the texts change with the language
    [counts, locale, lineColor],
  )
  return (
    <>
      <SectionNote>{formatCompactDate(endDate)}</SectionNote>
      <p className="market-holders">
        <b>{formatCount(holderNum)}</b>
        <span data-sign={change === null ? undefined : isConcentrating ? -1 : 1}>
          {change === null ? MISSING_NUMBER : changeText(change)}
        </span>
        {isConcentrating && t('marketIntel.fundamental.holderNumbers.concentrating')}
      </p>
      <BaseChart height={160} option={option} />
    </>
  )
}
