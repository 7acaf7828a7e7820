import type { TimeAxisMark } from '#chart/engine/axes/time/TimeTick.ts'
import { isDerivedChartType } from '#chart/engine/context/ChartState.ts'
import type { CandlestickRenderer } from '#chart/engine/series/CandlestickRenderer.ts'
import type { PointFigureRenderer } from '#chart/engine/series/point-figure/PointFigureRenderer.ts'
import type { ReadonlyViewport, VisibleRange } from '#chart/engine/viewport/ReadonlyViewport.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { ChartType } from '#packages/core/chart/ChartSettings.ts'
import type { DerivedDisplayBar, DisplayViewport, ElementSlot, SlottedElement } from './DerivedDisplayCache.ts'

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

interface PlacedChart extends SeriesChart {
  readonly viewport: ReadonlyViewport
}

interface DisplayedChart extends SeriesChart {
  readonly viewport: DisplayViewport
}

type Slot = DerivedDisplayBar<SlottedElement>

interface SlottedType {
  prepare(renderers: SeriesRenderers): unknown
  clear(renderers: SeriesRenderers): void
  slots(renderers: SeriesRenderers): readonly Slot[]
  find(renderers: SeriesRenderers, x: number): Slot | undefined
  slotOf(renderers: SeriesRenderers, sourceIndex: number): ElementSlot | undefined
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
      slotOf: (r, index) => r.candlestickRenderer.getRenkoSlot(index),
    },
  ],
  [
    'range',
    {
      prepare: (r) => r.candlestickRenderer.prepareRangeDisplay(),
      clear: (r) => r.candlestickRenderer.clearRangeDisplay(),
      slots: (r) => r.candlestickRenderer.getRangeDisplayBars(),
      find: (r, x) => r.candlestickRenderer.findRangeDisplayBar(x),
      slotOf: (r, index) => r.candlestickRenderer.getRangeSlot(index),
    },
  ],
  [
    'line_break',
    {
      prepare: (r) => r.candlestickRenderer.prepareLineBreakDisplay(),
      clear: (r) => r.candlestickRenderer.clearLineBreakDisplay(),
      slots: (r) => r.candlestickRenderer.getLineBreakDisplayBars(),
      find: (r, x) => r.candlestickRenderer.findLineBreakDisplayBar(x),
      slotOf: (r, index) => r.candlestickRenderer.getLineBreakSlot(index),
    },
  ],
  [
    'point_figure',
    {
      prepare: (r) => r.pointFigureRenderer.preparePnFDisplay(),
      clear: (r) => r.pointFigureRenderer.clearPnFDisplay(),
      slots: (r) => r.pointFigureRenderer.getDisplayColumns(),
      find: (r, x) => r.pointFigureRenderer.findPnFDisplayColumn(x),
      slotOf: (r, index) => r.pointFigureRenderer.getColumnSlot(index),
      readsBodyOnly: true,
    },
  ],
])

/** Call this before anything else of a frame, because it may change the price range. */
export function prepareDerivedDisplay({ chartType, renderers, viewport }: DisplayedChart): void {
  viewport.setOverlaysDrawn?.(!isDerivedChartType(chartType))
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

/**
 * Returns the index of the bar at `x`. Where elements have slots of their own, it is the bar that completed the element
 * there. Undefined where no bar stands.
 */
export function barAt(chart: PlacedChart, x: number): number | undefined {
  if (derivedSlotsOf(chart)) return hoveredElementAt(chart, x)?.index
  const index = chart.viewport.xToIndex(x)
  return index >= 0 && index < chart.viewport.getAllCandles().length ? index : undefined
}

/**
 * Returns where a bar stands, which may be outside the plot. A bar that has completed no element stands at the next one,
 * or at the last one if none follows.
 */
export function slotOfBar({ chartType, renderers, viewport }: PlacedChart, index: number): ElementSlot {
  const slot = SLOTTED_TYPES.get(chartType)?.slotOf(renderers, index)
  return slot ?? { x: viewport.indexToX(index), width: viewport.getCandleWidth() + viewport.getCandleSpacing() }
}

/**
 * Returns the price at which the percent scale has its zero: the open of the first element shown where elements have
 * slots of their own, and otherwise that of the viewport's first bar.
 */
export function percentBaseOf(chart: PlacedChart): number | null {
  return derivedSlotsOf(chart)?.[0]?.bar.open ?? chart.viewport.getPercentBasePrice()
}

/** Returns the bars on the screen: from the one that completed the first shown element to the last one in view. */
export function shownBarsOf(chart: PlacedChart): VisibleRange {
  const visible = chart.viewport.getVisibleRange()
  const first = derivedSlotsOf(chart)?.[0]
  return first ? { ...visible, start: first.bar.sourceIndex } : visible
}

function toCandle({ time, open, high, low, close }: SlottedElement, { readsBodyOnly }: SlottedType): Candle {
  const range = readsBodyOnly ? { high: Math.max(open, close), low: Math.min(open, close) } : { high, low }
  return { time, open, ...range, close, volume: 0 }
}
