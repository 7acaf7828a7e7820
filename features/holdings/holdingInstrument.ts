import type { Translate } from '#app/i18n/i18n.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { Holding } from '#packages/core/review/ledger/Holding.ts'
import { toReviewInstrument } from '#state/review/model/model.ts'

/** One instrument may be held in several broker accounts, of which only the main one may go without a name. */
export function accountNameOf({ accountName }: Holding, t: Translate): string {
  return accountName || t('reviewFlow.holdingsStep.row.defaultAccount')
}

/** The instrument under which a holding is named, priced and shown on the chart. */
export function holdingInstrument(holding: Holding): StockInfo {
  const { symbol, name, market, type } = holding
  return toReviewInstrument(symbol, name, market, type, holding)
}
