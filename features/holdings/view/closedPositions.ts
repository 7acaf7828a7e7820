import { compareNames } from '#app/i18n/compareNames.ts'
import { percentSign } from '#app/i18n/numbers/percent.ts'
import { holdingInstrument } from '#features/holdings/holdingInstrument.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { Decimal, decimalProduct, decimalSum } from '#packages/core/math/Decimal.ts'
import { computePositionFromTrades } from '#packages/core/review/ledger/computePositionFromTrades.ts'
import { ledgerTradesOf, tradeKindOf, type Holding, type LedgerTrade } from '#packages/core/review/ledger/Holding.ts'
import { compareLedgerTrades } from '#packages/core/review/ledger/ledgerOrder.ts'

/** A holding that was sold out, and how it ended. */
export interface ClosedPosition {
  /** The holding's id. */
  key: string
  stock: StockInfo
  name: string
  symbol: string
  /** When the last stretch of holding it began and ended. */
  firstOn: string
  closedOn: string
  /** Whole calendar days between the two. */
  days: number
  maxQuantity: number
  /** What it had cost, with fees, when it was largest. */
  invested: number
  /** Without fees, over all purchases. */
  avgCost: number
  sellPrice: number
  realizedPnl: number
  /** In percent of all purchases. */
  realizedPct: number | null
}

/** What the price has done since the last sale. */
interface AfterSale {
  /** In percent. */
  afterPct: number | null
  afterKind: 'missed' | 'dodged' | null
}

/** The newest first. A wrong ledger can't tell how its holding ended, and is left out. */
export function buildClosedPositions(holdings: readonly Holding[]): ClosedPosition[] {
  return holdings
    .filter(({ deletedAt }) => !deletedAt)
    .flatMap((holding) => closedPositionOf(holding) ?? [])
    .sort((a, b) => (a.closedOn === b.closedOn ? compareNames(a.name, b.name) : a.closedOn < b.closedOn ? 1 : -1))
}

export function moveAfterSale({ sellPrice }: ClosedPosition, price: number | null): AfterSale {
  const afterPct = price && price > 0 && sellPrice > 0 ? ((price - sellPrice) / sellPrice) * 100 : null
  const sign = percentSign(afterPct)
  return { afterPct, afterKind: sign === 0 ? null : sign > 0 ? 'missed' : 'dodged' }
}

function closedPositionOf(holding: Holding): ClosedPosition | null {
  const { id: key, name, symbol, buyDate } = holding
  const trades = ledgerTradesOf(holding)
  const { quantity, invalidTrade, realizedPnl } = computePositionFromTrades(trades)
  const moves = trades.filter((trade) => tradeKindOf(trade) !== 'dividend').sort(compareLedgerTrades)
  const lastSale = moves.findLast((trade) => !isAdjustment(trade) && trade.side === 'sell' && trade.quantity > 0)
  if (quantity > 0 || invalidTrade || !lastSale) return null
  const { date: closedOn, price: sellPrice } = lastSale
  const firstOn = holdingCycleStart(moves, closedOn) ?? buyDate ?? closedOn
  const { bought, paid, ...largest } = sumPurchases(moves)
  return {
    key,
    stock: holdingInstrument(holding),
    name,
    symbol,
    firstOn,
    closedOn,
    days: Math.max(0, dayOfDateKey(closedOn) - dayOfDateKey(firstOn)),
    ...largest,
    avgCost: bought > 0 ? new Decimal(paid).div(bought).toNumber() : 0,
    sellPrice,
    realizedPnl,
    realizedPct: paid > 0 ? (realizedPnl / paid) * 100 : null,
  }
}

/** When the stretch of holding began that was under way, or had just ended, on a date. Pass the trades in their order. */
function holdingCycleStart(moves: readonly LedgerTrade[], until: string): string | null {
  let held = 0
  let start: string | null = null
  for (const { date, side, quantity } of moves) {
    if (date > until) break
    if (side === 'buy' && held <= 0) start = date
    held = side === 'buy' ? decimalSum(held, quantity) : Math.max(0, decimalSum(held, -quantity))
  }
  return start
}

/** New shares, as of a split, lower the price per unit of all earlier purchases, like that of the market. */
function sumPurchases(moves: readonly LedgerTrade[]) {
  const sums = { bought: 0, paid: 0, maxQuantity: 0, invested: 0 }
  let held = 0
  let cost = new Decimal(0)
  for (const move of moves) {
    const { side, quantity, price, fees = 0 } = move
    if (isAdjustment(move)) {
      const next = decimalSum(held, side === 'buy' ? quantity : -quantity)
      sums.bought = new Decimal(sums.bought).times(next).div(held).toNumber()
      held = next
      if (held > sums.maxQuantity) Object.assign(sums, { maxQuantity: held, invested: cost.toNumber() })
    } else if (side === 'buy') {
      const value = decimalProduct(quantity, price)
      held = decimalSum(held, quantity)
      cost = cost.plus(value).plus(fees)
      sums.bought = decimalSum(sums.bought, quantity)
      sums.paid = decimalSum(sums.paid, value)
      if (held > sums.maxQuantity) Object.assign(sums, { maxQuantity: held, invested: cost.toNumber() })
    } else if (held > 0) {
      const sold = Math.min(held, quantity)
      cost = cost.minus(cost.times(sold).div(held))
      held = decimalSum(held, -sold)
    }
  }
  return sums
}

function isAdjustment(trade: LedgerTrade): boolean {
  return tradeKindOf(trade) === 'adjustment'
}
