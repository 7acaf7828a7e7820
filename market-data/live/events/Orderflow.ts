/*
 * Keeps a bounded picture of order flow for each instrument and converts it into the records that
 * listeners get. A snapshot replaces what is held. A delta is appended to it when the trading day
 * matches, and starts from empty lists when it does not. Both paths store their result through the
 * same trimming step, so the next delta builds on lists of limited length. The converters for
 * derived metrics and the series only read a finished snapshot and leave the held state alone.
 */
import type { QuoteQuality } from '#packages/core/quotes/Quote.ts'
import { fieldsOf, isJsonObject, listOf, type Fields } from '#packages/core/records/readFields.ts'
import { qualityOfState } from './streamRecords.ts'

/** A day of a market that never closes, at one point a minute. */
export const MAX_CVD_POINTS = 1440
const MAX_RECENT_TRADES = 200

/** One point of the cumulative volume delta. */
interface CvdPoint {
  time: number
  cvd: number
  price: number
}

interface OrderflowTotals {
  vwap: number
  activeBuyVolume: number
  activeSellVolume: number
  activeBuyTurnover: number
  activeSellTurnover: number
  netBuyVolume: number
  coverageStartMs: number
  sessionComplete: boolean
  coverageReason: string
}

export interface OrderflowSnapshot extends OrderflowTotals {
  instrumentId: string
  sessionDate: string
  minute: unknown
  hour: unknown
  cvd: CvdPoint[]
  updatedAt: number
  totalVolume: number
  totalTurnover: number
  recentTrades: Fields[]
  revision: number
  /** "derived" marks one that the page has put together from deltas. */
  quality: QuoteQuality | 'derived'
}

export interface OrderflowDerivedMetrics extends OrderflowTotals, Pick<OrderflowSnapshot, 'revision' | 'quality'> {
  instrumentId: string
  symbol: string
  /** How far the last price lies above the VWAP, in percent. */
  vwapDeviation: number | null
  windowMinute: unknown
  windowHour: unknown
  recentLargeOrderCount: null
  timestamp: number
}

export interface CvdSeriesUpdate {
  instrumentId: string
  symbol: string
  points: { t: number; cvd: number; price: number }[]
  revision: number
}

/**
 * What the next delta needs from the past. The totals are absent because each delta brings its
 * own.
 */
interface OrderflowAccumulator {
  sessionDate: unknown
  cvd: CvdPoint[]
  trades: Fields[]
}

/** Order flow arrives as a snapshot and then as deltas. This class adds them up, for each instrument and trading day. */
export class Orderflow {
  private readonly orderflowAccum = new Map<string, OrderflowAccumulator>()

  /**
   * Asked only when a delta arrives for an instrument with nothing held.
   */
  constructor(private readonly isFollowed: (instrumentId: string) => boolean) {}

  /**
   * The caller gets the lists at full length and only the held copy is cut: of 1500 points sent,
   * 1500 are returned and the last 1440 are kept.
   */
  applySnapshot(payload: unknown): OrderflowSnapshot | undefined {
    const snapshot = toOrderflowSnapshot(payload)
    if (!snapshot) return undefined
    const { instrumentId, sessionDate, cvd, recentTrades } = snapshot
    this.keep(instrumentId, { sessionDate, cvd, trades: recentTrades })
    return snapshot
  }

  /** Returns the whole picture after the delta, with lists of its own. */
  applyOrderflowDelta(delta: unknown): OrderflowSnapshot | undefined {
    // Takes the two appended lists out, so that the spread in the result carries the plain figures
    // alone.
    const { cvdAppend, tradesAppend, ...figures } = fieldsOf(delta)
    const { instrumentId, sessionDate } = figures
    if (typeof instrumentId !== 'string') return undefined
    const held = this.orderflowAccum.get(instrumentId)
    // A late delta after release would otherwise create the entry anew for an instrument that
    // nobody follows.
    if (!held && !this.isFollowed(instrumentId)) return undefined
    // On a new trading day the old points and trades are left behind, so one series never mixes
    // two days.
    const before = held && held.sessionDate === sessionDate ? held : { cvd: [], trades: [] }
    // With 1439 points held and 3 appended, the 1442 are cut to the newest 1440 and the two oldest
    // drop out.
    const { cvd, trades } = this.keep(instrumentId, {
      sessionDate,
      cvd: [...before.cvd, ...cvdPointsOf(cvdAppend)],
      trades: [...before.trades, ...recordsOf(tradesAppend)],
    })
    const sent = figures as unknown as OrderflowSnapshot
    // The lists from keep are the very ones in the map. Copying them means that a listener which
    // changes its list cannot disturb the next delta.
    return { ...sent, cvd: [...cvd], recentTrades: [...trades], revision: 0, quality: 'derived' }
  }

  release(instrumentId: string): void {
    this.orderflowAccum.delete(instrumentId)
  }

  clear(): void {
    this.orderflowAccum.clear()
  }

  private keep(instrumentId: string, { sessionDate, cvd, trades }: OrderflowAccumulator): OrderflowAccumulator {
    const kept = { sessionDate, cvd: cvd.slice(-MAX_CVD_POINTS), trades: trades.slice(-MAX_RECENT_TRADES) }
    this.orderflowAccum.set(instrumentId, kept)
    return kept
  }
}

export function toOrderflowSnapshot(payload: unknown): OrderflowSnapshot | undefined {
  // Accepts the figures nested in `data` or directly in the payload. Only the nested form takes
  // revision and quality from the outer record; the flat one keeps its own.
  const { instrumentId, revision, state, data = payload } = fieldsOf(payload)
  if (typeof instrumentId !== 'string' || !isJsonObject(data)) return undefined
  return {
    ...(data as unknown as OrderflowSnapshot),
    ...(data !== payload && { revision: Number(revision) || 0, quality: qualityOfState(state) }),
    instrumentId,
    cvd: cvdPointsOf(data['cvd']),
    recentTrades: recordsOf(data['recentTrades']),
  }
}

export function toDerivedMetrics(snapshot: OrderflowSnapshot, symbol: string): OrderflowDerivedMetrics {
  const { vwap } = snapshot
  // Without any point the price counts as 0, which makes the deviation null. With a VWAP of 50 and
  // a last price of 51 it is 2 percent.
  const lastPrice = snapshot.cvd.at(-1)?.price ?? 0
  return {
    instrumentId: snapshot.instrumentId,
    symbol,
    vwap,
    vwapDeviation: vwap > 0 && lastPrice > 0 ? ((lastPrice - vwap) / vwap) * 100 : null,
    activeBuyVolume: snapshot.activeBuyVolume,
    activeSellVolume: snapshot.activeSellVolume,
    activeBuyTurnover: snapshot.activeBuyTurnover,
    activeSellTurnover: snapshot.activeSellTurnover,
    netBuyVolume: snapshot.netBuyVolume,
    coverageStartMs: snapshot.coverageStartMs,
    sessionComplete: snapshot.sessionComplete,
    coverageReason: snapshot.coverageReason,
    windowMinute: snapshot.minute,
    windowHour: snapshot.hour,
    recentLargeOrderCount: null,
    timestamp: snapshot.updatedAt,
    revision: snapshot.revision,
    quality: snapshot.quality,
  }
}

export function toCvdSeries({ instrumentId, cvd, revision }: OrderflowSnapshot, symbol: string): CvdSeriesUpdate {
  return { instrumentId, symbol, points: cvd.map(({ time, cvd, price }) => ({ t: time, cvd, price })), revision }
}

/**
 * The cast checks nothing: entries are known to be objects, but their time, cvd and price are
 * taken as sent.
 */
function cvdPointsOf(list: unknown): CvdPoint[] {
  return recordsOf(list) as unknown as CvdPoint[]
}

function recordsOf(list: unknown): Fields[] {
  return listOf(list).filter(isJsonObject)
}
