/*
 * Answers how long a timeframe lasts and what it is called. The lookups try the fixed table first
 * and then split a custom identifier into count and unit. Arguments are not normalized here: an
 * alias such as `60m` works because the table lists it, while `custom_4h` falls through to a day.
 */
import { CUSTOM_UNIT_TRAITS, splitCustomTimeframe } from './customTimeframe.ts'
import { MINUTES_PER_DAY, MINUTES_PER_HOUR, TIMEFRAME_CONFIG } from './timeframeConfig.ts'

export const TF_MINUTES: ReadonlyMap<string, number> = new Map(
  [...TIMEFRAME_CONFIG].map(([id, { minutes }]) => [id, minutes]),
)

export const TF_LABELS: ReadonlyMap<string, string> = new Map(
  [...TIMEFRAME_CONFIG].map(([id, { label }]) => [id, label]),
)

/** Like `custom_<minutes>`, these old codes still get a label, but no duration. */
export const NUMERIC_TO_TF: ReadonlyMap<string, string> = new Map([
  ['1', '1m'],
  ['5', '5m'],
  ['15', '15m'],
  ['30', '30m'],
  ['60', '1h'],
  ['101', '1d'],
  ['102', '1w'],
  ['103', '1mo'],
])

const UNITLESS_CUSTOM = /^custom_(\d+)$/

/** 0 for the views without a bar length and for seconds. Anything unknown counts as a day. */
export function getMinutes(timeframe: string): number {
  const fixed = TF_MINUTES.get(timeframe)
  // Compared with undefined because 0 is a real answer, as for `intraday`.
  if (fixed !== undefined) return fixed
  const custom = splitCustomTimeframe(timeframe)
  return custom ? custom.count * CUSTOM_UNIT_TRAITS[custom.unit].minutes : MINUTES_PER_DAY
}

export function getSeconds(timeframe: string): number {
  // `1s` needs its own `seconds`, since its 0 minutes would give 0.
  return TIMEFRAME_CONFIG.get(timeframe)?.seconds ?? getMinutes(timeframe) * 60
}

/** The built-in Chinese label, or the identifier itself. */
export function getLabel(timeframe: string): string {
  const fixed = TF_LABELS.get(NUMERIC_TO_TF.get(timeframe) ?? timeframe)
  if (fixed) return fixed
  const custom = splitCustomTimeframe(timeframe)
  if (custom) return `${custom.count}${CUSTOM_UNIT_TRAITS[custom.unit].label}`
  // Without a match this is NaN, which fails the test below just as 0 does, so the identifier
  // itself comes back.
  const minutes = Number(UNITLESS_CUSTOM.exec(timeframe)?.[1])
  return minutes > 0 ? labelOfMinutes(minutes) : timeframe
}

function labelOfMinutes(minutes: number): string {
  // The quotient is not rounded: 2880 minutes give 2 days, and 90 give 1.5 hours in the branch
  // below.
  if (minutes >= MINUTES_PER_DAY) return `${minutes / MINUTES_PER_DAY}${CUSTOM_UNIT_TRAITS.D.label}`
  if (minutes >= MINUTES_PER_HOUR) return `${minutes / MINUTES_PER_HOUR}${CUSTOM_UNIT_TRAITS.H.label}`
  return `${minutes}${CUSTOM_UNIT_TRAITS.m.label}`
}
