import { hashText, mix, uniform } from '#local-services/market/random.ts'
import { splitWhole } from '#local-services/market/splitWhole.ts'
import type { ShareDay } from './MarketDays.ts'

/** The sizes of orders, from below 50,000 yuan to more than a million, with their usual shares of the money. */
const USUAL_SHARES = { sm: 0.3, md: 0.3, lg: 0.24, elg: 0.16 }
const SIZES = ['sm', 'md', 'lg', 'elg'] as const
/** Large orders lead a day's flow, and small ones take the other side. */
const LEAD = { sm: -1.5, md: -0.3, lg: 1.4, elg: 3 }
const CHANCE = 0.25

export type OrderSize = (typeof SIZES)[number]

export interface SizeFlow {
  size: OrderSize
  boughtLots: number
  soldLots: number
  boughtTurnover: number
  soldTurnover: number
}

/** Splits a day's buys and sells by the size of the orders, to the last lot and yuan. */
export function flowBySize({ share, report }: ShareDay): SizeFlow[] {
  const { turnover, boughtTurnover, volume, boughtVolume } = report
  const balance = (2 * boughtTurnover) / turnover - 1
  const key = mix(hashText(`${share.displaySymbol} orders`), report.day)
  const sharesOf = (side: 1 | -1) =>
    SIZES.map((size, i) => {
      const chance = 1 + CHANCE * (2 * uniform(key, side * (i + 1)) - 1)
      return USUAL_SHARES[size] * Math.max(0.2, 1 + side * LEAD[size] * balance) * chance
    })
  const lotsOf = (shares: number) => shares / share.lotSize
  const bought = splitSide(lotsOf(boughtVolume), boughtTurnover, sharesOf(1))
  const sold = splitSide(lotsOf(volume - boughtVolume), turnover - boughtTurnover, sharesOf(-1))
  return SIZES.map((size, i) => ({
    size,
    boughtLots: bought.lots[i]!,
    soldLots: sold.lots[i]!,
    boughtTurnover: bought.turnover[i]!,
    soldTurnover: sold.turnover[i]!,
  }))
}

/** What the main force bought, less what it sold: the large and the very large orders, in whole yuan. */
export function mainFlowOf(at: ShareDay): number {
  const [, , ...large] = flowBySize(at)
  return large.reduce((sum, { boughtTurnover, soldTurnover }) => sum + boughtTurnover - soldTurnover, 0)
}

/** The money follows the lots, so that every size pays the side's average price. */
function splitSide(lots: number, turnover: number, weights: number[]) {
  const lotsBySize = splitWhole(lots, weights)
  return { lots: lotsBySize, turnover: lots > 0 ? splitWhole(turnover, lotsBySize) : weights.map(() => 0) }
}
