import { TICK_MS } from '#local-services/market/prices/DayPath.ts'
import type { PriceHistory } from '#local-services/market/prices/PriceHistory.ts'
import { mix, uniform, wave } from '#local-services/market/random.ts'
import { lastBegunDay, lastTickMs } from './MarketBar.ts'
import { AUCTION_LEAD_MS } from './readQuote.ts'
import { closesBought } from './readTrades.ts'

const BOOK_LEVELS = 10
/** The distance between two levels, as a share of the price. It is at least one tick. */
const LEVEL_GAP = 0.00005
/** What usually waits at one price, as a share of a usual day's volume. */
const USUAL_SIZE = 0.001
/** How long the size at a price takes to find a new level, in ticks. */
const SIZE_SPAN = 40
/** How much of a day's volume waits at the price limit when the market closes there. */
const QUEUE = { min: 0.02, max: 0.22, swing: 0.5 }

export interface BookLevel {
  price: number
  volume: number
}

export interface OrderBook {
  timeMs: number
  /** The best price of each side comes first. At a price limit, one side is empty. */
  bids: BookLevel[]
  asks: BookLevel[]
}

/**
 * Returns the index of the day whose trades and orders can be read: the last one that has begun. −1 before the first
 * trade, while the opening auction collects orders in secret, and once the instrument no longer trades.
 */
export function openBookDay(history: PriceHistory, nowMs: number): number {
  const { assetClass, schedule, lastDay } = history.instrument
  const index = lastBegunDay(history, nowMs)
  const isInAuction = assetClass === 'cn-stock' && lastBegunDay(history, nowMs + AUCTION_LEAD_MS) > index
  return isInAuction || schedule.lastOpenedDay(nowMs) > lastDay ? -1 : index
}

export function readBook(history: PriceHistory, nowMs: number): OrderBook | undefined {
  const index = openBookDay(history, nowMs)
  if (index < 0) return undefined
  const tickMs = lastTickMs(history, index, nowMs)
  const tick = history.pathAt(index).between(tickMs, tickMs + TICK_MS)!
  const limits = history.limitsAt(index)
  const isAtLimit = { up: tick.close === limits?.up, down: tick.close === limits?.down }
  const gap = Math.max(1, Math.round(tick.close * LEVEL_GAP))

  /** The last trade took the best price of its side; that price still has orders. */
  const sideFrom = (first: number, step: 1 | -1, isAtOwnLimit: boolean): BookLevel[] => {
    const levels: BookLevel[] = []
    for (let ticks = first; levels.length < BOOK_LEVELS; ticks = nextLevel(ticks, step, gap)) {
      if (ticks <= 0 || ticks > (limits?.up ?? Infinity) || ticks < (limits?.down ?? 0)) break
      const isQueue = isAtOwnLimit && levels.length === 0
      const lots = isQueue ? queueAt(history, index, tickMs) : sizeAt(history, ticks, tickMs, levels.length)
      levels.push({ price: history.toPrice(ticks), volume: lots * history.instrument.lotSize })
    }
    return levels
  }
  const isBought = isAtLimit.down || (!isAtLimit.up && closesBought(tick))
  return {
    timeMs: tickMs,
    bids: isAtLimit.down ? [] : sideFrom(isBought ? tick.close - 1 : tick.close, -1, isAtLimit.up),
    asks: isAtLimit.up ? [] : sideFrom(isBought ? tick.close : tick.close + 1, 1, isAtLimit.down),
  }
}

/** The lots that wait at the price limit when the market closes there. */
export function queueAtClose(history: PriceHistory, index: number): number {
  const share = QUEUE.min + (QUEUE.max - QUEUE.min) * uniform(mix(history.key, -4), history.days.dayAt(index))
  return Math.max(1, Math.round(history.days.figuresAt(index).lots * share))
}

/** During the day the queue is longer or shorter than at the close. */
function queueAt(history: PriceHistory, index: number, tickMs: number): number {
  const windows = history.instrument.schedule.windowsOf(history.days.dayAt(index))
  const closeMs = windows.at(-1)!.endMs
  const ahead = (closeMs - TICK_MS - tickMs) / (closeMs - windows[0]!.startMs)
  const swing = QUEUE.swing * ahead * wave(mix(history.key, -5), tickMs / TICK_MS, SIZE_SPAN)
  return Math.max(1, Math.round(queueAtClose(history, index) * (1 + swing)))
}

function sizeAt({ key, instrument }: PriceHistory, ticks: number, tickMs: number, level: number): number {
  const atPrice = mix(mix(key, -6), ticks)
  const usual = instrument.model.dailyLots * USUAL_SIZE * (0.4 + 1.6 * uniform(atPrice, 0) ** 2) * (1 + level / 8)
  return Math.max(1, Math.round(usual * (1 + 0.6 * wave(atPrice, tickMs / TICK_MS, SIZE_SPAN))))
}

/** Orders stand at multiples of the gap, so that a level stays where it is while the price moves. */
function nextLevel(ticks: number, step: 1 | -1, gap: number): number {
  return step > 0 ? (Math.floor(ticks / gap) + 1) * gap : (Math.ceil(ticks / gap) - 1) * gap
}
