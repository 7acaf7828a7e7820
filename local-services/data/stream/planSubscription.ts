import { readRecord, readText, readTexts } from '#local-services/http/readRequest.ts'
import { invalid } from '#local-services/http/Refusal.ts'
import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { isBarInterval, type BarInterval } from '#packages/core/wire/bars.ts'
import {
  marketStreamShardForInstrument,
  SCOPED_CHANNEL_KEYS,
  type DeniedReason,
  type SubscribedAck,
} from '#packages/core/wire/stream.ts'
import { SERVED_CHANNELS } from './options.ts'

/** More than a stream carries, so that the surplus of a real client is denied for capacity instead of refused. */
const MAX_ASKED_INSTRUMENTS = 5000
/** The limit for lists of intervals and channels, because the reply repeats the unknown ones for every instrument. */
const MAX_NAMES = 32
const MAX_NAME_LENGTH = 32

/** What one connection wants of one instrument. */
export interface Interest {
  instrument: Instrument
  instrumentId: string
  shard: number
  wantsQuotes: boolean
  intervals: BarInterval[]
}

export interface SubscriptionPlan {
  interests: Interest[]
  /** The cursor of each shard that the interests touch. */
  cursors: Map<number, string>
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
  const channels = SERVED_CHANNELS.filter((channel) => request.channels.includes(channel))
  const interests: Interest[] = []
  const denied = new Map<string, DeniedReason>()
  const polled = new Map<string, string[]>()
  for (const instrumentId of request.instrumentIds) {
    const instrument = catalogue.find(instrumentId)
    if (!instrument || interests.length >= maxInstruments) {
      denied.set(instrumentId, instrument ? 'capacity' : 'upstream_rejected')
      continue
    }
    const asked = channels.includes('bar') ? request.intervalsOf(instrumentId) : []
    const unknown = asked.filter((interval) => !isBarInterval(interval))
    if (unknown.length > 0) polled.set(instrumentId, unknown)
    interests.push({
      instrument,
      instrumentId,
      shard: marketStreamShardForInstrument(instrumentId),
      wantsQuotes: channels.includes('quote'),
      intervals: asked.filter(isBarInterval),
    })
  }
  const resumed = interests.filter(({ shard }) => request.lastCursors[shard] !== undefined)
  return {
    interests,
    cursors: new Map(resumed.map(({ shard }) => [shard, readText('A cursor', request.lastCursors[shard])])),
    ack: {
      instrumentIds: interests.map(({ instrumentId }) => instrumentId),
      channels,
      channelInstrumentIds: {},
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
  for (const channel of Object.keys(readRecord('channelInstrumentIds', body['channelInstrumentIds'] ?? {}))) {
    if (!SCOPED_CHANNEL_KEYS.some((scoped) => scoped === channel))
      throw invalid(`channelInstrumentIds takes only ${SCOPED_CHANNEL_KEYS.join(', ')}.`)
  }
  const intervals = readNames('intervals', body['intervals'])
  const exact = readRecord('instrumentIntervals', body['instrumentIntervals'] ?? {})
  const isExact = Object.keys(exact).length > 0
  return {
    instrumentIds: readTexts('instrumentIds', body['instrumentIds'] ?? [], MAX_ASKED_INSTRUMENTS),
    channels: readNames('channels', body['channels']),
    lastCursors: readRecord('lastCursors', body['lastCursors'] ?? {}),
    intervalsOf: (instrumentId: string) =>
      isExact ? readNames('instrumentIntervals', exact[instrumentId]) : intervals,
  }
}

function readNames(field: string, value: unknown): string[] {
  return readTexts(field, value ?? [], MAX_NAMES).map((name) =>
    readText(`Each item of ${field}`, name, MAX_NAME_LENGTH),
  )
}
