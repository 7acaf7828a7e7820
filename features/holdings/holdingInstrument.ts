import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { Holding } from '#packages/core/review/ledger/Holding.ts'
import { toReviewInstrument } from '#state/review/model/model.ts'

/** The instrument under which a holding is named, priced and shown on the chart. */
export function holdingInstrument(holding: Holding): StockInfo {
  const { symbol, name, market, type } = holding
  return toReviewInstrument(symbol, name, market, type, holding)
}
