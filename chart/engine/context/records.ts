import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** Where the crosshair stands, in CSS px, after snapping. `index` may name an empty slot. */
export interface MousePosition {
  x: number
  y: number
  index: number
  time: number
  price: number
  inPricePane: boolean
  /** Put there by another chart: it keeps to its time, where a pointer's keeps to its place. */
  isExternal?: true
}

export interface OverlayIndicatorEntry {
  result: IndicatorResult
  colors?: string[]
  config?: IndicatorConfig
  /** Of the bars that the result was computed on. Needed when the chart may have got older ones in the meantime. */
  firstBarTime?: number
}

export interface SubIndicatorEntry extends OverlayIndicatorEntry {
  type: string
  title: string
}

/** What a host may hand in for the two. */
export type OverlayInput = OverlayIndicatorEntry | IndicatorResult
export type SubIndicatorInput = Omit<SubIndicatorEntry, 'title'> & { title?: string }

/** What the host knows of the instrument's sector. */
export interface LegendContext {
  conceptName: string | null
  leaderName: string | null
  /** In units of 10,000 yuan. */
  conceptMoneyFlowWan: number | null
  conceptMoneyFlowTradeDate: string | null
}
