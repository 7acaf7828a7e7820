import { clamp } from '#packages/core/math/clamp.ts'
import { isJsonObject } from '#packages/core/records/readFields.ts'
import { numberOrNull, placeOf } from './fields.ts'

/** A lower share is no comfort. */
const BEAT_PERCENT_FLOOR = 10
const PODIUM_PLACES = 3

/** The user's place among all who have played the day's question. */
export interface DayStanding {
  rank: number | null
  total: number | null
  /** How many of the others did worse, in whole per cent. */
  beatPercent: number | null
  gapToNext: number | null
  gapToPodium: number | null
}

export function parseDayStanding(value: unknown): DayStanding | null {
  if (!isJsonObject(value)) return null
  const [rank, total] = [placeOf(value['rank']), placeOf(value['total'])]
  const told = numberOrNull(value['percentBeaten'])
  const beaten = told ?? (rank && total && total > 1 ? (total - rank) / (total - 1) : null)
  // A share such as 0.29 lies just below the whole per cent that it means.
  const percent = beaten === null ? 0 : Math.floor(clamp(beaten, 0, 1) * 100 + 1e-9)
  return {
    rank,
    total,
    beatPercent: rank && percent >= BEAT_PERCENT_FLOOR ? percent : null,
    gapToNext: rank ? gapOf(value['gapToNext']) : null,
    gapToPodium: rank && rank > PODIUM_PLACES ? gapOf(value['gapToPodium']) : null,
  }
}

function gapOf(value: unknown): number | null {
  const gap = numberOrNull(value)
  return gap !== null && gap >= 0 ? gap : null
}
