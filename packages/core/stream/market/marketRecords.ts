// The checks of what the market stream and its subscribe route send. A malformed record is dropped, never thrown.
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import {
  asStringList,
  fieldsOf,
  isJsonObject,
  isOneOf,
  listOf,
  numericReading,
  scalarText,
} from '#packages/core/records/readFields.ts'
import { isWhole } from '#packages/core/wire/contract.ts'
import {
  FRESHNESS_REASONS,
  FRESHNESS_STATES,
  MARKET_DENIED_REASONS,
  STREAM_CHANNELS,
  WS_PROTOCOL_VERSION,
  type DeniedReason,
  type MarketResyncRequest,
  type MarketStreamFreshnessStatus,
  type ReceivedEnvelope,
  type SubscribedAck,
} from '#packages/core/wire/stream.ts'

/** Returns the value itself, with whatever further fields it has. */
export function parseEnvelope(value: unknown): ReceivedEnvelope | undefined {
  // Nothing is converted here: a sequence of '1' or 1.5 fails. Safe integers are required because
  // larger numbers can no longer be told apart exactly. `data` is not checked, so whoever reads it
  // has to check it for its type.
  const isEnvelope =
    isJsonObject(value) &&
    value['version'] === WS_PROTOCOL_VERSION &&
    typeof value['type'] === 'string' &&
    typeof value['streamId'] === 'string' &&
    typeof value['cursor'] === 'string' &&
    Number.isSafeInteger(value['sequence']) &&
    Number.isSafeInteger(value['serverTime']) &&
    Number.isSafeInteger(value['shard'])
  return isEnvelope ? (value as ReceivedEnvelope) : undefined
}

/**
 * Gives an acknowledgement whatever arrives: a field that is missing or malformed becomes an empty
 * list, 0 or false. The two records by instrument are left out instead, so a caller must expect
 * them to be absent.
 */
export function parseSubscribedAck(value: unknown): SubscribedAck {
  const ack = fieldsOf(value)
  const deniedReasons = asDeniedReasons(ack['deniedReasons'])
  const barPollSeries = asBarPollSeries(ack['barPollSeries'])
  return {
    instrumentIds: asStringList(ack['instrumentIds']),
    channels: asStringList(ack['channels']),
    channelInstrumentIds: asChannelInstrumentIds(ack['channelInstrumentIds']),
    deniedInstrumentIds: asStringList(ack['deniedInstrumentIds']),
    ...(deniedReasons && { deniedReasons }),
    deniedChannels: asStringList(ack['deniedChannels']),
    ...(barPollSeries && { barPollSeries }),
    symbols: asStringList(ack['symbols']),
    topics: asStringList(ack['topics']),
    resumeShards: isFiniteNumber(ack['resumeShards']) ? ack['resumeShards'] : 0,
    batch: ack['batch'] === true,
  }
}

/** An instrument refused for such a reason is polled for the time being, and asked for again later. */
export function isPollingFallbackReason(reason: unknown): boolean {
  return reason === 'capacity' || reason === 'upstream_rejected'
}

/**
 * Stricter than the acknowledgement: one bad field refuses the whole status, since a state with a
 * wrong reason or time would mislead.
 */
export function parseMarketStreamFreshnessStatus(value: unknown): MarketStreamFreshnessStatus | undefined {
  const { state, reason, lastDataAtMs, retryAfterMs } = fieldsOf(value)
  if (!isOneOf(state, FRESHNESS_STATES)) return undefined
  const status: MarketStreamFreshnessStatus = { state }
  // A known reason is kept with any state. Without one, only 'live' passes; an unknown reason
  // fails even then, because it is not null.
  if (isOneOf(reason, FRESHNESS_REASONS)) status.reason = reason
  else if (reason != null || state !== 'live') return undefined
  // Null counts as absent. A value that cannot be read as a number is stored for now and refused
  // by the last line.
  if (lastDataAtMs != null) status.lastDataAtMs = numericReading(lastDataAtMs)
  if (retryAfterMs != null) status.retryAfterMs = numericReading(retryAfterMs)
  return isWhole(status.lastDataAtMs ?? 0) && isWhole(status.retryAfterMs ?? 1, 1) ? status : undefined
}

/**
 * Always gives a request, so that a resync is not lost over a bad detail. Malformed optional
 * fields are left out, but a `shards` array without a single whole number stays as an empty array,
 * which differs from no `shards` at all.
 */
export function parseResyncRequest(value: unknown): MarketResyncRequest {
  const { reason, instrumentId, channel, action, shards } = fieldsOf(value)
  return {
    reason: scalarText(reason) ?? 'unknown',
    ...(typeof instrumentId === 'string' && { instrumentId }),
    ...(typeof channel === 'string' && { channel }),
    ...(typeof action === 'string' && { action }),
    ...(Array.isArray(shards) && { shards: listOf(shards).filter((shard) => isWhole(shard)) }),
  }
}

function asChannelInstrumentIds(value: unknown): SubscribedAck['channelInstrumentIds'] {
  // Goes through the known channels rather than the keys that were sent, so an unknown channel
  // such as `other` never gets in.
  const lists = STREAM_CHANNELS.map((channel) => [channel, asStringList(fieldsOf(value)[channel])] as const)
  // A channel without a usable id is left out: `trade: []` leaves no key.
  return Object.fromEntries(lists.filter(([, ids]) => ids.length > 0))
}

/**
 * An instrument whose reason is not in the list loses its entry, and the others keep theirs.
 */
function asDeniedReasons(value: unknown): Record<string, DeniedReason> | undefined {
  return readByInstrument(value, (reason) => (isOneOf(reason, MARKET_DENIED_REASONS) ? reason : undefined))
}

function asBarPollSeries(value: unknown): Record<string, string[]> | undefined {
  return readByInstrument(value, (list) => {
    const intervals = asStringList(list)
    return intervals.length > 0 ? intervals : undefined
  })
}

/**
 * Reads a record keyed by instrument id. `read` returns undefined for an entry that is to be
 * dropped.
 */
function readByInstrument<Entry>(
  value: unknown,
  read: (entry: unknown) => Entry | undefined,
): Record<string, Entry> | undefined {
  const entries = Object.entries(fieldsOf(value)).flatMap(([key, raw]) => {
    const entry = read(raw)
    // Keys are trimmed, so ' b ' becomes 'b'; if two keys become equal, the later one wins. The
    // entry is tested for truth, so a reader that returned 0 or an empty text would lose it.
    return key.trim() && entry ? [[key.trim(), entry] as const] : []
  })
  // Undefined rather than an empty record, which lets the acknowledgement omit the field.
  return entries.length > 0 ? Object.fromEntries(entries) : undefined
}
