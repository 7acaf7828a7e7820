// The marks that say where somebody has traded: B for buying, S for selling, T for both on one bar.
import type { PlotArea } from './trainingViewportTicker.ts'
import type { TrainingRun } from '#packages/core/training/TrainingRun.ts'

export const MARK_RADIUS_PX = 9
const GAP_PX = 4
const STACK_STEP_PX = 2 * MARK_RADIUS_PX + 2
const MAX_STACK_STEPS = 200

export interface TradePoint {
  key: string
  time: number
  side: 'buy' | 'sell'
}

export type TradeLetter = 'B' | 'S' | 'T'

export interface TradeMark {
  /** The bar's index on the chart. */
  index: number
  letter: TradeLetter
}

export interface PlacedMark {
  x: number
  y: number
  letter: TradeLetter
  /** Where the line to a mark begins that others have pushed away from its bar. */
  leaderFromY: number | null
}

/** What of a run its marks need. */
export type TradedRun = Pick<TrainingRun, 'id' | 'events' | 'cursor' | 'source'>

export function tradePointsOf({ id, events, cursor, source }: TradedRun): TradePoint[] {
  const until = source.candles[cursor]?.time ?? -Infinity
  return events.flatMap(({ kind, side, priceCents, returnRate, time, sequence }) => {
    const isTrade = kind === 'fill' || (kind === 'trigger' && returnRate !== undefined)
    return isTrade && side && priceCents !== undefined && time <= until ? { key: `${id}:${sequence}`, time, side } : []
  })
}

/** The chart's bar that holds a time, or −1. Each bar lasts until the next, and the last one as long as the one before. */
export function barIndexOf(times: ArrayLike<number>, length: number, time: number): number {
  let [low, high] = [0, length]
  while (low < high) {
    const middle = (low + high) >> 1
    if (times[middle]! <= time) low = middle + 1
    else high = middle
  }
  const index = low - 1
  if (index < length - 1 || index < 0) return index
  const last = times[index]!
  return time === last || time < last + (last - (times[index - 1] ?? last)) ? index : -1
}

export function groupTradeMarks(points: readonly TradePoint[], indexOf: (time: number) => number): TradeMark[] {
  const letters = new Map<number, TradeLetter>()
  for (const { time, side } of points) {
    const index = indexOf(time)
    if (index < 0) continue
    const letter = side === 'buy' ? 'B' : 'S'
    const known = letters.get(index)
    letters.set(index, known && known !== letter ? 'T' : letter)
  }
  return [...letters].map(([index, letter]) => ({ index, letter })).sort((a, b) => a.index - b.index)
}

export interface ShownBar {
  x: number
  highY: number
  lowY: number
}

/**
 * Buys hang below their bar, all others stand above it. Marks that would touch are stacked away from the bars. Those off
 * screen count too, so that a moving chart moves all marks alike.
 */
export function placeTradeMarks(
  marks: readonly TradeMark[],
  barAt: (index: number) => ShownBar,
  { top, bottom }: Pick<PlotArea, 'top' | 'bottom'>,
): PlacedMark[] {
  const stacks: Record<'above' | 'below', PlacedMark[]> = { above: [], below: [] }
  return marks.flatMap(({ index, letter }) => {
    const { x, highY, lowY } = barAt(index)
    if (!Number.isFinite(highY) || !Number.isFinite(lowY)) return []
    const isBelow = letter === 'B'
    const direction = isBelow ? 1 : -1
    const anchor = isBelow ? Math.max(highY, lowY) : Math.min(highY, lowY)
    const stack = stacks[isBelow ? 'below' : 'above']
    const yAt = (step: number) => anchor + direction * (GAP_PX + MARK_RADIUS_PX + step * STACK_STEP_PX)
    // Marks come from left to right, so only the newest ones can be near enough to touch.
    const near = stack.slice(stack.findLastIndex((placed) => x - placed.x >= STACK_STEP_PX) + 1)
    const isFree = (y: number) => near.every((placed) => Math.hypot(placed.x - x, placed.y - y) >= STACK_STEP_PX)
    let step = 0
    while (step < MAX_STACK_STEPS && !isFree(yAt(step))) step++
    const y = Math.min(Math.max(yAt(step), top + MARK_RADIUS_PX), bottom - MARK_RADIUS_PX)
    const placed = { x, y, letter, leaderFromY: step > 0 ? anchor : null }
    stack.push(placed)
    return placed
  })
}
