/*
 * Turns the market's readings of one instrument into stream events for trades, order book and
 * order flow. The caller gives a time window, but the feed also remembers what it last told on
 * each channel, and after the first call this memory decides what is new. The window's start
 * matters only to the first trades; the book and the flow are read as they stand at the window's
 * end. A feed therefore belongs to one subscription and cannot be shared between clients.
 */
import type { Sources } from '#local-services/data/Sources.ts'
import { TICK_MS } from '#local-services/market/prices/DayPath.ts'
import type { DeltaPoint, FlowSum, OrderFlow } from '#local-services/market/readings/readFlow.ts'
import type { MarketTrade } from '#local-services/market/readings/readTrades.ts'
import { dateKeyOfDay } from '#packages/core/markets/zones/days.ts'
import type { FlowTotals, MarketEvent, OrderflowFigures, OrderflowTrade } from '#packages/core/wire/stream.ts'
import type { Interest } from './planSubscription.ts'

/** A client that was away for longer sees a gap in its list of trades. */
const MAX_REPLAYED_TICKS = 20
/** The ticks whose trades the first picture of the order flow holds. */
const SHOWN_TICKS = 50

/**
 * Produces the trades, the order book and the order flow of one instrument of one subscription. Each is told once for
 * each tick, so a closed market tells its last state once.
 */
export class TradeFeed {
  /**
   * The time of the last trade sent. While it is undefined, tellTrades treats the call as the
   * first.
   */
  private toldTradesMs: number | undefined
  private toldBookMs: number | undefined
  /**
   * The last order flow sent, and the point after which the next delta continues its line.
   */
  private toldFlow: { flow: OrderFlow; lastPoint: DeltaPoint | undefined } | undefined

  constructor(
    private readonly sources: Sources,
    private readonly interest: Interest,
  ) {}

  newsSince(sinceMs: number, nowMs: number): MarketEvent[] {
    const { scopedChannels } = this.interest
    return [
      ...(scopedChannels.includes('trade') ? this.tellTrades(sinceMs, nowMs) : []),
      ...(scopedChannels.includes('depth') ? this.tellBook(nowMs) : []),
      ...(scopedChannels.includes('orderflow') ? this.tellFlow(nowMs) : []),
    ]
  }

  /** The first time there is always something: what a client has missed, else the last trades. */
  private tellTrades(sinceMs: number, nowMs: number): MarketEvent[] {
    const { instrument, instrumentId } = this.interest
    const read = (fromMs: number, maxTicks: number) =>
      this.sources.market.trades(instrument, nowMs, { sinceMs: fromMs, maxTicks })
    // Once something has been told, the feed's own time replaces the caller's, so overlapping
    // windows do not repeat trades.
    let trades = read(this.toldTradesMs ?? sinceMs, MAX_REPLAYED_TICKS)
    // Nothing was missed, so the latest tick's trades are read instead, however old they are. If
    // there are none either, the time stays undefined and the next call tries again.
    if (trades.length === 0 && this.toldTradesMs === undefined) trades = read(0, 1)
    // The old time is kept when no trade came. Without that, the next call would count as the
    // first and send the last trades again.
    this.toldTradesMs = trades.at(-1)?.timeMs ?? this.toldTradesMs
    // A trade at least one tick old is marked as a replay: with three-second ticks and a clock at
    // 10:00:12, those of 10:00:09 are replays and those of 10:00:12 are not.
    return trades.map(({ number, timeMs, side, ...figures }) => ({
      type: 'trade.append',
      data: {
        instrumentId,
        state: 'ready',
        data: {
          eventId: String(number),
          providerSequence: number,
          eventTime: timeMs,
          receivedTime: timeMs,
          ...figures,
          aggressorSide: side,
          replay: timeMs <= nowMs - TICK_MS,
        },
      },
    }))
  }

  private tellBook(nowMs: number): MarketEvent[] {
    const { instrument, instrumentId } = this.interest
    const book = this.sources.market.book(instrument, nowMs)
    // The book's own time stands still while a market is closed, which is what keeps it from being
    // sent again.
    if (!book || book.timeMs === this.toldBookMs) return []
    const { timeMs, bids, asks } = book
    this.toldBookMs = timeMs
    // Counts in ticks, so it grows by one from each tick to the next.
    const revision = timeMs / TICK_MS
    const data = { providerSequence: revision, eventTime: timeMs, bids, asks }
    return [{ type: 'depth.replace', data: { instrumentId, revision, state: 'ready', data } }]
  }

  private tellFlow(nowMs: number): MarketEvent[] {
    const { instrument, instrumentId } = this.interest
    const { market } = this.sources
    const flow = market.flow(instrument, nowMs)
    const told = this.toldFlow
    if (!flow || flow.updatedAtMs === told?.flow.updatedAtMs) return []
    // False on the first call as well, since nothing has been told. Points and trades then start
    // from the beginning of the day.
    const isSameDay = told?.flow.day === flow.day
    const points = market.deltas(instrument, nowMs, isSameDay ? told.lastPoint : undefined)
    // The start is exclusive, so one millisecond is taken off to include trades at the very
    // opening.
    const range = { sinceMs: isSameDay ? told.flow.updatedAtMs : flow.openMs - 1, maxTicks: SHOWN_TICKS }
    const trades = market.trades(instrument, nowMs, range).map(toFlowTrade)
    // A tick without a new point keeps the earlier one. On a new day it is dropped, or the line
    // would go on from yesterday's.
    this.toldFlow = { flow, lastPoint: points.at(-1) ?? (isSameDay ? told.lastPoint : undefined) }

    const figures = toFigures(flow)
    const cvd = points.map(({ timeMs: time, delta, price }) => ({ time, cvd: delta, price }))
    // What counts is whether anything was told, not the day: the first event is an upsert and all
    // later ones are deltas, even when the session date changes.
    if (told)
      return [{ type: 'orderflow.delta', data: { instrumentId, ...figures, cvdAppend: cvd, tradesAppend: trades } }]
    const revision = flow.updatedAtMs / TICK_MS
    const data = { ...figures, cvd, recentTrades: trades }
    return [{ type: 'orderflow.upsert', data: { instrumentId, revision, state: 'ready', data } }]
  }
}

/**
 * Net and total volume are derived from the two sides: 700 bought and 300 sold give a net of 400
 * and a total of 1000.
 */
function toFigures({ day, openMs, updatedAtMs, total, lastMinute, lastHour, vwap }: OrderFlow): OrderflowFigures {
  return {
    sessionDate: dateKeyOfDay(day),
    vwap,
    activeBuyVolume: total.boughtVolume,
    activeSellVolume: total.soldVolume,
    activeBuyTurnover: total.boughtTurnover,
    activeSellTurnover: total.soldTurnover,
    netBuyVolume: total.boughtVolume - total.soldVolume,
    minute: toTotals(lastMinute),
    hour: toTotals(lastHour),
    updatedAt: updatedAtMs,
    totalVolume: total.boughtVolume + total.soldVolume,
    totalTurnover: total.boughtTurnover + total.soldTurnover,
    coverageStartMs: openMs,
    sessionComplete: true,
    coverageReason: '',
  }
}

function toTotals({ boughtVolume, soldVolume, boughtTurnover, soldTurnover }: FlowSum): FlowTotals {
  return {
    buyVolume: boughtVolume,
    sellVolume: soldVolume,
    buyTurnover: boughtTurnover,
    sellTurnover: soldTurnover,
  }
}

/**
 * The id is made from the trade's number just as in `trade.append`, so the same trade has the same
 * id on both channels.
 */
function toFlowTrade({ number, timeMs, ...trade }: MarketTrade): OrderflowTrade {
  return { eventId: String(number), time: timeMs, ...trade }
}
