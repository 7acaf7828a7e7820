import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Where the crosshair stands, in CSS px, after snapping. `index` may name an empty slot. */
export interface MousePosition {
  x: number
  y: number
  index: number
  /** NaN beside the elements of a chart type that has slots of its own for them. */
  time: number
  price: number
  inPricePane: boolean
  /**
   * True when another chart placed this crosshair. It then stays at its time, whereas a pointer's stays at its pixel.
   */
  isExternal?: true
}

export interface OverlayIndicatorEntry {
  result: IndicatorResult
  colors?: string[]
  config?: IndicatorConfig
  /** The time of the first bar that the result was computed on. It is needed when older bars may have arrived since. */
  firstBarTime?: number
}

export interface SubIndicatorEntry extends OverlayIndicatorEntry {
  type: string
  title: string
}

/** A host may pass either a full entry or a bare result. */
export type OverlayInput = OverlayIndicatorEntry | IndicatorResult
export type SubIndicatorInput = Omit<SubIndicatorEntry, 'title'> & { title?: string }

/** What the host knows of the instrument's sector. */
export interface LegendContext {
  conceptName: string | null
  leaderName: string | null
  /** The sector's money flow, in units of 10,000 yuan. */
  conceptMoneyFlowWan: number | null
  conceptMoneyFlowTradeDate: string | null
}
