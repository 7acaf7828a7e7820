/*
 * Supplies translated labels for the reasons why entries and closes were refused, and joins the
 * most frequent into one text. Labels are looked up on each call, so callers that want the current
 * language must ask again and not keep the result.
 */
import { t } from '#app/i18n/i18n.ts'
import type { RejectReasonCounters } from '#pine/backtest/runPolicy.ts'

/**
 * Typed by the counters' own keys, so a new reason without a label doesn't compile.
 */
export function entryRejectReasonLabels(): Record<keyof RejectReasonCounters['entry'], string> {
  return {
    risk_drawdown_stop: t('scriptStudio.execAnalysis.reasonRiskDrawdownStop'),
    risk_daily_loss: t('scriptStudio.execAnalysis.reasonRiskDailyLoss'),
    risk_direction_blocked: t('scriptStudio.execAnalysis.reasonRiskDirectionBlocked'),
    risk_position_size: t('scriptStudio.execAnalysis.reasonRiskPositionSize'),
    invalid_entry_price: t('scriptStudio.execAnalysis.reasonInvalidEntryPrice'),
    qty_below_lot: t('scriptStudio.execAnalysis.reasonQtyBelowLot'),
    pyramiding_limit: t('scriptStudio.execAnalysis.reasonPyramidingLimit'),
    market_sim_short_blocked: t('scriptStudio.execAnalysis.reasonMarketSimShortBlocked'),
    market_sim_limit_up: t('scriptStudio.execAnalysis.reasonMarketSimLimitUp'),
    market_sim_limit_down: t('scriptStudio.execAnalysis.reasonMarketSimLimitDown'),
  }
}

/**
 * `qty_below_lot` has a wording of its own for closes, while `market_sim_limit_down` shares that
 * of entries.
 */
export function closeRejectReasonLabels(): Record<keyof RejectReasonCounters['close'], string> {
  return {
    no_position: t('scriptStudio.execAnalysis.reasonNoPosition'),
    qty_below_lot: t('scriptStudio.execAnalysis.reasonQtyBelowLotClose'),
    market_sim_t1: t('scriptStudio.execAnalysis.reasonMarketSimT1'),
    market_sim_limit_down: t('scriptStudio.execAnalysis.reasonMarketSimLimitDown'),
  }
}

/** The most frequent reasons, each with its count. Empty when nothing was refused. */
export function formatTopRejectReasons(counts: Record<string, number>, labels: Record<string, string>, limit = 3) {
  // Counts of 5, 0, 2, 7 and 1 give the reasons with 7, 5 and 2. Equal counts keep the order of
  // the keys, and a reason without a label appears under its key.
  return Object.entries(counts)
    .filter(([, count]) => count > 0)
    .sort(([, a], [, b]) => b - a)
    .slice(0, limit)
    .map(([reason, count]) => `${labels[reason] ?? reason}(${count})`)
    .join(t('scriptStudio.execAnalysis.listSeparator'))
}
