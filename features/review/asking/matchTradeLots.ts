import { Decimal } from '#packages/core/math/Decimal.ts'
import { tradeKindOf, type LedgerTrade } from '#packages/core/review/ledger/Holding.ts'
import { compareLedgerTrades } from '#packages/core/review/ledger/ledgerOrder.ts'
import { LEDGER_DECIMALS } from '#packages/core/review/ledger/validateLedger.ts'

interface TradeLots {
  /** Which purchase each part of a sale came from, in the units and at the price that it had by then. */
  matches: { buy: LedgerTrade; sell: LedgerTrade; quantity: number }[]
  openLots: { trade: LedgerTrade; remaining: number }[]
  /** The ids of the sales that have a match. */
  matchedSales: ReadonlySet<string>
}

/** Each row of a history asks for the same lots, and a list of trades is never changed in place. */
const matched = new WeakMap<readonly LedgerTrade[], TradeLots>()

/** What was bought first is sold first. What a sale has beyond all purchases matches nothing. */
export function matchTradeLots(trades: readonly LedgerTrade[]): TradeLots {
  let lots = matched.get(trades)
  if (!lots) matched.set(trades, (lots = matchAll(trades)))
  return lots
}

interface Lot {
  trade: LedgerTrade
  remaining: Decimal
}

function matchAll(trades: readonly LedgerTrade[]): TradeLots {
  let lots: Lot[] = []
  const matches: TradeLots['matches'] = []
  for (const trade of trades.toSorted(compareLedgerTrades)) {
    const kind = tradeKindOf(trade)
    if (kind === 'adjustment') lots = splitLots(lots, trade)
    if (!(trade.price > 0 && trade.quantity > 0) || (kind !== 'trade' && kind !== 'opening')) continue
    let left = new Decimal(trade.quantity)
    if (trade.side === 'buy') {
      lots.push({ trade, remaining: left })
      continue
    }
    for (const lot of lots) {
      if (left.isZero()) break
      if (lot.remaining.isZero()) continue
      const taken = Decimal.min(lot.remaining, left)
      lot.remaining = lot.remaining.minus(taken)
      left = left.minus(taken)
      matches.push({ buy: lot.trade, sell: trade, quantity: taken.toNumber() })
    }
  }
  const openLots = lots
    .filter(({ remaining }) => remaining.gt(0))
    .map(({ trade, remaining }) => ({ trade, remaining: remaining.toNumber() }))
  return { matches, openLots, matchedSales: new Set(matches.map(({ sell }) => sell.id)) }
}

/** New units without new money belong to all that is held, in proportion, and make each unit cheaper. */
function splitLots(lots: readonly Lot[], { side, quantity }: LedgerTrade): Lot[] {
  const held = lots.reduce((sum, { remaining }) => sum.plus(remaining), new Decimal(0))
  const after = side === 'buy' ? held.plus(quantity) : held.minus(quantity)
  if (held.lte(0) || after.lte(0)) return [...lots]
  const ratio = after.div(held)
  // The sums are rounded, not the lots, so that a sale of all units leaves nothing of any lot.
  let [heldSoFar, dealtSoFar] = [new Decimal(0), new Decimal(0)]
  return lots.map(({ trade, remaining }) => {
    heldSoFar = heldSoFar.plus(remaining)
    const dealtBefore = dealtSoFar
    dealtSoFar = heldSoFar.times(ratio).toDecimalPlaces(LEDGER_DECIMALS)
    return {
      trade: {
        ...trade,
        price: new Decimal(trade.price).div(ratio).toDecimalPlaces(LEDGER_DECIMALS).toNumber(),
        quantity: ratio.times(trade.quantity).toDecimalPlaces(LEDGER_DECIMALS).toNumber(),
      },
      remaining: dealtSoFar.minus(dealtBefore),
    }
  })
}
