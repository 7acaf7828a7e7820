// What the page and the render worker say to each other. Types only, so that neither side loads the other's code.
import type { Locale } from '#app/i18n/locale.ts'
import type { AxisLabel } from '#chart/engine/axes/AxisLabel.ts'
import type { ChartState } from '#chart/engine/context/ChartState.ts'
import type { LabelBox } from '#chart/engine/frames/getPlotClipRect.ts'
import type { Rect } from '#chart/engine/frames/Surface.ts'
import type { PointFigureConfig } from '#chart/engine/series/point-figure/PointFigureConfig.ts'
import type { ScriptBarcolors } from '#chart/engine/series/rules/SeriesDrawContext.ts'
import type { SeriesOptions } from '#chart/engine/series/seriesOptions.ts'
import type { ViewportSnapshot } from '#chart/engine/viewport/projection.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { HolidayCalendar } from '#packages/core/markets/calendars/holidayCalendars.ts'
import type { SessionProfileId } from '#packages/core/markets/sessions/SessionProfile.ts'
import type { PineScriptResult } from '#packages/core/scripts/PineScriptResult.ts'
import type { PineExecuteOptions } from '#pine/PineExecuteOptions.ts'

/** The bars travel in a buffer of their own, and the worker derives the calendar model from them. */
export type PostedViewport = Omit<ViewportSnapshot, 'candles' | 'calendarBarModel'>

/** One `@font-face` rule of the page, with absolute addresses. */
export interface FontFile {
  family: string
  source: string
  weight: string
  style: string
}

/** What decides the picture although `ChartState` does not hold it. */
export interface Surroundings {
  renkoOptions: SeriesOptions['renko']
  rangeOptions: SeriesOptions['range']
  kagiOptions: SeriesOptions['kagi']
  lineBreakOptions: SeriesOptions['lineBreak']
  baselineOptions: SeriesOptions['baseline']
  pointFigureConfig: PointFigureConfig
  scriptBarcolors: ScriptBarcolors | null
  /** Only the calendars that have replaced a built-in one are sent. */
  holidayCalendars: ReadonlyMap<SessionProfileId, HolidayCalendar>
  locale: Locale
  font: { family: string; files: readonly FontFile[] }
  prefersReducedMotion: boolean
}

/** A field that is absent keeps the value that the worker holds. */
export interface RenderStateSnapshot {
  viewport: PostedViewport
  state: Partial<ChartState>
  surroundings: Partial<Surroundings>
}

/** Every update asks for a frame itself, because a second message would double the page's cost of a tick. */
export interface FrameRequest {
  /** Rises with every request. The worker reports the newest one that a frame has served. */
  id: number
  /** The page's time of day, so that the countdown reads the same on both threads. */
  dateNowMs: number
  dirtyRegions: readonly Rect[]
}

export type StateUpdate =
  | { type: 'UPDATE_STATE'; payload: RenderStateSnapshot; candleBuffer: Float64Array }
  | {
      type: 'UPDATE_STATE_APPEND'
      payload: RenderStateSnapshot
      /** The bars after the first `baseLength`, which are unchanged. It is empty when no bar has changed. */
      candleBuffer: Float64Array
      baseLength: number
      baseLastTime: number | undefined
    }
  | { type: 'UPDATE_VIEWPORT'; payload: { viewport: PostedViewport; mousePosition: ChartState['mousePosition'] } }
  | { type: 'RENDER' }

export interface ScriptRequest {
  language: string
  code: string
  candles: readonly Candle[]
  config?: PineExecuteOptions
}

export type PageMessage =
  | { type: 'INIT'; payload: { canvas: OffscreenCanvas } }
  | (StateUpdate & { frame: FrameRequest })
  | { type: 'CAPTURE' }
  | { type: 'EXECUTE_SCRIPT'; payload: ScriptRequest }

/** Where a frame has put the things that the page's crosshair and drawings must blank or avoid. */
export interface FrameLayout {
  priceAxisLabels: readonly AxisLabel[]
  timeAxisLabels: readonly AxisLabel[]
  priceLineBoxes: readonly Rect[]
  /** The labels on the price pane, which the page's marks must leave free. */
  labelBoxes: LabelBox[]
}

export type WorkerMessage =
  | ({ type: 'RENDER_COMPLETE'; frameId: number } & FrameLayout)
  | { type: 'CAPTURED'; picture: ImageBitmap }
  | { type: 'EVENT'; name: 'bars-out-of-step' }
  | {
      type: 'SCRIPT_RESULT'
      payload: { result: PineScriptResult; executionTime: number } | { result: null; error: string }
    }
