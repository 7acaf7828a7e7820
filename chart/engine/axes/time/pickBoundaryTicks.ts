import { MINUTES_PER_DAY } from '#packages/core/markets/timeframes/timeframeConfig.ts'
import { dateOfDay } from '#packages/core/markets/zones/days.ts'
import type { BarTimeReader } from './BarTimeReader.ts'
import {
  fitsRoom,
  gapBetween,
  TIME_PATTERNS,
  type LabelRoom,
  type TickCandidates,
  type TimePattern,
  type TimeTick,
} from './TimeTick.ts'

const GAP_PX = 18

interface Boundary {
  pattern: TimePattern
  strong: boolean
}

const YEAR: Boundary = { pattern: TIME_PATTERNS.year, strong: true }
const MONTH: Boundary = { pattern: TIME_PATTERNS.month, strong: true }
const DAY: Boundary = { pattern: TIME_PATTERNS.day, strong: false }
/** Each divides the one before it, so the labels of a finer one fall evenly between those of a coarser. */
const CLOCK_BOUNDARIES = [720, 360, 180, 60, 30, 15, 5, 1].map((minutes) => ({
  pattern: TIME_PATTERNS.clock,
  strong: false,
  minutes,
}))
/** The boundaries in order of importance, from the year down to the minute. */
const BOUNDARIES: readonly Boundary[] = [YEAR, MONTH, DAY, ...CLOCK_BOUNDARIES]

interface BoundarySearch {
  reader: BarTimeReader
  /** Present when the candidates are the slots of the series, evenly spaced in time. */
  slots?: {
    /** The distance from one slot to the next. */
    stepPx: number
    /** Changes whenever a slot may have another time. */
    seriesKey: string
  }
}

/** A bar that opens a period, and its label once that has been needed. */
interface Opening {
  position: number
  label?: { text: string; width: number }
}

type Openings = ReadonlyMap<Boundary, Opening[]>

/** The openings around the window of the last frame. A pan reads them for many frames, since they stay on their slots. */
interface KnownOpenings {
  key: string
  from: number
  to: number
  openings: Openings
}

const knownByReader = new WeakMap<BarTimeReader, KnownOpenings>()

/**
 * Labels the bars that open a year, month, day or round clock time. Of two labels that collide, the more important one
 * stays, or else the left one.
 */
export function pickBoundaryTicks(candidates: TickCandidates, search: BoundarySearch, room: LabelRoom): TimeTick[] {
  const ticks: TimeTick[] = []
  const from = candidates.hasPrevious ? candidates.first - 1 : candidates.first
  for (const [{ pattern, strong }, openings] of findOpenings(candidates, search, room, from)) {
    let place = 0
    for (const opening of openings) {
      const { position } = opening
      if (position <= from || position > candidates.last) continue
      const x = candidates.xAt(position)
      while (place < ticks.length && ticks[place]!.x < x) place++
      const left = ticks[place - 1]
      const right = ticks[place]
      const bare = { x, width: 0, text: '', strong }
      if (!isClear(left, bare, right)) continue
      if (!opening.label) {
        const text = pattern(search.reader.parts(candidates.timeAt(position)))
        opening.label = { text, width: room.measure(text, strong) }
      }
      const tick = { x, ...opening.label, strong }
      if (fitsRoom(tick, room) && isClear(left, tick, right)) ticks.splice(place, 0, tick)
    }
  }
  return ticks
}

function isClear(left: TimeTick | undefined, tick: TimeTick, right: TimeTick | undefined): boolean {
  return (!left || gapBetween(left, tick) >= GAP_PX) && (!right || gapBetween(tick, right) >= GAP_PX)
}

/** Returns at least the openings after `from` and up to the last candidate. */
function findOpenings(candidates: TickCandidates, search: BoundarySearch, room: LabelRoom, from: number): Openings {
  const { reader, slots } = search
  const { last } = candidates
  if (!slots) return groupByBoundary(candidates, reader, CLOCK_BOUNDARIES, from, last)
  const pitchPx = room.measure('00:00', false) + GAP_PX
  const key = `${slots.seriesKey}|${slots.stepPx}|${pitchPx}`
  const known = knownByReader.get(reader)
  if (known?.key === key && known.from <= from && known.to >= last) return known.openings
  const margin = last - from
  const around = { key, from: from - margin, to: last + margin }
  const clocks = clockBoundariesWithRoom(reader, slots.stepPx, pitchPx)
  const openings = groupByBoundary(candidates, reader, clocks, around.from, around.to)
  knownByReader.set(reader, { ...around, openings })
  return openings
}

/** Finds the boundaries by bisection, skipping each stretch that has none between its two ends. */
function groupByBoundary(
  candidates: TickCandidates,
  reader: BarTimeReader,
  clocks: typeof CLOCK_BOUNDARIES,
  first: number,
  last: number,
): Openings {
  const groups = new Map<Boundary, Opening[]>(BOUNDARIES.map((boundary) => [boundary, []]))
  const minuteAt = (position: number) => reader.wallMinute(candidates.timeAt(position))
  const collect = (from: number, fromMinute: number, to: number, toMinute: number): void => {
    const boundary = boundaryBetween(fromMinute, toMinute, clocks)
    if (!boundary) return
    if (to === from + 1) {
      groups.get(boundary)!.push({ position: to })
      return
    }
    const middle = (from + to) >> 1
    const middleMinute = minuteAt(middle)
    collect(from, fromMinute, middle, middleMinute)
    collect(middle, middleMinute, to, toMinute)
  }
  collect(first, minuteAt(first), last, minuteAt(last))
  return groups
}

/**
 * Returns the clock intervals that are wide enough for all their labels. A finer one would only fill odd gaps: 10:00,
 * 10:07, 10:15.
 */
function clockBoundariesWithRoom(reader: BarTimeReader, stepPx: number, pitchPx: number) {
  return CLOCK_BOUNDARIES.filter(({ minutes }) => Math.max(1, minutes / reader.barMinutes!) * stepPx >= pitchPx)
}

function boundaryBetween(previous: number, current: number, clocks: typeof CLOCK_BOUNDARIES): Boundary | undefined {
  const previousDay = Math.floor(previous / MINUTES_PER_DAY)
  const day = Math.floor(current / MINUTES_PER_DAY)
  if (day !== previousDay) {
    const [before, after] = [dateOfDay(previousDay), dateOfDay(day)]
    return before.year !== after.year ? YEAR : before.month !== after.month ? MONTH : DAY
  }
  for (const clock of clocks) {
    if (Math.floor(previous / clock.minutes) !== Math.floor(current / clock.minutes)) return clock
  }
  return undefined
}
