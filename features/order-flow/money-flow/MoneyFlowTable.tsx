/*
 * Lists the main net amount of the last days as a table with small bars, a total and a badge for a
 * run of days in one direction. The rows are cut and reversed once, and the scale, the total and
 * the streak all come from that newest-first list. An unknown net stays null up to the cell, so it
 * gets no sign and no bar.
 */
import { formatWanAmount } from '#app/i18n/numbers/amounts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { formatCompactDate } from '#features/market/panelParts.tsx'
import { mainNetOf } from '#market-data/reference/trading/tradingStatistics.ts'
import { withRealMinus, type MaybeNumber } from '#packages/core/numbers/decimals.ts'
import { flowStreak } from './moneyFlowFigures.ts'
import type { MoneyFlowRow } from './useMoneyFlowSeries.ts'

interface MoneyFlowTableProps {
  /** Oldest first. */
  data: readonly MoneyFlowRow[]
  maxRows?: number
}

/** The last days, newest first, each with a bar to the side of its sign. */
export function MoneyFlowTable({ data, maxRows = 10 }: MoneyFlowTableProps) {
  const { t } = useI18n()
  // The cut comes before the reversal because the newest rows are at the end of the data.
  // toReversed makes a copy, so the caller's array keeps its order.
  const rows = data
    .slice(-maxRows)
    .toReversed()
    .map((row) => ({ tradeDate: row.tradeDate, net: mainNetOf(row) }))
  if (rows.length === 0) return null
  // The largest amount fills half the cell: nets of 30 and -60 give a scale of 60 and widths of
  // 25% and 50%. The floor of 1 prevents a division by zero when each net is zero or unknown.
  const scale = Math.max(1, ...rows.map(({ net }) => Math.abs(net ?? 0)))
  // An unknown net adds nothing here, though its day still counts in the number of days beside the
  // total.
  const total = rows.reduce((sum, { net }) => sum + (net ?? 0), 0)
  const streak = flowStreak(rows.map(({ net }) => net))
  return (
    <table className="flow-table">
      <thead>
        <tr>
          <th scope="col">{t('marketIntel.common.date')}</th>
          <th scope="col">{t('marketIntel.flowTable.mainNet')}</th>
          <th scope="col">{t('marketIntel.flowTable.trend')}</th>
        </tr>
      </thead>
      <tbody>
        {rows.map(({ tradeDate, net }) => (
          <tr key={tradeDate} data-sign={net === null ? undefined : net < 0 ? -1 : 1}>
            <td>{formatCompactDate(tradeDate)}</td>
            <td>{signedAmount(net)}</td>
            <td>{net !== null && <i style={{ width: `${(50 * Math.abs(net)) / scale}%` }} />}</td>
          </tr>
        ))}
      </tbody>
      <tfoot>
        <tr>
          <td colSpan={3}>
            {t('marketIntel.flowTable.totalDays', { count: rows.length })}
            {streak !== 0 && (
              <span data-sign={Math.sign(streak)}>
                <Badge>
                  {t(`marketIntel.flowTable.${streak > 0 ? 'streakIn' : 'streakOut'}`, { count: Math.abs(streak) })}
                </Badge>
              </span>
            )}
            <b data-sign={total < 0 ? -1 : 1}>{signedAmount(total)}</b>
          </td>
        </tr>
      </tfoot>
    </table>
  )
}

/** For amounts in 万元. */
export function signedAmount(amount: MaybeNumber): string {
  // Only amounts above zero get a plus; zero and missing amounts go to the formatter as they are.
  return withRealMinus((amount ?? 0) > 0 ? `+${formatWanAmount(amount)}` : formatWanAmount(amount))
}
