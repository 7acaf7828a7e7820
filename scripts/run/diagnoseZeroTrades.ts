import { t } from '#app/i18n/i18n.ts'
import type { PineStrategyCommand } from '#packages/core/scripts/PineStrategyCommand.ts'
import { priceOneLot } from '#pine/backtest/priceOneLot.ts'
import type { BacktestReport } from './BacktestReport.ts'
import { closeRejectReasonLabels, entryRejectReasonLabels, formatTopRejectReasons } from './rejectReasons.ts'
import type { RunLogLine } from './RunBars.ts'

type Backtest = Pick<BacktestReport, 'candles' | 'config' | 'interactionStats'>

/** Explains a backtest without any trade: in lines for the console, in a toast, and for a screen reader. */
export function diagnoseZeroTrades(report: Backtest, strategyCommands: readonly PineStrategyCommand[]) {
  const countOf = (...kinds: string[]) => strategyCommands.filter(({ kind }) => kinds.includes(kind)).length
  const counts = { entry: countOf('entry', 'order'), close: countOf('close'), exit: countOf('exit') }
  const { entryRejectReasons, closeRejectReasons } = report.interactionStats
  const entrySummary = formatTopRejectReasons(entryRejectReasons, entryRejectReasonLabels())
  const closeSummary = formatTopRejectReasons(closeRejectReasons, closeRejectReasonLabels())

  const logs: RunLogLine[] = []
  const warn = (message: string) => logs.push({ level: 'warn', message })
  const inform = (message: string) => logs.push({ level: 'info', message })
  const conclude = (toastMessage: string) => {
    return { toastMessage, logs, announcement: t('scriptStudio.execAnalysis.zeroAnnouncement') }
  }
  warn(t('scriptStudio.execAnalysis.zeroNoTrade'))
  inform(t('scriptStudio.execAnalysis.zeroCommandStats', { ...counts, total: strategyCommands.length }))
  if (entrySummary) warn(t('scriptStudio.execAnalysis.zeroEntryRejectStats', { summary: entrySummary }))
  if (closeSummary) inform(t('scriptStudio.execAnalysis.zeroCloseRejectStats', { summary: closeSummary }))

  if (counts.entry === 0) {
    warn(t('scriptStudio.execAnalysis.zeroNoEntryCommand'))
    return conclude(t('scriptStudio.execAnalysis.zeroNoEntrySignal'))
  }
  const lot = priceOneLot(report.candles.close, report.config)
  if (lot.isTooDear || entryRejectReasons.qty_below_lot > 0) {
    const figures = describeLot(lot, report.config)
    warn(t('scriptStudio.execAnalysis.zeroInsufficientLotLog', figures))
    return conclude(t('scriptStudio.execAnalysis.zeroInsufficientLot', figures))
  }
  if (entrySummary) return conclude(t('scriptStudio.execAnalysis.zeroEntryRejected', { summary: entrySummary }))
  if (closeSummary) return conclude(t('scriptStudio.execAnalysis.zeroCloseOnly', { summary: closeSummary }))
  return conclude(t('scriptStudio.execAnalysis.zeroNoValidFill'))
}

/** In the user's words. */
function describeLot(
  { averagePrice, lotSize, lotCost, usable, minCapital }: ReturnType<typeof priceOneLot>,
  config: Backtest['config'],
) {
  const { initialCapital: capital, positionSizePct: fraction } = config
  const sizing =
    fraction > 0
      ? t('scriptStudio.execAnalysis.zeroSizingPercent', { capital, pct: Math.round(fraction * 100) })
      : t('scriptStudio.execAnalysis.zeroSizingFixed', { capital })
  return {
    avgPrice: averagePrice.toFixed(2),
    lotSize,
    lotCost: lotCost.toFixed(0),
    usable: usable.toFixed(0),
    sizing,
    minCapital: minCapital.toLocaleString('en-US'),
  }
}
