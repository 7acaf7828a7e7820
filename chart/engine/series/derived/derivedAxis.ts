import type { TimeAxisMark } from '#chart/engine/axes/time/TimeTick.ts'
import type { CandlestickRenderer } from '#chart/engine/series/CandlestickRenderer.ts'
import type { PointFigureRenderer } from '#chart/engine/series/point-figure/PointFigureRenderer.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { ChartType } from '#packages/core/chart/ChartSettings.ts'
import type { DerivedDisplayBar, SlottedElement } from './DerivedDisplayCache.ts'

/** An element under the pointer, as the crosshair and the legend show it. */
interface HoveredElement {
  bar: Candle
  previousBar: Candle | undefined
  /** The x of the centre of the element's slot. */
  x: number
  time: number
  /** The index of the element's source bar. */
  index: number
}

export interface SeriesRenderers {
  readonly candlestickRenderer: CandlestickRenderer
  readonly pointFigureRenderer: PointFigureRenderer
}

/** The part of a chart's context that this module reads. */
interface SeriesChart {
  readonly chartType: ChartType
  readonly renderers: SeriesRenderers
}

type Slot = DerivedDisplayBar<SlottedElement>

interface SlottedType {
  prepare(renderers: SeriesRenderers): unknown
  clear(renderers: SeriesRenderers): void
  slots(renderers: SeriesRenderers): readonly Slot[]
  find(renderers: SeriesRenderers, x: number): Slot | undefined
  /** The element's high and low are only what it covers on screen; it is read from its open to its close. */
  readsBodyOnly?: boolean
}

/** The types whose elements stand in slots of their own. Kagi is not one: it keeps the bars' axis. */
const SLOTTED_TYPES = new Map<ChartType, SlottedType>([
  [
    'renko',
    {
      prepare: (r) => r.candlestickRenderer.prepareRenkoDisplay(),
      clear: (r) => r.candlestickRenderer.clearRenkoDisplay(),
      slots: (r) => r.candlestickRenderer.getRenkoDisplayBricks(),
      find: (r, x) => r.candlestickRenderer.findRenkoDisplayBrick(x),
    },
  ],
  [
    'range',
    {
      prepare: (r) => r.candlestickRenderer.prepareRangeDisplay(),
      clear: (r) => r.candlestickRenderer.clearRangeDisplay(),
      slots: (r) => r.candlestickRenderer.getRangeDisplayBars(),
      find: (r, x) => r.candlestickRenderer.findRangeDisplayBar(x),
    },
  ],
  [
    'line_break',
    {
      prepare: (r) => r.candlestickRenderer.prepareLineBreakDisplay(),
      clear: (r) => r.candlestickRenderer.clearLineBreakDisplay(),
      slots: (r) => r.candlestickRenderer.getLineBreakDisplayBars(),
      find: (r, x) => r.candlestickRenderer.findLineBreakDisplayBar(x),
    },
  ],
  [
    'point_figure',
    {
      prepare: (r) => r.pointFigureRenderer.preparePnFDisplay(),
      clear: (r) => r.pointFigureRenderer.clearPnFDisplay(),
      slots: (r) => r.pointFigureRenderer.getDisplayColumns(),
      find: (r, x) => r.pointFigureRenderer.findPnFDisplayColumn(x),
      readsBodyOnly: true,
    },
  ],
])

/** Call this before anything else of a frame, because it may change the price range. */
export function prepareDerivedDisplay({ chartType, renderers }: SeriesChart): void {
  for (const [type, slotted] of SLOTTED_TYPES) if (type !== chartType) slotted.clear(renderers)
  SLOTTED_TYPES.get(chartType)?.prepare(renderers)
}

/**
 * Returns the places of a derived type's elements from left to right; neighbours may share a time. It is null where
 * the chart shows the bars' own axis.
 */
export function timeAxisMarksOf(context: SeriesChart): readonly TimeAxisMark[] | null {
  return derivedSlotsOf(context)
}

/** Returns the same places as `timeAxisMarksOf`, with their elements. */
export function derivedSlotsOf({ chartType, renderers }: SeriesChart): readonly Slot[] | null {
  const slots = SLOTTED_TYPES.get(chartType)?.slots(renderers)
  return slots?.length ? slots : null
}

export function hoveredElementAt({ chartType, renderers }: SeriesChart, x: number): HoveredElement | null {
  const slotted = SLOTTED_TYPES.get(chartType)
  const slot = slotted?.find(renderers, x)
  if (!slotted || !slot) return null
  const slots = slotted.slots(renderers)
  const previous = slots[slots.indexOf(slot) - 1]
  return {
    bar: toCandle(slot.bar, slotted),
    previousBar: previous && toCandle(previous.bar, slotted),
    x: slot.x,
    time: slot.time,
    index: slot.bar.sourceIndex,
  }
}

function toCandle({ time, open, high, low, close }: SlottedElement, { readsBodyOnly }: SlottedType): Candle {
  const range = readsBodyOnly ? { high: Math.max(open, close), low: Math.min(open, close) } : { high, low }
  return { time, open, ...range, close, volume: 0 }
}
