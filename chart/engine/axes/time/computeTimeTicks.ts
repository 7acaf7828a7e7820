/*
 * Chooses the labels of the time axis in two stages: first the places inside the plot that could
 * carry a label, then those among them that get one. The places are the given marks, or else the
 * slots of the viewport. Charts without a bar length in minutes and blind questions are labelled
 * at a regular step. Other charts get their labels where a calendar or clock period opens, through
 * `pickBoundaryTicks`.
 */
import { axisFont } from '#chart/engine/axes/AxisLabel.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import { measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import type { ReadonlyViewport } from '#chart/engine/viewport/ReadonlyViewport.ts'
import { barTimeReaderOf, type BarTimeReader } from './BarTimeReader.ts'
import { pickBoundaryTicks } from './pickBoundaryTicks.ts'
import {
  fitsRoom,
  gapBetween,
  TIME_PATTERNS,
  type LabelRoom,
  type TickCandidates,
  type TimeAxisMark,
  type TimePattern,
  type TimeTick,
} from './TimeTick.ts'
import { blindDistance, blindTimeLabel } from './trainingBlind.ts'

const SAMPLED_LABELS = 8
const ROUND_STEPS = [1, 2, 5, 10, 20, 50, 100, 200, 500, 1000, Infinity]
/** A phone has its landscape button at the right end of the axis. */
const LANDSCAPE_BUTTON = { widthPx: 24, gapPx: 12 }

/**
 * A timeframe that is missing here gets month and day if its bars are dated, or else the clock
 * time.
 */
const DATED_PATTERNS = new Map<string, TimePattern>([
  ['1d', TIME_PATTERNS.date],
  ['1w', TIME_PATTERNS.date],
  ['1mo', TIME_PATTERNS.month],
  ['1q', TIME_PATTERNS.month],
  ['1y', TIME_PATTERNS.year],
])

const GAP_PX = 12

/** Returns the labels of the time axis from left to right. */
export function computeTimeTicks(context: PassContext, marks: readonly TimeAxisMark[] | null): TimeTick[] {
  const { viewport } = context
  const { start, end } = viewport.getVisibleRange()
  if (end < start) return []
  const { x: left, width } = getPlotClipRect(viewport.getConfig())
  const right = left + width
  const candidates = marks ? markCandidates(marks, left, right) : slotCandidates(viewport, left, right)
  const count = candidates.last - candidates.first + 1
  // Written as a negation so that a count of NaN also ends here.
  if (!(count > 0)) return []

  const reader = barTimeReaderOf(context)
  const room = labelRoom(context, left, right)
  const distance = blindDistance(context, candidates.timeAt(candidates.first))
  // The search for boundaries divides by `barMinutes` and writes real dates and times, so neither
  // a null length nor a blind question may reach it.
  if (reader.barMinutes === null || distance !== null) {
    const leastStep = marks ? 1 : Math.max(1, Math.floor(count / SAMPLED_LABELS))
    // In a blind question the step grows to a round one: 100 slots give a least step of 12, which
    // becomes 20. Marks keep a step of 1 and are thinned out only by the room they need.
    const step = distance === null || marks ? leastStep : ROUND_STEPS.find((round) => round >= leastStep)!
    const formatTime = (time: number) => blindTimeLabel(context, time) ?? formatDate(reader, time)
    // The labels of a question count from its own bar: T−20, T−10, T.
    const first = candidates.first + (distance === null ? 0 : (step - (distance % step)) % step)
    // With a step of 20 and a first slot at T−47, the remainder is −7, so the start moves 7 slots
    // on, to T−40.
    return pickSampledTicks({ ...candidates, first }, { step, formatTime }, room)
  }
  if (marks) return pickBoundaryTicks(candidates, { reader }, room)
  const { generation, length } = viewport.getAllCandles()
  const stepPx = viewport.getCandleWidth() + viewport.getCandleSpacing()
  // The key changes when bars are replaced or added, but not when only the last bar's prices
  // change, so the openings found earlier can be reused.
  return pickBoundaryTicks(candidates, { reader, slots: { stepPx, seriesKey: `${generation}:${length}` } }, room)
}

/** Offers every slot of the plot as a place for a label, also those without a bar. */
function slotCandidates(viewport: ReadonlyViewport, left: number, right: number): TickCandidates {
  const nearLeft = viewport.xToIndex(left)
  const nearRight = viewport.xToIndex(right)
  // The nearest slot may have its centre just outside the plot, in which case the next one inwards
  // is taken.
  const first = viewport.indexToX(nearLeft) < left ? nearLeft + 1 : nearLeft
  return {
    first,
    last: viewport.indexToX(nearRight) > right ? nearRight - 1 : nearRight,
    hasPrevious: first !== 0,
    xAt: (index) => viewport.indexToX(index),
    timeAt: (index) => viewport.indexToTime(index),
  }
}

function markCandidates(marks: readonly TimeAxisMark[], left: number, right: number): TickCandidates {
  // Marks must be in order of x. If none lies left of the plot, the search returns −1 and the
  // first place is 0.
  const first = marks.findLastIndex(({ x }) => x < left) + 1
  return {
    first,
    last: marks.findLastIndex(({ x }) => x <= right),
    hasPrevious: first > 0,
    xAt: (position) => marks[position]!.x,
    timeAt: (position) => marks[position]!.time,
  }
}

function labelRoom({ ctx, mobile }: PassContext, left: number, plotRight: number): LabelRoom {
  const font = axisFont()
  return {
    left,
    right: mobile ? plotRight - LANDSCAPE_BUTTON.widthPx - LANDSCAPE_BUTTON.gapPx : plotRight,
    measure: (text, strong) => measureTextInFont(ctx, strong ? axisFont({ strong }) : font, text),
  }
}

function formatDate(reader: BarTimeReader, time: number): string {
  const otherwise = reader.isDated ? TIME_PATTERNS.monthDay : TIME_PATTERNS.clock
  return (DATED_PATTERNS.get(reader.timeframe) ?? otherwise)(reader.parts(time))
}

/** Labels every `step`-th candidate, as far as there is room. */
function pickSampledTicks(
  candidates: TickCandidates,
  { step, formatTime }: { step: number; formatTime: (time: number) => string },
  room: LabelRoom,
): TimeTick[] {
  const ticks: TimeTick[] = []
  for (let i = candidates.first; i <= candidates.last; i += step) {
    const x = candidates.xAt(i)
    const last = ticks.at(-1)
    // Even a label without width would be too close here, so its text is neither formatted nor
    // measured. After a label at 100 that is 40 wide, places up to 132 are skipped.
    if (last && x <= last.x + last.width / 2 + GAP_PX) continue
    const text = formatTime(candidates.timeAt(i))
    const tick = { x, width: room.measure(text, false), text, strong: false }
    if (fitsRoom(tick, room) && (!last || gapBetween(last, tick) > GAP_PX)) ticks.push(tick)
  }
  return ticks
}
