/** The host refuses a demand for more as a whole. */
export const MAX_QUOTES_PER_WINDOW = 500

/** All live data that one window wants. A later demand replaces the earlier one. */
export interface RealtimeWindowSubscription {
  /** The id of the user whose streams the window wants. */
  accountKey: string
  quoteInstrumentIds: string[]
  barSeries: RealtimeBarSeries[]
  /** By the channels that are streamed only for the instruments that ask for them. */
  channelInstrumentIds: Record<string, string[]>
  /** Types of business events, or their beginnings before a "*". Without any, the window gets all of them. */
  topics: string[]
}

export interface RealtimeBarSeries {
  instrumentId: string
  interval: string
  adjustment: 'raw' | 'qfq' | 'hfq'
}

/** What the host sends on "realtime:custom-msg": an event of the market or the business, or one of the types below. */
export interface RealtimeCustomMessage {
  type: string
  payload: unknown
}

/** The types by which the host tells how its two streams stand. All others are those of the events themselves. */
export const RELAY_MESSAGES = {
  subscribed: 'subscribed',
  resyncRequired: 'resync_required',
  marketStatus: 'data-plane-status',
  freshness: 'data-freshness-status',
  connectionLimit: 'connection_limit',
  eventsStatus: 'events-status',
} as const
