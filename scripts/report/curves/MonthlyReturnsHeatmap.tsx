/*
 * Lays out monthly returns as a table with a row for each year, twelve month cells and a yearly
 * total. The records are sorted once, and both the grouping by year and the totals rely on that
 * order. One scale is shared by all cells, so equal tints mean equal sizes of return across years.
 */
import type { CSSProperties } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import type { MonthlyReturn } from '#pine/backtest/BacktestResult.ts'
import { formatFigure, formatPercent } from '#scripts/report/reportFormat.ts'
import './curves.css'

/**
 * Counted from 0 to 11 like `month` in the records; 1 is added only for display.
 */
const MONTHS = Array.from({ length: 12 }, (_, month) => month)

/** The share of the colour in a cell, in percent. */
const TINT = { weakest: 14, strongest: 80 }
/** From this tint on, text in the cell's own colour can no longer be read. */
const STRONG_TINT = 45

export function MonthlyReturnsHeatmap({ monthlyReturns }: { monthlyReturns: readonly MonthlyReturn[] }) {
  const { t } = useI18n()
  if (monthlyReturns.length === 0) return null
  // Sorts a copy, so the caller's array keeps its order.
  const sorted = monthlyReturns.toSorted((a, b) => a.year - b.year || a.month - b.month)
  // The floor of 1 avoids a division by zero when all months are flat, and keeps tiny returns from
  // getting the strongest tint.
  const scale = Math.max(1, ...sorted.map(({ returnPct }) => Math.abs(returnPct)))
  // A Set keeps the order of insertion, so the years ascend. Each year comes from a record, so its
  // `months` is never empty and its first and last entries exist.
  const years = [...new Set(sorted.map(({ year }) => year))].map((year) => ({
    year,
    months: sorted.filter((record) => record.year === year),
  }))
  return (
    <table className="report-heatmap">
      <thead>
        <tr>
          <th scope="col">{t('scriptStudio.charts.yearLabel')}</th>
          {MONTHS.map((month) => (
            <th key={month} scope="col">
              {t('scriptStudio.charts.monthLabel', { month: month + 1 })}
            </th>
          ))}
          <th scope="col">{t('scriptStudio.charts.annualLabel')}</th>
        </tr>
      </thead>
      <tbody>
        {years.map(({ year, months }) => (
          <tr key={year}>
            <th scope="row">{year}</th>
            {MONTHS.map((month) => (
              <MonthCell key={month} record={months.find((record) => record.month === month)} scale={scale} />
            ))}
            <YearCell startEquity={months[0]!.startEquity} endEquity={months.at(-1)!.endEquity} />
          </tr>
        ))}
      </tbody>
    </table>
  )
}

function MonthCell({ record, scale }: { record: MonthlyReturn | undefined; scale: number }) {
  const { t } = useI18n()
  if (!record) return <td data-state="empty">—</td>
  const { year, month, returnPct } = record
  // With a scale of 10, a return of -5 gives 14 + 66 × 0.5 = 47, which counts as strong; a return
  // of 4 gives 40.4, which does not.
  const tint = TINT.weakest + (TINT.strongest - TINT.weakest) * (Math.abs(returnPct) / scale)
  return (
    <td
      data-state={['negative', 'flat', 'positive'][Math.sign(returnPct) + 1]}
      data-strong={tint >= STRONG_TINT || undefined}
      style={{ '--tint': `${tint}%` } as CSSProperties}
      title={t('scriptStudio.charts.cellTooltip', { year, month: month + 1, value: formatFigure(returnPct, 2) })}
    >
      {formatFigure(returnPct, 1)}
    </td>
  )
}

function YearCell({ startEquity, endEquity }: { startEquity: number; endEquity: number }) {
  // Measured from the start of the year's first recorded month to the end of its last, so the
  // months compound instead of being added up. From 1000 to 1100 is 10%. A start of zero or less
  // yields 0.
  const total = startEquity > 0 ? ((endEquity - startEquity) / startEquity) * 100 : 0
  return <td data-sign={total >= 0 ? 1 : -1}>{formatPercent(total, 1)}</td>
}
