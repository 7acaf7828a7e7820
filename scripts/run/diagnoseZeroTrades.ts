import { t } from '#app/i18n/i18n.ts'
import { positiveOr } from '#packages/core/math/positiveOr.ts'
import type { PineStrategyCommand } from '#packages/core/scripts/PineStrategyCommand.ts'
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
  const { isTooDear, figures } = priceOneLot(report)
  if (isTooDear || entryRejectReasons.qty_below_lot > 0) {
    warn(t('scriptStudio.execAnalysis.zeroInsufficientLotLog', figures))
    return conclude(t('scriptStudio.execAnalysis.zeroInsufficientLot', figures))
  }
  if (entrySummary) return conclude(t('scriptStudio.execAnalysis.zeroEntryRejected', { summary: entrySummary }))
  if (closeSummary) return conclude(t('scriptStudio.execAnalysis.zeroCloseOnly', { summary: closeSummary }))
  return conclude(t('scriptStudio.execAnalysis.zeroNoValidFill'))
}

/** The instrument's quantity step is the lot, where it has one. `figures` are worded for the user. */
function priceOneLot({ candles: { close }, config }: Pick<Backtest, 'candles' | 'config'>) {
  const { initialCapital: capital, positionSizePct: fraction, pointValue = 1 } = config
  const lotSize = positiveOr(config.qtyStep, config.lotSize)
  const avgPrice = close.reduce((sum, price) => sum + price, 0) / (close.length || 1)
  const usableShare = positiveOr(fraction, 1)
  const lotCost = avgPrice * lotSize * pointValue
  const minCapital = Math.ceil((positiveOr(close.at(-1), avgPrice) * lotSize * pointValue) / usableShare)
  const sizing =
    fraction > 0
      ? t('scriptStudio.execAnalysis.zeroSizingPercent', { capital, pct: Math.round(fraction * 100) })
      : t('scriptStudio.execAnalysis.zeroSizingFixed', { capital })
  const figures = {
    avgPrice: avgPrice.toFixed(2),
    lotSize,
    lotCost: lotCost.toFixed(0),
    usable: (capital * usableShare).toFixed(0),
    sizing,
    minCapital: minCapital.toLocaleString('en-US'),
  }
  return { isTooDear: lotCost > capital * usableShare, figures }
}
