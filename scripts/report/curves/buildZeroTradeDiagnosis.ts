/*
 * Explains an empty trade list with one summary sentence and any supporting details. The checks
 * run from the plainest cause to the most general, and the first that fits gives the summary.
 */
import type { Translate } from '#app/i18n/i18n.ts'
import type { BacktestReport } from '#scripts/run/BacktestReport.ts'
import { closeRejectReasonLabels, entryRejectReasonLabels, formatTopRejectReasons } from '#scripts/run/rejectReasons.ts'

export interface ZeroTradeDiagnosis {
  summary: string
  details: string[]
}

/** Says why a report shows no trade. `totalTrades` counts those in the window on show. */
export function buildZeroTradeDiagnosis(
  result: BacktestReport,
  totalTrades: number,
  isNarrowed: boolean,
  t: Translate,
): ZeroTradeDiagnosis | undefined {
  if (totalTrades > 0) return undefined
  // The run did trade, only outside the window, so reject reasons would mislead here.
  if (isNarrowed && result.trades.length > 0) {
    return { summary: t('scriptStudio.summary.zeroTrade.outsideWindow', { count: result.trades.length }), details: [] }
  }

  const { entryRejectReasons, closeRejectReasons } = result.interactionStats
  const entries = formatTopRejectReasons(entryRejectReasons, entryRejectReasonLabels())
  const closes = formatTopRejectReasons(closeRejectReasons, closeRejectReasonLabels())
  // Signals stand for fills here. With no trade on record, a fill means a position that was opened
  // but not closed.
  const hasFills = result.signals.length > 0
  const details = [
    entries && t('scriptStudio.summary.zeroTrade.entryReasons', { reasons: entries }),
    // Without a fill every exit finds no position, which explains nothing.
    hasFills && closes && t('scriptStudio.summary.zeroTrade.closeReasons', { reasons: closes }),
    entryRejectReasons.qty_below_lot > 0 && t('scriptStudio.summary.zeroTrade.belowLot'),
    result.tradeDirection !== 'both' && t('scriptStudio.summary.zeroTrade.oneDirection'),
  ].filter((detail): detail is string => Boolean(detail))

  // Fills are tested before rejections: if some entries were rejected and others filled, the open
  // position is the summary and the rejections remain as a detail.
  if (hasFills) return { summary: t('scriptStudio.summary.zeroTrade.neverClosed'), details }
  if (entries) return { summary: t('scriptStudio.summary.zeroTrade.rejected'), details }
  return { summary: t('scriptStudio.summary.zeroTrade.noFill'), details }
}
