import { positiveOr } from '#packages/core/math/positiveOr.ts'
import type { Column } from '#packages/core/bars/BarColumns.ts'
import type { BacktestProjectionConfig } from './BacktestConfig.ts'

/** What the least order costs, on average and at the last close. The instrument's quantity step is the lot, if it has one. */
export function priceOneLot(close: Column, config: BacktestProjectionConfig) {
  const { initialCapital, positionSizePct: fraction, pointValue = 1 } = config
  const lotSize = positiveOr(config.qtyStep, config.lotSize)
  const averagePrice = close.reduce((sum, price) => sum + price, 0) / (close.length || 1)
  const usableShare = positiveOr(fraction, 1)
  const lotCost = averagePrice * lotSize * pointValue
  const usable = initialCapital * usableShare
  const minCapital = Math.ceil((positiveOr(close.at(-1), averagePrice) * lotSize * pointValue) / usableShare)
  return { lotSize, averagePrice, lotCost, usable, minCapital, isTooDear: lotCost > usable }
}
