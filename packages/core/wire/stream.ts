import type { CandleFactState } from '#packages/core/bars/Candle.ts'
import type { BarInterval, Quality } from './bars.ts'
import type { QuoteV3 } from './quotes.ts'

export const MARKET_STREAM_SHARD_COUNT = 16

const CRC32_POLYNOMIAL = 0xedb88320

const utf8 = new TextEncoder()
let table: Uint32Array | undefined

export const WS_PROTOCOL_VERSION = 3

export const STREAM_CHANNELS = ['quote', 'bar', 'trade', 'depth', 'orderflow'] as const
/** The only channels that a subscribe request may narrow to some of its instruments. */
export const SCOPED_CHANNEL_KEYS = ['trade', 'depth', 'orderflow'] as const
export const MARKET_DENIED_REASONS = ['capacity', 'upstream_rejected', 'entitlement'] as const
export const FRESHNESS_STATES = ['live', 'degraded', 'stale', 'unavailable'] as const
export const FRESHNESS_REASONS = ['provider_unavailable', 'stale_data', 'partial_data'] as const

export type StreamChannel = (typeof STREAM_CHANNELS)[number]
export type DeniedReason = (typeof MARKET_DENIED_REASONS)[number]
export type FreshnessState = (typeof FRESHNESS_STATES)[number]

interface BarAddress {
  instrumentId: string
  interval: BarInterval
  /** The bar's start, by which a relay tells the bars of one series apart. */
  start: number
}

export interface BarPayload extends BarAddress {
  fact: {
    bucketStartMs: number
    bucketEndMs: number
    open: number
    high: number
    low: number
    close: number
    volume: number
    turnover: number
    openInterest?: number
    settle?: number
    /** These two are the bar's `previous_close` and `previous_settlement` over HTTP. */
    previousClose?: number
    previousSettlement?: number
    finality: CandleFactState
    revision: number
    source: string
    quality?: Quality
  }
}

export interface TradePayload {
  instrumentId: string
  state: 'ready'
  data: {
    eventId: string
    providerSequence: number
    eventTime: number
    receivedTime: number
    price: number
    volume: number
    turnover: number
    /** 1 when the buyer took the price that was offered, −1 when the seller did. */
    aggressorSide: 1 | -1
    /** Sent again, or later than it happened. */
    replay: boolean
  }
}

export interface DepthLevel {
  price: number
  volume: number
}

/** The best level of each side comes first. */
export interface DepthPayload {
  instrumentId: string
  revision: number
  state: 'ready'
  data: { providerSequence: number; eventTime: number; bids: DepthLevel[]; asks: DepthLevel[] }
}

export interface FlowTotals {
  buyVolume: number
  sellVolume: number
  buyTurnover: number
  sellTurnover: number
}

/** The order flow of one trading day so far. */
export interface OrderflowFigures {
  /** YYYY-MM-DD. */
  sessionDate: string
  vwap: number
  activeBuyVolume: number
  activeSellVolume: number
  activeBuyTurnover: number
  activeSellTurnover: number
  netBuyVolume: number
  /** The last minute and the last hour. */
  minute: FlowTotals
  hour: FlowTotals
  updatedAt: number
  totalVolume: number
  totalTurnover: number
  coverageStartMs: number
  sessionComplete: boolean
  coverageReason: string
}

/** The cumulative volume delta, and the price, at the end of a minute. */
export interface CvdPoint {
  time: number
  cvd: number
  price: number
}

export interface OrderflowTrade {
  eventId: string
  time: number
  price: number
  volume: number
  turnover: number
  side: 1 | -1
}

export interface OrderflowPayload {
  instrumentId: string
  revision: number
  state: 'ready'
  /** The lists are oldest first. */
  data: OrderflowFigures & { cvd: CvdPoint[]; recentTrades: OrderflowTrade[] }
}

/** The figures as they are now, and what the lists gained since the frame before. */
export interface OrderflowDelta extends OrderflowFigures {
  instrumentId: string
  cvdAppend: CvdPoint[]
  tradesAppend: OrderflowTrade[]
}

export type MarketEvent =
  | { type: 'quote.upsert'; data: QuoteV3 }
  | { type: 'bar.upsert'; data: BarPayload }
  | { type: 'bar.invalidate'; data: BarAddress }
  | { type: 'trade.append'; data: TradePayload }
  | { type: 'depth.replace'; data: DepthPayload }
  | { type: 'orderflow.upsert'; data: OrderflowPayload }
  | { type: 'orderflow.delta'; data: OrderflowDelta }

export type MarketStreamEnvelope<Event = MarketEvent> = Event & {
  version: typeof WS_PROTOCOL_VERSION
  streamId: string
  /** Rises within one stream and shard, with gaps. */
  sequence: number
  serverTime: number
  shard: number
  /** Opaque: where the shard resumes after this event. */
  cursor: string
}

/** An envelope as a client receives it. The type may be unknown, and the payload is for its reader to check. */
export type ReceivedEnvelope = MarketStreamEnvelope<{ type: string; data: unknown }>

export interface MarketStreamFreshnessStatus {
  state: FreshnessState
  /** A reason is required unless the state is live. */
  reason?: (typeof FRESHNESS_REASONS)[number]
  lastDataAtMs?: number
  retryAfterMs?: number
}

/** A payout has changed the adjusted prices of an instrument. */
export const ADJUSTMENT_CHANGED = 'adjustment_changed'

export interface MarketResyncRequest {
  reason: string
  /** Without an instrument, every subscription reloads. */
  instrumentId?: string
  /** A stream channel, or "events" for the business events. */
  channel?: string
  /** "restart_without_resume" or "reload_kline". */
  action?: string
  /** The shards whose resume positions are no longer valid. If none is named, that applies to all. */
  shards?: number[]
}

/** Each frame's event name, and its data. */
export interface MarketStreamFrames {
  connected: { connectionId: string; capabilities: { exactBarSeries: boolean } }
  data: MarketStreamEnvelope
  status: MarketStreamFreshnessStatus
  resync_required: MarketResyncRequest
  error: { code: string; message: string; retryAfterMs?: number; action?: 'resubscribe' }
}

export interface MarketSubscribeRequest {
  connectionId: string
  instrumentIds: string[]
  channels: string[]
  channelInstrumentIds?: Partial<Record<(typeof SCOPED_CHANNEL_KEYS)[number], string[]>>
  intervals?: string[]
  symbols?: string[]
  topics?: string[]
  batch?: boolean
  features?: string[]
  /** The last sequence numbers, by shard. */
  lastSequences?: Record<string, number>
  lastCursors?: Record<string, string>
  lastRevisions?: Record<string, number>
  /** The exact bar series. Without it, every instrument gets all the `intervals`. */
  instrumentIntervals?: Record<string, string[]>
}

export interface SubscribedAck {
  instrumentIds: string[]
  channels: string[]
  channelInstrumentIds: Partial<Record<StreamChannel, string[]>>
  deniedInstrumentIds: string[]
  deniedReasons?: Record<string, DeniedReason>
  deniedChannels: string[]
  /** The intervals that the stream will not deliver, by instrument. */
  barPollSeries?: Record<string, string[]>
  symbols: string[]
  topics: string[]
  resumeShards: number
  batch: boolean
}

/** The body of the 429 that refuses one stream too many. Unlike in other failures, `error` is the code itself. */
export interface ConnectionLimitBody {
  error: string
  message: string
  active: number
  limit: number
  connections: {
    connectionId: string
    client?: string
    clientIp?: string
    userAgent?: string
    connectedAtMs: number
    connectedFor: string
    connectedForMs: number
  }[]
}

/** The standard CRC-32 of the identifier as written, so that client and service find the same shard. */
export function marketStreamShardForInstrument(instrumentId: string): number {
  const remainders = getCRC32Table()
  let crc = ~0
  for (const byte of utf8.encode(instrumentId)) crc = remainders[(crc ^ byte) & 255]! ^ (crc >>> 8)
  return (~crc >>> 0) % MARKET_STREAM_SHARD_COUNT
}

function getCRC32Table(): Uint32Array {
  return (table ??= Uint32Array.from({ length: 256 }, (_, byte) => {
    let remainder = byte
    for (let bit = 0; bit < 8; bit++) remainder = (remainder >>> 1) ^ (remainder & 1 ? CRC32_POLYNOMIAL : 0)
    return remainder
  }))
}
