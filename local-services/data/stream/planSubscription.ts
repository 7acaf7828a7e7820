/*
 * Turns the untyped body of a subscribe request into a plan: what to send for each instrument,
 * where to resume, and the reply to the client. The body is first read into lists and lookups, and
 * a malformed one is refused there. Then one pass over the instruments, in the order asked, hands
 * out the limited places and notes what was denied. That order decides who is served when places
 * run out.
 */
import { readRecord, readText, readTexts } from '#local-services/http/readRequest.ts'
import { invalid } from '#local-services/http/Refusal.ts'
import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import { isTraded, type Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { isBarInterval, type BarInterval } from '#packages/core/wire/bars.ts'
import {
  marketStreamShardForInstrument,
  SCOPED_CHANNEL_KEYS,
  STREAM_CHANNELS,
  type DeniedReason,
  type SubscribedAck,
} from '#packages/core/wire/stream.ts'
import { STREAM_OPTIONS } from './options.ts'

/** More than a stream carries, so that the surplus of a real client is denied for capacity instead of refused. */
const MAX_ASKED_INSTRUMENTS = 5000
/** The limit for lists of intervals and channels, because the reply repeats the unknown ones for every instrument. */
const MAX_NAMES = 32
/**
 * Limits each single name, as unknown names are repeated in the reply.
 */
const MAX_NAME_LENGTH = 32

type ScopedChannel = (typeof SCOPED_CHANNEL_KEYS)[number]

/** What one connection wants of one instrument. */
export interface Interest {
  instrument: Instrument
  instrumentId: string
  /**
   * Instruments of one shard share a cursor and are sent together.
   */
  shard: number
  wantsQuotes: boolean
  /**
   * Holds known intervals only, and may be empty.
   */
  intervals: BarInterval[]
  /** Those of trades, order books and order flow. */
  scopedChannels: ScopedChannel[]
}

export interface SubscriptionPlan {
  interests: Interest[]
  /** The cursor of each shard that the interests touch. */
  cursors: Map<number, string>
  /**
   * The resumed shards are missing here, because they are known only after the connection has
   * checked the cursors.
   */
  ack: Omit<SubscribedAck, 'resumeShards'>
}

/**
 * Reads a subscribe request. An instrument, channel or interval that cannot be served is left out, and the rest is
 * still subscribed.
 */
export function planSubscription(
  body: Record<string, unknown>,
  catalogue: Catalogue,
  maxInstruments: number,
): SubscriptionPlan {
  const request = readRequest(body)
  // Filtering the served channels instead of the asked ones drops unknown names and duplicates,
  // and gives a fixed order.
  const channels = STREAM_CHANNELS.filter((channel) => request.channels.includes(channel))
  const interests: Interest[] = []
  const denied = new Map<string, DeniedReason>()
  const polled = new Map<string, string[]>()
  const scopedIds: Partial<Record<ScopedChannel, string[]>> = {}
  let tradedCount = 0
  for (const instrumentId of request.instrumentIds) {
    const instrument = catalogue.find(instrumentId)
    // An unknown instrument takes no place. With a maximum of two, the request A, X, B, C with X
    // unknown serves A and B, rejects X and denies C for capacity.
    if (!instrument || interests.length >= maxInstruments) {
      denied.set(instrumentId, instrument ? 'capacity' : 'upstream_rejected')
      continue
    }
    const asked = channels.includes('bar') ? request.intervalsOf(instrumentId) : []
    const unknown = asked.filter((interval) => !isBarInterval(interval))
    // Unknown intervals are reported back for each instrument, while its known ones are still
    // streamed.
    if (unknown.length > 0) polled.set(instrumentId, unknown)
    const wanted = isTraded(instrument) ? request.scopedChannelsOf(instrumentId) : []
    // Past the limit an instrument loses only these channels and keeps its quotes and bars. It is
    // not listed as denied; the reply shows it by leaving it out of channelInstrumentIds.
    const scopedChannels = tradedCount < STREAM_OPTIONS.tradedInstrumentsPerStream ? wanted : []
    // Only an instrument that gets at least one such channel uses up a place.
    if (scopedChannels.length > 0) tradedCount++
    for (const channel of scopedChannels) (scopedIds[channel] ??= []).push(instrumentId)
    interests.push({
      instrument,
      instrumentId,
      shard: marketStreamShardForInstrument(instrumentId),
      wantsQuotes: channels.includes('quote'),
      intervals: asked.filter(isBarInterval),
      scopedChannels,
    })
  }
  // A cursor for a shard without any served instrument is ignored. Several instruments of one
  // shard give the same entry, which the map keeps once.
  const resumed = interests.filter(({ shard }) => request.lastCursors[shard] !== undefined)
  return {
    interests,
    cursors: new Map(resumed.map(({ shard }) => [shard, readText('A cursor', request.lastCursors[shard])])),
    ack: {
      instrumentIds: interests.map(({ instrumentId }) => instrumentId),
      channels,
      channelInstrumentIds: scopedIds,
      deniedInstrumentIds: [...denied.keys()],
      deniedReasons: Object.fromEntries(denied),
      deniedChannels: request.channels.filter((channel) => !channels.some((served) => served === channel)),
      barPollSeries: Object.fromEntries(polled),
      symbols: [],
      topics: [],
      batch: false,
    },
  }
}

function readRequest(body: Record<string, unknown>) {
  const narrowed = readRecord('channelInstrumentIds', body['channelInstrumentIds'] ?? {})
  // An unknown key here refuses the whole request, whereas an unknown name in `channels` is merely
  // denied.
  if (Object.keys(narrowed).some((channel) => !SCOPED_CHANNEL_KEYS.some((scoped) => scoped === channel)))
    throw invalid(`channelInstrumentIds takes only ${SCOPED_CHANNEL_KEYS.join(', ')}.`)
  const channels = readNames('channels', body['channels'])
  /** The instruments of each channel; every one without a list. */
  const scopes = SCOPED_CHANNEL_KEYS.filter((channel) => channels.includes(channel)).map((channel) => ({
    channel,
    ids:
      narrowed[channel] === undefined
        ? undefined
        : new Set(readTexts('channelInstrumentIds', narrowed[channel], MAX_ASKED_INSTRUMENTS)),
  }))
  const intervals = readNames('intervals', body['intervals'])
  const exact = readRecord('instrumentIntervals', body['instrumentIntervals'] ?? {})
  // A single entry switches the shared list off for all instruments. With intervals of 1m and an
  // exact 1d for A, A gets 1d and B gets no bars. An empty record counts as none.
  const isExact = Object.keys(exact).length > 0
  return {
    instrumentIds: readTexts('instrumentIds', body['instrumentIds'] ?? [], MAX_ASKED_INSTRUMENTS),
    channels,
    // A channel without a list applies to every instrument, but one with an empty list applies to
    // none.
    scopedChannelsOf: (instrumentId: string) =>
      scopes.filter(({ ids }) => ids?.has(instrumentId) ?? true).map(({ channel }) => channel),
    lastCursors: readRecord('lastCursors', body['lastCursors'] ?? {}),
    intervalsOf: (instrumentId: string) =>
      isExact ? readNames('instrumentIntervals', exact[instrumentId]) : intervals,
  }
}

/**
 * A missing value reads as an empty list.
 */
function readNames(field: string, value: unknown): string[] {
  return readTexts(field, value ?? [], MAX_NAMES).map((name) =>
    readText(`Each item of ${field}`, name, MAX_NAME_LENGTH),
  )
}
