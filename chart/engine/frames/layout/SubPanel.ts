import type { Rect } from '#chart/engine/frames/Surface.ts'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'

export const VOLUME_PANEL_TYPE = '__volume__'

export interface ButtonSquare {
  x: number
  y: number
  size: number
}

/** The place of one panel below the price pane, in CSS px. */
export interface SubPanel {
  type: string
  title: string
  top: number
  height: number
  collapsed: boolean
  /** The top of the panel's plot, which lies below the title strip. */
  plotTop: number
  plotHeight: number
  closeBtn: ButtonSquare
  collapseBtn: ButtonSquare
  dragHandle: Rect
  /** The type and parameters as one string, which tells two instances of an indicator apart. */
  instanceKey?: string
  instanceParams?: IndicatorParams
}

export interface SubPanelDivider {
  /** Divider −1 lies below the price pane, and divider k below the k-th expanded panel. */
  index: number
  x: number
  y: number
  width: number
  height: number
}

/** What the host needs to lay its own titles over a panel. */
export interface SubPanelLayoutEntry extends Pick<SubPanel, 'type' | 'title' | 'top' | 'height' | 'collapsed'> {
  left: number
}

/** Each panel's share of the chart's height, by panel type. */
export type SubPanelHeightRatios = Record<string, number>
