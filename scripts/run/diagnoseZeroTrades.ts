/*
 * Turns a backtest's commands and refusal counts into console lines and one conclusion. The counts
 * come first, then the causes are tried in a fixed order, and the first that fits supplies the
 * toast: no entry command, too little money for a lot, refused entries, refused closes, and last
 * no valid fill. Console messages are functions that translate when they are read, while the toast
 * and the announcement are translated at once.
 */
import type { MessageParams } from '#app/i18n/catalog/lookupMessage.ts'
import { t } from '#app/i18n/i18n.ts'
import type { PineStrategyCommand } from '#packages/core/scripts/PineStrategyCommand.ts'
import { priceOneLot } from '#pine/backtest/priceOneLot.ts'
import type { BacktestReport } from './BacktestReport.ts'
import { closeRejectReasonLabels, entryRejectReasonLabels, formatTopRejectReasons } from './rejectReasons.ts'
import type { RunLogLine } from './RunBars.ts'

type Backtest = Pick<BacktestReport, 'candles' | 'config' | 'interactionStats'>

/** Explains a backtest without any trade: in lines for the console, in a toast, and for a screen reader. */
export function diagnoseZeroTrades(report: Backtest, strategyCommands: readonly PineStrategyCommand[]) {
  const counts = countCommands(strategyCommands)
  const { entryRejectReasons, closeRejectReasons } = report.interactionStats
  // A function, so that the labels and the separator are looked up again whenever the console line
  // is read.
  const entrySummary = () => ({ summary: formatTopRejectReasons(entryRejectReasons, entryRejectReasonLabels()) })
  const closeSummary = () => ({ summary: formatTopRejectReasons(closeRejectReasons, closeRejectReasonLabels()) })
  // The summary is empty exactly when no reason has a count above zero.
  const [isEntryRefused, isCloseRefused] = [entrySummary().summary !== '', closeSummary().summary !== '']

  const logs: RunLogLine[] = []
  const add = (level: RunLogLine['level'], key: string, readParams?: () => MessageParams) =>
    logs.push({ level, message: () => t(key, readParams?.()) })
  const conclude = (key: string, readParams?: () => MessageParams) => {
    return { toastMessage: t(key, readParams?.()), logs, announcement: t('scriptStudio.execAnalysis.zeroAnnouncement') }
  }
  add('warn', 'scriptStudio.execAnalysis.zeroNoTrade')
  add('info', 'scriptStudio.execAnalysis.zeroCommandStats', () => counts)
  if (isEntryRefused) add('warn', 'scriptStudio.execAnalysis.zeroEntryRejectStats', entrySummary)
  if (isCloseRefused) add('info', 'scriptStudio.execAnalysis.zeroCloseRejectStats', closeSummary)

  // An `order` command counts as an entry too, so a script that uses nothing else gets past this
  // check.
  if (counts.entry === 0) {
    add('warn', 'scriptStudio.execAnalysis.zeroNoEntryCommand')
    return conclude('scriptStudio.execAnalysis.zeroNoEntrySignal')
  }
  const { config } = report
  const lot = priceOneLot(report.candles.close, config)
  // One refusal below a lot is enough, even if `priceOneLot` finds the lot affordable. This must
  // stand before the general refusal: with `qty_below_lot` at 1 and `pyramiding_limit` at 50, the
  // toast still speaks of the lot.
  if (lot.isTooDear || entryRejectReasons.qty_below_lot > 0) {
    const figures = () => describeLot(lot, config)
    add('warn', 'scriptStudio.execAnalysis.zeroInsufficientLotLog', figures)
    return conclude('scriptStudio.execAnalysis.zeroInsufficientLot', figures)
  }
  if (isEntryRefused) return conclude('scriptStudio.execAnalysis.zeroEntryRejected', entrySummary)
  if (isCloseRefused) return conclude('scriptStudio.execAnalysis.zeroCloseOnly', closeSummary)
  return conclude('scriptStudio.execAnalysis.zeroNoValidFill')
}

/** Apart, so that the lines of the console don't hold the commands. */
function countCommands(commands: readonly PineStrategyCommand[]) {
  const countOf = (...kinds: string[]) => commands.filter(({ kind }) => kinds.includes(kind)).length
  const counts = { entry: countOf('entry', 'order'), close: countOf('close'), exit: countOf('exit') }
  // The total is the length of the list and not the sum of the three counts, so a command of
  // another kind would show up here alone.
  return { ...counts, total: commands.length }
}

/** In the user's words. */
function describeLot(
  { averagePrice, lotSize, lotCost, usable, minCapital }: ReturnType<typeof priceOneLot>,
  config: Backtest['config'],
) {
  // The size is a fraction: 0.25 is shown as 25 percent, and 0 selects the wording for a fixed
  // size.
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
