// What live data tells the rest of the page, beside its listeners: the bus events and the window events.
import type { CandleFactState } from '#packages/core/bars/Candle.ts'
import type { ConnectionLimitInfo } from '#packages/core/stream/streamClient.ts'
import type { MarketResyncRequest, SubscribedAck } from '#packages/core/wire/stream.ts'

/** The window event of every valid streamed bar. Its detail is a `RealtimeBarDetail`. */
export const REALTIME_BAR_EVENT = 'kestrune:realtime-bar'
/** The window event by which the service takes a bar back. Its detail is a `RealtimeBarInvalidation`. */
export const REALTIME_BAR_INVALIDATED_EVENT = 'kestrune:realtime-bar-invalidated'

/** A live bar. Its prices are unadjusted. */
export interface RealtimeBarDetail {
  protocolVersion: number
  instrumentId: string
  streamId: string
  /** Orders events. All instruments of a shard share it, so a jump never means a missing bar. */
  sequence: number
  revision: number
  /** The `symbolCodeKey` of the subscribed instrument, else its identifier. */
  symbol: string
  /** The stream's interval: see `streamIntervalOf`. */
  timeframe: string
  state: 'forming' | 'closed'
  factState: CandleFactState
  origin: 'provider'
  factOrigin: string
  correction: boolean
  quality: string | undefined
  bar: {
    time: number
    startTime: number
    endTime: number
    timeLabel: 'open'
    open: number
    high: number
    low: number
    close: number
    volume: number
    turnover: number
    openInterest: number | undefined
    oi: number | undefined
    settle: number | undefined
    previousClose?: number
    previousSettlement?: number
    quality: string | undefined
    state: CandleFactState
    revision: number
    origin: string
  }
  serverTime: number
}

export interface RealtimeBarInvalidation {
  instrumentId: string
  symbol: string
  timeframe: string
  /** The start of the bar, where the service named one. */
  start: number | undefined
  serverTime: number
}

export interface SubscriptionDenial extends Pick<
  SubscribedAck,
  'deniedInstrumentIds' | 'deniedReasons' | 'deniedChannels' | 'instrumentIds' | 'channels'
> {
  at: number
}

export interface QuoteStaleNotice {
  symbol: string
  /** How long the quote has been stale, or -1 when that is unknown. */
  staleSinceMs: number
  lastQuoteAt: number | null
  serverTime: number
}

declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    /** The account has too many streams. Live data has stopped until the page is loaded again. */
    'market:connection-limit': ConnectionLimitInfo
    'market:v2-subscription-denied': SubscriptionDenial
    'market:v2-resync-required': MarketResyncRequest
    /** Whether the stream has fallen silent while a subscribed market is open. */
    'market:stream-health': { stalled: boolean; silentMs: number }
    /** Charts should fetch what they have missed. */
    'realtime:reconnected': { timestamp: number; reason?: 'stream-stall' }
    /** The stream of business events has connected, so the operations service can be reached. */
    'operations:connected': { isFirst: boolean }
    /** The page is visible again. */
    'app:ws-visibility-resume': undefined
    'quote:stale': QuoteStaleNotice
    /** Charts of this series should load it again. `symbol` is a `symbolCodeKey`. */
    'data:retry-load': { symbol: string; timeframe: string }
  }
}

export function dispatchWindowEvent<Detail>(type: string, detail: Detail): void {
  globalThis.window?.dispatchEvent(new CustomEvent(type, { detail }))
}
