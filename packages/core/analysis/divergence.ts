import { clamp } from '#packages/core/math/clamp.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { fieldsOf, isOneOf, listOf } from '#packages/core/records/readFields.ts'

interface DivergenceSource {
  type: string
  /** The series of the indicator's result that is compared with price. */
  sourceKey: string
  label: string
  sourceLabel: string
}

export const DIVERGENCE_SOURCES: readonly DivergenceSource[] = Object.entries({
  MACD: 'dif',
  RSI: 'rsi',
  KDJ: 'k',
  CCI: 'cci',
  WILLR: 'willr',
  MFI: 'mfi',
  CMF: 'cmf',
  OBV: 'obv',
  ROC: 'roc',
  TRIX: 'trix',
}).map(([type, sourceKey]) => ({ type, sourceKey, label: type, sourceLabel: sourceKey.toUpperCase() }))

export const DIVERGENCE_INDICATOR_TYPES: readonly string[] = DIVERGENCE_SOURCES.map(({ type }) => type)
export const DEFAULT_DIVERGENCE_IDLE_OPACITY_PERCENT = 60

export interface DivergencePanelConfig {
  enabled: boolean
  enabledIndicatorTypes: string[]
  showClassic: boolean
  showHidden: boolean
  showForming: boolean
  drawOnChart: boolean
  /** The opacity of the marks while none is hovered. */
  idleOpacityPercent: number
  /** The bars on each side of a pivot. */
  pivotWindow: number
  lookback: number
}

export interface DivergenceRecord {
  indicator: string
  kind: 'classic' | 'hidden'
  /** A bullish divergence joins two lows, a bearish one two highs. */
  direction: 'bull' | 'bear'
  /** A forming record ends at the newest extreme, which later bars may still pass. */
  confirmation: 'confirmed' | 'forming'
  startIndex: number
  endIndex: number
  startPrice: number
  endPrice: number
  startValue: number
  endValue: number
  /** The strength runs from 0 to 1. */
  strength: number
  /** True when this divergence continues the one before it, so that three pivots diverge. */
  triple?: true
  /** Several indicators diverge alike here. `anchorIndex` is where the first of them ends. */
  resonance?: { indicators: string[]; anchorIndex: number }
}

export interface DivergenceHitRate extends Pick<DivergenceRecord, 'direction' | 'kind'> {
  samples: number
  wins: number
  /** Null when there are too few samples to tell. */
  rate: number | null
  horizonBars: number
}

export function divergenceIndicatorDefinition(type: string): DivergenceSource | undefined {
  return DIVERGENCE_SOURCES.find((source) => source.type === type)
}

export function normalizeDivergenceConfig(stored?: unknown): DivergencePanelConfig {
  const given = fieldsOf(stored)
  const whole = (name: string, fallback: number, min: number, max: number) =>
    isFiniteNumber(given[name]) ? clamp(Math.round(given[name]), min, max) : fallback
  const types = listOf(given['enabledIndicatorTypes']).filter((type) => isOneOf(type, DIVERGENCE_INDICATOR_TYPES))
  return {
    enabled: given['enabled'] === true,
    enabledIndicatorTypes: [...new Set(types)],
    showClassic: given['showClassic'] !== false,
    showHidden: given['showHidden'] !== false,
    showForming: given['showForming'] !== false,
    drawOnChart: given['drawOnChart'] !== false,
    idleOpacityPercent: whole('idleOpacityPercent', DEFAULT_DIVERGENCE_IDLE_OPACITY_PERCENT, 10, 100),
    pivotWindow: whole('pivotWindow', 5, 2, 10),
    lookback: whole('lookback', 200, 50, 500),
  }
}

export function visibleDivergenceRecords(
  records: readonly DivergenceRecord[],
  { showClassic, showHidden, showForming }: DivergencePanelConfig,
): DivergenceRecord[] {
  return records.filter(
    ({ kind, confirmation }) =>
      (kind === 'classic' ? showClassic : showHidden) && (showForming || confirmation === 'confirmed'),
  )
}
