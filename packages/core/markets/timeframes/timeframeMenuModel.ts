/*
 * Holds the rules behind a timeframe menu: which built-in ones it lists, how typed input becomes a
 * candidate, and how favourites are ordered and trimmed. A typed count and unit are first turned
 * into minutes, so that a length equal to a built-in one takes the built-in identifier. Problems
 * with the input come back in `error` and are not thrown.
 */
import { CUSTOM_TIMEFRAME_PREFIX, CUSTOM_TIMEFRAME_UNITS, CUSTOM_UNIT_TRAITS } from './customTimeframe.ts'
import { getMinutes, TF_MINUTES } from './timeframeAdapter.ts'
import { MINUTES_PER_DAY } from './timeframeConfig.ts'
import { parseTypedNumber } from '#packages/core/numbers/parseTypedNumber.ts'

/** The timeframes in menu order. */
export const BUILTIN_TIMEFRAME_IDS: readonly string[] =
  'intraday 1m 5m 15m 30m 1h 2h 4h 6h 8h 12h 1d 1w 1mo 1q 1y'.split(' ')

export const CUSTOM_TIMEFRAME_MAX_VALUE = 999

type CustomTimeframeError = 'invalid-int' | 'too-large' | 'invalid-unit' | 'builtin-exists' | 'exists'

/** With "builtin-exists" and "exists" the fields stay filled, so that the menu can select that timeframe. */
interface CustomTimeframeCandidate {
  id: string
  label: string
  minutes: number
  /** Count and unit letter, such as "90m". */
  customTimeframe: string
  error?: CustomTimeframeError
}

type CustomTimeframes = readonly { id: string }[]

export function parseCustomTimeframe(
  countText: string,
  unitLetter: string,
  unitLabel: string,
  existing: CustomTimeframes,
): CustomTimeframeCandidate {
  // `parseInt` is only the fallback, because it would stop at the comma of `1,000` and return 1.
  const count = Math.trunc(parseTypedNumber(countText) ?? Number.parseInt(countText, 10))
  // Written as a negation so that NaN is refused too; `count <= 0` would let it through.
  if (!(count > 0)) return refuse('invalid-int')
  if (count > CUSTOM_TIMEFRAME_MAX_VALUE) return refuse('too-large')
  const unit = CUSTOM_TIMEFRAME_UNITS.find((letter) => letter === unitLetter)
  if (!unit || !unitLabel) return refuse('invalid-unit')

  const minutes = count * CUSTOM_UNIT_TRAITS[unit].minutes
  const customTimeframe = `${count}${unit}`
  // 60 `m` becomes `1h` and 3 `M` becomes `1q`, both by equal minutes. 12 `M` is 518,400 minutes
  // against the 525,600 of `1y`, so it stays `custom_12M`.
  const id = fixedTimeframeOf(minutes) ?? CUSTOM_TIMEFRAME_PREFIX + customTimeframe
  const candidate = { id, label: `${count}${unitLabel}`, minutes, customTimeframe }
  if (BUILTIN_TIMEFRAME_IDS.includes(id)) return { ...candidate, error: 'builtin-exists' }
  return existing.some((custom) => custom.id === id) ? { ...candidate, error: 'exists' } : candidate
}

/** Drops the favourites that the menu no longer offers. */
export function filterTimeframeFavorites(
  ids: readonly string[],
  customs: CustomTimeframes,
  maxCount: number,
): string[] {
  const isOffered = (id: string) => BUILTIN_TIMEFRAME_IDS.includes(id) || customs.some((custom) => custom.id === id)
  // The cut comes after the filter, so dropped identifiers use up no places. A negative limit is
  // raised to 0, because `slice` would count it from the end.
  return ids.filter(isOffered).slice(0, Math.max(0, maxCount))
}

/**
 * Expects `ids` in ascending duration and returns a new array. An identifier already present is
 * taken out first, so it moves instead of appearing twice.
 */
export function insertTimeframeByDuration(ids: readonly string[], id: string): string[] {
  const others = ids.filter((other) => other !== id)
  // Strictly longer, so the new entry lands behind those of equal length. If none is longer the
  // index is -1 and the entry goes last.
  const firstLonger = others.findIndex((other) => getMinutes(other) > getMinutes(id))
  return others.toSpliced(firstLonger < 0 ? others.length : firstLonger, 0, id)
}

export function fallbackTimeframeForMinutes(minutes: number): '1m' | '1d' {
  return minutes < MINUTES_PER_DAY ? '1m' : '1d'
}

function fixedTimeframeOf(minutes: number): string | undefined {
  // The first match wins, and the table lists canonical identifiers before aliases, so 60 minutes
  // give `1h` and not `60m`.
  return [...TF_MINUTES].find(([, fixedMinutes]) => fixedMinutes === minutes)?.[0]
}

function refuse(error: CustomTimeframeError): CustomTimeframeCandidate {
  return { id: '', label: '', minutes: 0, customTimeframe: '', error }
}
