// The check of what a window demands. Its messages reach the page that sent the demand.
import {
  MAX_QUOTES_PER_WINDOW,
  type RealtimeBarSeries,
  type RealtimeWindowSubscription,
} from '#packages/core/desktop/realtime.ts'
import type { WindowIpcRole } from '#packages/core/desktop/windowArgs.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { fieldsOf, isJsonObject, isOneOf } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { SCOPED_CHANNEL_KEYS } from '#packages/core/wire/stream.ts'

/**
 * The lengths count UTF-16 units. For the lists they apply after trimming, while the limits on
 * items apply before repeats are dropped.
 */
const MAX_ACCOUNT_KEY_LENGTH = 256
const MAX_INSTRUMENT_ID_LENGTH = 256
const MAX_INTERVAL_LENGTH = 32
const MAX_TOPIC_LENGTH = 256
const MAX_BAR_SERIES_PER_WINDOW = 500
const MAX_HIGH_COST_IDS_PER_WINDOW = 100
const MAX_TOPICS_PER_WINDOW = 200

/** These send an event for every trade, so a window names the instruments for which it wants them. */
export const HIGH_COST_CHANNELS = SCOPED_CHANNEL_KEYS
export type HighCostChannel = (typeof HIGH_COST_CHANNELS)[number]
const ADJUSTMENTS = ['raw', 'qfq', 'hfq'] as const

/** A window's demand, in the order in which the service wants its lists. */
export interface WindowDemand extends RealtimeWindowSubscription {
  role: WindowIpcRole
  /**
   * A channel whose list comes out empty gets no key, so a demand that names it with `[]` equals
   * one that leaves it out.
   */
  channelInstrumentIds: Partial<Record<HighCostChannel, string[]>>
}

interface ListLimits {
  name: string
  maxItems: number
  maxLength: number
}

/**
 * The first fault throws and refuses the whole demand, so a caller never gets a shortened one. The
 * role comes from the caller and not from `value`, so a page can't choose its own. Fields that
 * aren't named here are dropped.
 */
export function sanitizeSubscription(value: unknown, role: WindowIpcRole): WindowDemand {
  if (!isJsonObject(value)) throw new Error('realtime polling subscription must be an object')
  const accountKey = trimmedText(value['accountKey'])
  if (!accountKey || accountKey.length > MAX_ACCOUNT_KEY_LENGTH) throw new Error('accountKey is missing or invalid')
  const channels = value['channelInstrumentIds']
  if (!isRecord(channels)) throw new Error('channelInstrumentIds must be an object')
  // The step below reads known channels only, so without this check a misspelt one would vanish
  // without a word.
  if (!Object.keys(channels).every((key) => isOneOf<string>(key, HIGH_COST_CHANNELS))) {
    throw new Error('channelInstrumentIds contains an unsupported channel')
  }
  const idsOfChannels = HIGH_COST_CHANNELS.map((channel) => {
    const name = `channelInstrumentIds.${channel}`
    const limits = { name, maxItems: MAX_HIGH_COST_IDS_PER_WINDOW, maxLength: MAX_INSTRUMENT_ID_LENGTH }
    // A channel that is absent or null counts as an empty list, while `quoteInstrumentIds`,
    // `barSeries` and `topics` must be present as arrays.
    return [channel, parseStrings(channels[channel] ?? [], limits)] as const
  })
  return {
    role,
    accountKey,
    quoteInstrumentIds: parseStrings(value['quoteInstrumentIds'], {
      name: 'quoteInstrumentIds',
      maxItems: MAX_QUOTES_PER_WINDOW,
      maxLength: MAX_INSTRUMENT_ID_LENGTH,
    }),
    barSeries: parseBarSeries(value['barSeries']),
    channelInstrumentIds: Object.fromEntries(idsOfChannels.filter(([, ids]) => ids.length > 0)),
    topics: parseStrings(value['topics'], {
      name: 'topics',
      maxItems: MAX_TOPICS_PER_WINDOW,
      maxLength: MAX_TOPIC_LENGTH,
    }),
  }
}

export function seriesKeyOf({ instrumentId, interval, adjustment }: RealtimeBarSeries): string {
  // The separator keeps neighbouring fields apart: without it, `a1` with `m` and `a` with `1m`
  // would both give `a1m`.
  return [instrumentId, interval, adjustment].join('\0')
}

/** Returns each text once, sorted. */
function parseStrings(value: unknown, { name, maxItems, maxLength }: ListLimits): string[] {
  // Repeats count towards the limit: 201 copies of one topic are refused, though they would shrink
  // to one.
  if (!Array.isArray(value) || value.length > maxItems) {
    throw new Error(`${name} must be an array with at most ${maxItems} items`)
  }
  const texts = value.map((item: unknown) => {
    if (typeof item !== 'string') throw new Error(`${name} contains a non-string value`)
    const text = item.trim()
    // One blank or overlong item refuses the whole list. Surrounding spaces don't count towards
    // the length.
    if (!text || text.length > maxLength) throw new Error(`${name} contains an invalid value`)
    return text
  })
  // Sorting makes the result independent of the page's order: `['b', ' a', 'a']` and `['a', 'b']`
  // both give `['a', 'b']`.
  return [...new Set(texts)].sort()
}

function parseBarSeries(value: unknown): RealtimeBarSeries[] {
  if (!Array.isArray(value) || value.length > MAX_BAR_SERIES_PER_WINDOW) {
    throw new Error(`barSeries must contain at most ${MAX_BAR_SERIES_PER_WINDOW} items`)
  }
  const series = value.map((item: unknown) => {
    if (!isRecord(item)) throw new Error('barSeries contains an invalid item')
    // Each field goes through the list check as a list of one, so it is trimmed and limited by the
    // same rules. A missing field arrives as undefined and throws as a non-string. One item either
    // throws or comes back, so the first result is always there.
    const textOf = (field: string, maxLength: number) =>
      parseStrings([fieldsOf(item)[field]], { name: `barSeries.${field}`, maxItems: 1, maxLength })[0]!
    const instrumentId = textOf('instrumentId', MAX_INSTRUMENT_ID_LENGTH)
    const interval = textOf('interval', MAX_INTERVAL_LENGTH)
    const { adjustment } = fieldsOf(item)
    // Unlike the two texts above, this value isn't trimmed and must match exactly: `' raw'` is
    // refused.
    if (!isOneOf(adjustment, ADJUSTMENTS)) throw new Error('barSeries.adjustment is invalid')
    return { instrumentId, interval, adjustment }
  })
  // The texts are already trimmed here, so series that differ only in outer spaces share a key and
  // become one.
  const byKey = new Map(series.map((one) => [seriesKeyOf(one), one]))
  return [...byKey].sort(([a], [b]) => a.localeCompare(b)).map(([, one]) => one)
}
