/*
 * Walks the candidates from left to right and keeps a label only if it fits the room and stands
 * clear of the last one kept.
 */
import { fitsRoom, gapBetween, type LabelRoom, type TickCandidates, type TimeTick } from './TimeTick.ts'

const GAP_PX = 12

/** Labels every `step`-th candidate, as far as there is room. */
export function pickSampledTicks(
  candidates: TickCandidates,
  { step, formatTime }: { step: number; formatTime: (time: number) => string },
  room: LabelRoom,
): TimeTick[] {
  const ticks: TimeTick[] = []
  for (let i = candidates.first; i <= candidates.last; i += step) {
    const x = candidates.xAt(i)
    const last = ticks.at(-1)
    // This cheap test on the centre alone saves formatting and measuring a label that cannot fit.
    if (last && x <= last.x + last.width / 2 + GAP_PX) continue
    const text = formatTime(candidates.timeAt(i))
    const tick = { x, width: room.measure(text, false), text, strong: false }
    if (fitsRoom(tick, room) && (!last || gapBetween(last, tick) > GAP_PX)) ticks.push(tick)
  }
  return ticks
}
