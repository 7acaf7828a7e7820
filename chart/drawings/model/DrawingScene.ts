import type { ChartState } from '#chart/engine/context/ChartState.ts'
import { figuresAmong, getPlotClipRect, type LabelBox } from '#chart/engine/frames/getPlotClipRect.ts'
import { contains, overlaps, type Rect } from '#chart/engine/frames/Surface.ts'
import type { VerticalSpan } from '#chart/engine/parts.ts'
import type { ReadonlyViewport } from '#chart/engine/viewport/ReadonlyViewport.ts'
import type { DrawingAnchor } from '#packages/core/drawings/DrawingRecord.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { CLASSIC_DARK_THEME } from '#packages/core/theme/themes.ts'
import { drawingThemeColors, type DrawingThemeColors } from './drawingColors.ts'
import type { DrawingPoint } from './geometry.ts'

/** Maps a time or a price of a drawing to where it lies after a move. */
export type Shift = (value: number) => number

export type AxisLabelLayout = VerticalSpan & { obstacles: VerticalSpan[] }

export interface DrawingPriceAxis {
  isLog(): boolean
  priceToY(price: number): number
  yToPrice(y: number): number
  /** The band in which labels may stand, and what they must leave free on the price axis. */
  getAxisLabelLayout(): AxisLabelLayout | null
}

/** What drawings read of their chart. The chart's context is one. */
export interface SceneSource extends Readonly<
  Pick<
    ChartState,
    | 'theme'
    | 'pixelRatio'
    | 'priceDecimals'
    | 'currentMarket'
    | 'currentSymbolCode'
    | 'currentTimeframe'
    | 'trainingBlind'
    | 'subPanels'
  >
> {
  /** Whether the series begins with the first bar that the chart has. */
  readonly _noMoreHistory?: boolean
  /** The labels that the chart itself has written in this frame. */
  readonly labelBoxes?: readonly LabelBox[]
  readonly drawingLayer?: { getDrawingAxisLabelLayout(): AxisLabelLayout; getShownAxisLabels(): readonly Rect[] }
}

const NO_AREA: Rect = { x: 0, y: 0, width: 0, height: 0 }

/** The ways in which a label can pass a figure, the preferred one first. */
const WAYS_ASIDE: {
  nearestFirst: (a: Rect, b: Rect) => number
  pass: (label: Rect, figure: Rect) => Partial<Point>
}[] = [
  { nearestFirst: (a, b) => b.x - a.x, pass: ({ width }, figure) => ({ x: figure.x - width }) },
  { nearestFirst: (a, b) => a.x + a.width - b.x - b.width, pass: (_, { x, width }) => ({ x: x + width }) },
  { nearestFirst: (a, b) => b.y - a.y, pass: ({ height }, figure) => ({ y: figure.y - height }) },
  { nearestFirst: (a, b) => a.y + a.height - b.y - b.height, pass: (_, { y, height }) => ({ y: y + height }) },
]

/** All that a drawing knows of the chart it is on. The drawings of one chart share one scene. */
export class DrawingScene implements DrawingPriceAxis {
  /** Null until the chart has projected its drawings once. Until then every conversion gives NaN. */
  viewport: ReadonlyViewport | null = null
  /** The price pane without its axes: where drawings are placed, painted and hit. */
  plot = NO_AREA
  /** The plot together with the panels below it. */
  plotWithPanels = NO_AREA
  /** Advances whenever a time may have moved to another bar. */
  slotsVersion = 0
  /** The tags that this frame has put on the price axis so far. A tag adds itself, and avoids the others. */
  axisTags: VerticalSpan[] = []
  /** The timeframe of the last projection. */
  timeframe = ''
  private dataVersion = -1

  constructor(readonly chart: SceneSource) {}

  get colors(): DrawingThemeColors {
    return drawingThemeColors(this.chart.theme)
  }

  /**
   * Moves a label off the chart's figures that it would cover: to the left of them or, where it would leave the area, to
   * the right, above or below.
   */
  besideFigures(label: Rect, area: Rect): Rect {
    const figures = figuresAmong(this.chart.labelBoxes ?? [], this.plot)
    if (!figures.some((figure) => overlaps(label, figure))) return label
    const places = WAYS_ASIDE.map(({ nearestFirst, pass }) =>
      // Another figure may be in the way at the new place. It is farther on, so it comes later.
      figures
        .toSorted(nearestFirst)
        .reduce((box, figure) => (overlaps(box, figure) ? { ...box, ...pass(box, figure) } : box), label),
    )
    return places.find((box) => isInside(box, area)) ?? label
  }

  follow(viewport: ReadonlyViewport): void {
    const lastPanel = this.chart.subPanels.at(-1)
    const isSameSeries = viewport === this.viewport && this.timeframe === this.chart.currentTimeframe
    if (!isSameSeries || viewport.getDataVersion() !== this.dataVersion) this.slotsVersion++
    this.timeframe = this.chart.currentTimeframe
    this.dataVersion = viewport.getDataVersion()
    this.viewport = viewport
    this.plot = getPlotClipRect(viewport.getConfig())
    this.plotWithPanels = getPlotClipRect(viewport.getConfig(), lastPanel && lastPanel.top + lastPanel.height)
  }

  isLog(): boolean {
    return this.viewport?.getScaleType() === 'log'
  }

  priceToY(price: number): number {
    return this.viewport?.priceToY(price) ?? NaN
  }

  yToPrice(y: number): number {
    return this.viewport?.yToPrice(y) ?? NaN
  }

  getAxisLabelLayout(): AxisLabelLayout | null {
    return this.chart.drawingLayer?.getDrawingAxisLabelLayout() ?? null
  }

  pointAt({ time, price }: DrawingAnchor): DrawingPoint {
    const x = this.viewport?.indexToX(this.viewport.timeToIndex(time)) ?? NaN
    return { time, price, x, y: this.priceToY(price) }
  }

  /** The point on the bar under a place of the canvas. */
  pointUnder({ x, y }: Point): DrawingPoint {
    const time = this.viewport?.indexToTime(this.viewport.xToIndex(x)) ?? NaN
    return this.pointAt({ time, price: this.yToPrice(y) })
  }

  barsBetween(fromTime: number, toTime: number): number {
    return this.viewport ? this.viewport.timeToIndex(toTime) - this.viewport.timeToIndex(fromTime) : 0
  }

  /** Moves by whole bars and keeps the offset within the bar, so a line drawn on 5m and nudged on 1d keeps its minute. */
  shiftByBars(bars: number): Shift {
    const { viewport } = this
    return (time) => {
      if (!viewport || bars === 0) return time
      const index = viewport.timeToIndex(time)
      const barTime = viewport.indexToTime(index + bars)
      const shifted = barTime + time - viewport.indexToTime(index)
      // A time in a gap, or late in a long month, has no like in the other bar.
      return viewport.timeToIndex(shifted) === index + bars ? shifted : barTime
    }
  }

  /** Moves by the difference, and on a log scale by the ratio, so that a drawing keeps its shape on the screen. */
  shiftByPrices(from: number, to: number): Shift {
    if (from === to) return (price) => price
    return this.isLog() && from > 0 && to > 0 ? (price) => price * (to / from) : (price) => price + (to - from)
  }
}

function isInside(box: Rect, area: Rect): boolean {
  return contains(area, box) && contains(area, { x: box.x + box.width, y: box.y + box.height })
}

/** The scene of a drawing that is on no chart. */
export const NO_SCENE = new DrawingScene({
  theme: CLASSIC_DARK_THEME,
  pixelRatio: 1,
  priceDecimals: 2,
  currentMarket: '',
  currentSymbolCode: '',
  currentTimeframe: '1d',
  trainingBlind: null,
  subPanels: [],
})
