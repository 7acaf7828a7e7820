/** Minutes after midnight, China time. */
export interface DaySegment {
  start: number
  end: number
}

/**
 * 9:30 becomes 9 * 60 + 30 = 570.
 */
const at = (hour: number, minute: number) => hour * 60 + minute

export const COMMODITY_DAY_SEGMENTS: readonly DaySegment[] = [
  { start: at(9, 0), end: at(10, 15) },
  { start: at(10, 30), end: at(11, 30) },
  { start: at(13, 30), end: at(15, 0) },
]

export const CFFEX_INDEX_DAY_SEGMENTS: readonly DaySegment[] = [
  { start: at(9, 30), end: at(11, 30) },
  { start: at(13, 0), end: at(15, 0) },
]

/**
 * Opens at 555 and closes at 915, a quarter of an hour outside the index hours at both ends.
 */
export const CFFEX_BOND_DAY_SEGMENTS: readonly DaySegment[] = [
  { start: at(9, 15), end: at(11, 30) },
  { start: at(13, 0), end: at(15, 15) },
]

/**
 * The morning runs through, without the 10:15 to 10:30 break of the commodity segments.
 */
export const SGE_DAY_SEGMENTS: readonly DaySegment[] = [
  { start: at(9, 0), end: at(11, 30) },
  { start: at(13, 30), end: at(15, 30) },
]
