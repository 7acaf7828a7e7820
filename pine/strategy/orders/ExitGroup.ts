import type { PineExitCommand } from '#packages/core/scripts/PineStrategyCommand.ts'
import { firstPriceBeyond, type Leg } from './pricePath.ts'

/** One bracket of `strategy.exit`. Its entry id and its exit id together name it. */
export interface ExitGroup extends Pick<
  PineExitCommand,
  'qty' | 'qtyPercent' | 'trailPoints' | 'trailPrice' | 'trailOffset'
> {
  /** Absent for a bracket around the whole position. */
  fromEntryId?: string
  exitId: string
  /** Ticks from the position's average price, like `trailPoints`. */
  profitTarget?: number
  lossTarget?: number
  /** Percent of the position's average price. */
  profitPctTarget?: number
  lossPctTarget?: number
  takeProfitPrice?: number
  stopLossPrice?: number
  /** The best price since the trailing stop was activated; absent before that. */
  trailHighWaterMark?: number
  /** It was issued together with an entry that it covers, and that entry has not filled yet. */
  awaitsEntry: boolean
  /** It has covered an earlier position, so its fixed prices may have been meant for either. */
  isInherited?: boolean
}

/** What the levels of a bracket are measured from. */
export interface ExitBasis {
  avgPrice: number
  /** 1 for a long position, -1 for a short one. */
  sign: number
  tickSize: number
}

export interface ExitTrigger {
  price: number
  kind: 'take_profit' | 'stop_loss' | 'trailing_stop'
}

export function hasTrigger(group: ExitGroup): boolean {
  const target = group.profitTarget ?? group.profitPctTarget ?? group.takeProfitPrice
  const stop = group.lossTarget ?? group.lossPctTarget ?? group.stopLossPrice
  const trails = group.trailOffset !== undefined && (group.trailPoints ?? group.trailPrice) !== undefined
  return target !== undefined || stop !== undefined || trails
}

/** Keeps the fixed prices that a position opened at `price` can have been given: its target ahead, its stop behind. */
export function dropMisplacedPrices(group: ExitGroup, price: number, sign: number): void {
  const isAhead = (level = NaN) => sign * level > sign * price
  if (!isAhead(group.takeProfitPrice)) group.takeProfitPrice = undefined
  if (!isAhead(group.trailPrice)) group.trailPrice = undefined
  if (!(sign * (group.stopLossPrice ?? NaN) < sign * price)) group.stopLossPrice = undefined
}

/** The level of the bracket that the leg reaches first. At equal prices a take-profit goes before a stop. */
export function firstExitTrigger(leg: Leg, group: ExitGroup, basis: ExitBasis): ExitTrigger | undefined {
  let first: ExitTrigger | undefined
  for (const { price: level, kind } of exitPriceLevels(group, basis)) {
    const price = firstPriceBeyond(leg, level, kind === 'take_profit' ? basis.sign : -basis.sign)
    if (price === undefined) continue
    if (!first || Math.abs(price - leg.from) < Math.abs(first.price - leg.from)) first = { price, kind }
  }
  return first
}

/** Activates the trailing stop once the price has come far enough, and then lets it follow the best price. */
export function advanceTrailingStop(group: ExitGroup, price: number, basis: ExitBasis): void {
  const { trailOffset = 0, trailPoints = NaN } = group
  const { avgPrice, sign, tickSize } = basis
  const toPass = group.trailHighWaterMark ?? group.trailPrice ?? levelAt(avgPrice, sign * trailPoints * tickSize)
  if (trailOffset > 0 && sign * price >= sign * toPass) group.trailHighWaterMark = price
}

/** A target that is not set gives a level of NaN, which no price reaches. */
function exitPriceLevels(group: ExitGroup, { avgPrice, sign, tickSize }: ExitBasis): ExitTrigger[] {
  const ticks = (count = NaN) => sign * count * tickSize
  const percent = (count = NaN) => (sign * Math.abs(avgPrice) * count) / 100
  return [
    { kind: 'take_profit', price: group.takeProfitPrice ?? NaN },
    { kind: 'take_profit', price: levelAt(avgPrice, ticks(group.profitTarget)) },
    { kind: 'take_profit', price: levelAt(avgPrice, percent(group.profitPctTarget)) },
    { kind: 'stop_loss', price: group.stopLossPrice ?? NaN },
    { kind: 'stop_loss', price: levelAt(avgPrice, -ticks(group.lossTarget)) },
    { kind: 'stop_loss', price: levelAt(avgPrice, -percent(group.lossPctTarget)) },
    { kind: 'trailing_stop', price: levelAt(group.trailHighWaterMark ?? NaN, -ticks(group.trailOffset)) },
  ]
}

/** In floats, 10.1 - 0.3 is 9.799999999999999, and a low of exactly 9.8 would skip that stop. */
function levelAt(price: number, distance: number): number {
  const level = price + distance
  const scale = 10 ** (13 - Math.ceil(Math.log10(Math.abs(price) + Math.abs(distance))))
  return scale >= 1 && Number.isFinite(scale) ? Math.round(level * scale) / scale : level
}
