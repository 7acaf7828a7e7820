// A backtest as CSV. Numbers have a decimal point, a plain minus and no grouping, so that a spreadsheet reads them.
import { readText, t } from '#app/i18n/i18n.ts'
import { formatDate } from '#app/i18n/time/dateTexts.ts'
import { translateTimeframeLabel } from '#app/i18n/translateTimeframeLabel.ts'
import { instrumentDisplayTitle } from '#market-data/instruments/instrumentNames.ts'
import { formatFixed } from '#packages/core/numbers/decimals.ts'
import { toCsv } from '#packages/core/records/toCsv.ts'
import type { BacktestTrade } from '#pine/backtest/BacktestResult.ts'
import { formatQuantity, reportFormatFor, type ReportFormat } from '#scripts/report/reportFormat.ts'
import { dateOfBar } from '#scripts/run/bars/barDates.ts'
import type { BacktestReport } from '#scripts/run/BacktestReport.ts'

/**
 * A number in a cell goes to `toCsv` as it is; text has been formatted or translated before it
 * gets there.
 */
type Row = (string | number)[]

/**
 * What one cell of the trades table may read. The place in the list and the running total are here
 * because a trade alone does not tell them.
 */
interface TradeLine {
  trade: BacktestTrade
  /**
   * Counts from 0. The column adds 1, so the first trade is numbered 1.
   */
  index: number
  /**
   * Net profit of this trade and of those before it in the list, after fees. Nets of 17.80 and
   * then −32.10 give −14.30 on the second line.
   */
  cumulativePnl: number
  format: ReportFormat
}

/**
 * An empty line between sections, still two cells wide like the rows around it. The same array
 * stands in several places, so it must not be changed.
 */
const BLANK: Row = ['', '']

/**
 * Each key is the translation key of a column's heading, and its function makes the cell below.
 * Headings come from `Object.keys` and cells from `Object.values`, which go in the same order, so
 * the two cannot drift apart. The order here is the order in the file, and a new column needs just
 * one entry.
 */
const TRADE_COLUMNS: Record<string, (line: TradeLine) => string | number> = {
  'scriptStudio.backtestExport.csvIndex': ({ index }) => index + 1,
  'scriptStudio.backtestExport.csvDirection': ({ trade }) =>
    t(trade.direction === 'long' ? 'scriptStudio.backtestExport.csvBuy' : 'scriptStudio.backtestExport.csvSell'),
  'scriptStudio.backtestExport.csvEntryTime': ({ trade, format }) =>
    formatDate(trade.entryTime, 'dateTime', { timeZone: format.timeZone }),
  'scriptStudio.backtestExport.csvEntryPrice': ({ trade, format }) => format.price(trade.entryPrice),
  'scriptStudio.backtestExport.csvExitTime': ({ trade, format }) =>
    formatDate(trade.exitTime, 'dateTime', { timeZone: format.timeZone }),
  'scriptStudio.backtestExport.csvExitPrice': ({ trade, format }) => format.price(trade.exitPrice),
  'scriptStudio.backtestExport.csvQty': ({ trade }) => formatQuantity(trade.qty),
  'scriptStudio.backtestExport.csvGrossPnl': ({ trade }) => fixed(trade.pnl, 2),
  'scriptStudio.backtestExport.csvFee': ({ trade }) => fixed(trade.fee, 2),
  'scriptStudio.backtestExport.csvNetPnl': ({ trade }) => fixed(trade.netPnl, 2),
  'scriptStudio.backtestExport.csvReturnPct': ({ trade }) => fixed(trade.returnPct, 2),
  'scriptStudio.backtestExport.csvCumPnl': ({ cumulativePnl }) => fixed(cumulativePnl, 2),
  'scriptStudio.backtestExport.csvHoldingBars': ({ trade }) => trade.holdingBars,
  'scriptStudio.backtestExport.csvExitReason': ({ trade }) => trade.exitReason,
}

/** Times are the instrument's, as in the list on screen. By the reader's clock a day's bar could fall on another day. */
export function buildTradesCsv({ trades, symbol, timeframe }: BacktestReport): string {
  // Depends on the instrument and the timeframe alone, so one format serves all rows.
  const format = reportFormatFor(symbol, timeframe)
  let cumulativePnl = 0
  const rows = trades.map((trade, index) => {
    // Added before the line is built, so that a row's total includes its own trade. The total
    // follows the order of `trades`.
    cumulativePnl += trade.netPnl
    const line = { trade, index, cumulativePnl, format }
    return Object.values(TRADE_COLUMNS).map((valueOf) => valueOf(line))
  })
  // Headings are translated at the moment of export, in the language then in use. A run without
  // trades gives the heading line alone.
  return toCsv([Object.keys(TRADE_COLUMNS).map((key) => t(key)), ...rows])
}

/** The figures of the whole run, so the settings say what it was about and from when to when it went. */
export function buildReportCsv(result: BacktestReport, scriptName: string): string {
  // The first and last day are read from the bars, so `candles` must hold at least one. The `!`
  // further down only quiets the type checker.
  const { config, metrics, symbol, timeframe, candles } = result
  const { title, subtitle } = instrumentDisplayTitle(symbol)
  // A section heading has no value and gets an empty second cell, which keeps it as wide as the
  // other rows.
  const row = (key: string, value: string | number = ''): Row => [t(key), value]
  // Only the key is chosen here; the row below translates it.
  const fillTiming = config.processOrdersOnClose
    ? 'scriptStudio.backtestExport.csvFillOnClose'
    : 'scriptStudio.backtestExport.csvFillOnOpen'
  // The file carries the run's warnings too, because its reader cannot see those of the report.
  const notices = [...result.notices.map(({ message }) => readText(message)), ...result.warnings].map((text) => [
    text,
    '',
  ])
  // Rows appear in the file in this order. Percentages carry their sign in the cell, while counts
  // stay plain numbers. The warnings section, with its blank line and heading, is added only when
  // there is something to list.
  return toCsv([
    row('scriptStudio.backtestExport.csvReportTitle'),
    row('scriptStudio.backtestExport.csvGeneratedAt', formatDate(Date.now(), 'dateTime')),
    BLANK,
    row('scriptStudio.backtestExport.csvSectionConfig'),
    row('scriptStudio.backtestExport.csvScript', scriptName),
    row('scriptStudio.backtestExport.csvInstrument', `${title} ${subtitle}`.trim()),
    row('scriptStudio.backtestExport.csvTimeframe', translateTimeframeLabel(timeframe, t)),
    row('scriptStudio.backtestExport.csvFirstDay', dateOfBar(result, candles.time[0]!)),
    row('scriptStudio.backtestExport.csvLastDay', dateOfBar(result, candles.time.at(-1)!)),
    row('scriptStudio.backtestExport.csvInitialCapital', config.initialCapital),
    row('scriptStudio.backtestExport.csvCommission', describeCommission(result)),
    row('scriptStudio.backtestExport.csvFillTiming', t(fillTiming)),
    BLANK,
    row('scriptStudio.backtestExport.csvSectionReturn'),
    row('scriptStudio.backtestExport.csvTotalReturn', fixed(metrics.totalReturn, 2)),
    row('scriptStudio.backtestExport.csvTotalReturnPct', `${fixed(metrics.totalReturnPct, 2)}%`),
    row('scriptStudio.backtestExport.csvAnnualized', `${fixed(metrics.annualizedReturn, 2)}%`),
    BLANK,
    row('scriptStudio.backtestExport.csvSectionRisk'),
    row('scriptStudio.backtestExport.csvMaxDrawdown', fixed(metrics.maxDrawdown, 2)),
    row('scriptStudio.backtestExport.csvMaxDrawdownPct', `${fixed(metrics.maxDrawdownPct, 2)}%`),
    row('scriptStudio.backtestExport.csvSharpe', fixed(metrics.sharpeRatio, 3)),
    row('scriptStudio.backtestExport.csvSortino', fixed(metrics.sortinoRatio, 3)),
    row('scriptStudio.backtestExport.csvProfitFactor', fixed(metrics.profitFactor, 2)),
    BLANK,
    row('scriptStudio.backtestExport.csvSectionTrades'),
    row('scriptStudio.backtestExport.csvTotalTrades', metrics.totalTrades),
    row('scriptStudio.backtestExport.csvWinTrades', metrics.winTrades),
    row('scriptStudio.backtestExport.csvLossTrades', metrics.lossTrades),
    row('scriptStudio.backtestExport.csvFlatTrades', metrics.flatTrades),
    row('scriptStudio.backtestExport.csvWinRate', `${fixed(metrics.winRate, 1)}%`),
    row('scriptStudio.backtestExport.csvAvgWin', fixed(metrics.avgWin, 2)),
    row('scriptStudio.backtestExport.csvAvgLoss', fixed(metrics.avgLoss, 2)),
    row('scriptStudio.backtestExport.csvMaxConsecWins', metrics.maxConsecutiveWins),
    row('scriptStudio.backtestExport.csvMaxConsecLosses', metrics.maxConsecutiveLosses),
    row('scriptStudio.backtestExport.csvAvgHolding', fixed(metrics.avgHoldingBars, 1)),
    row('scriptStudio.backtestExport.csvTotalFee', fixed(metrics.totalFees, 2)),
    ...(notices.length > 0 ? [BLANK, row('scriptStudio.summary.warningsTitle'), ...notices] : []),
  ])
}

/**
 * The type of commission decides what the number means: a share of the traded value, or an amount
 * of money per order or per contract.
 */
function describeCommission({ config: { commission, commissionType }, symbol, timeframe }: BacktestReport): string {
  // A percentage is stored as a fraction: 0.01 is written as 1.000%.
  if (commissionType === 'percent') return `${fixed(commission * 100, 3)}%`
  // The currency is empty when it is not known, and `trim` then removes the space left after the
  // amount.
  const amount = `${formatQuantity(commission)} ${reportFormatFor(symbol, timeframe).currency}`.trim()
  // A type that is neither a percentage nor per order is described as per contract.
  return commissionType === 'cash_per_order'
    ? t('scriptStudio.backtestExport.csvPerOrder', { amount })
    : t('scriptStudio.backtestExport.csvPerContract', { amount })
}

/**
 * Unlike `formatFigure` it puts no commas between thousands, which a spreadsheet could take for
 * text.
 */
function fixed(value: number, decimals: number): string {
  // A ratio such as the profit factor can be infinite when a run has no loss. Only positive
  // infinity is replaced here.
  return value === Infinity ? '∞' : formatFixed(value, decimals)
}
