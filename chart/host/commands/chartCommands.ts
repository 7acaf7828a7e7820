// The commands by which screens that hold no chart steer one. Those for drawings stand in `drawings/commands/`.
import type { PatternDirection } from '#chart/engine/highlights/highlights.ts'
import type { DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'

/** Their `detail` is a `ChanLunToggle`. */
export const CHANLUN_WINDOW_EVENTS = { TOGGLE: 'chanlun:toggle', DISABLE: 'chanlun:disable' } as const

export interface ChanLunToggle {
  /** The active chart, unless given. */
  chartIndex?: number
  enabled?: boolean
}

/** The active chart carries them out, unless the command names another. */
export interface NavigationCommands {
  'chart:zoom': { delta?: number }
  /** `step` is in CSS px. */
  'chart:pan': { direction: 'left' | 'right'; step?: number }
  'chart:resetZoom': undefined
  'chart:scrollToLatest': undefined
  'chart:scrollToEarliest': undefined
  'chart:scrollToBar': {
    time?: number
    barIndex?: number
    flashDirection?: PatternDirection
    flashColor?: string
    chartIndex?: number
  }
  'chart:set-range': { startTime: number; endTime: number; chartIndex?: number }
  'education:highlightPattern': { start: number; end: number; label: string; confidence: number }
}

export interface AiChartLayerCommand {
  action: 'inspect' | 'upsert' | 'remove' | 'visibility' | 'focus'
  /** The main chart, unless given. */
  chartIndex?: number
  layerId: string
  instrumentId?: string
  drawingIds?: readonly string[]
  drawings?: readonly DrawingRecord[]
  visible?: boolean
  /** "focus" looks for a level at this price when none of its drawings exists. */
  price?: number
  withAiLevels?: boolean
  /** The bus is synchronous, so the emitter can read it as soon as `emit` returns. */
  result?: AiChartLayerResult
}

export interface AiChartLayerResult {
  affectedIds: string[]
  inspectedDrawings?: DrawingRecord[]
  missingIds?: string[]
  aiLevelPrices?: number[]
  /** Stays unset when the chart or its drawings were not there. */
  inspectionComplete?: boolean
  /** The chart holds the drawings of `instrumentId` as the cloud has them. */
  snapshotReady?: boolean
}

declare module '#services/events/pageEvents.ts' {
  interface PageEvents extends NavigationCommands {
    /** Takes the pattern that `education:highlightPattern` has marked off every chart. */
    'education:clearHighlight': undefined
    'chart:request-redraw': undefined
    'analysis:ai-chart-layer': AiChartLayerCommand
    /** Every chart, unless one is named. */
    'analysis:clear-canvas': { chartIndex?: number } | undefined
  }
}
