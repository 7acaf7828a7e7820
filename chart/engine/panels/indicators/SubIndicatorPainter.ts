import type { PanelBars } from '#chart/engine/panels/panelBars.ts'
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'

/** The share of its span by which a zone oscillator's range is widened on each side. Marks on its line rely on it. */
export const ZONE_RANGE_PADDING = 0.05

/** One panel to draw. The surface is clipped to it and always upright: the painter follows an inverted scale itself. */
export interface SubIndicatorPlot {
  bars: PanelBars
  /** Has one value for each of `bars`. */
  result: IndicatorResult
  top: number
  height: number
  /** The theme's colours for rising and falling. */
  up: string
  down: string
}

interface FixedScale {
  min: number
  max: number
  levels: readonly number[]
}

export interface ZoneOptions extends FixedScale {
  key: string
  color: string
  upper: number
  lower: number
  upperFill: string
  lowerFill: string
}

export interface DualCloudOptions extends FixedScale {
  keys: readonly [string, string]
  colors: readonly [string, string]
}

/** The operations that need nothing but the plot. */
export type PlainOperation =
  | 'renderMACD'
  | 'renderGator'
  | 'renderMACDV'
  | 'renderPPO'
  | 'renderNetVol'
  | 'renderWeisWave'
  | 'renderEffortResult'
  | 'renderBullBear'
  | 'renderWaddah'
  | 'renderRSI'
  | 'renderKDJ'
  | 'renderSTOCH'
  | 'renderSTOCHRSI'
  | 'renderDMI'
  | 'renderWAVETREND'
  | 'renderWOODIES'
  | 'renderBBP'
  | 'renderQQE'

/**
 * The options that each operation takes besides the plot. Keys name series of the result, and colours are fallbacks.
 */
export interface SubIndicatorOptions extends Record<PlainOperation, undefined> {
  renderSqueeze: { dotColor: string }
  renderCVD: { lineColor: string | undefined }
  renderPocketVol: { colors: readonly string[] }
  renderQQEMod: { lineColor: string }
  renderMACDLike: { keys: readonly [line: string, signal: string] }
  renderColoredHistogram: { key: string }
  renderFourColorHistogram: { key: string }
  renderZoneSub: ZoneOptions
  renderAreaSub: { key: string; color: string; directionColored: boolean }
  /** The colours default to the plot's `up` and `down`. */
  renderSplitSub: { key: string; positive?: string; negative?: string }
  renderDualCloudSub: DualCloudOptions
  renderSignalSub: { keys: readonly [main: string, signal: string]; colors: readonly [string, string] }
}

export type SubIndicatorOperation = keyof SubIndicatorOptions

export type SubIndicatorOperations = {
  [Name in SubIndicatorOperation]: (plot: SubIndicatorPlot, options: SubIndicatorOptions[Name]) => void
}

/** Draws the content of built-in indicators' panels on the context's `ctx`. Handed in as `parts.subIndicatorRenderer`. */
export interface SubIndicatorPainter extends SubIndicatorOperations {
  /**
   * Sets the colours and style of the instance that the next operation draws. It is called without arguments
   * afterwards.
   */
  setActiveSubIndicator(colors?: readonly string[], config?: IndicatorConfig): void
}

/** An operation with its options. */
export type SubIndicatorCall<Name extends SubIndicatorOperation = SubIndicatorOperation> = {
  [Each in Name]: { operation: Each; options: SubIndicatorOptions[Each] }
}[Name]
