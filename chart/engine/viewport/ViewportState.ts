import { ChartBars } from '#chart/engine/bars/ChartBars.ts'
import type { PanInertia } from '#chart/engine/time/PanInertia.ts'
import { SessionTimeScale } from '#chart/engine/time/SessionTimeScale.ts'
import type { ScaleType } from '#packages/core/chart/ChartSettings.ts'
import { WINDOW_OPTIONS } from './options.ts'
import { PriceSources } from './price/PriceSources.ts'
import type { ViewportConfig } from './ReadonlyViewport.ts'

/**
 * "auto" fits the visible bars; "tracking" widens at once and narrows slowly, so that bars do not jump during
 * navigation; "manual" stays where the user put it.
 */
type YAxisMode = 'auto' | 'tracking' | 'manual'

export interface PriceRange {
  readonly min: number
  readonly max: number
}

/** The view at the moment the bars were cut for a replay; `top` and `height` are the plot's. */
export interface ReplayClipView extends PriceRange {
  start: number
  end: number
  readonly candleWidth: number
  readonly top: number
  readonly height: number
}

/** The state of a `ChartViewport`. It is shared only with the functions that change it. */
export interface ViewportState {
  readonly config: ViewportConfig
  readonly candles: ChartBars
  readonly timeScale: SessionTimeScale
  readonly inertia: PanInertia
  typicalInterval: number

  /** The window's first and last slot, as whole numbers. An empty window is 0 to -1. */
  startIndex: number
  endIndex: number
  /**
   * Px added to every x; negative after a zoom that ended between two slots. It lasts until a new window is
   * chosen: dropping it at a live tick or a prepend would make the whole chart twitch.
   */
  subpixelShift: number
  candleWidth: number
  /** While set, the first bar can be panned past the middle of the plot. */
  centerLockWhilePanning: boolean

  minPrice: number
  maxPrice: number
  yAxisMode: YAxisMode
  scaleType: ScaleType
  invertScale: boolean
  verticalScale: number
  autoScaleTopInset: number
  /** How many px labels take at the plot's right edge. A fresh view keeps its latest bar clear of them. */
  rightLabelWidth: number
  zoomGesture: boolean
  smoothZoomPrice: boolean
  readonly priceSources: PriceSources

  clipIndex: number
  replayClipView: ReplayClipView | null
  /** The number of bars in the whole replay, including those still to come. It is 0 outside replay. */
  replayDataLength: number
}

export function createViewportState(config: ViewportConfig, inertia: PanInertia): ViewportState {
  const timeScale = new SessionTimeScale()
  return {
    config,
    candles: new ChartBars(),
    timeScale,
    inertia,
    typicalInterval: timeScale.getTimeframeDefaultIntervalMs(),
    startIndex: 0,
    endIndex: -1,
    subpixelShift: 0,
    candleWidth: WINDOW_OPTIONS.defaultCandleWidth,
    centerLockWhilePanning: false,
    minPrice: 0,
    maxPrice: 0,
    yAxisMode: 'auto',
    scaleType: 'linear',
    invertScale: false,
    verticalScale: 1,
    autoScaleTopInset: 0,
    rightLabelWidth: 0,
    zoomGesture: false,
    smoothZoomPrice: false,
    priceSources: new PriceSources(),
    clipIndex: -1,
    replayClipView: null,
    replayDataLength: 0,
  }
}
