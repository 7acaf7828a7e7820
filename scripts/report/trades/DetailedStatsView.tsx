/*
 * Draws a table of trade statistics with a column for the trades together and one for each
 * direction that occurs. The trades are split by direction and each group goes through
 * computeDirectionTradeStats, memoised on the array. ROWS then turns the figures of a column into
 * one cell per metric. A cell is either a finished text or an amount with its percentage, and
 * DualValueCell orders those two by the display mode.
 */
import { useMemo } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import type { BacktestTrade } from '#pine/backtest/BacktestResult.ts'
import { formatFigure, formatPercent, type DisplayMode } from '#scripts/report/reportFormat.ts'
import { computeDirectionTradeStats, type DirectionTradeStats } from './computeDirectionTradeStats.ts'
import './trades.css'

/** A text, or an amount together with its percentage. */
type Cell = { text: string; isGood?: boolean } | { amount: number; percent: number }

const whole = (value: number): Cell => ({ text: formatFigure(value, 0) })
/**
 * `isGood` marks the text with a positive sign. Otherwise the attribute is left out, so a low
 * share looks neutral and not bad.
 */
const share = (percent: number, isGood = false): Cell => ({ text: formatPercent(percent), isGood })

/**
 * The order of the entries is the order of the table's rows, and each key is both the label to
 * translate and the React key. Losses arrive as positive amounts and are negated here, so that
 * they show as losses.
 */
const ROWS: Record<string, (stats: DirectionTradeStats) => Cell> = {
  'scriptStudio.summary.stats.totalVolume': (s) => whole(s.totalTrades),
  'scriptStudio.summary.stats.winTrades': (s) => whole(s.winTrades),
  'scriptStudio.summary.stats.lossTrades': (s) => whole(s.lossTrades),
  'scriptStudio.summary.stats.flatTrades': (s) => whole(s.flatTrades),
  'scriptStudio.common.winRate': (s) => share(s.winRate, s.winRate >= 50),
  'scriptStudio.summary.stats.avgPnl': (s) => ({ amount: s.avgPnl, percent: s.avgPnlPct }),
  'scriptStudio.summary.stats.avgWinTrade': (s) => ({ amount: s.avgWin, percent: s.avgWinPct }),
  'scriptStudio.summary.stats.avgLossTrade': (s) => ({ amount: -s.avgLoss, percent: -s.avgLossPct }),
  'scriptStudio.summary.stats.avgWinLossRatio': (s) => ({ text: formatFigure(s.avgWinLossRatio, 3) }),
  'scriptStudio.summary.stats.maxWinTrade': (s) => ({ amount: s.maxWin, percent: s.maxWinPct }),
  'scriptStudio.summary.stats.maxWinShare': (s) => share(s.maxWinOfTotalProfit),
  'scriptStudio.summary.stats.maxLossTrade': (s) => ({ amount: -s.maxLoss, percent: -s.maxLossPct }),
  'scriptStudio.summary.stats.maxLossShare': (s) => share(s.maxLossOfTotalLoss),
  'scriptStudio.summary.stats.avgBars': (s) => whole(s.avgBars),
  'scriptStudio.summary.stats.avgWinBars': (s) => whole(s.avgWinBars),
  'scriptStudio.summary.stats.avgLossBars': (s) => whole(s.avgLossBars),
}

interface DetailedStatsViewProps {
  trades: readonly BacktestTrade[]
  displayMode: DisplayMode
  currency: string
}

export function DetailedStatsView({ trades, ...units }: DetailedStatsViewProps) {
  const { t } = useI18n()
  const columns = useDirectionTradeStats(trades)
  return (
    <table className="report-table report-stats">
      <thead>
        <tr>
          <th scope="col">{t('scriptStudio.summary.stats.metric')}</th>
          {columns.map(({ titleKey }) => (
            <th key={titleKey} scope="col" className="report-table__figure">
              {t(titleKey)}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {Object.entries(ROWS).map(([labelKey, cellOf]) => (
          <tr key={labelKey}>
            <th scope="row">{t(labelKey)}</th>
            {columns.map(({ titleKey, stats }) => {
              const cell = cellOf(stats)
              return (
                <td key={titleKey} className="report-table__figure">
                  {'text' in cell ? (
                    <span data-sign={cell.isGood ? 1 : undefined}>{cell.text}</span>
                  ) : (
                    <DualValueCell {...cell} {...units} />
                  )}
                </td>
              )
            })}
          </tr>
        ))}
      </tbody>
    </table>
  )
}

/** All trades, and each direction that has any. */
function useDirectionTradeStats(trades: readonly BacktestTrade[]) {
  // Goes by the identity of the array: a caller that builds a new one on each render has the
  // figures computed again each time.
  return useMemo(() => {
    const directions = [
      { titleKey: 'scriptStudio.summary.long', members: trades.filter(({ direction }) => direction === 'long') },
      { titleKey: 'scriptStudio.summary.short', members: trades.filter(({ direction }) => direction === 'short') },
    ]
    // The first column stays even when there are no trades, with figures of 0. Five long trades
    // and no short one give two columns, all and long.
    return [
      { titleKey: 'scriptStudio.common.all', members: trades },
      ...directions.filter(({ members }) => members.length > 0),
    ].map(({ titleKey, members }) => ({ titleKey, stats: computeDirectionTradeStats(members) }))
  }, [trades])
}

type DualValueCellProps = Omit<DetailedStatsViewProps, 'trades'> & { amount: number; percent: number }

function DualValueCell({ amount, percent, displayMode, currency }: DualValueCellProps) {
  const texts = [formatPercent(percent), formatStatsMoney(amount, currency)]
  // The percentage leads unless the mode is absolute, which swaps the two. The sign on the leading
  // line comes from the amount in both modes.
  const [primary, secondary] = displayMode === 'absolute' ? texts.toReversed() : texts
  return (
    <>
      <div data-sign={Math.sign(amount)}>{primary}</div>
      <div className="report-dim">{secondary}</div>
    </>
  )
}

function formatStatsMoney(amount: number, currency: string): string {
  // Zero is written without decimals or currency. This also catches the -0 that ROWS makes by
  // negating a loss of 0. The trim removes the space that an empty currency would leave.
  return amount === 0 ? '0' : `${formatFigure(amount, 2)} ${currency}`.trim()
}
