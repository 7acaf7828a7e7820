import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { bookSnapshotsOf } from './bookSnapshots.ts'
import { computePositionFromTrades } from './computePositionFromTrades.ts'
import { ledgerTradesOf, type Holding } from './Holding.ts'

const IDENTITY_FIELDS = ['instrumentId', 'displaySymbol', 'catalogSource'] as const

/** Every holding that is stored, loaded or answered passes here: what follows from its trades is worked out anew. */
export function normalizeHolding<Given extends Holding>(holding: Given): Given {
  const trades = ledgerTradesOf(holding)
  const { quantity, avgCost, firstBuyDate } = computePositionFromTrades(trades)
  // A sold-out position gets an average cost of 0, while the buy date falls back to the stored one
  // if the trades give none. The spread makes a new object, so the edits below leave the given
  // holding alone.
  const normalized: Given = {
    ...holding,
    trades,
    bookSnapshots: bookSnapshotsOf({ ...holding, trades }),
    quantity,
    avgCost: quantity > 0 ? avgCost : 0,
    buyDate: firstBuyDate ?? holding.buyDate ?? null,
  }
  // A field without text loses its key altogether, rather than keeping an empty or undefined
  // value.
  for (const field of IDENTITY_FIELDS) {
    const text = trimmedText(holding[field])
    if (text) normalized[field] = text
    else delete normalized[field]
  }
  return normalized
}
