// Where the trades of a watched player stand, in CSS px of the chart's main canvas.
import type { ChartViewport } from '#chart/engine/viewport/ChartViewport.ts'
import { barIndexOf } from '#features/training/plan/groupTradeMarks.ts'
import type { PlotArea } from '#features/training/plan/trainingViewportTicker.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { ContestWatchMarker } from './useContestWatchStore.ts'

export const MARKER_HALF_WIDTH = 6
const TRIANGLE_HEIGHT = 8
export const LABEL_HEIGHT = 18
/**
 * Stands between bar and tip, between triangle and label, and before the next trade of a stack,
 * which makes a step 8 + 18 + 2 * 4 = 34.
 */
const GAP = 4
/**
 * Both sides together. The text is centered, so each side gets half.
 */
const LABEL_PADDING = 10
/** Between two trades of one side on one bar. */
const STACK_STEP = TRIANGLE_HEIGHT + LABEL_HEIGHT + 2 * GAP

/**
 * A trade ready to paint. The tip points at the bar and the base is the far side of the triangle,
 * while labelX and labelY are the label's top left corner.
 */
export interface PlacedWatchMarker {
  id: string
  side: ContestWatchMarker['side']
  x: number
  tipY: number
  baseY: number
  priceY: number
  labelX: number
  labelY: number
  labelWidth: number
  text: string
}

export interface WatchMarkersLayout {
  area: PlotArea
  markers: PlacedWatchMarker[]
  startLineX: number | null
  /** Equal keys look the same. */
  key: string
}

interface LayoutInputs {
  markers: readonly ContestWatchMarker[]
  labelOf: (marker: ContestWatchMarker) => string
  widthOf: (text: string) => number
  /** The line stands before the first bar of this day. */
  startDay: string | null
  /**
   * The keys must sort as text in the order of time, because the search compares them with <.
   */
  dayOf: (time: number) => string
}

type Bars = Pick<ReturnType<ChartViewport['getAllCandles']>, 'time' | 'high' | 'low' | 'length'>
type View = Pick<ChartViewport, 'priceToY'> & { xOfBar: (index: number) => number; getAllCandles: () => Bars }

/** Buys stand below their bar and sells above it. Those of one bar are stacked. */
export function layoutContestWatchMarkers(
  view: View,
  area: PlotArea,
  { markers, labelOf, widthOf, startDay, dayOf }: LayoutInputs,
): WatchMarkersLayout {
  const bars = view.getAllCandles()
  const stacks = new Map<string, number>()
  const placed = markers.flatMap((marker): PlacedWatchMarker[] => {
    const { id, side, time, price } = marker
    const index = barIndexOf(bars.time, bars.length, time)
    // NaN fails both comparisons below, so a trade without a bar is dropped by the same check as
    // one outside the plot.
    const x = index < 0 ? NaN : view.xOfBar(index)
    if (!(x >= area.left && x <= area.right)) return []
    // Buys and sells of a bar have a stack each, as they grow in opposite directions.
    const stack = `${index}:${side}`
    const offset = stacks.get(stack) ?? 0
    stacks.set(stack, offset + STACK_STEP)
    const isBuy = side === 'buy'
    const down = isBuy ? 1 : -1
    // For a buy on a low at y 120, the tip is at 124, the base at 132 and the label from 136 to
    // 154. The next buy there starts at 158.
    const tipY = view.priceToY(isBuy ? bars.low[index]! : bars.high[index]!) + down * (GAP + offset)
    const baseY = tipY + down * TRIANGLE_HEIGHT
    const priceY = view.priceToY(price)
    if (!Number.isFinite(tipY) || !Number.isFinite(priceY)) return []
    const text = labelOf(marker)
    const labelWidth = Math.ceil(widthOf(text)) + LABEL_PADDING
    const labelY = isBuy ? baseY + GAP : baseY - GAP - LABEL_HEIGHT
    // Centered on the bar but pushed back into the plot. If the label is wider than the plot, the
    // left edge wins.
    const labelX = Math.max(area.left, Math.min(area.right - labelWidth, x - labelWidth / 2))
    return [{ id, side, x, tipY, baseY, priceY, labelX, labelY, labelWidth, text }]
  })
  const startLineX = startDay ? startLineOf(view, bars, area, startDay, dayOf) : null
  // Numbers count in tenths of a pixel, so smaller shifts mostly give the same key: 12.31 and
  // 12.34 both become 123.
  const key = JSON.stringify([area, startLineX, placed], (_name, value: unknown) =>
    typeof value === 'number' ? Math.round(value * 10) : value,
  )
  return { area, markers: placed, startLineX, key }
}

/** Nothing when the day begins with the first bar, or after the last. */
function startLineOf(view: View, bars: Bars, area: PlotArea, startDay: string, dayOf: (time: number) => string) {
  const index = findFirstBarOfDay(bars, startDay, dayOf)
  if (index <= 0) return null
  // Halfway between two bars: with bar 2 at 25 and bar 3 at 35, the line stands at 30.
  const x = (view.xOfBar(index - 1) + view.xOfBar(index)) / 2
  // Clamping leaves x unchanged only if it lies within the plot. Elsewhere there is no line,
  // rather than one stuck to the edge.
  return x === clamp(x, area.left, area.right) ? x : null
}

/**
 * Halves the range until it meets the first bar whose day is not before the given one, so the bars
 * must be in order of time. A day without bars yields the first bar after it.
 */
function findFirstBarOfDay({ time, length }: Bars, day: string, dayOf: (time: number) => string): number {
  let [low, high] = [0, length]
  while (low < high) {
    const middle = (low + high) >> 1
    if (dayOf(time[middle]!) < day) low = middle + 1
    else high = middle
  }
  // Low reaches the length when every bar is of an earlier day, or when there are no bars.
  return low < length ? low : -1
}
