import type { LimitFlag } from '#packages/core/bars/Candle.ts'
import type { TrainingPosition, TrainingRun, TrainingSide } from './TrainingRun.ts'

/** A bar in whole price units. */
export interface BarCents {
  time: number
  open: number
  high: number
  low: number
  close: number
  /** The bar has one price, at its daily limit: nobody sells at "up", nobody buys at "down". */
  lock: LimitFlag | undefined
}

export type OrderSide = 'buy' | 'sell'

export function toCents(price: number, priceScale: number): number {
  return Math.round(price * priceScale)
}

export function barCentsAt({ source }: Pick<TrainingRun, 'source'>, index: number): BarCents {
  const bar = source.candles[index]!
  const [open, high, low, close] = [bar.open, bar.high, bar.low, bar.close].map((price) =>
    toCents(price, source.priceScale),
  ) as [number, number, number, number]
  return { time: bar.time, open, high, low, close, lock: high === low ? bar.limitFlag : undefined }
}

export function isLockedAgainst({ lock }: BarCents, side: OrderSide): boolean {
  return lock === (side === 'buy' ? 'up' : 'down')
}

export function entrySide(side: TrainingSide): OrderSide {
  return side === 'long' ? 'buy' : 'sell'
}

export function exitSide(side: TrainingSide): OrderSide {
  return side === 'long' ? 'sell' : 'buy'
}

/** What a position of the whole account gains when the price moves. */
export function returnOfMove(side: TrainingSide, fromCents: number, toPriceCents: number): number {
  const change = toPriceCents / fromCents - 1
  return side === 'long' ? change : -change
}

export function averageEntryCents({ size, units }: Pick<TrainingPosition, 'size' | 'units'>): number {
  return size / units
}

/** The account's return since the round began, as if the position were worth this price, before the fee of its exit. */
export function accountReturnAt(position: TrainingPosition, priceCents: number): number {
  const openReturn = position.size * returnOfMove(position.side, averageEntryCents(position), priceCents)
  return (position.realizedPnl ?? 0) + openReturn
}

/** The last bar that the round can reach. */
export function lastReachableIndex({ source }: Pick<TrainingRun, 'source'>): number {
  return (source.sampleLength ?? source.candles.length) - 1
}

export function hasNextBar(run: Pick<TrainingRun, 'source' | 'cursor'>): boolean {
  return run.cursor < lastReachableIndex(run)
}

/** What an order takes or gives at the cursor's bar. */
export function referenceCents(run: Pick<TrainingRun, 'source' | 'cursor'>): number {
  return barCentsAt(run, run.cursor).close
}

/** A price as people read it, with the decimals of its scale. */
export function centsText(cents: number, priceScale: number): string {
  return (cents / priceScale).toFixed(Math.ceil(Math.log10(priceScale)))
}

/**
 * The time after which a longer timeframe must have closed a bar, or the chart could not show where the trade began.
 * Null while nothing is at stake.
 */
export function rebaseFloorTime({ plan, position, source, startIndex }: TrainingRun): number | null {
  return plan || position ? source.candles[startIndex]!.time : null
}

/** A quick trade has no exit levels. */
export function isQuickRun({ plan }: Pick<TrainingRun, 'plan'>): boolean {
  return plan?.entryMode === 'market'
}

/** Whether an entry on this side cannot fill at the cursor's bar. */
export function isSideLocked(run: Pick<TrainingRun, 'source' | 'cursor'>, side: TrainingSide): boolean {
  return isLockedAgainst(barCentsAt(run, run.cursor), entrySide(side))
}

/** Whether the open position cannot be closed or reduced at the cursor's bar. */
export function isExitLocked(run: Pick<TrainingRun, 'source' | 'cursor' | 'position'>): boolean {
  return run.position !== null && isLockedAgainst(barCentsAt(run, run.cursor), exitSide(run.position.side))
}
