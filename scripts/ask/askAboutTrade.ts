/*
 * Opens the agent with a question about one trade of a backtest. The trade and the context of its
 * instrument are looked up first, and if either is absent the call ends without opening anything.
 * The visible values are formatted for reading, while the payload carries the rounded numbers and
 * the neighbouring trades.
 */
import { openAskAi } from '#agent/asking/entry/askAi.ts'
import { formatAskBarDate, formatAskPrice } from '#agent/asking/entry/askTexts.ts'
import { t } from '#app/i18n/i18n.ts'
import { formatSignedPercent, type ReportFormat } from '#scripts/report/reportFormat.ts'
import type { BacktestReport } from '#scripts/run/BacktestReport.ts'
import { backtestContextOf, buildBacktestAskPayload } from './backtestEntry.ts'
import { studioScriptHandle } from './scriptRef.ts'

/** `number` counts the trades of the result from 1. */
export function askAboutTrade(result: BacktestReport, number: number, format: ReportFormat): void {
  const trade = result.trades[number - 1]
  // The timeframe label may stay empty, since the payload takes its interval from `rawTimeframe`.
  const context = backtestContextOf(result, '')
  // Number 0 or one past the end reads outside the array and ends here.
  if (!trade || !context) return
  const ref = studioScriptHandle()
  const { symbol, timeframe } = result
  openAskAi({
    scene: 'backtest.trade',
    values: {
      script: ref.label,
      symbol: context.symbol.label,
      n: String(number),
      date: formatAskBarDate(trade.entryTime, symbol, timeframe),
      direction: t(`askAi.value.${trade.direction}`),
      entry: formatAskPrice(trade.entryPrice, symbol),
      exit: formatAskPrice(trade.exitPrice, symbol),
      pnl: `${format.signedMoney(trade.netPnl)} (${formatSignedPercent(trade.returnPct)})`,
    },
    mentions: [...ref.mentions, ...context.symbol.mentions],
    targetSymbol: symbol,
    targetChartIndex: 0,
    ...buildBacktestAskPayload({ focus: 'trade', result, ref, context, focusN: number }),
  })
}
